import { calculateOrderTotals, type OrderTotals, type Tariff } from '@/lib/money/order-totals';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { OrderType } from '@/lib/order/order-values';
import type { Approval } from '@/lib/people/approval';
import type { ResumedOrder } from './resume-order';
import type { PriceMember } from '@/services/order/price/sale-rules';
import type { LockedTariff, SavedTariff } from '@/services/order/price/tariff';

/** What people fill in on a bill beside its dishes, wherever that is kept, compared or brought up to date. */
export interface BillEntries {
  orderType: OrderType;
  tableId: string | null;
  customerName: string;
  customerPhone: string;
  customerAddress: string;
  customerId: string | null;
  notes: string;
  deliveryFee: number;
  /** What the bill was stored with for its member; one who is found at the checkout pays with theirs instead. */
  memberDiscount: number;
  loyaltyMemberId: string | null;
}

export const NO_ENTRIES: Readonly<BillEntries> = {
  orderType: 'dine_in',
  tableId: null,
  customerName: '',
  customerPhone: '',
  customerAddress: '',
  customerId: null,
  notes: '',
  deliveryFee: 0,
  memberDiscount: 0,
  loyaltyMemberId: null,
};

export const ENTRY_NAMES = Object.keys(NO_ENTRIES) as readonly (keyof BillEntries)[];

/** Only those of a cart, which holds more. */
export function entriesOf(cart: BillEntries): BillEntries {
  return Object.fromEntries(ENTRY_NAMES.map((name) => [name, cart[name]])) as unknown as BillEntries;
}

/** What a cart hands over to be kept or paid: a new sale's, or a saved bill's. */
export interface CartContent extends BillEntries {
  items: readonly CartLine[];
  deliveryPartnerId: string | null;
  priceLevelId: string | null;
  priceLevelApprovedBy: Approval | null;
  priceLevelApprovedFor: string | null;
  memberHarga: PriceMember | null;
  /**
   * Under which a new sale will be stored. The server keeps its stock by that from the first question on, and can't
   * be told otherwise.
   */
  saleId: string;
  /** The saved bill that the cart edits. */
  currentOrderId: string | null;
  /** That bill as it was when the cart took it. */
  savedBill: ResumedOrder | null;
  /** Whose order it is, where they have booked. */
  reservationId: string | null;
  /** The booked guests whose order it isn't, as somebody has said. */
  strangersTo: readonly string[];
  /** While set, nothing that changes the price may change. */
  kunciHarga: LockedTariff | null;
  tarifTersimpan: SavedTariff | null;
  orderDiscount: AppliedDiscount | null;
  /** Ids of the discount rows that the cart shows. */
  potonganDimuat: readonly string[];
}

/** An approval holds only for the user to whom it was given. */
export function priceLevelApprover(
  { priceLevelApprovedBy, priceLevelApprovedFor }: CartContent,
  userId: string | null | undefined,
): Approval | null {
  return priceLevelApprovedBy && userId && priceLevelApprovedFor === userId ? priceLevelApprovedBy : null;
}

/** The tariff that prices the cart: a bill keeps what it was saved with, a new sale takes the outlet's. */
export function cartTariff<Outlet extends Tariff | null>(
  cart: Pick<CartContent, 'kunciHarga' | 'tarifTersimpan'>,
  outlet: Outlet,
): Tariff | Outlet {
  return cart.kunciHarga ?? cart.tarifTersimpan ?? outlet;
}

/** What the cart comes to, as it is stored and as every list then has it. */
export function cartTotals(
  cart: Pick<
    CartContent,
    'items' | 'orderDiscount' | 'kunciHarga' | 'tarifTersimpan' | 'memberDiscount' | 'deliveryFee'
  >,
  outlet: Tariff,
): OrderTotals {
  const { items, orderDiscount, memberDiscount, deliveryFee } = cart;
  const discounts = orderDiscount ? [orderDiscount] : [];
  const goods = calculateOrderTotals(items, cartTariff(cart, outlet), discounts, memberDiscount);
  return { ...goods, total: goods.total + deliveryFee };
}

/** What a new order takes from its cart, whether it is paid at once or later. */
export function newOrderOf(cart: CartContent, userId: string) {
  const { reservationId, strangersTo, priceLevelId, memberHarga, items, orderDiscount } = cart;
  return {
    ...entriesOf(cart),
    reservationId,
    strangersTo,
    priceLevelId,
    priceLevelApprovedBy: priceLevelApprover(cart, userId),
    memberHarga,
    items,
    orderDiscount,
  };
}
