/*
 * Runs the edits of rooms and tables against a freshly opened test database and reads the outcome
 * back, mostly through `daftarMejaPilihan`. The setup switches off the sample's rooms and tables
 * and creates one room, so that each test starts from that empty room. `counter` and `roomId` are
 * shared by the tests and assigned anew before each of them.
 */
import { beforeEach, expect, test } from 'vitest';
import { run } from '@/db/database';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import {
  autoGenerateTables,
  createRoom,
  createTable,
  deleteRoom,
  deleteTable,
  PESAN_MEJA_DARI_PUSAT,
  renameRoom,
  updateTable,
} from './room-editor';
import { listAvailableTables } from './rooms';
import { daftarMejaPilihan } from './tables.service';

let counter: Counter;
let roomId: string;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  // Neither update has a WHERE clause, so both must run before `createRoom`, or the new room would
  // be switched off as well. Without them the exact lists and counts below would include the
  // sample's tables.
  await run('UPDATE dining_tables SET is_active = 0');
  await run('UPDATE dining_rooms SET is_active = 0');
  roomId = await createRoom(counter.outlet.id, 'Teras', counter.owner);
});

/**
 * Flattens the rooms but keeps the listing's order, so it serves to check order and count alike.
 */
const numbers = async () =>
  (await daftarMejaPilihan(counter.outlet.id)).flatMap(({ meja }) => meja.map((table) => table.table_number));
const generate = (prefix: string, count: number) =>
  autoGenerateTables({ roomId, prefix, count, capacity: 4 }, counter.owner);

test('an outlet gets its tables in one step, or none where a number is taken', async () => {
  await generate('T', 10);
  expect((await numbers()).slice(0, 3)).toEqual(['T1', 'T2', 'T3']);
  // T11 and T12 would still be free. That ten tables remain shows that one taken number holds back
  // the whole batch.
  await expect(generate('T', 12)).rejects.toThrow('sudah ada: T1, T2,');
  expect(await numbers()).toHaveLength(10);
});

test('a room goes when its tables are gone, and a table when its guests are', async () => {
  const table = await createTable(roomId, 'A1', 0, counter.owner);
  await expect(deleteRoom(roomId, counter.owner)).rejects.toThrow('masih memiliki 1 meja aktif');
  const { payment: _, ...sale } = cashSale(counter, await cartOf(1), {
    orderType: 'dine_in',
    tableId: table,
  });
  await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  // The table may name another bill, or none.
  await run('UPDATE dining_tables SET current_order_id = NULL');
  // With `current_order_id` emptied, only the order's own `table_id` still ties the bill to this
  // table, and that is enough to refuse.
  await expect(deleteTable(table, counter.owner)).rejects.toThrow('punya order aktif');
  await run("UPDATE orders SET status = 'paid'");
  await deleteTable(table, counter.owner);
  await deleteRoom(roomId, counter.owner);
  expect(await daftarMejaPilihan(counter.outlet.id)).toEqual([]);
});

test('a table keeps a number and a seat whatever is typed', async () => {
  const table = await createTable(roomId, 'A1', 4, counter.owner);
  // The blank number trims to nothing and is left out of the patch, so A1 stays. The -3 is raised
  // to 1.
  await updateTable(table, { table_number: ' ', capacity: -3 }, counter.owner);
  const [room] = await daftarMejaPilihan(counter.outlet.id);
  expect(room!.meja).toMatchObject([{ table_number: 'A1', capacity: 1 }]);
});

test('tables stand in the order in which people count', async () => {
  // Sorted as plain text these would come out as 1, 10, 2, T10, T2.
  for (const number of ['T10', '2', 'T2', '10', '1']) await createTable(roomId, number, 2, counter.owner);
  const inOrder = ['1', '2', '10', 'T2', 'T10'];
  const [room] = await daftarMejaPilihan(counter.outlet.id);
  expect(room!.meja.map((table) => table.table_number)).toEqual(inOrder);
  expect((await listAvailableTables(counter.outlet.id)).map((table) => table.table_number)).toEqual(inOrder);
});

test('a connected tablet leaves its tables to the dashboard', async () => {
  const table = await createTable(roomId, 'A1', 4, counter.owner);
  // The table has to exist before the tablet is connected, because `createTable` is refused from
  // then on too.
  await connectTablet(ALAMAT_SERVER_BAWAAN, 'offline');
  for (const change of [
    () => renameRoom(roomId, 'Aula', counter.owner),
    () => deleteRoom(roomId, counter.owner),
    () => updateTable(table, { capacity: 2 }, counter.owner),
    () => deleteTable(table, counter.owner),
    () => generate('B', 1),
  ]) {
    await expect(change()).rejects.toThrow(PESAN_MEJA_DARI_PUSAT);
  }
});
