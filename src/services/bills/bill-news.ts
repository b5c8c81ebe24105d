import { familyOf } from '@/lib/derived-id';
import { cartSignature } from '@/lib/order/cart-signature';
import type { CartLine } from '@/lib/order/cart-line';
import { givenByHand, storedOrderDiscountOn, withApprovalsOf } from '@/lib/order/discount';
import { billEntries, withEntriesOfBill } from '@/services/order/bill/bill-entries';
import type { CartContent } from '@/services/order/bill/cart-content';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { seenDishes } from '@/services/order/bill/seen-dishes';
import { getOrderOrFail } from '@/services/order/ground/order-row';
import { bacaIsiNota, type LoadedContent } from '@/services/order/ground/bill-content';
import { readOffers } from '@/services/order/price/offers';
import { priceBill, type BillContent } from '@/services/order/price/price-bill';

/**
 * The cart with what has become of the bill since it was opened: nobody has taken off what a sync has brought,
 * nor the discounts of another tablet.
 */
export async function withNewsOfBill<Cart extends CartContent>(cart: Cart): Promise<Cart> {
  const { currentOrderId: billId, savedBill } = cart;
  if (!billId || !savedBill) return cart;
  const stored = await bacaIsiNota(billId);
  const isSeen = seenDishes(cart);
  const isKnown = (id: string) => savedBill.potonganDimuat.includes(id);
  if (stored.items.every(({ line_id }) => isSeen(line_id)) && stored.potonganDimuat.every(isKnown)) {
    return cart;
  }
  return joined(cart, savedBill, { ...stored, hadiahDitarik: savedBill.hadiahDitarik }, false);
}

type SavedContent = LoadedContent & { hadiahDitarik: readonly CartLine[] };

/** What was changed here, on top of what others have made of the bill. */
async function joined<Cart extends CartContent>(
  cart: Cart,
  opened: SavedContent,
  stored: SavedContent,
  /** Guests have paid with the discount that was typed here. */
  hasPaid: boolean,
): Promise<Cart> {
  const [before, there] = [byId(opened), byId(stored)];
  const items = cart.items.map((line) => {
    const now = there.get(line.line_id);
    const isOurs = givenByHand(line.discount) !== givenByHand(before.get(line.line_id)?.discount);
    return now && !isOurs ? { ...line, discount: now.discount } : line;
  });
  const isSeen = seenDishes(cart);
  const arrived = stored.items.filter(({ line_id }) => !isSeen(line_id));
  const given = givenByHand(opened.orderDiscount);
  const isOurs = givenByHand(cart.orderDiscount) !== given;
  if (isOurs && !hasPaid && givenByHand(stored.orderDiscount) !== given) {
    throw new Error(
      'Diskon nota ini sudah diubah di tablet lain. Hapus diskon yang diketik di sini, lalu coba lagi.',
    );
  }
  const bill = {
    ...cart,
    items: [...items, ...arrived],
    orderDiscount: isOurs ? cart.orderDiscount : stored.orderDiscount,
    saved: stored,
  };
  const potonganDimuat = [...cart.potonganDimuat, ...stored.potonganDimuat];
  return { ...cart, ...priceBill(bill, await readOffers(), new Date()), potonganDimuat };
}

/**
 * The lines of a changed cart that can still be paid. What has left the bill meanwhile, or a portion of it, isn't paid
 * here; what was taken off here and there alike was taken off once.
 */
function stillOnBill(cart: CartContent, opened: LoadedContent, stored: LoadedContent): CartLine[] {
  const [before, there] = [byId(opened), byId(stored)];
  // What is left of a dish that was divided stands in a row of its own.
  const rest = stored.items.filter(({ line_id }) => !before.has(line_id));
  const takeRest = (lineId: string) => {
    const at = rest.findIndex(({ line_id }) => familyOf(line_id) === familyOf(lineId));
    return at < 0 ? undefined : rest.splice(at, 1)[0];
  };
  return cart.items.flatMap((line) => {
    const known = before.get(line.line_id);
    if (!known) return line;
    const now = there.get(line.line_id) ?? takeRest(line.line_id);
    if (!now) return [];
    const kept = { ...line, line_id: now.line_id, jumlah_tersimpan: now.quantity };
    // What is weighed may have become more here.
    if (now.quantity === known.quantity) return kept;
    const isChanged = line.quantity !== known.quantity;
    return { ...kept, quantity: isChanged ? Math.min(line.quantity, now.quantity) : now.quantity };
  });
}

const byId = ({ items }: LoadedContent) => new Map(items.map((line) => [line.line_id, line]));

/** The cart as it is to be paid, once a sync has changed what its bill costs; nothing when it hasn't. */
export async function changedSinceOpened<Cart extends CartContent>(
  cart: Cart,
  /** Lines that have come, and that the cashier doesn't want on this bill. */
  refused: ReadonlySet<string>,
  hasPaid = false,
): Promise<Cart | null> {
  const { currentOrderId: billId, savedBill } = cart;
  if (!billId || !savedBill || cart.kunciHarga) return null;
  const costOf = ({ items, orderDiscount }: BillContent) =>
    cartSignature({
      items: items.map((line) => ({ ...line, notes: null, teknisi_id: null })),
      orderDiscount,
    });
  const { deliveryFee, memberDiscount } = billEntries(await getOrderOrFail(billId));
  const stored = wantedOf(await bacaIsiNota(billId), refused);
  const isSame =
    deliveryFee === savedBill.deliveryFee &&
    memberDiscount === savedBill.memberDiscount &&
    // Two that are larger than the bill take the same off it, until it grows.
    givenByHand(stored.orderDiscount) === givenByHand(savedBill.orderDiscount) &&
    costOf(stored) === costOf(savedBill);
  if (isSame) return null;
  const bill = withApprovalsOf(wantedOf(await resumeOrderToCart(billId), refused), cart);
  const current = await withEntriesOfBill(cart);
  if (cartSignature(cart) !== cartSignature(savedBill)) {
    const items = stillOnBill(current, savedBill, bill);
    return { ...(await joined({ ...current, items }, savedBill, bill, hasPaid)), savedBill: bill };
  }
  const { items, orderDiscount, potonganDimuat, hadiahDitarik } = bill;
  return { ...current, items, orderDiscount, potonganDimuat, hadiahDitarik, savedBill: bill };
}

/** The bill as if nobody had ordered what the cashier doesn't want on it. */
function wantedOf<Bill extends LoadedContent>(bill: Bill, refused: ReadonlySet<string>): Bill {
  const items = bill.items.filter(({ line_id }) => !refused.has(line_id));
  const { orderDiscount: given } = bill;
  return { ...bill, items, orderDiscount: given && storedOrderDiscountOn(items, given) };
}
