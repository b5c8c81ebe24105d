import type { Counter } from '#test/sale';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { PaymentInput } from '@/services/payment/process-payment';
import type { App } from './program';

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
