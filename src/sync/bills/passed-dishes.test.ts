/*
 * Checks when the staff are told of a dish that reached a bill too late to be paid or made part of
 * another one. `noteUnpaidDishes` gets the pulled answer before the tables change, the test then
 * writes the state that follows, and `followPassedDishes` decides from that whether a notice is
 * due. Called with an empty answer, it has only what was noted and what is stored to go by. One
 * test leaves out the noting and passes the answer straight to `followPassedDishes`.
 */
import { beforeEach, expect, test } from 'vitest';
import { execute } from '@/db/database';
import { newId } from '@/lib/uuid';
import { portionId } from '@/lib/order/portion-id';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { openTestDatabase } from '#test/database';
import { followPassedDishes, noteUnpaidDishes } from './passed-dishes';

/**
 * Shared by the cases, since the portion on the other bill derives its id from this one.
 */
const TEA = newId();
/**
 * Left open before the closing bracket, so that a case can add columns such as `cancelled` before
 * its values.
 */
const HERE = `INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal`;

beforeEach(async () => {
  await openTestDatabase();
  // Both bills are paid: a portion that stands on `lain` therefore counts as paid elsewhere.
  await execute(`INSERT INTO orders (id, local_order_number, order_type, status) VALUES
    ('nota', 'K1-1', 'takeaway', 'paid'), ('lain', 'K2-1', 'takeaway', 'paid')`);
});

// Each case gives the row that is stored after the dish was noted. The portion in the last one has
// the id that `portionId` derives for bill `lain`, which ties it to the tea on `nota`.
test.each([
  ['is told of', `${HERE}) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000)`, ['Menu belum masuk bill']],
  [
    'is nobody’s any more once it was called off',
    `${HERE}, cancelled, cancel_reason) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000, 1, 'Habis')`,
    [],
  ],
  [
    'is nobody’s any more once it was paid elsewhere',
    `${HERE}) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000),
      ('${portionId({ id: TEA, quantity: 1 }, [], 'lain')}', 'lain', 'Teh', 1, 5000, 5000)`,
    [],
  ],
])(
  'a dish that came too late for a payment, before the tablet was switched off, %s',
  async (_, meanwhile, notices) => {
    const order = { id: 'nota', status: 'paid', local_order_number: 'K1-1' };
    const dish = { id: TEA, order_id: 'nota', name: 'Teh', quantity: 1 };
    await noteUnpaidDishes({ orders: [order], order_items: [dish] });
    await execute(meanwhile);
    // The empty answer stands for the next start: the dish isn't brought again, so it has to be
    // found from what was noted.
    await followPassedDishes({});
    expect((await listKeptNotices()).map(({ judul }) => judul)).toEqual(notices);
  },
);

test.each([
  ['is told of', 'open', 1],
  ['isn’t due where the bill was called off with all that was on it', 'cancelled', 0],
])('a dish that others had ordered for a bill that was paid here %s', async (_, status, notices) => {
  // The payment here is still to be sent, while the server's copy says open or cancelled.
  await execute("UPDATE orders SET is_dirty = 1 WHERE id = 'nota'");
  const order = { id: 'nota', status, local_order_number: 'K1-1' };
  const dish = { id: TEA, order_id: 'nota', name: 'Teh', quantity: 1 };
  await followPassedDishes({ orders: [order], order_items: [dish] });
  // From here on the payment counts as sent. The notices are counted after both calls, so a single
  // one also means that the second call didn't repeat it.
  await execute('UPDATE orders SET is_dirty = 0');
  await followPassedDishes({});
  expect(await listKeptNotices()).toHaveLength(notices);
});

/**
 * What `nota_pusat` keeps of a change made on this tablet: the status was open before. The case
 * with `{}` has the same bill without that trace, and so the notice is left to the tablet that
 * joined it.
 */
const ENDED_HERE = { status: { sebelum: ['open'], pada: '2026-03-07T05:00:00.000Z' } };

test.each([
  [
    'is told of where that was done',
    ENDED_HERE,
    'cancelled',
    [/^2× Teh untuk Budi dipesan saat bill-nya digabung ke nota K2-1 di sini\. Masukkan lagi/],
  ],
  ['isn’t told of by others', {}, 'cancelled', []],
  ['is nobody’s any more once it was paid with the bill', ENDED_HERE, 'paid', []],
])(
  'what the server has had for a bill that was just joined to another %s',
  async (_, ubahan, status, notices) => {
    // The bill was ended here by joining it to K2-1, and the notice has to name that number, which
    // stands in `void_reason`.
    await execute(`UPDATE orders SET status = 'cancelled', void_reason = 'Digabung ke nota K2-1' WHERE id = 'nota';
      INSERT INTO nota_pusat (order_id, isi, ubahan)
        VALUES ('nota', '{"status":"cancelled"}', '${JSON.stringify(ubahan)}')`);
    // The server hasn't heard of the joining: its copy is still open and has two teas that the
    // tablet didn't have when it joined the bills.
    const order = { id: 'nota', status: 'open', local_order_number: 'K1-1', customer_name: 'Budi' };
    const dish = { id: TEA, order_id: 'nota', name: 'Teh', quantity: 2 };
    await noteUnpaidDishes({ orders: [order], order_items: [dish] });
    // Written only after the noting, as an answer would be. The bill stays cancelled, or becomes
    // paid with the dish on it, and then nothing is due any more.
    await execute(
      `${HERE}) VALUES ('${TEA}', 'nota', 'Teh', 2, 5000, 10000); UPDATE orders SET status = '${status}' WHERE id = 'nota'`,
    );
    await followPassedDishes({});
    // The pattern is tied to the start of the text, so quantity, dish and guest have to come
    // first. An empty list demands that there is no notice at all.
    expect((await listKeptNotices()).map(({ pesan }) => pesan)).toEqual(
      notices.map((text) => expect.stringMatching(text)),
    );
  },
);
