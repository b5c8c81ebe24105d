import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import { afterDiscount } from '@/lib/money/order-totals';
import { formatQtyTimesSign, priceTimesQty } from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';
import { LineDiscount } from '@/pages/kasir/counter/LineDiscount';

export function CheckoutItemList() {
  const items = useCartStore((cart) => cart.items);
  return (
    <Panel title="Item Pesanan">
      <ul className="flex flex-col gap-3 text-label">
        {items.map((line) => {
          const gross = priceTimesQty(line.unit_price, line.quantity);
          const discount = line.discount?.amount ?? 0;
          return (
            <li key={line.line_id} className="grid grid-cols-[auto_minmax(0,1fr)_auto] gap-x-2">
              <b className="min-w-7 font-tebal">{formatQtyTimesSign(line.quantity, line.satuan)}</b>
              <span className="min-w-0 font-tegas wrap-anywhere">
                {line.name}
                {line.modifiers.map(({ option_id, option_name }) => (
                  <span key={option_id} className="block text-kecil font-biasa text-tinta-2">
                    + {option_name}
                  </span>
                ))}
                {line.notes && (
                  <span className="block text-kecil font-biasa text-tinta-2">Catatan: {line.notes}</span>
                )}
                <LineDiscount discount={line.discount} />
              </span>
              <span className="text-right">
                <Amount value={afterDiscount(gross, discount)} size="baris" className="font-tebal" />
                {discount > 0 && (
                  <span className="block">
                    <Amount value={gross} size="baris" struck />
                  </span>
                )}
              </span>
            </li>
          );
        })}
      </ul>
    </Panel>
  );
}
