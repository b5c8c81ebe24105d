import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { query } from '@/db/database';
import { markLineServed } from '@/services/kitchen/kitchen-marks';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { readDroppedDish } from './dropped-dish';
import { tolakBarang } from './reject-item';

beforeEach(() => openTestDatabase({ sample: true }));

test('nobody looks for a dish that was refused or called off as if it were made', async () => {
  const counter = await openCounter();
  const sale = cashSale(counter, await cartOf(1, 1, 1), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const rows = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
  const [refused, served, left] = rows.map(({ id }) => id) as [string, string, string];
  const userId = counter.owner;
  await tolakBarang(refused, 'Menu habis', { userId });
  await markLineServed(served);
  const told = () => Promise.all([refused, served, left].map(readDroppedDish));
  expect(await told()).toEqual(['ditolak', null, null]);
  await cancelOrder({ orderId, userId, reason: 'Tamu pergi', approvedBy: null });
  expect((await told())[2]).toBe('dibatalkan');
});
