/*
 * Gathers in one round of reads what is needed to judge a change to a saved bill, and guards the
 * manual discounts on bills from an earlier shift. The facts from readBillChange must be there
 * first, as jagaDiskonWarisan compares the cart with the stored bill and the rights in them.
 * Nothing is written here; a refusal is a thrown error.
 */
import { isByHand } from '@/lib/order/discount';
import type { Query } from '@/db/database';
import type { CartLine } from '@/lib/order/cart-line';
import { canCancelOrders } from '@/lib/people/hak-akses';
import { readCancellationFacts } from '@/services/accounts/rights/order-approval';
import { may, readPeople } from '@/services/accounts/rights/person';
import { readOwnPaper } from '@/services/kitchen/own-paper';
import { readPlace, type BillPlace, type PlaceFacts } from './bill-place';
import { addedDiscounts, type GivenDiscounts } from '@/services/order/price/discount-approvals';
import type { ItemCancellation, ItemCancellationRights } from '@/services/order/bill/item-cancellation';
import type { SaleFacts } from '@/services/order/ground/sale-facts';
import {
  readPortions,
  readStoredBill,
  type DivisibleBill,
  type StoredBill,
} from '@/services/order/ground/stored-bill';

/** The cart of a saved bill, as it changes or pays that bill. */
export interface BillChangeRequest extends Partial<BillPlace> {
  orderId: string;
  userId: string;
  items: readonly CartLine[];
  pembatalan?: ItemCancellation | null;
}

export interface BillChangeFacts {
  /** Its portions are read where the cart has fewer of them. */
  bill: DivisibleBill;
  place: PlaceFacts;
  rights: ItemCancellationRights;
  /** Whether this tablet prints new dishes of a category for the kitchen itself. */
  printsHere: (categoryId: string | null) => boolean;
}

export async function readBillChange(read: Query, request: BillChangeRequest): Promise<BillChangeFacts> {
  const { orderId, userId, items, tableId, pembatalan } = request;
  // A line without jumlah_tersimpan counts as new from its first portion. With 3 stored, a
  // quantity of 5 has new portions and one of 2 has none, and then the paper settings needn't be
  // read.
  const hasNewPortions = items.some(({ quantity, jumlah_tersimpan = 0 }) => quantity > jumlah_tersimpan);
  const approvedBy = pembatalan?.approvedBy;
  const [bill, place, rights, person, printsHere] = await Promise.all([
    readChanged(read, orderId, items),
    readPlace(read, orderId, tableId),
    readCancellationFacts(read, userId, { orderId }),
    readPeople(read, [approvedBy]),
    hasNewPortions ? readOwnPaper(read) : () => false,
  ]);
  return { bill, place, rights: { ...rights, approver: person(approvedBy) }, printsHere };
}

async function readChanged(read: Query, orderId: string, items: readonly CartLine[]): Promise<DivisibleBill> {
  const bill = await readStoredBill(read, orderId);
  const wanted = new Map(items.map(({ line_id, quantity }) => [line_id, quantity]));
  // A stored line that the cart doesn't hold falls back on its own quantity and so isn't reduced;
  // 2 left of a stored 5 is. Empty portions can therefore mean that they weren't read.
  const isReduced = bill.lines.some(({ id, quantity }) => (wanted.get(id) ?? quantity) < quantity);
  return { ...bill, portions: isReduced ? await readPortions(read, orderId) : [] };
}

/**
 * Without an order type there is no wanted place, even if a table is given, and moveBill then
 * leaves the bill where it is.
 */
export function wantedPlace({ orderType, tableId = null }: BillChangeRequest): BillPlace | null {
  return orderType ? { orderType, tableId } : null;
}

/** New manual discounts on what an earlier shift left stay with owners and managers. */
export function jagaDiskonWarisan(
  { person }: Pick<SaleFacts, 'person'>,
  { bill, rights }: BillChangeFacts,
  given: Omit<GivenDiscounts, 'userId'>,
): void {
  if (!rights.isInherited || addedDiscounts(bill, given).size === 0) return;
  const { items, orderDiscount } = given;
  const manual = [...items.map((line) => line.discount), orderDiscount].filter(
    (discount) => discount?.source === 'manual',
  );
  const sum = manual.reduce((all, discount) => all + (discount?.amount ?? 0), 0);
  // The sums of the whole bill are compared, so 5000 stored as one discount may become 3000 and
  // 2000. The 0.01 keeps fractions lost in adding from counting as a rise.
  if (sum <= storedManualDiscounts(bill) + 0.01) return;
  // One person with the right to cancel orders is enough, be it the one changing the bill or an
  // approver named on a manual discount.
  const people = [rights.person, ...manual.map((discount) => person(discount?.approved_by))];
  if (people.some((one) => may(one, canCancelOrders))) return;
  throw new Error('Diskon manual pada pesanan dari shift sebelumnya hanya bisa ditambah owner atau manajer.');
}

/** A discount that came without a row of its own counts as given by hand, as it does in the cart. */
function storedManualDiscounts({ lines, discounts }: StoredBill): number {
  // Lines with a discount row are left out of the bare ones, or their amount would count twice. A
  // bare line of 2000 and a manual row of 3000 give 5000.
  const withRow = new Set(discounts.map((row) => row.order_item_id));
  const bare = lines.filter((row) => row.cancelled !== 1 && !withRow.has(row.id));
  const byHand = discounts.filter(isByHand);
  return (
    bare.reduce((sum, row) => sum + row.discount_amount, 0) + byHand.reduce((sum, row) => sum + row.amount, 0)
  );
}
