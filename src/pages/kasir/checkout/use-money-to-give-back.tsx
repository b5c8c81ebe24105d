import { useEffect, useId, useState, type ReactNode } from 'react';
import { askBeforeLeaving } from '@/components/leave-screen';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { formatRupiah } from '@/lib/money/money';
import { useCartStore } from '@/stores/cart.store';
import { forgetSteps } from '@/stores/payment-steps';

/** By open sheet: the photo of one part lies above the parts that were paid before. */
const heldBy = new Map<string, number>();

/** What was taken here for a sale that isn't stored yet is given back first, by whichever way its cashier leaves. */
export function useMoneyToGiveBack(
  /**
   * What an open sheet holds of it, and would forget: nothing of what has come by phone or through a partner's app, since
   * that was never taken here.
   */
  held: number,
  /** That goes on without its cashier. Whoever only gives up waiting for the server has the money still in the sheet. */
  isSaving: boolean,
  /** What the sheet has asked to give back already; below 0 what the guest had to add. */
  tooMuch = 0,
): { close: (go: () => void) => void; question: ReactNode } {
  const sheet = useId();
  const [leave, setLeave] = useState<{ go: () => void; lost: number } | null>(null);
  const hasDishes = useCartStore((cart) => cart.items.length > 0);
  useEffect(() => {
    if (held === 0 || isSaving) return;
    heldBy.set(sheet, held);
    const stopAsking = askBeforeLeaving((leaveScreen) => {
      const go = () => {
        // Whoever has given it back needn't read of it once more.
        forgetSteps(useCartStore.getState().saleId);
        leaveScreen();
      };
      setLeave({ go, lost: [...heldBy.values()].reduce((sum, amount) => sum + amount, 0) });
    });
    return () => {
      heldBy.delete(sheet);
      stopAsking();
    };
  }, [sheet, held, isSaving]);
  return {
    close: (go) => {
      if (isSaving) return;
      if (held > 0) setLeave({ go, lost: held });
      else go();
    },
    // Asked just as the saving began, it waits for how that ends.
    question: leave && !isSaving && (
      <ConfirmDialog
        aboveSheets
        title="Batalkan pembayaran ini?"
        message={`${formatRupiah(leave.lost)} yang sudah diterima tidak akan tercatat. Kembalikan dulu ke pembeli${unlessSettled(leave.lost, tooMuch)}.`}
        danger
        confirmLabel="Ya, batalkan"
        cancelLabel={hasDishes ? 'Lanjut bayar' : 'Kembali'}
        onConfirm={leave.go}
        onCancel={() => setLeave(null)}
      />
    ),
  };
}

/** Only the cashier knows whether the difference has changed hands since. */
function unlessSettled(lost: number, tooMuch: number): string {
  if (tooMuch === 0) return '';
  if (tooMuch >= lost) return ' bila belum';
  const left = formatRupiah(lost - tooMuch);
  return tooMuch > 0
    ? `, atau ${left} saja bila ${formatRupiah(tooMuch)} sudah kembali`
    : `, atau ${left} bila kekurangan ${formatRupiah(-tooMuch)} sudah diterima`;
}
