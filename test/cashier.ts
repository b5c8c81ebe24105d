/*
 * Takes the part of a cashier without any screens: it fills the stores that the app reads, then
 * hands the cart to the app's own services for bills and payments. startSale must run first,
 * because the others read what it leaves in the stores. The counter that it returns gives
 * shownBill and payCart the outlet, seller and shift, while the cart comes from its store at the
 * moment of the call.
 */
import { getFirst } from '@/db/database';
import type { Role } from '@/lib/people/hak-akses';
import { saveBillFromCart, type BuyerOverride, type SavedBill } from '@/services/bills/save-bill';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { cartTotals } from '@/services/order/bill/cart-content';
import {
  processPayment,
  type EnteredDebtor,
  type PaidOrder,
  type PaymentInput,
  type ShownBill,
} from '@/services/payment/process-payment';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore, type Cart } from '@/stores/cart.store';
import { openTestDatabase } from './database';
import { cartOf, openCounter, type Counter } from './sale';

/** A cashier signed in at the sample business's counter, with one line in the cart for each quantity. */
export async function startSale(
  quantities: readonly number[],
  buyer: Partial<Cart>,
  role: Role = 'owner',
): Promise<Counter> {
  // Comes first, since the user, the shift and the app store below are read from this database.
  await openTestDatabase({ sample: true });
  const counter = await openCounter(100_000, role);
  const { seller, levelId: priceLevelId, outlet } = counter;
  await useAppStore.getState().hydrateFromDb();
  useAuthStore.setState({
    currentUser: await getFirst('SELECT * FROM users WHERE id = ?', [seller]),
    // Another test may have left those of somebody else.
    permissions: null,
  });
  useActiveShiftStore.setState({ activeShift: await getOpenShiftOfUser(seller, outlet.id) });
  // The store outlives a test and setState only merges, so without this a field that isn't set
  // below would keep its earlier value.
  useCartStore.getState().clearCart();
  const items = await cartOf(...quantities);
  // The buyer is spread last and may therefore replace the order type, the price level or even the
  // items.
  useCartStore.setState({ items, orderType: 'takeaway', priceLevelId, ...buyer });
  return counter;
}

/** "Bayar Nanti", as whoever is signed in would tap it. */
export function keepCart(buyer?: BuyerOverride): Promise<SavedBill> {
  // Needs an outlet and a signed-in user in the stores, whereas a missing shift is passed on as
  // null.
  const { outlet } = useAppStore.getState();
  const user = useAuthStore.getState().currentUser;
  const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
  return saveBillFromCart({ cart: useCartStore.getState(), outlet: outlet!, user: user!, shiftId, buyer });
}

/**
 * Compared with nothing: it is simply a debtor form left blank, for sales in which nobody owes.
 */
export const NOBODY: EnteredDebtor = { customerId: null, name: '', phone: '', due: '' };

/** What the checkout shows of the cart. */
export function shownBill({ outlet, seller, shiftId }: Counter, debtor = NOBODY): ShownBill {
  const cart = useCartStore.getState();
  const totals = cartTotals(cart, outlet);
  // With no deposit and no tip, what is to be paid equals the total.
  const sale = { cart, outletId: outlet.id, userId: seller, shiftId, totals, toPay: totals.total };
  return { ...sale, deposit: 0, tip: 0, tippedId: null, debtor };
}

/** Pays that, with exactly enough. */
export function payCart(
  counter: Counter,
  input: PaymentInput = { method: 'cash' },
  debtor = NOBODY,
  onStored?: () => Promise<void>,
): Promise<PaidOrder> {
  const bill = shownBill(counter, debtor);
  // The input is spread after the exact amount, so a test can pay otherwise: for a bill of 20,000,
  // { method: 'cash' } hands over 20,000, but an input with received: 50,000 hands over 50,000.
  return processPayment(bill, { received: bill.toPay, ...input }, onStored);
}
