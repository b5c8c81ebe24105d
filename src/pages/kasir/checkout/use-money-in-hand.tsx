import { useEffect, useState, type ReactNode } from 'react';
import { askBeforeLeaving } from '@/components/leave-screen';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { formatRupiah } from '@/lib/money/money';
import { useCartStore } from '@/stores/cart.store';
import { moneyInHand } from '@/stores/payment-steps';

/** What guests have given for a sale that isn't stored yet is given back first, by whichever way its cashier leaves. */
export function useMoneyInHand(
  /** What an open sheet holds of it, and would forget: nothing while it is stored, which goes on without its cashier. */
  held: number,
): { close: (go: () => void) => void; question: ReactNode } {
  const [leave, setLeave] = useState<{ go: () => void; lost: number } | null>(null);
  const hasMoney = held > 0;
  useEffect(() => {
    if (!hasMoney) return;
    return askBeforeLeaving((go) =>
      setLeave({ go, lost: moneyInHand(useCartStore.getState().saleId).taken }),
    );
  }, [hasMoney]);
  return {
    close: (go) => (hasMoney ? setLeave({ go, lost: held }) : go()),
    question: leave && (
      <ConfirmDialog
        aboveSheets
        title="Batalkan pembayaran ini?"
        message={`${formatRupiah(leave.lost)} yang sudah diterima tidak akan tercatat. Kembalikan dulu ke pembeli.`}
        danger
        confirmLabel="Ya, batalkan"
        cancelLabel="Lanjut bayar"
        onConfirm={leave.go}
        onCancel={() => setLeave(null)}
      />
    ),
  };
}
