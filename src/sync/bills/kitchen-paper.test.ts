/*
 * Runs joinPulledBills against a test database and checks what the kitchen tables say afterwards.
 * Tests set up bills and print records, look up the pulled bills, let the pulled rows land where a
 * case needs it, and only then join; the lookup has to see the database as it was before. In
 * kot_tercetak stands how many portions count as told, in kot_nota which table does. Ids made by
 * portionId tie portions to the dish they were divided from, so that lines on several bills are
 * reckoned as one family.
 */
import { beforeEach, expect, test } from 'vitest';
import { execute, query, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertQuietly, updateRow, upsertRow } from '@/db/statements';
import { ALREADY_MOVED, mergeReason, splitReason } from '@/lib/order/move-reasons';
import { portionId } from '@/lib/order/portion-id';
import { newId } from '@/lib/uuid';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { openTestDatabase } from '#test/database';
import { joinPulledBills } from './join-pulled-bills';
import { findPulledBills, noteLeftOutDishes } from './pulled-bills';

const TIME = '2026-03-07T05:00:00.000Z';
const rice = {
  id: newId(),
  order_id: 'nota',
  name: 'Nasi',
  quantity: 2,
  unit_price: 20_000,
  subtotal: 40_000,
  cancelled: 0,
} satisfies PulledRow;
const one = { quantity: 1, subtotal: 20_000 };
/**
 * One portion each of the two of rice, with ids derived from it, so the three lines belong to one
 * dish. A line with a new id, such as late below, is a dish of its own, even with the same name
 * and price.
 */
const part = { ...rice, ...one, id: portionId(rice, [], 'lain'), order_id: 'lain' };
const rest = { ...rice, ...one, id: portionId(rice, [], 'sisa') };
const late = { ...rice, ...one, id: newId(), order_id: 'lain' };
const orderOf = (id: string, status: string, subtotal: number): PulledRow & { id: string } => ({
  id,
  local_order_number: `K1-${id}`,
  order_type: 'takeaway',
  status,
  subtotal,
  updated_at: TIME,
});

/** This tablet has no paper, and has divided the bill while another one took money for all of it. */
beforeEach(async () => {
  // The starting point: nota keeps one portion, lain has the other, and the undivided line is
  // called off as moved. Both bills have a kot_nota row, which makes readPaper count them as
  // handled here, but nothing stands in kot_tercetak, so 2 portions are owed.
  await openTestDatabase();
  await runBatch([
    ...[orderOf('nota', 'open', 20_000), orderOf('lain', 'paid', 20_000)].flatMap((order) => [
      insertQuietly('orders', order),
      insertQuietly('kot_nota', { order_id: order.id, dibuat: TIME, meja: '' }),
    ]),
    ...[{ ...rice, cancelled: 1, cancel_reason: ALREADY_MOVED }, part, rest].map((line) =>
      insertQuietly('order_items', line),
    ),
  ]);
});

const paid = orderOf('nota', 'paid', 40_000);

// Two portions are owed before each case and 2 must be owed after it. Where a case leaves a third
// live portion, such as late, 1 has to be entered as told: 3 - 1 = 2.
test.each<[string, PulledTables, string]>([
  [
    'the server has made a bill of its own of the rest',
    { orders: [paid, orderOf('baru', 'open', 20_000)], order_items: [rice, { ...rest, order_id: 'baru' }] },
    `INSERT INTO orders (id, local_order_number, order_type, status) VALUES ('baru', 'K1-baru', 'takeaway', 'open');
      UPDATE order_items SET order_id = 'baru' WHERE id = '${rest.id}'`,
  ],
  [
    'guests have ordered more, too late for a payment',
    { orders: [orderOf('lain', 'paid', 20_000)], order_items: [part, late] },
    `INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal)
      VALUES ('${late.id}', 'lain', 'Nasi', 1, 20000, 20000)`,
  ],
  ['the rest has come too late for a payment', { orders: [paid], order_items: [rice, rest] }, ''],
])('what a tablet without paper owes the kitchen stays the same after %s', async (_, pulled, arrival) => {
  const bills = await findPulledBills(pulled);
  if (arrival) await execute(arrival);
  await joinPulledBills(bills, pulled, await loadPulledColumns());
  expect(
    await query(`SELECT SUM(quantity - COALESCE(qty, 0)) AS owed FROM order_items
      LEFT JOIN kot_tercetak ON order_item_id = order_items.id AND tujuan = 'dapur' WHERE cancelled = 0`),
  ).toEqual([{ owed: 2 }]);
});

test('what this tablet has yet to print stays so when another dish of the same bill has gone elsewhere', async () => {
  const dish = { ...rice, id: newId() };
  // Both portions of this second dish have gone to baru, 2 x 20,000 = 40,000, and the server sends
  // only that bill. Nota has to lose the dish without a copy of its own.
  const taken = { ...dish, id: portionId(dish, [], 'baru'), order_id: 'baru' };
  const next = orderOf('baru', 'open', 40_000);
  await runBatch([insertQuietly('order_items', dish)]);
  const pulled = { orders: [next], order_items: [taken] };
  const bills = await findPulledBills(pulled);
  await runBatch([insertQuietly('orders', next), insertQuietly('order_items', taken)]);
  await joinPulledBills(bills, pulled, await loadPulledColumns());
  const left = "SELECT id FROM order_items WHERE order_id = 'nota' AND cancelled = 0";
  expect(await query(left)).toEqual([{ id: rest.id }]);
  // The rest is of another dish, to which nothing has happened. A record for it would count it as
  // told, though no paper has come out.
  expect(await query('SELECT qty FROM kot_tercetak WHERE order_item_id = ?', [rest.id])).toEqual([]);
});

// The move is dated 05:00:00, and 15 seconds are allowed for its way, so paper from 04:59:45 on
// counts as later. At 04:59:00 the move is taken as told and Meja 2 is noted; at 05:01:00 and
// 04:59:50 Meja 1 stays, so this tablet still has to tell.
test.each([
  ['whoever moves guests tells the kitchen', '2026-03-07T04:59:00.000Z', '2'],
  ['so does a tablet whose paper has named the old table since', '2026-03-07T05:01:00.000Z', '1'],
  ['so does one whose paper came while the news was on its way', '2026-03-07T04:59:50.000Z', '1'],
])('%s', async (_, printedAt, told) => {
  const place = { arena_sesi_id: 'main', arena_meja: 'Meja 2' };
  const record = { order_item_id: rest.id, tujuan: 'dapur', order_id: 'nota', nama: 'Nasi', qty: 1 } as const;
  await execute("UPDATE orders SET arena_sesi_id = 'main', arena_meja = 'Meja 1'");
  await runBatch([
    upsertRow('kot_nota', { order_id: 'nota', dibuat: TIME, meja: 'arena:Meja 1' }, 'order_id'),
    insertQuietly('kot_tercetak', { ...record, updated_at: printedAt }),
  ]);
  const moved = { ...orderOf('nota', 'open', 20_000), ...place };
  await arrive({ orders: [moved], order_items: [rest] });
  expect(await query("SELECT meja FROM kot_nota WHERE order_id = 'nota'")).toEqual([
    { meja: `arena:Meja ${told}` },
  ]);
});

test('whoever joins a bill tells the kitchen where its guests are, also of a move that this tablet has yet to tell', async () => {
  const place = { arena_sesi_id: 'main', arena_meja: 'Meja 2' };
  await runBatch([
    updateRow('orders', 'nota', place),
    updateRow('orders', 'lain', { ...place, arena_meja: 'Meja 3' }),
  ]);
  await execute("UPDATE kot_nota SET meja = 'arena:Meja 1'");
  const gone = { ...paid, ...place, status: 'cancelled', void_reason: mergeReason('K1-lain') };
  const moved = { ...rest, cancelled: 1, cancel_reason: gone.void_reason };
  const pulled = { orders: [gone], order_items: [moved] };
  await arrive(pulled);
  // The guests of nota now sit with lain, whose number the reason names, so its table counts and
  // not Meja 2.
  expect(await query("SELECT meja FROM kot_nota WHERE order_id = 'nota'")).toEqual([
    { meja: 'arena:Meja 3' },
  ]);
});

test('a portion that was called off here, paid elsewhere and then told by the server isn’t called off once more', async () => {
  const ordered = { ...rice, id: newId(), order_id: 'semua', created_at: new Date().toISOString() };
  // The portion on baru comes from a dish of which 2 were paid and told on semua. It is listed in
  // menu_dibatalkan, so it was called off here before the server's bill arrives.
  const off = { ...ordered, ...one, id: portionId(ordered, [], 'ditolak'), order_id: 'baru' };
  const told = {
    order_item_id: ordered.id,
    tujuan: 'dapur',
    order_id: 'semua',
    nama: 'Nasi',
    qty: 2,
  } as const;
  await runBatch([
    insertQuietly('orders', orderOf('semua', 'paid', 40_000)),
    insertQuietly('order_items', ordered),
    insertQuietly('kot_tercetak', told),
    settingUpsertStatement('device_code', 'K1'),
    settingUpsertStatement('menu_dibatalkan', JSON.stringify({ [off.id]: 'Menu habis' })),
  ]);
  const order = orderOf('baru', 'cancelled', 0);
  const line = { ...off, cancelled: 1, cancel_reason: 'Menu habis' };
  const pulled = { orders: [order], order_items: [line] };
  const bills = await findPulledBills(pulled);
  // joinPulledBills isn't handed these dishes but reads them from the database, so they are noted
  // first.
  await noteLeftOutDishes(pulled);
  await runBatch([insertQuietly('orders', order), insertQuietly('order_items', line)]);
  await joinPulledBills(bills, pulled, await loadPulledColumns());
  expect(await query('SELECT order_item_id AS id, qty FROM kot_tercetak')).toEqual([
    { id: ordered.id, qty: 2 },
  ]);
});

test('of two portions that a payment has passed over, the one that others have called off isn’t called off here, too', async () => {
  const dish = { ...rice, id: newId(), order_id: 'asal', created_at: new Date().toISOString() };
  const joined = { ...dish, id: portionId(dish, [], 'gabung'), order_id: 'gabung' };
  const off = { ...dish, ...one, id: portionId(dish, [], 'ditolak'), cancelled: 1, cancel_reason: 'Salah' };
  const reason = mergeReason('K1-gabung');
  const left = { ...dish, ...one, cancelled: 1, cancel_reason: reason };
  const bill = orderOf('gabung', 'open', 45_000);
  const tea = { ...dish, id: newId(), order_id: 'gabung', name: 'Teh', quantity: 1, unit_price: 5000 };
  const paper = { tujuan: 'dapur', order_id: 'gabung', nama: 'Nasi', qty: 2 } as const;
  await runBatch([
    insertQuietly('orders', { ...orderOf('asal', 'cancelled', 0), void_reason: reason }),
    insertQuietly('orders', bill),
    ...[{ ...left, quantity: 2 }, joined, tea].map((line) => insertQuietly('order_items', line)),
    insertQuietly('kot_tercetak', { ...paper, order_item_id: joined.id }),
  ]);
  // The server's sum of 5000 pays for the tea alone: 40,000 + 5000 - 5000 leaves 40,000, which
  // only the joined rice can cost, so that line is late. Others have called off one of its two
  // portions, as the line off says.
  await arrive({
    orders: [
      { ...orderOf('asal', 'cancelled', 0), void_reason: reason },
      { ...bill, status: 'paid', subtotal: 5000 },
    ],
    order_items: [left, off, joined, tea],
  });
  // Told portions on a line that is called off are what the kitchen must still hear about: of 2
  // told, 1 is left.
  expect(
    await query(`SELECT SUM(qty) AS toCallOff FROM kot_tercetak JOIN order_items AS baris ON baris.id = order_item_id
      WHERE cancelled = 1`),
  ).toEqual([{ toCallOff: 1 }]);
});

const soup = { ...rice, id: newId(), order_id: 'bayar', created_at: new Date().toISOString() };
const soupApart = { ...soup, ...one, id: portionId(soup, [], 'pisah'), order_id: 'pisah' };

test.each<[string, PulledRow[]]>([
  ['paid', [soup]],
  [
    'divided and paid',
    [
      { ...soup, cancelled: 1, cancel_reason: splitReason('K2-pisah') },
      { ...soup, ...one, id: portionId(soup, [], 'sisa') },
      soupApart,
    ],
  ],
])(
  'what was called off and %s all the same isn’t to be made, however often the server tells of it',
  async (_, lines) => {
    const from = { local_order_number: 'K2-1', owner_device_id: 'tablet-2', asal_pusat: 0 };
    await runBatch([
      insertQuietly('orders', { ...orderOf('bayar', 'open', 0), ...from }),
      insertQuietly('order_items', { ...soup, cancelled: 1, cancel_reason: 'Menu habis' }),
      settingUpsertStatement('kot_cetak_pesanan_tablet', '1'),
    ]);
    const apart = orderOf('pisah', 'paid', 20_000);
    const pulled = {
      orders: [{ ...orderOf('bayar', 'paid', 40_000), ...from }, apart, orderOf('nota', 'open', 20_000)],
      order_items: [...lines, rest],
    };
    // A paid bill may come more than once; a second round that added its portions again would give
    // 4.
    for (const _ of ['at first', 'again']) {
      const bills = await findPulledBills(pulled);
      // Compares by identity, so only the divided case has rows of pisah to land. They are
      // upserted because the second round finds them there.
      if (lines.includes(soupApart)) {
        await runBatch([upsertRow('orders', apart), upsertRow('order_items', soupApart)]);
      }
      await joinPulledBills(bills, pulled, await loadPulledColumns());
      expect(await query('SELECT SUM(qty) AS told FROM kot_tercetak')).toEqual([{ told: 2 }]);
    }
  },
);

async function arrive(pulled: PulledTables): Promise<void> {
  await joinPulledBills(await findPulledBills(pulled), pulled, await loadPulledColumns());
}
