/*
 * Checks how orders are numbered per device and local day, how a taken number is replaced, and how
 * a receipt gets its address. The numbering cases store orders with chosen numbers and ask for the
 * next one; the collision case runs the real ways of saving and lets another order slip in
 * between.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { formatOrderNumber } from '@/lib/order/order-number';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { saveOrderOpen } from './keep-bill';
import {
  digitalReceiptUrl,
  newReceiptCode,
  nextDailySequence,
  nextOrderNumber,
  nomorUlangNota,
} from './order-number';
import { saveOrder } from '@/services/order/pay/save-paid';

beforeEach(() => openTestDatabase({ sample: true }));

// 23:30 in London is 06:30 of the next day at the counter.
const MORNING = '2026-01-05T23:30:00.000Z';

// The highest number counts, not the last stored or the number of rows. After 9999 the number
// grows to five digits, and 10000 must beat 9999, which it wouldn't if compared as text. In the
// last case another day, T2, T10 and an ending that isn't a number all leave T1 at 1.
test.each([
  [[], 1],
  [['T1-20260106-0001', 'T1-20260106-0007', 'T1-20260106-0002'], 8],
  [['T1-20260106-9999'], 10_000],
  [['T1-20260106-10000', 'T1-20260106-9999'], 10_001],
  [['T1-20260105-0004', 'T2-20260106-0005', 'T10-20260106-0006', 'T1-20260106-x'], 1],
])('after %j comes %i', async (numbers, next) => {
  await store(...numbers);
  const sequence = await nextDailySequence('T1', MORNING);
  expect(sequence).toBe(next);
  expect(formatOrderNumber({ deviceCode: 'T1', date: MORNING, sequence })).toBe(
    `T1-20260106-${String(next).padStart(4, '0')}`,
  );
});

test('a number that was taken is replaced by the next of its own day', async () => {
  await store('T3-20260106-0001', 'T3-20260106-0004', 'lama');
  expect(await nomorUlangNota('T3-20260106-0001')).toBe('T3-20260106-0005');
  // Without a device code in the old number, the single-device code is used, and the day comes
  // from created_at.
  expect(await nomorUlangNota('lama')).toBe('T1-20260106-0001');
  expect(await nomorUlangNota('hilang')).toBeNull();
  expect(await getFirst("SELECT is_dirty, created_at FROM orders WHERE id = 'lama'")).toEqual({
    is_dirty: 1,
    created_at: MORNING,
  });
});

test.each(['a sale', 'a bill', 'a part of a bill'])(
  '%s gets the next number when another order takes its own',
  async (kind) => {
    const counter = await openCounter();
    const sale = cashSale(counter, await cartOf(1, 1), { customerName: 'Ratna' });
    const keep = async () => (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
    const orderId = await keep();
    await adoptOrderForKitchen(orderId);
    const [line] = await bacaBarisPisah(orderId);
    // This is the number the coming save would pick by itself, so the order landing first forces
    // it to choose again.
    const number = await nextOrderNumber(query);
    landBeforeNextChange(`INSERT INTO orders (id, local_order_number, order_type)
      VALUES ('lain', '${number}', 'takeaway')`);
    if (kind === 'a sale') await saveOrder(sale);
    else if (kind === 'a bill') await keep();
    else await pisahNotaTerbuka(orderId, [{ id: line!.id, jumlah: 1 }], counter.owner);
    const numbered = await query('SELECT DISTINCT local_order_number FROM orders');
    // The first bill, the order that slipped in and the newly saved one: a reused number would
    // leave only two.
    expect(numbered).toHaveLength(3);
  },
);

test('a paid order has an address for its receipt', async () => {
  await saveOrder(cashSale(await openCounter(), await cartOf(1)));
  const { code } = (await getFirst<{ code: string }>('SELECT struk_kode AS code FROM orders'))!;
  // Spaces around the origin and slashes at its end are dropped; a code cut to 11 characters fails
  // the pattern of 12 and gives null.
  expect(digitalReceiptUrl(' https://sorvena.id// ', code)).toBe(`https://sorvena.id/s/${code}`);
  expect([digitalReceiptUrl('', code), digitalReceiptUrl('https://sorvena.id', code.slice(1))]).toEqual([
    null,
    null,
  ]);
  expect(new Set(Array.from({ length: 100 }, newReceiptCode)).size).toBe(100);
});

/**
 * The number doubles as the order's id, so a test can pass it straight to nomorUlangNota. Rows
 * start with is_dirty 0, which lets the renumbering show that it sets the flag.
 */
function store(...numbers: string[]): Promise<void> {
  return runBatch(
    numbers.map((number) =>
      insertQuietly('orders', {
        id: number,
        local_order_number: number,
        order_type: 'takeaway',
        created_at: MORNING,
        is_dirty: 0,
      }),
    ),
  );
}
