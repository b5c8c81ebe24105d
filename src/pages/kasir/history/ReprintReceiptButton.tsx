import { useMutation } from '@tanstack/react-query';
import { Printer } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { messageOf } from '@/lib/message-of';
import type { HistoryOrder } from '@/services/order/lists/order-history';
import { useAuthStore } from '@/stores/auth.store';
import { useHasPermission } from '@/stores/hak-akses';
import { recallPrinter } from '@/stores/recall-printer';

/** What most past orders are opened for. */
export function ReprintReceiptButton({ order }: { order: HistoryOrder }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? null);
  const mayReprint = useHasPermission('can_reprint');
  const printing = useMutation({ mutationFn: () => printReceipt(order.id, userId) });
  if (!mayReprint) return null;
  return (
    <div className="not-last:mb-2">
      <Button
        kind="aksi"
        size="sedang"
        className="w-full"
        icon={<Printer className="size-5 shrink-0" aria-hidden />}
        busy={printing.isPending && 'Mencetak struk…'}
        onClick={() => printing.mutate()}
      >
        Cetak Ulang Struk
      </Button>
      <p role="status" className="mt-2 text-label text-tinta-2 empty:hidden">
        {printing.data}
      </p>
      <ResultLine error={printing.error && messageOf(printing.error)} />
    </div>
  );
}

async function printReceipt(orderId: string, userId: string | null): Promise<string> {
  await recallPrinter(['kasir']);
  const { printReceiptManual } = await import('@/services/printing/receipt-print.service');
  const result = await printReceiptManual(orderId, userId);
  if (result.status === 'gagal') throw new Error(`Struk gagal dicetak: ${result.pesan}`);
  return result.status === 'tercetak' ? 'Struk tercetak.' : 'Printer kasir belum diatur di perangkat ini.';
}
