import { beforeEach, expect, test } from 'vitest';
import { getFirst } from '@/db/database';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { useAuthStore } from './auth.store';
import { leaveCart } from './cart-leave';
import { useCartStore, type Cart } from './cart.store';

const cart = () => useCartStore.getState();

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  const { payment: _, ...bill } = cashSale(await openCounter(), await cartOf(2, 1));
  const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  cart().clearCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
});

const addOne = ({ addItem, items }: Cart) => addItem({ ...items[0]!, quantity: 1 });
const beginAdding = ({ setModeTambah }: Cart) => setModeTambah({ nama: 'Meja 1', kembali: '/floor' });

test.each<[string, (cart: Cart) => void, 'stays' | 'goes']>([
  ['an untouched bill', () => {}, 'goes'],
  ['a bill with a note', ({ setNotes }) => setNotes('Alergi kacang'), 'stays'],
  ['a bill for another name', ({ setCustomer }) => setCustomer({ customerName: 'Budi' }), 'stays'],
  ['a bill at another table', ({ setTable }) => setTable('meja-2'), 'stays'],
  ['a bill with one more unit', addOne, 'stays'],
  ['a bill with one unit less', ({ updateQty, items }) => updateQty(items[0]!.line_id, 1), 'stays'],
  ['a bill without one of its lines', ({ removeItem, items }) => removeItem(items[0]!.line_id), 'stays'],
  ['adding nothing to a bill', beginAdding, 'goes'],
  ['adding something to a bill', (now) => [addOne(now), beginAdding(now)], 'stays'],
  ['a new sale', (now) => [now.clearCart(), addOne(now)], 'stays'],
])('%s', (_, change, expected) => {
  change(cart());
  leaveCart();
  expect(cart().items.length > 0 ? 'stays' : 'goes').toBe(expected);
});

test('a bill that somebody has left open is not there for the next to sign in', async () => {
  useAuthStore.setState({ currentUser: await getFirst('SELECT * FROM users') });
  useAuthStore.getState().logout();
  expect(cart()).toMatchObject({ items: [], currentOrderId: null });
});
