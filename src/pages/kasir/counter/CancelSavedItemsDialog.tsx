import { useState } from 'react';
import { pembatalanBarangNotaPerluPin } from '@/services/accounts/rights/order-approval';
import { CancelItemsApproval, CancelledLines } from '@/components/CancelItemsApproval';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { TextArea } from '@/components/ui/TextField';
import { useIsOpen } from '@/components/use-is-open';
import { messageOf } from '@/lib/message-of';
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
      <CancelItemsApproval
        lines={lines}
        reason={alasan}
        onCancel={() => setApproving(false)}
        onApproved={(approvedBy) => onAgree({ alasan, approvedBy })}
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
      <CancelledLines lines={lines} />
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
