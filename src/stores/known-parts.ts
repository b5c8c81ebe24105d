import type { BillContent } from '@/services/order/price/price-bill';

/** The bill, with what hasn't changed as it is known already: whoever shows that needn't draw it again. */
export function withKnownParts<Bill extends BillContent>(bill: Bill, known: BillContent): Bill {
  const lines = new Map(known.items.map((line) => [line.line_id, line]));
  const items = bill.items.map((line) => {
    const before = lines.get(line.line_id) ?? null;
    return unlessSame({ ...line, discount: unlessSame(line.discount, before?.discount) }, before);
  });
  const isSameList =
    items.length === known.items.length && items.every((line, at) => line === known.items[at]);
  return {
    ...bill,
    items: isSameList ? known.items : items,
    orderDiscount: unlessSame(bill.orderDiscount, known.orderDiscount),
  };
}

function unlessSame<Part extends object | null>(part: Part, known: Part | null | undefined): Part {
  return part && known && isSame(part, known) ? known : part;
}

function isSame(one: object, other: object): boolean {
  const [ours, theirs] = [one, other] as readonly Record<string, unknown>[];
  for (const key in ours) if (ours[key] !== theirs![key]) return false;
  for (const key in theirs) if (!(key in ours!)) return false;
  return true;
}
