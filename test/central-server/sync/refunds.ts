import type { Records, Row } from './records';

/** Of a refund in parts: which dishes came back with it. */
export function storeReturnedDishes(records: Records, refund: Row, items: unknown): void {
  for (const item of (items ?? []) as Row[]) {
    records.store('refund_items', { ...item, refund_id: refund.id, created_at: refund.created_at });
  }
}

/** Once all of it is back, nothing is left to give; never more comes back than was sold and paid. */
export function isRefundedTwice({ order_id, jenis, amount, items }: Row, records: Records): boolean {
  const { status, total, tip_amount } = records.find('orders', order_id)!.data;
  if (status === 'void' || status === 'voided') return true;
  const earlier = records.under('refunds', order_id).map(({ data }) => data);
  const isWhole = earlier.length > 0 && [...earlier, { jenis }].some((refund) => refund.jenis !== 'sebagian');
  const back = earlier.reduce((sum, refund) => sum + Number(refund.amount), Number(amount));
  const isTooMuch = ((items ?? []) as Row[]).some(({ order_item_id: line, quantity }) => {
    const sold = records.find('order_items', line)?.data.quantity;
    return returnedOf(records, line) + Number(quantity) > Number(sold);
  });
  return isWhole || isTooMuch || back > Number(total) + Number(tip_amount ?? 0);
}

/** Portions of this line that have come back. */
export function returnedOf(records: Records, line: unknown): number {
  return records.under('refund_items', line).reduce((sum, { data }) => sum + Number(data.quantity), 0);
}
