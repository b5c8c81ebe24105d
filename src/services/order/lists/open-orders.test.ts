import { beforeEach, expect, test } from 'vitest';
import { run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { listOpenOrders, openOrdersOfShift } from './open-orders';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

test('an order without a dish or an amount is nobody’s bill', async () => {
  await openBill();
  await run(`INSERT INTO orders (id, outlet_id, local_order_number, status, order_type, total)
    SELECT 'kosong', outlet_id, 'P-2', 'open', order_type, 0 FROM orders`);
  expect(await listOpenOrders(counter.outlet.id)).toHaveLength(1);
});

test('the next shift inherits what the last one left unpaid', async () => {
  const bill = await openBill();
  expect(await openOrdersOfShift(counter.outlet.id, 'berikutnya')).toEqual([]);
  await run("UPDATE shifts SET status = 'closed'");
  const inherited = await openOrdersOfShift(counter.outlet.id, 'berikutnya');
  expect(inherited.map(({ id, warisan }) => [id, warisan])).toEqual([[bill, 1]]);
});

async function openBill(): Promise<string> {
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1));
  return (await saveOrderOpen({ ...bill, deliveryPartnerId: null })).orderId;
}
