import type { Counter } from '#test/sale';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { CartLine } from '@/lib/order/cart-line';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import type { PaymentInput } from '@/services/payment/process-payment';
import type { Cart } from '@/stores/cart.store';
import type { Bills, Hand } from './pairs/hand';
import type { App } from './program';

const TAKEAWAY = { orderType: 'takeaway', tableId: null } as const;
const NOBODY = { customerId: null, name: '', phone: '', due: '' };

/** Opens a saved bill as the checkout does, and tells what it asks for it. */
export async function openCheckout(app: App, orderId: string): Promise<OrderTotals> {
  app.useCartStore.getState().clearCart();
  app.useCartStore.getState().hydrateFromOrder(await app.resumeOrderToCart(orderId));
  const cart = app.useCartStore.getState();
  const tariff = app.cartTariff(cart, app.useAppStore.getState().outlet!);
  return app.calculateOrderTotals(cart.items, tariff, cart.orderDiscount ? [cart.orderDiscount] : []);
}

/** Pays what the checkout has open, with exactly enough. */
export async function payAtCheckout(
  app: App,
  { outlet, owner, shiftId }: Counter,
  totals: OrderTotals,
  input: PaymentInput = { method: 'cash' },
  debtor = NOBODY,
): Promise<void> {
  const shown = { deposit: 0, tip: 0, tippedId: null, debtor };
  const cart = app.useCartStore.getState();
  await app.processPayment(
    { ...shown, cart, outletId: outlet.id, userId: owner, shiftId, totals, toPay: totals.total },
    { received: totals.total, ...input },
  );
}

/** Saves what is in the cart, to be paid later. */
export async function saveCart(
  app: App,
  { owner, shiftId }: Pick<Counter, 'owner' | 'shiftId'>,
  cancellation?: ItemCancellation,
): Promise<string> {
  const { orderId } = await app.saveBillFromCart({
    cart: app.useCartStore.getState(),
    outlet: app.useAppStore.getState().outlet!,
    user: { id: owner, role: 'owner' },
    shiftId,
    cancellation,
  });
  return orderId;
}

/** One of the two guests whose bills everybody knows orders something. Players have it brought to where they play. */
export async function openBillOf(
  guest: keyof Bills,
  { tablet: { app }, counter, book, bills, gameId }: Hand,
  items: readonly CartLine[],
  entries: Partial<Cart> = {},
): Promise<void> {
  const arena = guest === 'budi' && gameId ? { sesiId: gameId, meja: 'Meja 1' } : null;
  const cart = { ...entries, ...(arena && TAKEAWAY), items };
  app.useCartStore.getState().clearCart();
  app.useCartStore.setState({
    customerName: guest === 'budi' ? 'Budi' : 'Ani',
    priceLevelId: counter.levelId,
    ...TAKEAWAY,
    ...cart,
    modeTambah: arena && { nama: arena.meja, kembali: '', arena },
  });
  bills[guest] = await saveCart(app, counter);
  for (const { menu_item_id, quantity } of items) book.add('ordered', menu_item_id, quantity);
  app.useCartStore.getState().clearCart();
}
