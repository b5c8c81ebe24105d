import type { OrderTotals, Tariff } from '@/lib/money/order-totals';
import { orderTotalsLines } from '@/lib/money/totals-lines';
import { MoneyRow } from './Money';

/** What the cart's goods come to, from the subtotal down to the delivery. */
export function TotalsRows({
  totals,
  tariff,
  deliveryFee = 0,
  short,
}: {
  totals: OrderTotals;
  tariff: Tariff;
  deliveryFee?: number;
  short?: boolean;
}) {
  const { taxIncluded } = totals;
  const amounts = {
    subtotal: totals.subtotal,
    discount_amount: totals.discountAmount,
    loyalty_discount_amount: totals.loyaltyDiscountAmount,
    service_charge_amount: totals.serviceChargeAmount,
    tax_amount: totals.taxAmount,
    rounding_amount: totals.roundingAmount,
    delivery_fee: deliveryFee,
  };
  const lines = orderTotalsLines(amounts, tariff, taxIncluded, short);
  return (
    <dl className="flex flex-col gap-1 text-label">
      {lines.map(({ of, name, value, termasuk, plus }) => (
        <MoneyRow key={of} label={name} value={value} dimmed={termasuk} plus={plus} />
      ))}
      {lines.some(({ termasuk }) => termasuk) && (
        <p className="text-kecil text-tinta-2">Harga sudah termasuk pajak & service</p>
      )}
    </dl>
  );
}
