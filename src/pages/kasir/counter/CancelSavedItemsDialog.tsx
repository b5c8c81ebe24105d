/*
 * Asks for a reason before saved lines are taken off a bill, and gets the approval for it. The
 * dialog itself removes nothing: it checks the reason, has the request approved, then hands reason
 * and approver to onAgree, where the parent carries on. Going back ends in onBack with the bill
 * untouched.
 */
import { useState } from 'react';
import { approveItemCancellation } from '@/services/accounts/rights/order-approval';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { TextArea } from '@/components/ui/TextField';
import { useIsOpen } from '@/components/use-is-open';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import type { CancelledLine } from '@/services/order/ground/refusals';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import { useAuthStore } from '@/stores/auth.store';

/** Saved lines may be in the kitchen already, so taking them off needs a reason and sometimes a superior. */
export function CancelSavedItemsDialog({
  lines,
  orderId,
  onBack,
  onAgree,
}: {
  lines: readonly CancelledLine[];
  orderId: string;
  onBack: () => void;
  onAgree: (cancellation: ItemCancellation) => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [reason, setReason] = useState('');
  // The pin pad belongs to this hook and has to be drawn inside the dialog, or an approval that
  // asks for a pin could never be answered.
  const { withApproval, pinPad } = useWithApproval();
  const isOpen = useIsOpen();
  const { save, busy, error } = useSave(async () => {
    const alasan = reason.trim();
    // Counted after trimming, so " ok " is two characters and is refused, while "abc" passes.
    // Throwing here ends the save before an approval is asked for.
    if (alasan.length < 3) throw new Error('Isi alasan pembatalan.');
    const request = { userId, orderId, lines, reason: alasan };
    // The same request is sent with whatever approval was given. If this fails, the line below is
    // not reached and the parent hears nothing.
    const approvedBy = await withApproval((given) => approveItemCancellation(request, given));
    // Called off while this was checked: the lines stay on the bill.
    if (isOpen()) onAgree({ alasan, approvedBy });
  });
  return (
    <ModalDialog
      title="Batalkan Barang"
      message="Barang berikut sudah tersimpan di nota dan mungkin sudah dibuat dapur. Pembatalannya dicatat beserta alasannya."
      role="dialog"
      closeLabel="Kembali"
      onClose={onBack}
      footer={
        <Button kind="hapus" busy={busy && 'Memeriksa…'} onClick={() => save()}>
          Batalkan Barang
        </Button>
      }
    >
      <ul className="text-label">
        {lines.map(({ id, name, quantity, satuan }) => (
          <li key={id} className="flex justify-between gap-3">
            {name}
            <b className="font-tebal">{formatQtyTimesSign(quantity, satuan)}</b>
          </li>
        ))}
      </ul>
      <TextArea
        label="Alasan pembatalan"
        rows={2}
        autoFocus
        error={error ?? undefined}
        value={reason}
        onChange={setReason}
      />
      {pinPad}
    </ModalDialog>
  );
}
