/*
 * Checks what the gate answers before a saved bill is paid, using a newly opened sample database
 * for each test. Bills are saved through the order service, then changed by SQL or by the services
 * for joining, marking and rejecting, and the gate is read again after each change. The last test
 * instead compares one gate with different states of the cart.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { query, run } from '@/db/database';
import { markLineReady } from '@/services/kitchen/kitchen-marks';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { satukanTagihan } from './bill-orders';
import { readPayGate, withoutTakenOff } from './pay-gate';
import { tolakBarang } from './reject-item';

let counter: Counter;
// The database has to be open before the counter, which the sales are then made at.
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

/**
 * Each quantity becomes a line of its own: `order(3, 1, 2)` saves a bill of three lines.
 */
async function order(...quantities: number[]): Promise<string> {
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna' });
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
}

test('a guest who ordered twice by phone pays once, and only what was made', async () => {
  // Saved one after the other, so `first` is the older order, the one that is expected to survive
  // the joining.
  const [first, second] = [await order(2), await order(1)];
  // Without a WHERE both orders land on the same guest bill, and its code 182 comes back as T-182.
  await run("UPDATE orders SET tagihan_tamu_id = 't', tagihan_kode = '182'");
  // Nothing is made yet, and only what is made is charged.
  const gate = await readPayGate(second);
  expect(gate).toMatchObject({ jenis: 'satukan', kode: 'T-182', orders: [{ total: 0 }, { total: 0 }] });

  const kept = await satukanTagihan(second, counter.owner);
  expect(kept).toBe(first);
  const [one, other] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [kept]);
  expect(await readPayGate(kept)).toMatchObject({
    jenis: 'belum',
    lines: [{ id: one!.id }, { id: other!.id }],
  });
  // One dish is made and the other rejected, so nothing waits any more, while a dish is still left
  // to pay for.
  await markLineReady(one!.id);
  await tolakBarang(other!.id, 'Menu habis', { userId: counter.owner });
  expect(await readPayGate(kept)).toEqual({ jenis: 'lolos' });
});

test('a bill without a dish that is left is not paid', async () => {
  const bill = await order(1);
  const [line] = await query<{ id: string }>('SELECT id FROM order_items');
  // With its only line rejected the bill is 'selesai' and not 'lolos', though nothing waits for
  // the kitchen in either case.
  await tolakBarang(line!.id, 'Menu habis', { userId: counter.owner });
  expect(await readPayGate(bill)).toEqual({ jenis: 'selesai' });
});

test('what the cashier has taken off the opened bill is no longer made, and what others have added since is asked about', async () => {
  const bill = await order(3, 1, 2);
  const gate = await readPayGate(bill);
  // Sorting by rowid gives the lines as they were inserted, so the names fit the quantities 3, 1
  // and 2.
  const [tea, cake, later] = (await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid')).map(
    ({ id }) => id,
  );
  // `later` is missing here, which makes it the dish that was added after the cashier opened the
  // bill.
  const opened = [
    { line_id: tea!, quantity: 3 },
    { line_id: cake!, quantity: 1 },
  ];
  const cart = { items: [{ line_id: tea!, quantity: 1 }], savedBill: { items: opened } };
  // Tea went from 3 to 1, so 2 come off and 1 still waits. The cake is gone from the cart and
  // drops out. `later` was not among the opened lines, so none of its 2 count as taken off.
  expect(withoutTakenOff(gate, cart)).toMatchObject({
    jenis: 'belum',
    lines: [
      { id: tea, quantity: 1 },
      { id: later, quantity: 2 },
    ],
  });
  // Once all three lines were opened and the cart is empty, everything was taken off and nothing
  // is left to ask about.
  expect(
    withoutTakenOff(gate, { items: [], savedBill: { items: [...opened, { line_id: later!, quantity: 2 }] } }),
  ).toEqual({ jenis: 'lolos' });
});
