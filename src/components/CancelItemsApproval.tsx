import { formatQtyTimesSign } from '@/lib/money/quantity';
import type { Approval } from '@/lib/people/approval';
import type { CancelledLine } from '@/services/order/refusals';
import { ManagerApprovalDialog } from './ManagerApprovalDialog';

/** A superior agrees that saved lines leave their bill. */
export function CancelItemsApproval({
  lines,
  reason,
  onCancel,
  onApproved,
}: {
  lines: readonly CancelledLine[];
  reason: string;
  onCancel: () => void;
  onApproved: (approvedBy: Approval) => void;
}) {
  return (
    <ManagerApprovalDialog
      title="Setujui Pembatalan Barang"
      message="Barang yang sudah tersimpan di nota akan dibatalkan. Masukkan PIN manager atau owner."
      requirePermission="can_cancel_order"
      details={
        <>
          <CancelledLines lines={lines} />
          <p className="mt-2 border-t border-garis pt-2 text-label">Alasan: {reason}</p>
        </>
      }
      onCancel={onCancel}
      onResult={({ approverUserId }) => onApproved(approverUserId)}
    />
  );
}

export function CancelledLines({ lines }: { lines: readonly CancelledLine[] }) {
  return (
    <ul className="text-label">
      {lines.map(({ id, name, quantity, satuan }) => (
        <li key={id} className="flex justify-between gap-3">
          {name}
          <b className="font-tebal">{formatQtyTimesSign(quantity, satuan)}</b>
        </li>
      ))}
    </ul>
  );
}
