import { useMutation } from '@tanstack/react-query';
import { messageOf } from '@/lib/message-of';
import type { ReceiptShareInfo } from '@/services/printing/receipt-share';
import { showToast } from './ui/Toast';

export type ReceiptForm = 'gambar' | 'link';

const KEPT = {
  gambar: 'Gambar struk tersimpan di folder Unduhan.',
  link: 'Link struk disalin. Tempel di pesan untuk tamu.',
} satisfies Record<ReceiptForm, string>;

/** Hands receipts to the device's share sheet. Closing that is no failure, and nothing was sent. */
export function useShareReceipt({ isResend, actorId }: { isResend: boolean; actorId: string | null }) {
  const { mutate, isPending, variables, error } = useMutation({
    mutationFn: async ({ info, form }: { info: ReceiptShareInfo; form: ReceiptForm }) => {
      const { logReceiptSent, shareReceiptImage, shareReceiptLink } =
        await import('@/services/printing/receipt-share');
      const outcome = await (form === 'gambar' ? shareReceiptImage : shareReceiptLink)(info);
      if (outcome === 'closed') return;
      logReceiptSent(info.orderId, info.nomorNota, 'bagikan', actorId, isResend);
      if (outcome === 'kept') showToast(KEPT[form]);
    },
  });
  return {
    share: (info: ReceiptShareInfo, form: ReceiptForm) => mutate({ info, form }),
    sharing: isPending ? variables.form : null,
    error: error && messageOf(error),
  };
}
