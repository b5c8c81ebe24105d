import { Notice } from '@/components/ui/Notice';
import { formatRupiah } from '@/lib/money/money';
import type { useCheckout } from './use-checkout';

/** What the cashier must know of the guests' deposit before any money is taken. */
export function DepositNotice({
  checkout: { money, lostDeposit },
  toPay,
}: {
  checkout: ReturnType<typeof useCheckout>;
  toPay: number;
}) {
  const { total, deposit_amount: deposit } = money;
  const left = deposit - total;
  return (
    <>
      {lostDeposit > 0 && (
        <Notice tone="awas">
          DP {formatRupiah(lostDeposit)} tidak berlaku lagi di nota ini: sudah dipakai di nota lain,
          dikembalikan atau hangus.
        </Notice>
      )}
      {deposit > 0 && (toPay === 0 || left > 0) && (
        <Notice tone="dp">
          {toPay === 0 && <p>Sudah lunas dengan DP. Jangan terima uang lagi.</p>}
          {left > 0 && (
            <p>
              DP {formatRupiah(deposit)} masih sisa {formatRupiah(left)}. Tamu punya bill lain? Gabungkan dulu
              ke sini.
            </p>
          )}
        </Notice>
      )}
    </>
  );
}
