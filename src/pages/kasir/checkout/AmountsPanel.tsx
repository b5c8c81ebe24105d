import { X } from 'lucide-react';
import { Amount } from '@/components/ui/Amount';
import { IconButton } from '@/components/ui/IconButton';
import { Panel } from '@/components/ui/Panel';
import { StateTag } from '@/components/ui/StateTag';
import { formatRupiah } from '@/lib/money/money';
import { afterTotalRows, amountDueWithTip } from '@/lib/money/order-totals';
import { useCartStore } from '@/stores/cart.store';
import { MoneyRow } from '@/pages/kasir/Money';
import { TotalsRows } from '@/pages/kasir/TotalsRows';
import type { useCheckout } from './use-checkout';

/** From the goods to what the guest still has to pay. */
export function AmountsPanel({
  checkout: { totals, tariff, money },
}: {
  checkout: ReturnType<typeof useCheckout>;
}) {
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const deliveryFee = useCartStore((cart) => cart.deliveryFee);
  const orderDiscount = useCartStore((cart) => cart.orderDiscount);
  if (!totals || !tariff) return null;
  return (
    <Panel>
      {isLocked && (
        <p className="pb-2 text-label text-awas">
          Nota pesanan ber-DP. Harganya dikunci saat dipesan, jadi diskon, voucher dan poin member tidak
          berlaku di nota ini.
        </p>
      )}
      {orderDiscount && (
        <div className="flex items-center justify-between pb-1 text-label">
          <span>
            {orderDiscount.label || 'Diskon order'} −&nbsp;{formatRupiah(orderDiscount.amount)}{' '}
            {orderDiscount.approved_by && <StateTag state="baik">approved</StateTag>}
          </span>
          {!isLocked && (
            <IconButton
              label="Hapus diskon order"
              icon={<X />}
              onClick={() => useCartStore.getState().clearOrderDiscount()}
            />
          )}
        </div>
      )}
      <TotalsRows totals={totals} tariff={tariff} deliveryFee={deliveryFee} short={false} />
      {(money.tip_amount > 0 || money.deposit_amount > 0) && (
        <dl className="mt-2 flex flex-col gap-1 border-t border-garis pt-2 text-label">
          <MoneyRow label="Tagihan" value={totals.total} />
          {afterTotalRows(money).rows.map(({ label, value }) => (
            <MoneyRow key={label} label={label} value={value} plus={value > 0} />
          ))}
        </dl>
      )}
      <div className="mt-3 flex flex-wrap items-baseline justify-between gap-x-2 border-t border-dashed border-garis-kuat pt-3">
        <span className="text-judul font-tebal">TOTAL</span>
        <Amount value={amountDueWithTip(money)} size="uang" className="ml-auto" />
      </div>
    </Panel>
  );
}
