import type { ReactNode } from 'react';
import { useQuestion } from '@/components/use-question';

/** What was typed about a guest isn't lost by a touch beside the sheet. */
export function useLeaveGuest(
  name: string,
  isTyped: boolean,
  onClose: () => void,
): { leave: () => void; question: ReactNode } {
  const { ask, question } = useQuestion();
  const leave = async () => {
    const isAgreed =
      !isTyped ||
      (await ask({
        title: 'Buang isian ini?',
        message: `Data ${name.trim() || 'tamu'} belum disimpan.`,
        confirmLabel: 'Ya, buang',
        danger: true,
      }));
    if (isAgreed) onClose();
  };
  return { leave: () => void leave(), question };
}
