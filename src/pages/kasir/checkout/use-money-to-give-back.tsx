import { useEffect, useId, useState, type ReactNode } from 'react';
import { askBeforeLeaving } from '@/components/leave-screen';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { formatRupiah } from '@/lib/money/money';

/** By open sheet: the photo of one part lies above the parts that were paid before. */
const heldBy = new Map<string, number>();

/** What was taken here for a sale that isn't stored yet is given back first, by whichever way its cashier leaves. */
export function useMoneyToGiveBack(
  /**
   * What an open sheet holds of it, and would forget: nothing while it is stored, which goes on without its cashier, and
   * nothing of what has come by phone or through a partner's app, since that was never taken here.
   */
  held: number,
  /** Of that, what the sheet has asked to give back already. */
  toldBack = 0,
): { close: (go: () => void) => void; question: ReactNode } {
  const sheet = useId();
  const [leave, setLeave] = useState<{ go: () => void; lost: number } | null>(null);
  const less = toldBack > 0 ? `, dikurangi ${formatRupiah(toldBack)} bila itu sudah kembali` : '';
  useEffect(() => {
    if (held === 0) return;
    heldBy.set(sheet, held);
    const stopAsking = askBeforeLeaving((go) =>
      setLeave({ go, lost: [...heldBy.values()].reduce((sum, amount) => sum + amount, 0) }),
    );
    return () => {
      heldBy.delete(sheet);
      stopAsking();
    };
  }, [sheet, held]);
  return {
    close: (go) => (held > 0 ? setLeave({ go, lost: held }) : go()),
    question: leave && (
      <ConfirmDialog
        aboveSheets
        title="Batalkan pembayaran ini?"
        message={`${formatRupiah(leave.lost)} yang sudah diterima tidak akan tercatat. Kembalikan dulu ke pembeli${less}.`}
        danger
        confirmLabel="Ya, batalkan"
        cancelLabel="Lanjut bayar"
        onConfirm={leave.go}
        onCancel={() => setLeave(null)}
      />
    ),
  };
}
