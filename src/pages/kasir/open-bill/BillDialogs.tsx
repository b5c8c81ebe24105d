import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import { wholeBill, type OpenBillCard } from '@/lib/order/open-bill';
import { holdWholeBill } from '@/pages/kasir/hold-whole-bill';
import { MergeBillDialog } from './MergeBillDialog';
import { MoveBillDialog } from './MoveBillDialog';

export type BillDialog =
  | { view: 'gabung' | 'batal'; card: OpenBillCard }
  | { view: 'pindah'; card: OpenBillCard; orderId: string | null };

/** Of guests who play, nothing is joined: the game is the server's, whoever holds what they eat. */
export async function openBillMove(card: OpenBillCard): Promise<BillDialog> {
  const orderId = card.arenaSesiId ? (card.idDiMeja ?? null) : await holdWholeBill(card.orderIds[0]!);
  return { view: 'pindah', card, orderId };
}

/** What the actions of a bill open, wherever it is shown. */
export function BillDialogs({
  opened,
  onClose,
  onCancelled,
}: {
  opened: BillDialog;
  onClose: () => void;
  onCancelled: (message: string) => void;
}) {
  switch (opened.view) {
    case 'gabung':
      return <MergeBillDialog source={opened.card} onClose={onClose} />;
    case 'pindah':
      return <MoveBillDialog card={opened.card} orderId={opened.orderId} onClose={onClose} />;
    case 'batal':
      return (
        <CancelOrderDialog
          {...wholeBill(opened.card)}
          onClose={onClose}
          onDone={(message) => {
            onClose();
            onCancelled(message);
          }}
        />
      );
  }
}
