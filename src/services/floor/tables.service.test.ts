import { beforeEach, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { mergeOpenOrders } from '@/services/bills/merge-orders';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { reserveTable } from '#test/reservations';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { readOrderDeposit } from '@/services/order/ground/deposit';
import { giveBillToGuests, setReservationStatus } from './reservations';
import { daftarMejaPilihan, moveOpenOrder, sesuaikanMejaNota } from './tables.service';

let counter: Counter;
let tables: string[];
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  tables = (await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY table_number')).map(
    ({ id }) => id,
  );
});

test('a bill moves to a free table and leaves its own free', async () => {
  const [bill, other] = [await seat(tables[0]!), await seat(tables[1]!)];
  await expect(move(bill, tables[1]!)).rejects.toThrow('baru saja terisi pesanan lain');
  expect(await move(bill, tables[2]!)).toBe(true);
  expect(await move(bill, tables[2]!)).toBe(false);
  expect(await taken()).toEqual([null, other, bill]);
  const [log] = await query<{ detail: string }>(
    "SELECT detail FROM audit_log WHERE action = 'order_move_table'",
  );
  expect(JSON.parse(log!.detail)).toEqual({ dari: 'O1', ke: 'T1', mode_dari: 'dine_in', mode_ke: 'dine_in' });
});

test('of two bills at a table, the one that was opened last is the one to go on with', async () => {
  await seat(tables[0]!);
  const second = await seat(tables[0]!);
  const rooms = await daftarMejaPilihan(counter.outlet.id);
  const table = rooms.flatMap(({ meja }) => meja).find(({ id }) => id === tables[0]);
  expect(table).toMatchObject({ status: 'occupied', current_order_id: second });
});

test('a bill that is paid elsewhere meanwhile stays where it was', async () => {
  const bill = await seat(tables[0]!);
  landBeforeNextChange("UPDATE orders SET status = 'paid'");
  expect(await move(bill, tables[1]!)).toBe(false);
  expect(await query('SELECT table_id, status FROM orders')).toEqual([
    { table_id: tables[0], status: 'paid' },
  ]);
});

test('guests join others at their table with a bill of their own; a paid bill stays', async () => {
  const bill = await seat(tables[0]!);
  await seat(tables[1]!);
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  expect(await taken()).toEqual([null, bill, null]);
  landBeforeNextChange("UPDATE orders SET status = 'paid'");
  await expect(moveOpenOrder(bill, tables[2]!, counter.owner)).rejects.toThrow(
    'Bill ini sudah dibayar atau dibatalkan.',
  );
});

test('guests who play besides are led to another table all the same, but by no cart', async () => {
  const bill = await seat(tables[0]!);
  await run("UPDATE orders SET arena_sesi_id = 's', arena_meja = 'Meja 3'");
  expect(await move(bill, tables[1]!)).toBe(false);
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  expect(await taken()).toEqual([null, bill, null]);
  expect(await query('SELECT table_id FROM orders')).toEqual([{ table_id: tables[1] }]);
});

test('a deposit moves with its guests: whoever sits down at their old table has no part in it', async () => {
  const guests = await reserveTable(counter);
  await setReservationStatus(guests, 'seated', counter.owner, { tableId: tables[0] });
  const bill = await seat(tables[0]!);
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  await seat(tables[0]!);
  const deposits = () => query('SELECT reservation_id, deposit_amount FROM orders ORDER BY rowid');
  const [theirs, nobodys] = [
    { reservation_id: guests, deposit_amount: 50_000 },
    { reservation_id: null, deposit_amount: 0 },
  ];
  expect(await deposits()).toEqual([theirs, nobodys]);
  // Called off by mistake, the bill is made anew where they sit now.
  await run("UPDATE orders SET status = 'cancelled' WHERE id = ?", [bill]);
  const anew = await seat(tables[1]!);
  expect(await deposits()).toEqual([theirs, nobodys, nobodys]);
  expect(await readOrderDeposit(anew)).toMatchObject({ dp: 0 });
  await giveBillToGuests(guests, anew, counter.owner);
  expect(await readOrderDeposit(anew)).toMatchObject({ dp: 50_000 });
});

test('guests with a deposit who have opened a second bill can still pay both as one', async () => {
  const guests = await reserveTable(counter);
  await setReservationStatus(guests, 'seated', counter.owner, { tableId: tables[0] });
  const [first, second] = [await seat(tables[0]!), await seat(tables[0]!)];
  await mergeOpenOrders(first, [second]);
  expect(await query('SELECT status, reservation_id, deposit_amount FROM orders ORDER BY rowid')).toEqual([
    { status: 'open', reservation_id: guests, deposit_amount: 50_000 },
    { status: 'cancelled', reservation_id: null, deposit_amount: 0 },
  ]);
});

test('what guests have ordered by phone goes to their new table with a bill that it can not be joined to', async () => {
  const guests = await reserveTable(counter);
  await setReservationStatus(guests, 'seated', counter.owner, { tableId: tables[0] });
  const bill = await seat(tables[0]!);
  await seat(tables[0]!);
  await run("UPDATE orders SET tagihan_tamu_id = 'tamu'");
  const neighbours = await seat(tables[0]!);
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  const places = await query<{ table_id: string }>('SELECT table_id FROM orders ORDER BY rowid');
  expect(places.map(({ table_id }) => tables.indexOf(table_id))).toEqual([1, 1, 0]);
  expect(await taken()).toEqual([neighbours, bill, null]);
});

async function seat(tableId: string): Promise<string> {
  const { payment: _, ...sale } = cashSale(counter, await cartOf(1), { orderType: 'dine_in', tableId });
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
}

function move(bill: string, tableId: string): Promise<boolean> {
  return sesuaikanMejaNota(bill, 'dine_in', tableId, counter.owner);
}

async function taken(): Promise<(string | null)[]> {
  const rows = await query<{ bill: string | null }>(
    'SELECT current_order_id AS bill FROM dining_tables ORDER BY table_number LIMIT 3',
  );
  return rows.map(({ bill }) => bill);
}
