import { useMutation } from '@tanstack/react-query';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { NobodyAgreed } from '@/lib/people/approval';
import { untilReread } from '@/lib/rereading';

const REFUSAL_SHOWN_MS = 6000;

/** For buttons and switches whose change applies at once, several of them together. What refuses it is told in passing. */
export function useAct({ fallback = 'Gagal menyimpan.', ms = REFUSAL_SHOWN_MS } = {}) {
  const { mutate, isPending } = useMutation({
    mutationFn: (task: () => Promise<unknown>) => task(),
    // Until then a switch would show its old side, ready to be pressed again.
    onSuccess: untilReread,
    onError: (error) => {
      if (error instanceof NobodyAgreed) return;
      showToast(messageOf(error) || fallback, { failed: true, ms });
    },
  });
  return { act: mutate, busy: isPending };
}
