import { expect, onTestFinished, test, vi } from 'vitest';
import { getFirst, run } from '@/db/database';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { useCartStore } from './cart.store';
import { onceSettled } from './once-settled';

const cart = () => useCartStore.getState();

test('a saved bill waits for its money though its cashier lets go of it, until anybody closes it', async () => {
  await openTestDatabase({ sample: true });
  const { payment: _, ...bill } = cashSale(await openCounter(), await cartOf(2, 1));
  const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  const tell = vi.fn<() => void>();
  onTestFinished(onceSettled(cart(), tell));
  cart().clearCart();
  await run("UPDATE orders SET notes = 'Alergi kacang'");
  // It looks before this is read.
  await getFirst('SELECT 1');
  expect(tell).not.toHaveBeenCalled();
  await run("UPDATE orders SET status = 'paid'");
  await vi.waitFor(() => expect(tell).toHaveBeenCalled());
});

test('a new sale is settled once the cart is another’s', () => {
  const tell = vi.fn<() => void>();
  onTestFinished(onceSettled(cart(), tell));
  cart().setNotes('Alergi kacang');
  expect(tell).not.toHaveBeenCalled();
  cart().clearCart();
  expect(tell).toHaveBeenCalled();
});
