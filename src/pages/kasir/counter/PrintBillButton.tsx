import { useMutation } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { useCartStore } from '@/stores/cart.store';
import { printBillInCart } from './print-bill';

export function PrintBillButton() {
  const { mutate, isPending } = useMutation({
    mutationFn: async () => {
      const orderId = useCartStore.getState().currentOrderId;
      if (!orderId) return;
      const result = await printBillInCart(orderId);
      const { pesanCetakTagihan } = await import('@/services/printing/receipt-print.service');
      const isPrinted = result.status === 'tercetak';
      const unsaved = isPrinted ? ' Perubahan yang belum disimpan belum ikut tercetak.' : '';
      showToast(pesanCetakTagihan(result, 'pesanan ini') + unsaved, { failed: !isPrinted });
    },
    onError: (error) => showToast(messageOf(error), { failed: true }),
  });
  return (
    <Button size="sedang" busy={isPending && 'Mencetak…'} onClick={() => mutate()}>
      Cetak Tagihan
    </Button>
  );
}
