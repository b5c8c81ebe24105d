import { useMutation } from '@tanstack/react-query';
import { useEffect } from 'react';

/** Runs the one save of a settings screen. What was refused stays beside the button until the next try. */
export function useSettingsSave(save: () => Promise<void>, saved = 'Pengaturan tersimpan ✓', shownMs = 2500) {
  const { mutate, reset, error, isPending, isSuccess } = useMutation({ mutationFn: save });
  useEffect(() => {
    if (!isSuccess) return;
    const timer = setTimeout(reset, shownMs);
    return () => clearTimeout(timer);
  }, [isSuccess, reset, shownMs]);
  return {
    save: () => mutate(),
    busy: isPending,
    error: error && (error.message || 'Gagal menyimpan.'),
    saved: isSuccess ? saved : null,
  };
}
