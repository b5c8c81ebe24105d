import { isUndone } from '@/lib/order/order-values';
import { useAppStore } from '@/stores/app.store';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { useContext } from 'react';
import { afterTotalRows } from '@/lib/money/order-totals';
import { orderTotalsLines } from '@/lib/money/totals-lines';
import { splitSummaryText, type PaymentPart } from '@/lib/money/split-payment';
import { belumLunas } from '@/services/order/ground/order-row';
import type { OrderDetail } from '@/services/order/lists/order-history';
import { HiddenMoney, Money, MoneyRow, useMoneyText } from '@/pages/kasir/Money';

/** From the subtotal to what was paid, and what of it went back. */
export function OrderTotals({ detail: { order, parts } }: { detail: OrderDetail }) {
  const outlet = useAppStore((state) => state.outlet);
  const included = (order.price_mode_snapshot ?? outlet?.price_mode) === 'include';
  const tariff = {
    tax_type: order.tax_type_snapshot,
    tax_rate: order.tax_rate_snapshot,
    service_charge_rate: order.service_charge_rate_snapshot,
  };
  const { rows: after, paid } = afterTotalRows(order);
  return (
    <section aria-label="Total">
      <dl className="flex flex-col gap-1 text-label">
        {orderTotalsLines(order, tariff, included).map(({ of, label, value, termasuk, plus }) => (
          <MoneyRow key={of} label={label} value={value} dimmed={termasuk} plus={plus} />
        ))}
      </dl>
      <p className="flex items-baseline justify-between gap-3 py-3">
        <span className="text-judul font-tebal">Total</span>
        <Money value={order.total} size="uang" struck={isUndone(order)} />
      </p>
      <dl className="flex flex-col gap-1 text-label">
        {after.map((row) => (
          <MoneyRow key={row.label} {...row} />
        ))}
        {paid !== null && (
          <MoneyRow label={belumLunas(order.status) ? 'Sisa tagihan' : 'Total dibayar'} value={paid} />
        )}
        {order.payment_method === 'split' && parts.length > 0 && <PaymentParts parts={parts} />}
        {order.partial_refund_count > 0 && (
          <MoneyRow label="Diretur sebagian" value={-order.partial_refund_amount} />
        )}
      </dl>
    </section>
  );
}

function PaymentParts({ parts }: { parts: readonly PaymentPart[] }) {
  const money = useMoneyText();
  const isHidden = useContext(HiddenMoney);
  const rows = parts.map((part) => {
    const share =
      part.bagian_ke && part.bagian_dari ? `Bagian ${part.bagian_ke} dari ${part.bagian_dari} · ` : '';
    const change =
      part.metode === 'cash' && part.kembalian > 0
        ? ` (diterima ${money(part.diterima)}, kembali ${money(part.kembalian)})`
        : '';
    return (
      <MoneyRow key={part.id} label={share + paymentMethodLabel(part.metode) + change} value={part.jumlah} />
    );
  });
  return (
    <>
      <div>Bayar campuran{!isHidden && `: ${splitSummaryText(parts)}`}</div>
      {rows}
    </>
  );
}
