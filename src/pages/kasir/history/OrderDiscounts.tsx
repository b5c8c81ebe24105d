import { formatPercent } from '@/lib/money/percent';
import type { OrderDetail } from '@/services/order/lists/order-history';
import { MoneyRow, useMoneyText } from '@/pages/kasir/Money';

const LABELS: Readonly<Record<string, string>> = {
  voucher: 'Voucher',
  discount_item: 'Diskon item',
  discount_order: 'Diskon order',
};

export function OrderDiscounts({ discounts }: Pick<OrderDetail, 'discounts'>) {
  const money = useMoneyText();
  return (
    <section>
      <h3 className="mb-2 text-label font-tebal text-tinta-2">Diskon</h3>
      <dl className="flex flex-col gap-1 text-label">
        {discounts.map(({ id, type, value_type, value, amount }) => {
          const size = value_type === 'percent' ? formatPercent(value) : money(value);
          return <MoneyRow key={id} label={`${LABELS[type] ?? type} (${size})`} value={-amount} />;
        })}
      </dl>
    </section>
  );
}
