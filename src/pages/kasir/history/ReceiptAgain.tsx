import { useMutation, useQuery } from '@tanstack/react-query';
import { Image, Link, MessageCircle, Printer } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { useShareReceipt } from '@/components/use-share-receipt';
import { WhatsAppReceiptDialog } from '@/components/WhatsAppReceiptDialog';
import { messageOf } from '@/lib/message-of';
import { isUndone } from '@/lib/order/order-values';
import type { HistoryOrder } from '@/services/order/lists/order-history';
import { labelPrinterQuery, receiptShareInfoQuery } from '@/services/printing/receipt.queries';
import { useAuthStore } from '@/stores/auth.store';
import { useHasPermission } from '@/stores/hak-akses';

const REPRINTS = {
  dapur: { label: 'Cetak Ulang Dapur dan Bar', progress: 'Mencetak salinan pesanan…' },
  label: { label: 'Cetak Ulang Label', progress: 'Mencetak ulang label…' },
} as const;
type Reprint = keyof typeof REPRINTS;

/** The kitchen's paper of a past order once more, or its receipt in another form. */
export function ReceiptAgain({ order }: { order: HistoryOrder }) {
  const actorId = useAuthStore((state) => state.currentUser?.id ?? null);
  const mayReprint = useHasPermission('can_reprint');
  const { data: hasLabels } = useQuery(labelPrinterQuery(order.outlet_id));
  const { data: info } = useQuery(receiptShareInfoQuery(order.id));
  const [isWriting, setWriting] = useState(false);
  const { share, sharing, error } = useShareReceipt({ isResend: true, actorId });
  const reprint = useMutation({ mutationFn: (kind: Reprint) => printAgain(kind, order.id, actorId) });
  if (!mayReprint) return null;

  const isReceipt = order.status === 'paid' && order.partial_refund_count === 0;
  if (isUndone(order)) return null;
  const kinds: Reprint[] = hasLabels ? ['dapur', 'label'] : ['dapur'];
  const isBusy = reprint.isPending || sharing !== null;
  return (
    <section>
      <h3 className="mb-2 text-label font-tebal text-tinta-2">Cetak untuk dapur, kirim struk</h3>
      <div className="flex flex-wrap gap-2">
        {kinds.map((kind) => (
          <Button
            key={kind}
            size="sedang"
            className="flex-auto"
            icon={<Printer className="size-5 shrink-0" aria-hidden />}
            disabled={isBusy}
            onClick={() => reprint.mutate(kind)}
          >
            {REPRINTS[kind].label}
          </Button>
        ))}
        {isReceipt && info && (
          <>
            <Button
              size="sedang"
              className="flex-auto"
              icon={<MessageCircle className="size-5 shrink-0" aria-hidden />}
              onClick={() => setWriting(true)}
            >
              WhatsApp
            </Button>
            <Button
              size="sedang"
              className="flex-auto"
              icon={<Image className="size-5 shrink-0" aria-hidden />}
              busy={sharing === 'gambar' && 'Menyiapkan…'}
              disabled={isBusy}
              onClick={() => share(info, 'gambar')}
            >
              Bagikan gambar
            </Button>
            <Button
              size="sedang"
              className="flex-auto"
              icon={<Link className="size-5 shrink-0" aria-hidden />}
              disabled={isBusy}
              onClick={() => share(info, 'link')}
            >
              Bagikan link
            </Button>
          </>
        )}
      </div>
      <p role="status" className="mt-2 text-label text-tinta-2 empty:hidden">
        {reprint.isPending ? REPRINTS[reprint.variables].progress : reprint.data}
      </p>
      <ResultLine error={error ?? (reprint.error && messageOf(reprint.error))} />
      {isWriting && info && (
        <WhatsAppReceiptDialog info={info} isResend actorId={actorId} onClose={() => setWriting(false)} />
      )}
    </section>
  );
}

async function printAgain(kind: Reprint, orderId: string, userId: string | null): Promise<string> {
  const kitchen = await import('@/services/kitchen/kitchen-reprint');
  return kind === 'dapur'
    ? kitchen.kitchenReprintMessage(await kitchen.reprintKitchenTickets(orderId, userId))
    : kitchen.labelReprintMessage(await kitchen.reprintOrderLabels(orderId, userId));
}
