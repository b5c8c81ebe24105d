import { idsOfDish } from '@/lib/order/printed-dish';
import type { StoredBill } from '@/services/order/ground/stored-bill';

type Dishes = readonly { line_id: string }[];

/** A cart, and its bill as the cashier has last seen it. */
export interface SeenBill {
  items: Dishes;
  savedBill?: { items: Dishes } | null;
}

/**
 * Whether the cashier knows a line of the stored bill. What others have put there since, nobody here has taken off, and
 * nobody pays it.
 */
export function seenDishes({ items, savedBill }: SeenBill): (lineId: string) => boolean {
  if (!savedBill) return () => true;
  const seen = new Set([...savedBill.items, ...items].flatMap(({ line_id }) => idsOfDish(line_id)));
  return (lineId) => seen.has(lineId);
}

/** The stored bill as the cashier knows it; the very same where nothing has come. */
export function asSeen<Bill extends Pick<StoredBill, 'lines'>>(bill: Bill, cart: SeenBill): Bill {
  const isSeen = seenDishes(cart);
  const lines = bill.lines.filter(({ id, cancelled }) => cancelled === 1 || isSeen(id));
  return lines.length < bill.lines.length ? { ...bill, lines } : bill;
}
