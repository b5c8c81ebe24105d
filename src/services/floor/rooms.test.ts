/*
 * Follows the floor plan of `listRoomsWithTables` and the offer of `listAvailableTables` while
 * bills and reservations change. `seat` opens an unpaid bill at a table, `reserve` writes a
 * reservation for the second table, and `tableOf` reads one table back from the plan. Between
 * these steps the tests set statuses and links by direct SQL, to reach states that the helpers
 * don't make. The database and `tables` are set up anew for each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso, todayWib } from '@/lib/time';
import { satukanTagihan } from '@/services/bills/bill-orders';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { listTodayTableReservations } from './reservations';
import { listAvailableTables, listRoomsWithTables } from './rooms';

let counter: Counter;
let tables: string[];
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  // The order makes `tables[0]` and `tables[1]` the same two tables in each test. Which numbers
  // they bear doesn't matter.
  const rows = await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY table_number');
  tables = rows.map(({ id }) => id);
});

test('the floor knows of every table who sits there, what they owe, and who comes next', async () => {
  // The awaits run one after the other, so `last` is opened second and becomes the table's current
  // order.
  const [first, last] = [await seat(tables[0]!), await seat(tables[0]!)];
  // The old and the cancelled booking have earlier times than 'nanti', so either would show up as
  // the next one if its date or status were ignored.
  await reserve('lama', '2020-01-01', '10:00', 'confirmed');
  await reserve('duduk', todayWib(), '11:00', 'seated');
  await reserve('nanti', todayWib(), '19:00', 'confirmed');
  await reserve('batal', todayWib(), '09:00', 'cancelled');

  // The outlet charges only what the kitchen has made.
  expect(await tableOf(tables[0]!)).toMatchObject({ tagihan: [{ total: 0 }, { total: 0 }] });
  // Two bills that are rounded apart cost more than one.
  await run("UPDATE outlets SET tagih_hanya_dibuat = 0, rounding_mode = 'up', rounding_to = 50000");
  // The current bill leads the list, although it was opened later. The reservations belong to the
  // other table, so none shows here.
  expect(await tableOf(tables[0]!)).toMatchObject({
    status: 'occupied',
    open_order: { id: last },
    tagihan: [{ orderIds: [last] }, { orderIds: [first] }],
    reservasi_berikut: null,
  });
  // Seated guests without a bill are enough to make a table occupied.
  expect(await tableOf(tables[1]!)).toMatchObject({
    status: 'occupied',
    open_order: null,
    tagihan: [],
    reservasi_duduk: { id: 'duduk' },
    reservasi_berikut: { id: 'nanti' },
  });

  // Orders that share a guest's bill are paid in one go.
  await run("UPDATE orders SET tagihan_tamu_id = 'tamu' WHERE id IN (?, ?)", [first, last]);
  // The total is taken from the plan before the orders are really merged, to be compared with what
  // the merge then charges.
  const [bill, ...others] = (await tableOf(tables[0]!)).tagihan;
  expect(others).toEqual([]);
  // Rounding up to 50,000 would expose a plan that adds up rounded bills: two of 20,000 make
  // 100,000 apart but 50,000 together.
  await satukanTagihan(first, counter.owner);
  const paid = await query<{ total: number }>("SELECT total FROM orders WHERE status = 'open'");
  expect(paid).toEqual([{ total: bill!.total }]);
});

test('a table is taken from when its guests sit down until their bill is paid, wherever that is opened', async () => {
  // Pairs the plan's status with the offer, so each step checks that the two listings agree.
  const state = async () => {
    const free = (await listAvailableTables(counter.outlet.id)).some(({ id }) => id === tables[1]);
    return [(await tableOf(tables[1]!)).status, free];
  };
  await reserve('tamu', todayWib(), '19:00', 'confirmed');
  expect(await state()).toEqual(['available', true]);
  await run("UPDATE dining_reservations SET status = 'seated', updated_at = ?", [nowIso()]);
  expect(await state()).toEqual(['occupied', false]);
  const bill = await seat(tables[1]!);
  expect(await state()).toEqual(['occupied', false]);
  // Only the order changes here. The reservation is not set to completed, and still the table is
  // free again.
  await run("UPDATE orders SET status = 'paid'");
  expect(await state()).toEqual(['available', true]);
  // Their bill is opened at another table after all.
  await run("UPDATE orders SET table_id = ?, status = 'open', reservation_id = 'tamu' WHERE id = ?", [
    tables[0]!,
    bill,
  ]);
  // The reservation names this table, but its open bill is at the first one, so this table is not
  // held for it.
  expect(await state()).toEqual(['available', true]);
});

test('guests with a second bill, to take along, still sit at their table', async () => {
  await reserve('tamu', todayWib(), '19:00', 'seated');
  const [bill, other] = [await seat(tables[1]!), await seat(tables[1]!)];
  // Both bills get the reservation, but only `other` loses its table. As the reservation's
  // `order_id` names that one too, the guests can be found here only through the `reservation_id`
  // of `bill`.
  await run("UPDATE orders SET reservation_id = 'tamu', table_id = IIF(id = ?, NULL, table_id)", [other]);
  await run('UPDATE dining_reservations SET order_id = ?', [other]);
  expect(await tableOf(tables[1]!)).toMatchObject({
    open_order: { id: bill },
    reservasi_duduk: { id: 'tamu' },
  });
});

test('whoever was booked for last evening sits at the table until dawn, or may still come', async () => {
  // Only `Date` is faked, so real timers go on running for the asynchronous work. It is five past
  // midnight, and the bookings of the evening carry yesterday's date.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-02T00:05+07:00') });
  await reserve('duduk', '2026-05-01', '21:00', 'seated');
  const state = async () => {
    const { status, reservasi_duduk, reservasi_berikut } = await tableOf(tables[1]!);
    return [status, reservasi_duduk?.id, reservasi_berikut?.id];
  };
  expect(await state()).toEqual(['occupied', 'duduk', undefined]);
  await reserve('telat', '2026-05-01', '23:45', 'confirmed');
  await reserve('pulang', '2026-05-01', '19:00', 'completed');
  await reserve('malam', '2026-05-02', '19:00', 'confirmed');
  const listed = async () => (await listTodayTableReservations(counter.outlet.id)).map(({ id }) => id);
  // Sorted by date before time: by time alone 'malam' at 19:00 would come first. 'pulang' is
  // completed and drops out.
  expect(await listed()).toEqual(['duduk', 'telat', 'malam']);
  // The plan's times have no date.
  expect(await state()).toEqual(['occupied', 'duduk', 'malam']);

  // By 06:05 the evening before has ended: 'duduk' no longer holds the table, though its row still
  // says seated.
  vi.setSystemTime(new Date('2026-05-02T06:05+07:00'));
  expect([await state(), await listed()]).toEqual([['available', undefined, 'malam'], ['malam']]);
  // Otherwise the tests that follow would run on the faked date.
  vi.useRealTimers();
});

test('tables in use or out of use are not offered', async () => {
  await seat(tables[0]!);
  // The server may take them for free, because of a bill that it has refused.
  await run("UPDATE dining_tables SET status = 'available', current_order_id = NULL");
  await run('UPDATE dining_tables SET is_active = 0 WHERE id = ?', [tables[1]!]);
  const free = (await listAvailableTables(counter.outlet.id)).map(({ id }) => id);
  // Both sides are sorted because only the set of tables matters here, not the order of the
  // listing.
  expect(free.toSorted()).toEqual(tables.slice(2).toSorted());
});

async function tableOf(id: string) {
  const rooms = await listRoomsWithTables(counter.outlet.id);
  return rooms.flatMap(({ meja }) => meja).find((table) => table.id === id)!;
}

async function seat(tableId: string): Promise<string> {
  const { payment: _, ...sale } = cashSale(counter, await cartOf(1), { orderType: 'dine_in', tableId });
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
}

/**
 * The status is a plain string for the callers' sake; the cast only satisfies the column's type.
 */
function reserve(id: string, date: string, time: string, status: string): Promise<void> {
  return runBatch([
    insertRow('dining_reservations', {
      id,
      outlet_id: counter.outlet.id,
      table_id: tables[1]!,
      customer_name: 'Dewi',
      reservation_date: date,
      arrival_time: time,
      status: status as 'confirmed',
    }),
  ]);
}
