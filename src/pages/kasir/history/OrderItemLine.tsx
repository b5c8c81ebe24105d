import { StateTag } from '@/components/ui/StateTag';
import { afterDiscount } from '@/lib/money/order-totals';
import { formatQty, formatQtyTimesSign, formatQtyUnit } from '@/lib/money/quantity';
import type { OrderLine } from '@/services/order/lists/order-history';
import { Money, useMoneyText } from '@/pages/kasir/Money';

/** A line as it was sold, with what became of it since. */
export function OrderItemLine({ line }: { line: OrderLine }) {
  const money = useMoneyText();
  const discount = line.discount_amount;
  const isCancelled = line.cancelled === 1;
  const struck = isCancelled ? 'line-through' : '';
  return (
    <li className={`grid grid-cols-[auto_minmax(0,1fr)_auto] gap-x-2 ${isCancelled ? 'text-tinta-2' : ''}`}>
      <b className={`min-w-7 font-tebal ${struck}`}>{formatQtyTimesSign(line.quantity, line.satuan)}</b>
      <div className="font-tegas">
        <span className={struck}>{line.name}</span>
        <ul className="text-kecil font-biasa text-tinta-2">
          {line.contents.map(({ name, quantity }, index) => (
            <li key={index} className={struck}>
              ↳ {name}
              {quantity !== 1 && ` ×${formatQty(quantity)}`}
            </li>
          ))}
          {line.modifiers.map(({ id, option_name, price }) => (
            <li key={id} className={struck}>
              + {option_name}
              {price > 0 && ` (${money(price)})`}
            </li>
          ))}
          {line.notes && <li className={struck}>Catatan: {line.notes}</li>}
          {discount > 0 && <li className={struck}>Diskon {money(-discount)}</li>}
          {isCancelled && (
            <li className="font-tebal">Dibatalkan{line.cancel_reason && `: ${line.cancel_reason}`}</li>
          )}
          {line.returned > 0 && (
            <li className="mt-0.5">
              <StateTag state="kembali">Diretur {formatQtyUnit(line.returned, line.satuan)}</StateTag>
            </li>
          )}
        </ul>
      </div>
      <Money value={afterDiscount(line.subtotal, discount)} size="baris" struck={isCancelled} />
    </li>
  );
}
