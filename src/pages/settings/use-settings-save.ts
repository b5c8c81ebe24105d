import { useEffect } from 'react';
import { useSave } from '@/components/use-save';

/** Runs the one save of a settings screen. What was refused stays beside the button until something is changed. */
export function useSettingsSave(task: () => Promise<void>, saved = 'Pengaturan tersimpan ✓', shownMs = 2500) {
  const { save, busy, error, done, forget } = useSave(task);
  useEffect(() => {
    if (!done) return;
    const timer = setTimeout(forget, shownMs);
    return () => clearTimeout(timer);
  }, [done, forget, shownMs]);
  return { save, busy, error, saved: done ? saved : null };
}
