/*
 * Checks how joinPulledBills settles the server's copy of a bill with what happened to the same
 * bill on this tablet in the meantime. A test starts from a fresh database with two open bills,
 * 'nota' and 'lain', and one rice on 'nota'. It brings the local rows into the state it needs with
 * SQL, often through joinHere or callOffHere, and then hands pulled rows to join. What counts
 * afterwards is the rows left in the database or the notices from listKeptNotices. The local state
 * has to be in place before join runs, since the two sides are compared there.
 */
import { beforeEach, expect, test } from 'vitest';
import { execute, query, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { relatedId } from '@/lib/derived-id';
import { formatRupiah } from '@/lib/money/money';
import { portionId } from '@/lib/order/portion-id';
import { newId } from '@/lib/uuid';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import { correctNotices } from './correct-notices';
import { joinPulledBills } from './join-pulled-bills';
import { followPassedDishes, noteUnpaidDishes } from './passed-dishes';
import { findPulledBills, noteLeftOutDishes } from './pulled-bills';
import { rememberBillStatement } from './told-bills';

/**
 * Made once for the whole run and different on the next one, so expectations have to use these
 * constants and the ids derived from them, not literal ids.
 */
const [RICE, TEA] = [newId(), newId()];
/**
 * Seeded rows carry EARLY and the pulled bill carries LATE, one minute on, so the server's copy is
 * the newer one unless a test sets another time.
 */
const EARLY = '2026-03-07T05:00:00.000Z';
const LATE = '2026-03-07T05:01:00.000Z';
/**
 * K1-2 is the number of the seeded bill 'lain'. The reason on a cancelled bill or dish is what
 * tells a join to that bill from an ordinary calling off.
 */
const MERGED = 'Digabung ke nota K1-2';

/**
 * The seeded 'nota' has no notes, so finding 'Cepat' on it afterwards shows that the pulled bill
 * was really written.
 */
const bill = {
  id: 'nota',
  local_order_number: 'K1-1',
  order_type: 'takeaway',
  status: 'open',
  notes: 'Cepat',
  updated_at: LATE,
} as const;
/**
 * Stands on 'nota' unless order_id is overridden. The subtotal isn't reckoned from the quantity: a
 * test that wants two portions has to set both, as in quantity 2 with subtotal 40,000.
 */
const dish = (id: string): PulledRow => ({
  id,
  order_id: 'nota',
  name: 'Menu',
  quantity: 1,
  unit_price: 20_000,
  subtotal: 20_000,
  status: 'pending',
  cancelled: 0,
});

beforeEach(async () => {
  await openTestDatabase();
  // The rice has a synced_at, so it counts as known to the server. Dishes that tests add without
  // one count as ordered here and not yet sent, which changes what becomes of them.
  await execute(`
    INSERT INTO orders (id, local_order_number, order_type, status, updated_at)
      VALUES ('nota', 'K1-1', 'takeaway', 'open', '${EARLY}'), ('lain', 'K1-2', 'takeaway', 'open', '${EARLY}');
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, synced_at)
      VALUES ('${RICE}', 'nota', 'Nasi', 1, 20000, 20000, '${EARLY}');`);
});

/**
 * Looks the bills up first, because joinPulledBills works on that result along with the pulled
 * rows. Every call also demands that the collection it returns is empty, so a test fails here
 * before its own expectations if anything is reported back.
 */
async function join(pulled: PulledTables): Promise<void> {
  const bills = await findPulledBills(pulled);
  expect((await joinPulledBills(bills, pulled, await loadPulledColumns())).size).toBe(0);
}

test('a dish that is called off while the server’s copy of its bill is joined stays so', async () => {
  // Has to be set up before join, so that the calling off lands in the middle of the work and not
  // ahead of it.
  landBeforeNextChange(
    `UPDATE order_items SET cancelled = 1, cancel_reason = 'Menu habis' WHERE id = '${RICE}'`,
  );
  await join({ orders: [bill], order_items: [dish(RICE)] });
  // The pulled dish says cancelled 0, yet the 1 from here must survive, while the notes of the
  // same pull still arrive. Both are read in one row to show that the join went through and didn't
  // merely stop.
  expect(
    await query(`SELECT orders.notes, cancelled FROM order_items AS baris JOIN orders ON orders.id = order_id
    WHERE baris.id = '${RICE}'`),
  ).toEqual([{ notes: 'Cepat', cancelled: 1 }]);
});

/** As it comes from the tablet that has joined the bill to the next. */
function riceOnNextBill() {
  // Gives both halves of a move: the dish on 'nota' called off with the merge as its reason, and a
  // live one on 'lain'. The second id is derived from the dish and the place, which is how
  // separate tablets arrive at the same row.
  const rice = dish(RICE);
  return [
    { ...rice, cancelled: 1, cancel_reason: MERGED },
    { ...rice, id: portionId(rice, [], 'lain'), order_id: 'lain' },
  ];
}

// At 20,000 a kilo with a tenth off, 2 kg come to 40,000 less 4,000, and 0.75 kg to 15,000 less
// 1,500. The other tablet had 1.25 kg ready. More than that sends the piece back to pending, while
// less leaves it ready.
test.each([
  ['more', 2, { quantity: 2, subtotal: 40_000, discount_amount: 4000, status: 'pending' }],
  ['less', 0.75, { quantity: 0.75, subtotal: 15_000, discount_amount: 1500, status: 'ready' }],
])(
  'a piece that weighs %s here while another tablet joins its bill to the next does so there, too',
  async (_, weight, piece) => {
    // Changes the weight alone. The local subtotal stays at 20,000, so the expected sums can't
    // simply be copied from this row.
    await execute(`UPDATE orders SET is_dirty = 1 WHERE id = 'nota';
      UPDATE order_items SET satuan = 'kg', quantity = ${weight} WHERE id = '${RICE}'`);
    const [left, there] = riceOnNextBill();
    const weighed = { satuan: 'kg', quantity: 1.25 };
    // The piece as the other tablet moved it: 1.25 × 20,000 = 25,000, of which the tenth is 2,500.
    const made = { ...weighed, subtotal: 25_000, discount_amount: 2500, status: 'ready' };
    const share = { type: 'discount_item', value_type: 'percent', value: 10, amount: 2500 };
    await join({
      orders: [
        { ...bill, status: 'cancelled', void_reason: MERGED },
        { ...bill, id: 'lain', local_order_number: 'K1-2' },
      ],
      order_items: [
        { ...left, ...weighed },
        { ...there, ...made },
      ],
      order_discounts: [
        { id: newId(), order_id: 'lain', order_item_id: portionId(dish(RICE), [], 'lain'), ...share },
      ],
    });
    // Reads live dishes of all bills, so the piece would show up twice if it were still due on
    // 'nota' as well.
    const live = 'SELECT quantity, subtotal, discount_amount, status FROM order_items WHERE cancelled = 0';
    expect(await query(live)).toEqual([piece]);
    expect(await query('SELECT amount FROM order_discounts')).toEqual([{ amount: piece.discount_amount }]);
    // The next bill now differs from what the server sent, so it must be marked for sending or the
    // new weight would stay on this tablet.
    expect(await query("SELECT is_dirty FROM orders WHERE id = 'lain'")).toEqual([{ is_dirty: 1 }]);
  },
);

// Neither the discount nor the fee is in the pulled rows, so both are known here alone and would
// be lost with the closed bill.
test('what is given on a bill while another tablet joins it to the next is given there', async () => {
  await execute(`INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
    VALUES ('${newId()}', 'nota', 'discount_order', 'nominal', 1000, 1000);
    UPDATE orders SET delivery_fee = 9000, is_dirty = 1 WHERE id = 'nota'`);
  const gone = { ...bill, status: 'cancelled', void_reason: MERGED };
  const next = { ...bill, id: 'lain', local_order_number: 'K1-2' };
  await join({ orders: [gone, next], order_items: riceOnNextBill() });
  // One row, not two: the discount changes bills and isn't copied.
  expect(await query('SELECT order_id, amount FROM order_discounts')).toEqual([
    { order_id: 'lain', amount: 1000 },
  ]);
  // The fee must leave 'nota' as it arrives on 'lain', or 9,000 would stand on both.
  expect(await query('SELECT id, delivery_fee FROM orders ORDER BY id')).toEqual([
    { id: 'lain', delivery_fee: 9000 },
    { id: 'nota', delivery_fee: 0 },
  ]);
});

// In the second case the closed bill also has a tea that the pull lacks. That dish must not bring
// the fee back.
test.each([
  ['is gone there', ''],
  [
    'is gone there, though more was ordered here',
    `INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000);`,
  ],
])(
  'a delivery fee that was taken off here while another tablet took it to the next bill %s',
  async (_, more) => {
    // Remembers that the fee was 9,000 before it was changed at EARLY. Without this record, the
    // 9,000 on the pulled next bill would look like a fee of its own.
    const takenOff = JSON.stringify({ delivery_fee: { sebelum: [9000], pada: EARLY } });
    await execute(`${more}
    INSERT INTO nota_pusat (order_id, isi, ubahan) VALUES ('nota', '{}', '${takenOff}'), ('lain', '{}', '{}');`);
    // Five seconds after EARLY, 05:00:05, so the bill was closed elsewhere after the fee had been
    // taken off here.
    const soon = new Date(Date.parse(EARLY) + 5000).toISOString();
    const gone = { ...bill, status: 'cancelled', void_reason: MERGED, updated_at: soon };
    const next = { ...bill, id: 'lain', local_order_number: 'K1-2', delivery_fee: 9000 };
    await join({ orders: [gone, next], order_items: riceOnNextBill() });
    expect(await query("SELECT delivery_fee FROM orders WHERE id = 'lain'")).toEqual([{ delivery_fee: 0 }]);
  },
);

// The discount on 'lain' has an id derived from the given one and the bill, which ties the two
// together. Once 'nota' turns out to be paid with the original, the one that went along has to go.
test('a discount that went along to the next bill isn’t given there once more after others were paid with it', async () => {
  const given = newId();
  const discount = { type: 'discount_order', value_type: 'nominal', value: 1000, amount: 1000 } as const;
  await joinHere();
  await runBatch([
    insertQuietly('order_discounts', { id: relatedId(given, 'lain'), order_id: 'lain', ...discount }),
  ]);
  await join({
    orders: [{ ...bill, status: 'paid' }],
    order_items: [dish(RICE)],
    order_discounts: [{ id: given, order_id: 'nota', ...discount }],
  });
  expect(await query('SELECT order_id FROM order_discounts')).toEqual([{ order_id: 'nota' }]);
});

// The 12,000 on 'lain' includes the 7,000 that came with 'nota'. As that part is paid, 12,000 −
// 7,000 = 5,000 stays due. The cases differ in where the 7,000 can be found: among the earlier
// values of a change, or in the remembered statement itself.
test.each([
  ['the server has heard of', { status: 'cancelled' }, { delivery_fee: { sebelum: [0, 7000], pada: LATE } }],
  ['nobody has heard of', { status: 'open', delivery_fee: 7000 }, {}],
])(
  'what was paid to bring dishes isn’t due on the next bill, which they had joined meanwhile, as %s',
  async (_, isi, ubahan) => {
    await joinHere();
    await execute("UPDATE orders SET delivery_fee = 12000, loyalty_discount_amount = 1000 WHERE id = 'lain'");
    const told = { ...ubahan, status: { sebelum: ['open'], pada: LATE } };
    // Has to be remembered before the join, which learns from it what 'nota' carried when it was
    // closed here.
    await runBatch([rememberBillStatement('nota', { isi, ubahan: told })]);
    // The member was found only when the guest paid.
    const order = { ...bill, status: 'paid', delivery_fee: 7000, loyalty_discount_amount: 2000 };
    const due = "SELECT delivery_fee, loyalty_discount_amount FROM orders WHERE id = 'lain'";
    // The same pull may come twice. The second round must find nothing left to take off, or 5,000
    // would become −2,000.
    for (const _time of ['once', 'again']) await join({ orders: [order], order_items: [dish(RICE)] });
    expect(await query(due)).toEqual([{ delivery_fee: 5000, loyalty_discount_amount: 1000 }]);
  },
);

// The payment for 'lain' covers the tea and not the rice that had joined it here. The rice can't
// stay on a paid bill, and 'nota' stays closed, so it needs a third bill.
test('what had joined a bill that others were paid for without it is due on a bill of its own, the same on each tablet', async () => {
  const paid = { ...bill, id: 'lain', local_order_number: 'K1-2', status: 'paid' };
  const pulled = { orders: [paid], order_items: [{ ...dish(TEA), order_id: 'lain' }] };
  const DUE = `SELECT order_items.id, order_id, quantity, local_order_number FROM order_items
    JOIN orders ON orders.id = order_id WHERE orders.status = 'open' AND cancelled = 0`;
  await joinHere();
  await join(pulled);
  const due = await query(DUE);
  // The new number is that of the bill the rice was ordered on, K1-1, with a suffix. It isn't
  // built on K1-2, where the rice stood last.
  expect(due).toMatchObject([{ quantity: 1, local_order_number: 'K1-1-2' }]);
  expect(await query("SELECT status, void_reason FROM orders WHERE id = 'nota'")).toEqual([
    { status: 'cancelled', void_reason: MERGED },
  ]);
  expect(await listKeptNotices()).toEqual([]);
  // Puts the database back to play a second tablet. The dishes and the extra bill must go first,
  // because joinHere inserts the same ids again.
  await execute("DELETE FROM order_items; DELETE FROM orders WHERE id NOT IN ('nota', 'lain')");
  await execute(`UPDATE orders SET status = 'open';
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, synced_at)
      VALUES ('${RICE}', 'nota', 'Nasi', 1, 20000, 20000, '${EARLY}');`);
  await joinHere();
  await join(pulled);
  // Compares ids too, so the new bill and its dish must have derived ids. Random ones would make
  // two tablets ask for the same rice on two bills.
  expect(await query(DUE)).toEqual(due);
});

// The third value becomes part of a regular expression, hence the escaped brackets around the name
// of the guest on the next bill.
test.each([
  ['was called off', 'Salah pesan', 'dibatalkan'],
  ['joined another one', MERGED, 'digabung ke nota K1-2 \\(Ani\\)'],
])(
  'what is ordered here for a bill that %s elsewhere is told, and leaves it',
  async (_, void_reason, ending) => {
    await execute(`UPDATE orders SET customer_name = 'Ani' WHERE id = 'lain';
    UPDATE orders SET customer_name = 'Budi', is_dirty = 1 WHERE id = 'nota';
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal)
      VALUES ('${TEA}', 'nota', 'Teh', 2, 5000, 10000);
    INSERT INTO order_item_modifiers (id, order_item_id, option_name, price) VALUES ('es', '${TEA}', 'Es', 0);
    INSERT INTO order_discounts (id, order_id, order_item_id, type, value_type, value, amount)
      VALUES ('potongan', 'nota', '${TEA}', 'discount_item', 'nominal', 500, 500)`);
    // A dish whose bill moved is itself cancelled, while one whose bill was called off keeps
    // cancelled 0 and carries just the reason.
    const mark = { cancelled: void_reason === MERGED ? 1 : 0, cancel_reason: void_reason };
    const pulled = {
      orders: [{ ...bill, status: 'cancelled', void_reason, customer_name: 'Budi' }],
      order_items: [{ ...dish(RICE), ...mark }],
    };
    await join(pulled);
    const [notice, ...others] = await listKeptNotices();
    expect(notice!.pesan).toMatch(
      new RegExp(
        `^2× Teh untuk Budi ditambah di sini saat bill-nya ${ending} di tablet lain\\. Masukkan lagi`,
      ),
    );
    expect(others).toEqual([]);
    // Nothing goes to a server that may keep it closed.
    const left =
      "SELECT status, is_dirty, (SELECT COUNT(*) FROM order_items WHERE name = 'Teh') AS teas FROM orders WHERE id = 'nota'";
    // The tea is counted whether cancelled or not, so it must be deleted. The bill was dirty
    // before and has to be 0 now.
    expect(await query(left)).toEqual([{ status: 'cancelled', is_dirty: 0, teas: 0 }]);
  },
);

// The rice of 2 was split here into one portion that stays and one on 'lain'. Elsewhere the whole
// rice went to K2-1, a bill that is neither here nor in the pull. The portion left on 'nota' is
// part of what moved, so it mustn't be taken for a new order.
test('what is left of a dish that was being divided here goes along with its bill: nobody enters it again', async () => {
  const rice = { ...dish(RICE), quantity: 2, subtotal: 40_000 };
  await execute(`UPDATE order_items SET quantity = 2, cancelled = 1, cancel_reason = 'Dipisah ke nota K1-2';
    UPDATE orders SET is_dirty = 1`);
  await runBatch(
    ['sisa', 'lain'].map((place) =>
      insertQuietly('order_items', {
        ...dish(portionId(rice, [], place)),
        order_id: place === 'lain' ? place : 'nota',
      }),
    ),
  );
  const gone = { ...bill, status: 'cancelled', void_reason: 'Digabung ke nota K2-1' };
  await join({ orders: [gone], order_items: [{ ...rice, cancelled: 1, cancel_reason: gone.void_reason }] });
  expect(await listKeptNotices()).toEqual([]);
});

// Here both portions went to 'lain', while elsewhere one of them went to 'baru'. Kept side by
// side, that makes 3. The right sum is 2: one on 'baru' and the rest on 'lain'.
test.each([
  ['has yet to hear of that', {}],
  ['has reckoned what was left of it', { status: 'cancelled', void_reason: MERGED, total: 20_000 }],
])(
  'a dish that others divide while its bill joins another here is due once, where the server %s',
  async (_, there) => {
    const rice = { ...dish(RICE), quantity: 2, subtotal: 40_000 };
    const apart = { ...dish(portionId(rice, [], 'baru')), order_id: 'baru' };
    const next = { ...bill, id: 'baru', local_order_number: 'K2-1' };
    await joinHere();
    // Goes by name to reach both the cancelled rice on 'nota' and its copy on 'lain'.
    await execute("UPDATE order_items SET quantity = 2 WHERE name = 'Nasi'");
    await runBatch([insertQuietly('orders', next), insertQuietly('order_items', apart)]);
    await join({
      orders: [{ ...bill, total: 20_000, ...there }, next],
      order_items: [
        { ...rice, cancelled: 1, cancel_reason: 'Dipisah ke nota K2-1' },
        dish(portionId(rice, [], 'sisa')),
        apart,
      ],
    });
    // The tea is left out because it belongs to 'lain' from the start and would add a portion.
    const due = `SELECT SUM(quantity) AS portions FROM order_items JOIN orders ON orders.id = order_id
    WHERE orders.status = 'open' AND cancelled = 0 AND order_items.id <> '${TEA}'`;
    expect(await query(due)).toEqual([{ portions: 2 }]);
    // What has only moved isn't lost.
    expect(await query("SELECT status, total FROM orders WHERE id = 'nota'")).toEqual([
      { status: 'cancelled', total: 0 },
    ]);
  },
);

/** The bill was called off here, and guests ordered tea for it at that moment. */
async function callOffHere(): Promise<void> {
  // The order matters: the tea is inserted after the reason has been set on the dishes, so it has
  // none. That is what marks it as having come too late.
  await execute(`UPDATE order_items SET cancel_reason = 'Salah pesan';
    UPDATE orders SET status = 'cancelled', void_reason = 'Salah pesan' WHERE id = 'nota';
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, synced_at)
      VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000, '${EARLY}')`);
}

// Of the 25,000 paid elsewhere, 20,000 is for the rice that was called off here and has to be
// given back. The 5,000 for the tea stays paid, and no second notice may ask for it.
test('what came too late for a bill that was called off here, and is paid elsewhere, is paid once', async () => {
  await callOffHere();
  const tea = { ...dish(TEA), unit_price: 5000, subtotal: 5000 };
  const paid = { ...bill, status: 'paid', subtotal: 25_000, total: 25_000 };
  await join({ orders: [paid], order_items: [dish(RICE), tea] });
  expect((await listKeptNotices()).map(({ pesan }) => pesan)).toEqual([
    expect.stringContaining(`Kembalikan ${formatRupiah(20_000)} kepada`),
  ]);
});

test('what came too late for a bill that was called off here stays due on the one that the server makes of it', async () => {
  await callOffHere();
  const next = { ...bill, id: 'lain', local_order_number: 'K1-2' };
  const pulled = { orders: [next], order_items: [{ ...dish(TEA), order_id: 'lain' }] };
  // Runs while the tea still stands on the called-off bill. The update after it moves the tea to
  // the server's new bill, and the join must then leave it live.
  await noteLeftOutDishes(pulled);
  await execute(`UPDATE order_items SET order_id = 'lain' WHERE id = '${TEA}'`);
  await join(pulled);
  expect(await query("SELECT cancelled FROM order_items WHERE order_id = 'lain'")).toEqual([
    { cancelled: 0 },
  ]);
});

// The soup reached 'nota' after both tablets had closed it. While the server still has the bill
// open, this tablet's join holds and it gives the notice. Once the server names K2-9 as the bill's
// goal, the notice must be withdrawn here.
test('of two tablets that have joined a bill to another, only the one whose word holds tells of what came too late', async () => {
  const soup = dish(newId());
  const [gone] = riceOnNextBill();
  const pulled = { orders: [bill], order_items: [gone!, soup] };
  await joinHere();
  await execute(`INSERT INTO nota_pusat (order_id, isi, ubahan)
    VALUES ('nota', '{"status":"cancelled"}', '{"status":{"sebelum":["open"],"pada":"${EARLY}"}}')`);
  // Called before the join, with followPassedDishes after it, so that the soup is noted while the
  // local rows are still as they were.
  await noteUnpaidDishes(pulled);
  await join(pulled);
  await followPassedDishes({});
  expect(await listKeptNotices()).toHaveLength(1);
  const void_reason = 'Digabung ke nota K2-9';
  await join({ ...pulled, orders: [{ ...bill, status: 'cancelled', void_reason }] });
  await correctNotices();
  expect(await listKeptNotices()).toEqual([]);
});

// One portion is live here and one was refused. The pull brings two on 'lain', and just the
// refused one may be left there as called off. The query doesn't filter by cancelled, so a further
// row would fail the test.
test('of portions that others have moved on and been paid for, only as many are called off as were here', async () => {
  const rice = { ...dish(RICE), quantity: 2, subtotal: 40_000 };
  await execute(`INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, cancelled, cancel_reason)
    VALUES ('${portionId(rice, [], 'tolak')}', 'nota', 'Nasi', 1, 20000, 20000, 1, 'Menu habis')`);
  const paid = { ...bill, status: 'paid', subtotal: 40_000, total: 40_000 };
  const next = { ...bill, id: 'lain', local_order_number: 'K1-2' };
  const moved = { ...rice, id: portionId(rice, [], 'lain'), order_id: 'lain' };
  await join({ orders: [paid, next], order_items: [rice, moved] });
  const left = await query("SELECT quantity, cancel_reason FROM order_items WHERE order_id = 'lain'");
  expect(left).toEqual([{ quantity: 1, cancel_reason: 'Menu habis' }]);
});

// A payment of 25,000 holds the rice at 20,000 and the tea at 5,000, so the rice was paid twice.
// One of 5,000 holds the tea alone: the rice came after it, and nobody has overpaid.
test.each([
  ['had it', 25_000, ['Kelebihan bayar']],
  ['was over when it came', 5000, []],
])('a dish that is paid, and stands on another bill whose payment %s', async (_, subtotal, notices) => {
  await joinHere();
  // Sets is_dirty back to 0, since joinHere marks both bills.
  await execute(`UPDATE order_items SET unit_price = 5000 WHERE id = '${TEA}';
    UPDATE orders SET status = 'paid', subtotal = ${subtotal}, total = ${subtotal}, is_dirty = 0 WHERE id = 'lain'`);
  await join({ orders: [{ ...bill, status: 'paid', subtotal: 20_000 }], order_items: [dish(RICE)] });
  expect((await listKeptNotices()).map(({ judul }) => judul)).toEqual(notices);
});

// The remark is expected where QRIS occurs on both sides, even as one part of a split payment. The
// refund is asked for in all four cases, so the remark adds to the notice and never replaces it.
test.each([
  ['where both were taken by QRIS', 'qris', ['qris'], true],
  ['where QRIS was a part of one', 'qris', ['qris', 'cash'], true],
  ['but not where one was cash', 'cash', ['qris'], false],
  ['nor for a card', 'qris', ['edc', 'cash'], false],
])('of two payments for a dish, one may be the other’s money, %s', async (_, here, there, looks) => {
  await joinHere();
  await execute(`UPDATE orders SET status = 'paid', subtotal = 25000, total = 25000, payment_method = '${here}',
    is_dirty = 0 WHERE id = 'lain'`);
  // Parts are numbered from 1 and are given just for a split payment. A single payment carries its
  // method on the bill itself.
  const pembayaran = there.map((metode, index) => ({ id: `bagian-${index}`, urutan: index + 1, metode }));
  const payment = there.length > 1 ? { payment_method: 'split', pembayaran } : { payment_method: there[0] };
  const paid = { ...bill, ...payment, status: 'paid', subtotal: 20_000, total: 20_000 };
  await join({ orders: [paid], order_items: [dish(RICE)] });
  const [notice] = await listKeptNotices();
  expect(notice!.pesan).toMatch(/Kembalikan .* kepada/);
  expect(notice!.pesan.includes(MAYBE_SAME_MONEY)).toBe(looks);
});

// A discount on the whole bill is shared out: 2,500 of 25,000 is a tenth, so the rice is worth
// 18,000. One on the tea leaves the rice at 20,000. One of 20,000 on the rice itself leaves
// nothing to return, so no notice is expected.
test.each([
  ['with a tenth off the bill', 2500, null, 18_000],
  ['beside a present', 5000, TEA, 20_000],
  ['as a present', 20_000, portionId(dish(RICE), [], 'lain'), null],
])('a dish that was paid twice %s is worth what the guest paid for it', async (_, amount, line, worth) => {
  await joinHere();
  await execute(`UPDATE order_items SET unit_price = 5000 WHERE id = '${TEA}';
    UPDATE order_items SET discount_amount = ${amount} WHERE id = '${line ?? ''}';
    INSERT INTO order_discounts (id, order_id, order_item_id, type, value_type, value, amount)
      VALUES ('${newId()}', 'lain', ${line ? `'${line}'` : 'NULL'}, 'manual', 'nominal', ${amount}, ${amount});
    UPDATE orders SET status = 'paid', subtotal = 25000, discount_amount = ${amount}, total = 25000 - ${amount},
      is_dirty = 0 WHERE id = 'lain'`);
  await join({ orders: [{ ...bill, status: 'paid', subtotal: 20_000 }], order_items: [dish(RICE)] });
  // Takes the sum out of the text. A notice that names no refund makes the match null and fails
  // the test.
  const sums = (await listKeptNotices()).map(({ pesan }) => /Kembalikan (.*) kepada/.exec(pesan)![1]);
  expect(sums).toEqual(worth ? [formatRupiah(worth)] : []);
});

// The payment of 20,000 covers the rice alone. What is said about the tea depends on whether the
// server has had it, and on whether its id is that of a portion moved to this bill.
test.each([
  ['is entered again where it was ordered', TEA, null, [/ditagih\.$/]],
  ['is left to whoever took the money, if the server has had it', TEA, EARLY, []],
  ['is entered once, if others had moved it there', portionId(dish(TEA), [], 'nota'), EARLY, [/sekali saja/]],
])('a dish that a payment elsewhere lacks %s', async (_, id, synced_at, notices) => {
  const tea = { id, order_id: 'nota', name: 'Teh', quantity: 1, unit_price: 5000, subtotal: 5000 };
  await runBatch([insertQuietly('order_items', { ...tea, synced_at })]);
  await join({ orders: [{ ...bill, status: 'paid', subtotal: 20_000 }], order_items: [dish(RICE)] });
  expect((await listKeptNotices()).map(({ pesan }) => pesan)).toEqual(
    notices.map((text) => expect.stringMatching(text)),
  );
});

// The payment is for 2 × 20,000, so the whole rice holds and the rest of the division must not
// stay live beside it. The bill then differs from the pulled one and is marked for sending, with
// its total unchanged.
test('a dish that was paid whole while another tablet divided it doesn’t stand on the paid bill with its rest as well', async () => {
  const rice = { ...dish(RICE), quantity: 2, subtotal: 40_000 };
  const rest = { ...dish(RICE), id: portionId(rice, [], 'sisa') };
  const paid = { ...bill, status: 'paid', subtotal: 40_000, total: 40_000 };
  await join({ orders: [paid], order_items: [rice, rest] });
  expect(await query('SELECT id, quantity FROM order_items WHERE cancelled = 0')).toEqual([
    { id: RICE, quantity: 2 },
  ]);
  expect(await query("SELECT status, total, is_dirty FROM orders WHERE id = 'nota'")).toEqual([
    { status: 'paid', total: 40_000, is_dirty: 1 },
  ]);
});

// One refusal here answers for one portion. The portion on 'lain' comes already called off, which
// uses the refusal up, so the other one there stays due.
test.each([
  ['moved all the same, and called off there', 2, { cancelled: 1, cancel_reason: 'Dipisah ke nota K1-2' }],
  ['paid all the same, and another one in its place', 3, {}],
])('a portion that was called off, %s, takes no further one along', async (_, quantity, paid) => {
  const rice = { ...dish(RICE), quantity };
  const rest = { ...dish(RICE), id: portionId(rice, [], 'sisa') };
  const onNext = (id: string): PulledRow => ({ ...dish(id), order_id: 'lain' });
  // In the first case the moved portion descends from the rest, which was itself divided off. In
  // the second it comes straight from the rice.
  const next = onNext(portionId(quantity === 2 ? rest : rice, [], 'lain'));
  const last = onNext(portionId(rice, [], 'baru'));
  const refused = { cancelled: 1, cancel_reason: 'Menu habis' };
  // Clears the seeded rice, so that the three portions below are the only dishes here.
  await execute('DELETE FROM order_items');
  await runBatch([{ ...rest, ...refused }, next, last].map((row) => insertQuietly('order_items', row)));
  await join({
    orders: [
      { ...bill, status: 'paid' },
      { ...bill, id: 'lain', local_order_number: 'K1-2' },
    ],
    order_items: [{ ...rest, ...paid }, { ...next, ...refused }, last],
  });
  const due = "SELECT id FROM order_items WHERE order_id = 'lain' AND cancelled = 0";
  expect(await query(due)).toEqual([{ id: last.id }]);
});

/** The bill joins the other one, which has a dish of its own, and nobody has heard of that. */
async function joinHere(): Promise<void> {
  const line = 'INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, synced_at)';
  // The dishes are cancelled without a condition, so this must come before the inserts, or the
  // moved rice and the tea would be called off too. The moved rice has no synced_at because the
  // server hasn't had it, while the tea has one. The last update marks both bills.
  await execute(`
    UPDATE orders SET status = 'cancelled', void_reason = '${MERGED}' WHERE id = 'nota';
    UPDATE order_items SET cancelled = 1, cancel_reason = '${MERGED}';
    ${line} VALUES ('${portionId(dish(RICE), [], 'lain')}', 'lain', 'Nasi', 1, 20000, 20000, NULL);
    ${line} VALUES ('${TEA}', 'lain', 'Teh', 1, 20000, 20000, '${EARLY}');
    UPDATE orders SET is_dirty = 1`);
}
