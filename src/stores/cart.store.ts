/*
 * Keeps what is being sold, for whom and at what price, in one store whose amounts follow its
 * content. An action hands its change to the inner `set`, where `priced` decides whether the bill
 * must be worked out again and `pricedNow` does so with the current offers and time. Loading a
 * bill and taking news of it write through `store` instead, so the amounts stay as they came.
 * While `kunciHarga` is set, the actions that could alter a price do nothing. When the last line
 * of a new sale goes, `withItems` starts the next one, and a change of the offers reprices
 * whatever is in the cart.
 */
import type { OrderType } from '@/lib/order/order-values';
import { create } from 'zustand';
import {
  isSavedLine,
  unitPriceWithModifiers,
  type AppliedDiscount,
  type CartLine,
  type ChosenModifier,
} from '@/lib/order/cart-line';
import { withDiscountsAllowed } from '@/lib/order/discount';
import { isSameDish, raisedLinesApart } from '@/lib/order/raised-lines';
import { memberBase } from '@/lib/money/order-totals';
import { computeLoyaltyDiscount } from '@/lib/people/loyalty-rules';
import type { Approval } from '@/lib/people/approval';
import { pathOf } from '@/lib/shell/screens';
import { newId } from '@/lib/uuid';
import { withBetterDiscount, type MemberBenefits } from '@/services/customers/member-benefits';
import { entriesOf, NO_ENTRIES, type CartContent } from '@/services/order/bill/cart-content';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { priceBill, type BillContent } from '@/services/order/price/price-bill';
import type { EnteredDebtor } from '@/services/payment/process-payment';
import type { PriceMember } from '@/services/order/price/sale-rules';
import { withKnownParts } from './known-parts';
import { useOffers } from './offers.store';

/** The member whose membership unlocks a price level. */
export type CartPriceMember = PriceMember & { hp: string };

/** Extra items for a bill that is already saved. */
export interface AddMode {
  nama: string;
  /** Where the cashier returns to. */
  kembali: string;
  arena?: { sesiId: string; meja: string };
}

/**
 * What a screen knows about a dish before it is in the cart. `withLineAdded` gives it an id and
 * its price with modifiers, and fills in what is left out: quantity 1, or 0 where `satuan` is set,
 * and 1 for both tax and service.
 */
export interface NewCartLine {
  menu_item_id: string;
  variant_id: string | null;
  name: string;
  base_unit_price: number;
  modifiers: ChosenModifier[];
  quantity?: number;
  notes?: string | null;
  is_taxable?: number | null;
  is_service_charged?: number | null;
  satuan?: string | null;
}

/** What is typed at the checkout about the money of this sale. */
interface PaymentEntries {
  /** Digits, as typed. */
  tip: string;
  /** Who gets it; nobody means the drawer. */
  waiterId: string | null;
  /** Null for whom the sale is made out to. */
  debtor: EnteredDebtor | null;
}

/**
 * A field added here needs a starting value in `freshCart`. It then ends with the sale, unless
 * `nextSale` or `withItems` carries it over.
 */
interface CartFields extends CartContent, PaymentEntries {
  /** The line to highlight; `ke` rises with every add. */
  sorotBaris: { lineId: string; ke: number } | null;
  memberHarga: CartPriceMember | null;
  /**
   * True from loading a bill until the next sale. It keeps an emptied bill from turning into a new
   * sale, and makes the next sale return to `ownLevelId`.
   */
  isResumed: boolean;
  /** Whose the prices are: a partner's or a member's end with the sale. */
  pricesOf: 'partner' | 'member' | null;
  /** The price level of the sales before a bill was opened, to which the next one returns. */
  ownLevelId: string | null;
  modeTambah: AddMode | null;
  splitCount: number;
  /** Promotions whose gift or discount the cashier removed. */
  declinedFreePromos: ReadonlySet<string>;
  hadiahDitarik: readonly CartLine[];
  loyaltyInfo: MemberBenefits | null;
  /**
   * Derived by `memberBenefits` from the lines, the order discount and the member. It is worked
   * out again with each pricing, so a value written by hand wouldn't last.
   */
  loyaltyDiscountAmount: number;
}

type CustomerFields = Pick<CartFields, 'customerName' | 'customerPhone' | 'customerAddress' | 'customerId'>;

/**
 * The actions return nothing, so a caller isn't told when the price lock has refused one.
 */
interface CartActions {
  addItem: (line: NewCartLine) => void;
  removeItem: (lineId: string) => void;
  updateQty: (lineId: string, quantity: number) => void;
  updateItemNote: (lineId: string, note: string) => void;
  clearCart: () => void;
  setMemberHarga: (member: CartPriceMember | null) => void;
  setOrderType: (orderType: OrderType) => void;
  setTable: (tableId: string | null) => void;
  /**
   * Leaving out the approval clears an earlier one, so it has to be passed with the level it
   * belongs to.
   */
  setPriceLevel: (levelId: string | null, approvedBy?: Approval | null, approvedFor?: string | null) => void;
  /**
   * Decides whether the level outlives the sale. `setPriceLevel` doesn't touch this, so a screen
   * that sets a partner's or member's level has to note it as well.
   */
  notePricesOf: (whose: CartFields['pricesOf']) => void;
  setDeliveryPartner: (partnerId: string | null) => void;
  setCustomer: (customer: Partial<CustomerFields>) => void;
  setNotes: (notes: string) => void;
  setDeliveryFee: (fee: number) => void;
  setCurrentOrderId: (orderId: string | null) => void;
  setReservationId: (reservationId: string | null) => void;
  /** Somebody has said that the order isn't that of these guests. */
  noteStrangers: (reservationIds: readonly string[]) => void;
  setSplitCount: (people: number) => void;
  enterPayment: (entries: Partial<PaymentEntries>) => void;
  hydrateFromOrder: (order: ResumedOrder) => void;
  /** The same cart, with what has become of its bill elsewhere. */
  takeNews: (cart: CartContent & { hadiahDitarik: readonly CartLine[] }) => void;
  setItemTeknisi: (lineId: string, technicianId: string | null) => void;
  setItemDiscount: (lineId: string, discount: AppliedDiscount) => void;
  clearItemDiscount: (lineId: string) => void;
  setOrderDiscount: (discount: AppliedDiscount | null) => void;
  clearOrderDiscount: () => void;
  /** Somebody has allowed the discounts that staff give, as they are now. */
  approveDiscounts: (by: Approval) => void;
  setModeTambah: (mode: AddMode | null) => void;
  setLoyaltyInfo: (member: MemberBenefits) => void;
  clearLoyalty: () => void;
  /** What isn't saved yet costs what it costs now. */
  reprice: () => void;
}

export type Cart = CartFields & CartActions;

/**
 * What may not happen while the prices are locked. The compiler refuses a name that is no action,
 * but it doesn't notice a new action that is missing here, and that one would stay open under the
 * lock.
 */
const LOCKED_ACTIONS = [
  'addItem',
  'removeItem',
  'updateQty',
  'setMemberHarga',
  'setOrderType',
  'setTable',
  'setPriceLevel',
  'setDeliveryPartner',
  'setDeliveryFee',
  'setReservationId',
  'setSplitCount',
  'setItemDiscount',
  'clearItemDiscount',
  'setOrderDiscount',
  'clearOrderDiscount',
  'setLoyaltyInfo',
  'clearLoyalty',
  'reprice',
] as const satisfies readonly (keyof CartActions)[];

/** Whose order it is, nobody has said. */
const NOBODYS = { reservationId: null, strangersTo: [] } satisfies Partial<CartFields>;

/**
 * A function and not a constant, because each sale needs an id and a set of declined promotions of
 * its own.
 */
const freshCart = (): CartFields => ({
  ...NO_ENTRIES,
  saleId: newId(),
  items: [],
  sorotBaris: null,
  deliveryPartnerId: null,
  priceLevelId: null,
  priceLevelApprovedBy: null,
  priceLevelApprovedFor: null,
  memberHarga: null,
  currentOrderId: null,
  ...NOBODYS,
  isResumed: false,
  savedBill: null,
  pricesOf: null,
  ownLevelId: null,
  modeTambah: null,
  kunciHarga: null,
  tarifTersimpan: null,
  splitCount: 1,
  tip: '',
  waiterId: null,
  debtor: null,
  orderDiscount: null,
  potonganDimuat: [],
  declinedFreePromos: new Set(),
  hadiahDitarik: [],
  loyaltyInfo: null,
  loyaltyDiscountAmount: 0,
});

/** The one cart of the tablet. */
export const useCartStore = create<Cart>()((store, get) => {
  /** Whatever changes the cart, it costs at once what it then costs. */
  const set = (change: Partial<CartFields> | ((cart: Cart) => Partial<CartFields>)) =>
    store((cart) => priced(cart, typeof change === 'function' ? change(cart) : change));
  // Replaces the one line and leaves the other objects as they are. The array is new even if no
  // line has this id, so pricing runs in either case.
  const changeLine = (lineId: string, change: (line: CartLine) => CartLine) =>
    set(({ items }) => ({ items: items.map((line) => (line.line_id === lineId ? change(line) : line)) }));

  const actions: CartActions = {
    addItem: (added) => set((cart) => withLineAdded(cart, added)),
    removeItem: (lineId) =>
      set((cart) => {
        // Taking off what a promotion added declines that promotion, so its id is looked up while
        // the line is still there.
        const promotion = cart.items.find((line) => line.line_id === lineId)?.added_by_promo;
        // `withItems` comes last: if this was the last line of a new sale, the empty set of the
        // next sale replaces the promotion just declined.
        return {
          ...(promotion ? { declinedFreePromos: new Set(cart.declinedFreePromos).add(promotion) } : {}),
          ...withItems(
            cart,
            cart.items.filter((line) => line.line_id !== lineId),
          ),
        };
      }),
    updateQty: (lineId, quantity) =>
      set((cart) => {
        // A negative quantity becomes 0, and lines at 0 are dropped in the next step.
        const typed = cart.items.map((line) =>
          line.line_id === lineId ? { ...line, quantity: Math.max(0, quantity) } : line,
        );
        const items = raisedLinesApart(typed.filter((line) => line.quantity > 0));
        // `includes` compares objects, so this finds an unsaved line that `raisedLinesApart` has
        // made or replaced. That is where the added units went, so it gets the highlight.
        const more = items.find((line) => !typed.includes(line) && !isSavedLine(line));
        return {
          ...withItems(cart, items),
          ...(more && { sorotBaris: { lineId: more.line_id, ke: (cart.sorotBaris?.ke ?? 0) + 1 } }),
        };
      }),
    updateItemNote: (lineId, note) => changeLine(lineId, (line) => ({ ...line, notes: note || null })),
    // Open under the price lock too. The next sale has no `kunciHarga`, so this is also a way out
    // of a locked bill.
    clearCart: () => set(nextSale),
    setMemberHarga: (memberHarga) => set({ memberHarga }),
    // Drops what the new order type has no use for. The reservation goes as well when guests
    // without a line leave the table, but stays with those who have ordered.
    setOrderType: (orderType) =>
      set(({ tableId, items, customerAddress, deliveryPartnerId, deliveryFee }) => ({
        orderType,
        tableId: orderType === 'dine_in' ? tableId : null,
        ...(orderType === 'dine_in' || items.length > 0 ? {} : NOBODYS),
        customerAddress: orderType === 'delivery' ? customerAddress : '',
        deliveryPartnerId: orderType === 'delivery' ? deliveryPartnerId : null,
        deliveryFee: orderType === 'delivery' ? deliveryFee : 0,
      })),
    // Guests who have ordered take what they have paid along to another table. Before that they are others there.
    setTable: (tableId) =>
      set(({ items, tableId: before }) => ({
        tableId,
        ...(tableId === before || items.length > 0 ? {} : NOBODYS),
      })),
    setPriceLevel: (priceLevelId, approvedBy = null, approvedFor = null) =>
      set({
        priceLevelId,
        priceLevelApprovedBy: approvedBy,
        priceLevelApprovedFor: approvedBy ? approvedFor : null,
      }),
    notePricesOf: (pricesOf) => set({ pricesOf }),
    setDeliveryPartner: (deliveryPartnerId) => set({ deliveryPartnerId }),
    setCustomer: (customer) =>
      set(({ customerId }) => {
        // Typing a name unlinks the customer.
        const unlinked = customer.customerName === undefined ? customerId : null;
        // A given id wins, even null. Name and id together link the customer, a name alone
        // unlinks, and a phone alone leaves the link as it was. The id stands after the spread so
        // that an undefined one can't erase it.
        return {
          ...customer,
          customerId: customer.customerId === undefined ? unlinked : customer.customerId,
        };
      }),
    setNotes: (notes) => set({ notes }),
    setDeliveryFee: (deliveryFee) => set({ deliveryFee }),
    setCurrentOrderId: (currentOrderId) => set({ currentOrderId }),
    // A reservation is either that of these guests or among those they are strangers to, so
    // setting one takes it off the other list. Null forgets both.
    setReservationId: (reservationId) =>
      set(({ strangersTo }) =>
        reservationId
          ? { reservationId, strangersTo: strangersTo.filter((id) => id !== reservationId) }
          : NOBODYS,
      ),
    // The counterpart of `setReservationId`: the current reservation is dropped if it is among
    // those named. The set keeps an id from being listed twice.
    noteStrangers: (reservationIds) =>
      set(({ reservationId, strangersTo }) => ({
        reservationId: reservationIds.includes(reservationId ?? '') ? null : reservationId,
        strangersTo: [...new Set([...strangersTo, ...reservationIds])],
      })),
    // Whole people and at least one: 2.7 becomes 2, and 0 becomes 1.
    setSplitCount: (people) => set({ splitCount: Math.max(1, Math.floor(people)) }),
    enterPayment: (entries) => set(entries),
    // Past `set`, so nothing is priced here. The bill's own fields come first and the lines after
    // them override; the number and who served stay available in `savedBill`.
    hydrateFromOrder: (savedBill) => {
      const { orderId: currentOrderId, number: _, servedBy: __, ...order } = savedBill;
      // As it was saved.
      store((cart) => ({
        ...order,
        currentOrderId,
        // Loaded anew, a bill's guests still don't want what they declined; those of another may.
        declinedFreePromos: cart.currentOrderId === currentOrderId ? cart.declinedFreePromos : new Set(),
        ownLevelId: nextLevelId(cart),
        pricesOf: null,
        // Its own are stored with it.
        strangersTo: [],
        savedBill,
        isResumed: true,
        sorotBaris: null,
        priceLevelApprovedBy: null,
        priceLevelApprovedFor: null,
        memberHarga: null,
        modeTambah: null,
        // Whoever was found at the checkout pays this one too, joined with another bill or divided.
        ...memberBenefits(order, order.kunciHarga ? null : cart.loyaltyInfo),
        splitCount: 1,
      }));
    },
    // Also past `set`. The member found in this cart stays, but the discount is worked out again
    // over the lines that came in.
    takeNews: ({ savedBill, items, orderDiscount, potonganDimuat, hadiahDitarik, ...cart }) => {
      const content = { ...entriesOf(cart), items, orderDiscount, potonganDimuat, hadiahDitarik };
      store(({ loyaltyInfo }) => ({
        ...content,
        savedBill,
        ...memberBenefits(content, loyaltyInfo),
      }));
    },
    setItemTeknisi: (lineId, technicianId) =>
      changeLine(lineId, (line) => ({ ...line, teknisi_id: technicianId || null })),
    setItemDiscount: (lineId, discount) => changeLine(lineId, (line) => ({ ...line, discount })),
    // Takes off what staff gave by hand; a discount from another source stays on the line.
    clearItemDiscount: (lineId) =>
      changeLine(lineId, (line) => (line.discount?.source === 'manual' ? { ...line, discount: null } : line)),
    setOrderDiscount: (orderDiscount) => set({ orderDiscount }),
    // Unlike `setOrderDiscount(null)`, this remembers a promotion as declined, so that the cart
    // knows the cashier didn't want it.
    clearOrderDiscount: () =>
      set(({ orderDiscount, declinedFreePromos }) => ({
        orderDiscount: null,
        declinedFreePromos:
          orderDiscount?.source === 'promo'
            ? new Set(declinedFreePromos).add(orderDiscount.promotion_id ?? '')
            : declinedFreePromos,
      })),
    approveDiscounts: (by) => set((cart) => withDiscountsAllowed(cart, by)),
    setModeTambah: (modeTambah) => set({ modeTambah }),
    setLoyaltyInfo: (loyaltyInfo) => set({ loyaltyInfo }),
    // The stored discount has to go too: without a member, `memberBenefits` falls back on
    // `memberDiscount` and the amount would return.
    clearLoyalty: () => set({ loyaltyInfo: null, memberDiscount: 0, loyaltyMemberId: null }),
    // Uses `store`, because `set` would find no field of the cart changed and skip the pricing.
    // Here it is the offers or the time that may have changed.
    reprice: () => store((cart) => pricedNow(cart)),
  };
  return { ...freshCart(), ...withPriceLock(actions, () => get().kunciHarga !== null) };
});

/**
 * The slash keeps out paths that merely begin alike: were the cashier at /a, then /a/b would count
 * and /ab wouldn't.
 */
export function isPosPath(path: string): boolean {
  const cashier = pathOf('cashier');
  return path === cashier || path.startsWith(`${cashier}/`);
}

/**
 * Wraps the listed actions so that they ask for the lock at each call. The wrapped ones are spread
 * last and replace the originals; the others pass through unchanged.
 */
function withPriceLock(actions: CartActions, isLocked: () => boolean): CartActions {
  const locked = Object.fromEntries(
    LOCKED_ACTIONS.map((name) => {
      const action = actions[name] as (...given: unknown[]) => void;
      return [name, (...given: unknown[]) => (isLocked() ? undefined : action(...given))];
    }),
  );
  return { ...actions, ...(locked as Partial<CartActions>) };
}

function withLineAdded(cart: Cart, added: NewCartLine): Partial<CartFields> {
  // With a unit the quantity may be a fraction, and one that is missing or negative counts as 0.
  // Without a unit it is at least 1.
  const quantity = added.satuan ? Math.max(0, added.quantity ?? 0) : Math.max(1, added.quantity ?? 1);
  if (quantity === 0) return {};
  const line: CartLine = {
    line_id: newId(),
    menu_item_id: added.menu_item_id,
    variant_id: added.variant_id,
    name: added.name,
    base_unit_price: added.base_unit_price,
    unit_price: unitPriceWithModifiers(added.base_unit_price, added.modifiers),
    quantity,
    satuan: added.satuan ?? null,
    modifiers: added.modifiers,
    notes: added.notes || null,
    discount: null,
    is_taxable: added.is_taxable ?? 1,
    is_service_charged: added.is_service_charged ?? 1,
    added_by_promo: null,
    teknisi_id: null,
  };
  // An equal line keeps its id, discount and place and just gains the quantity; the line built
  // above is then discarded.
  const equal = cart.items.find((other) => mayMerge(line, other));
  const items = equal
    ? cart.items.map((other) => (other === equal ? { ...other, quantity: other.quantity + quantity } : other))
    : [...cart.items, line];
  const lineId = (equal ?? line).line_id;
  return { items, sorotBaris: { lineId, ke: (cart.sorotBaris?.ke ?? 0) + 1 } };
}

/**
 * A saved line doesn't grow, so new units stand apart from what the bill already holds. A line
 * with a technician or a new line with a note stays by itself as well.
 */
function mayMerge(line: CartLine, other: CartLine): boolean {
  return !line.notes && !other.teknisi_id && !isSavedLine(other) && isSameDish(line, other);
}

/**
 * Order type and price level pass to the next sale, but not the approval given for that level.
 */
function nextSale(cart: CartFields): CartFields {
  return { ...freshCart(), orderType: cart.orderType, priceLevelId: nextLevelId(cart) };
}

/** That of the next sale. Null for the outlet's usual one, which the counter knows. */
function nextLevelId({ isResumed, ownLevelId, pricesOf, priceLevelId }: CartFields): string | null {
  // The level of the opened bill isn't handed on. As loading asks here too, opening a second bill
  // over the first still keeps the counter's level.
  if (isResumed) return ownLevelId;
  return pricesOf ? null : priceLevelId;
}

/**
 * A new sale whose last line goes starts anew: what was given to one guest isn't for the next. Where they sit
 * stays, with what they have paid for it beforehand, and so does who delivers: the line may have been a slip.
 */
function withItems(cart: Cart, items: readonly CartLine[]): Partial<CartFields> {
  const isKnownBill = cart.isResumed || cart.modeTambah !== null;
  // A cart that was empty already loses nothing. `pricedNow` comes through here with empty carts
  // as well, and without this check a name typed before the first dish would vanish when a price
  // level is chosen.
  if (items.length > 0 || cart.items.length === 0 || isKnownBill) return { items };
  const { tableId, reservationId, strangersTo, deliveryPartnerId } = cart;
  return { ...nextSale(cart), tableId, reservationId, strangersTo, deliveryPartnerId };
}

function priced(cart: Cart, change: Partial<CartFields>): Partial<CartFields> {
  const next = { ...cart, ...change };
  // Compares by identity, so a changed line counts only if it comes in a new array. Changing items
  // in place would leave the old prices standing.
  const isSame = PRICED_BY.every((field) => next[field] === cart[field]);
  // Asks for the lock in the state after the change, so clearing a locked bill is priced again.
  // The priced fields come last and replace those of the change, such as a percentage that came in
  // with amount 0.
  return isSame || next.kunciHarga ? change : { ...change, ...pricedNow(next) };
}

/**
 * A change in one of these sets off the pricing. Others, such as the notes or the split, leave the
 * amounts alone, so a field that should act on prices at once has to be added here.
 */
const PRICED_BY = ['items', 'orderDiscount', 'priceLevelId', 'loyaltyInfo', 'memberDiscount'] as const;

function pricedNow(cart: Cart): Partial<CartFields> {
  const { savedBill } = cart;
  const priced = priceBill({ ...cart, saved: savedBill }, useOffers.getState(), new Date());
  // Puts back the objects of the cart where pricing changed nothing, so that a screen needn't draw
  // those lines again.
  const bill = withKnownParts(priced, cart);
  // The member's discount is taken over the newly priced lines, not the old ones. `withItems`
  // comes last, so if pricing leaves no line in a new sale, the fields of the next sale win.
  return {
    ...bill,
    ...memberBenefits({ ...cart, ...bill }, cart.loyaltyInfo),
    ...withItems(cart, bill.items),
  };
}

function memberBenefits(
  { items, orderDiscount, memberDiscount }: BillContent & { memberDiscount: number },
  member: MemberBenefits | null,
): Pick<CartFields, 'loyaltyInfo' | 'loyaltyDiscountAmount'> {
  const base = memberBase(items, orderDiscount);
  // Without a member the stored discount holds, up to what there is: 5000 on a base of 3000 gives
  // 3000.
  if (!member) return { loyaltyInfo: null, loyaltyDiscountAmount: Math.min(base, memberDiscount) };
  // Chosen anew at each pricing, because a cap can make the birthday discount the better one on a
  // small bill and the everyday one on a larger.
  const loyaltyInfo = withBetterDiscount(member, base);
  const { activeDiscountPct: percent, activeDiscountCap: cap } = loyaltyInfo;
  return { loyaltyInfo, loyaltyDiscountAmount: computeLoyaltyDiscount(base, percent, cap) };
}

// Lasts as long as the module. With locked prices the call does nothing, so new offers don't reach
// such a bill.
useOffers.subscribe(() => useCartStore.getState().reprice());
