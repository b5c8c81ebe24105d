import { useMutation } from '@tanstack/react-query';
import { showToast } from '@/components/ui/Toast';

const SHOWN_MS = 2500;

/** Runs the one save of a settings screen. What was refused stays beside the button until the next try. */
export function useSettingsSave(save: () => Promise<void>, saved = 'Pengaturan tersimpan ✓') {
  const { mutate, error, isPending } = useMutation({
    mutationFn: save,
    onSuccess: () => showToast(saved, { ms: SHOWN_MS }),
  });
  return { save: () => mutate(), busy: isPending, error: error && (error.message || 'Gagal menyimpan.') };
}
