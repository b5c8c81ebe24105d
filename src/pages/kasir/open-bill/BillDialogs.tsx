import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import { wholeBill, type OpenBillCard } from '@/lib/order/open-bill';
import { MergeBillDialog } from './MergeBillDialog';
import { MoveBillTableDialog } from './MoveBillTableDialog';
import { MoveGameDialog } from './MoveGameDialog';

export type BillDialog =
  | { view: 'gabung' | 'batal'; card: OpenBillCard }
  | { view: 'pindah'; card: OpenBillCard; orderId: string }
  | { view: 'pindah-main'; sessionId: string };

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
      return <MoveBillTableDialog card={opened.card} orderId={opened.orderId} onClose={onClose} />;
    case 'pindah-main':
      return <MoveGameDialog sessionId={opened.sessionId} onClose={onClose} />;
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
