import { formatRupiah } from '@/lib/money/money';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import type { CartLine } from './cart-line';

/** What a superior reads on the PIN pad, as rows of label and value. */
export type RowToApprove = readonly [label: string, value: string];

export function billToApprove({ local_order_number }: { local_order_number: string }): RowToApprove {
  return ['Nota', `#${local_order_number}`];
}

export function dishToApprove({ name, quantity, satuan }: Pick<CartLine, 'name' | 'quantity' | 'satuan'>) {
  return `${formatQtyTimesSign(quantity, satuan)} ${name}`;
}

export function discountToApprove(what: string, amount: number, base: number): RowToApprove {
  const percent = base > 0 ? (amount / base) * 100 : 100;
  const shown = percent.toLocaleString('id-ID', { maximumFractionDigits: 1 });
  return [what, `${formatRupiah(amount)} (${shown}%)`];
}
