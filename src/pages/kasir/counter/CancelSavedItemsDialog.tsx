import { useState } from 'react';
import { pembatalanBarangNotaPerluPin } from '@/services/accounts/rights/order-approval';
import { ManagerApprovalDialog } from '@/components/ManagerApprovalDialog';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { TextArea } from '@/components/ui/TextField';
import { useIsOpen } from '@/components/use-is-open';
import { messageOf } from '@/lib/message-of';
import { formatQtyUnit } from '@/lib/money/quantity';
import type { CancelledLine } from '@/services/order/refusals';
import type { ItemCancellation } from '@/services/order/item-cancellation';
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
  const userId = useAuthStore((state) => state.currentUser?.id);
  const [reason, setReason] = useState('');
  const [error, setError] = useState('');
  const [isChecking, setChecking] = useState(false);
  const [isApproving, setApproving] = useState(false);
  const isOpen = useIsOpen();
  const alasan = reason.trim();

  const check = async () => {
    if (alasan.length < 3) return setError('Isi alasan pembatalan.');
    setChecking(true);
    try {
      const needsPin = !userId || (await pembatalanBarangNotaPerluPin(userId, orderId));
      // Called off while this was checked: the lines stay on the bill.
      if (!isOpen()) return;
      if (!needsPin) return onAgree({ alasan });
      setApproving(true);
    } catch (failure) {
      setError(messageOf(failure));
    } finally {
      setChecking(false);
    }
  };
  if (isApproving) {
    return (
      <ManagerApprovalDialog
        title="Setujui Pembatalan Barang"
        message="Barang yang sudah tersimpan di nota akan dibatalkan. Masukkan PIN manager atau owner."
        requirePermission="can_cancel_order"
        details={
          <>
            <ReducedLines lines={lines} />
            <p className="mt-2 border-t border-garis pt-2 text-label">Alasan: {alasan}</p>
          </>
        }
        onCancel={() => setApproving(false)}
        onResult={({ approverUserId }) => onAgree({ alasan, approvedBy: approverUserId })}
      />
    );
  }
  return (
    <ModalDialog
      title="Batalkan Barang"
      message="Barang berikut sudah tersimpan di nota dan mungkin sudah dibuat dapur. Pembatalannya dicatat beserta alasannya."
      role="dialog"
      closeLabel="Kembali"
      onClose={onBack}
      footer={
        <Button kind="hapus" busy={isChecking && 'Memeriksa…'} onClick={() => void check()}>
          Batalkan Barang
        </Button>
      }
    >
      <ReducedLines lines={lines} />
      <TextArea
        label="Alasan pembatalan"
        rows={2}
        autoFocus
        error={error}
        value={reason}
        onChange={(text) => {
          setError('');
          setReason(text);
        }}
      />
    </ModalDialog>
  );
}

function ReducedLines({ lines }: { lines: readonly CancelledLine[] }) {
  return (
    <ul className="text-label">
      {lines.map(({ id, name, quantity, satuan }) => (
        <li key={id} className="flex justify-between gap-3">
          {name}
          <b className="font-tebal">{satuan ? formatQtyUnit(quantity, satuan) : `×${quantity}`}</b>
        </li>
      ))}
    </ul>
  );
}
