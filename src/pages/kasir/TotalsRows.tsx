import { serviceChargeLabel, taxLabel, type OrderTotals, type Tariff } from '@/lib/money/order-totals';
import { MoneyRow } from './Money';

/** From the subtotal down to the rounding; rows without money are left out. */
export function TotalsRows({ totals, tariff }: { totals: OrderTotals; tariff: Tariff }) {
  const { serviceChargeAmount, taxAmount, taxIncluded } = totals;
  return (
    <dl className="flex flex-col gap-1 text-label">
      <MoneyRow label="Subtotal" value={totals.subtotal} />
      {totals.discountAmount > 0 && <MoneyRow label="Diskon" value={-totals.discountAmount} />}
      {totals.loyaltyDiscountAmount > 0 && (
        <MoneyRow label="Diskon Member" value={-totals.loyaltyDiscountAmount} />
      )}
      {serviceChargeAmount > 0 && (
        <MoneyRow
          label={serviceChargeLabel(tariff.service_charge_rate, { short: true })}
          value={serviceChargeAmount}
        />
      )}
      {taxAmount > 0 && (
        <MoneyRow label={taxLabel(tariff.tax_type, tariff.tax_rate, { short: true })} value={taxAmount} />
      )}
      {taxIncluded && taxAmount + serviceChargeAmount > 0 && (
        <p className="text-kecil text-tinta-2">Harga sudah termasuk pajak & service</p>
      )}
      {totals.roundingAmount !== 0 && (
        <MoneyRow label="Pembulatan" value={totals.roundingAmount} plus={totals.roundingAmount > 0} />
      )}
    </dl>
  );
}
