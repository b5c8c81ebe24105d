/*
 * Checks that what is changed on the tablet in the middle of a push or a pull is neither
 * overwritten nor taken for sent. The first three groups go through the synced tables with made-up
 * rows that all have the key 'baris', and call the push or pull code directly. The last group
 * works with a real sale against a test server. Changes that must fall into a narrow gap are
 * handed over beforehand as SQL, so the tests need no timing. Most of them end with a
 * counter-check, in which the row does go or does take the server's copy.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { dalamTransaksiTanpaKunciAsing, query, run } from '@/db/database';
import { tablesWith } from '@/db/tables';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { nowIso } from '@/lib/time';
import { applyPullAnswer } from '@/sync/pull/apply';
import { PullCursor } from '@/sync/pull/cursor';
import { ORDER_CHILD_TABLES } from '@/sync/pull/transaction-tables';
import { pullFromServer } from '@/sync/pull/pull.service';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { keyColumnOf } from '@/sync/ground/synced-tables';
import { approvalBy, OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { landBeforeNextChange, landBeforeReading, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { collectPushRecords } from './records';
import { applyPushResults } from './results';
import type { PushRecord } from './units';

const PUSH = '/api/v1/mobile/sync/push';

describe('what changes between sending and answer waits for the next run', () => {
  test.each(tablesWith('sent', 'itself', 'proposal'))('%s', async (table) => {
    await openTestDatabase();
    const key = keyColumnOf(table);
    await addPlainRow(table, key);
    const read = async () => (await query(`SELECT * FROM ${table} WHERE ${key} = 'baris'`))[0]!;
    const sent = await read();
    // The answer is matched by `id`, but a table may have another key column, so the id is set
    // here in any case.
    const answerTo = (row: PushRecord['data'], status: string, kode = '') =>
      applyPushResults([{ table, data: { ...row, id: 'baris' } }], {
        results: [
          { id: 'baris', table, status, kode, error: '', server_data: { server_order_number: 'P-1' } },
        ],
      });
    // From here on the stored row is newer than the snapshot in `sent`, although its content is
    // the same. None of the three answers to that snapshot may clear the mark.
    await run(`UPDATE ${table} SET is_dirty = 1 WHERE ${key} = 'baris'`);
    for (const [status, code] of [['ok'], ['conflict'], ['rejected', 'basi']] as const) {
      await answerTo(sent, status, code);
      expect(await read()).toMatchObject({ is_dirty: 1 });
    }
    // An answer to the row as it stands now does clear it; without this check, code that never
    // clears the mark would pass as well.
    await answerTo(await read(), 'ok');
    expect(await read()).toMatchObject({ is_dirty: 0 });
  });
});

/** Elsewhere: order lines follow their order, debts are added up, and the others are changed column by column. */
const WITH_OWN_RULES: readonly string[] = [
  'orders',
  ...ORDER_CHILD_TABLES,
  'receivables',
  'loyalty_members',
  'customers',
  'dining_reservations',
];

describe('what changes while the copy of the server is written stays until it is sent', () => {
  const pulled = tablesWith('sent').filter(
    (table) => table !== 'audit_log' && !WITH_OWN_RULES.includes(table),
  );

  // The rows are made once for the whole group, so each case sets the mark of its own row before
  // it relies on it.
  beforeAll(openPlainWorld);

  test.each(pulled)('%s', async (table) => {
    const key = keyColumnOf(table);
    const mark = (isDirty: number) => `UPDATE ${table} SET is_dirty = ${isDirty} WHERE ${key} = 'baris'`;
    const [row] = await query(`SELECT * FROM ${table} WHERE ${key} = 'baris'`);
    // Only content is compared. Keys, references, authors and the columns that the sync keeps for
    // itself are left out, since a changed reference would point to no row and the others may
    // change without any news.
    const own = Object.entries(row!).filter(
      ([column]) =>
        !/^id$|_id$|_by$|^(is_dirty|synced_at|versi_lokal|dikenal_pusat|created_at|updated_at)$/.test(column),
    );
    // '11' can be stored in text and number columns alike, and differs from the 'baris' and the 1
    // of a plain row.
    const copy = { ...row, ...Object.fromEntries(own.map(([column]) => [column, '11'])) };
    const pull = async (...rows: (typeof copy)[]) => {
      await pullOnly(table, ...rows);
      const [stored] = await query(`SELECT * FROM ${table} WHERE ${key} = 'baris'`);
      return own.map(([column]) => [column, stored![column]]);
    };
    // A first pull of the unchanged row, while nothing waits to be sent, is the starting point for
    // the copies that follow.
    await run(mark(0));
    await pull(row!);
    // The row is still clean when the pull begins and becomes dirty before it writes, so a check
    // made only at the start would miss it.
    landBeforeNextChange(mark(1));
    expect(await pull(copy)).toEqual(own);
    // Now the row is dirty from the beginning, and the same copy must still not get in.
    expect(await pull(copy)).toEqual(own);
    await run(mark(0));
    // An answer with an empty list for the table must not remove the row either: if it were gone,
    // reading `stored` would throw.
    landBeforeNextChange(mark(1));
    expect(await pull()).toEqual(own);
    await run(mark(0));
    // Once the row is clean the copy is taken, which shows that the earlier pulls kept it out
    // because of the mark.
    expect(await pull(copy)).not.toEqual(own);
  });
});

describe('the copy of a whole waits as long as a part of it is to be sent', () => {
  beforeAll(openPlainWorld);

  test.each([
    ['purchase_orders', 'purchase_order_items', 'purchase_order_id'],
    ['productions', 'production_items', 'production_id'],
    ['stock_transfers', 'stock_transfer_items', 'transfer_id'],
  ])('%s', async (table, part, column) => {
    // No condition is needed, as each of these tables holds a single row.
    const notes = async () => (await query(`SELECT notes FROM ${table}`))[0]!.notes;
    const [row] = await query(`SELECT * FROM ${table}`);
    const copy = { ...row, notes: 'Dari pusat' };
    await run(`UPDATE ${table} SET is_dirty = 0`);
    // The head itself is clean and only its part is dirty. The reference is written too, because a
    // plain row leaves it empty where the table allows that.
    await run(`UPDATE ${part} SET is_dirty = 1, ${column} = 'baris'`);
    await pullOnly(table, copy);
    // A plain row has no notes, so null means that the copy was not written.
    expect(await notes()).toBeNull();
    await run(`UPDATE ${part} SET is_dirty = 0`);
    await pullOnly(table, copy);
    expect(await notes()).toBe('Dari pusat');
  });
});

describe('a bill', () => {
  let server: CentralServer;
  let counter: Counter;
  let orderId: string;

  // Each test starts with a paid bill of two lines, with the quantities 2 and 1, by which the
  // tests tell them apart.
  beforeEach(async () => {
    server = await openConnectedTablet();
    counter = await openCounter();
    ({ orderId } = await saveOrder(cashSale(counter, await cartOf(2, 1))));
  });
  // A sync that is still running could reach into the database of the next test, so its end is
  // awaited.
  afterEach(async () => {
    await server.close();
    await expect.poll(sinkronSedangBerjalan).toBe(false);
  });
  const unsent = () => query('SELECT id FROM orders WHERE is_dirty = 1');

  test('goes again as long as the server has not taken each of its lines', async () => {
    await syncNow(true);
    // The first sync has sent everything; this makes the bill wait again, so that there is
    // something to collect.
    await run("UPDATE orders SET notes = 'Bungkus', is_dirty = 1");
    const records = await collectPushRecords(OUTLET_ID);
    const results = records.map(({ table, data }) => ({ id: data.id, table, status: 'ok' }));
    // Every record is answered with 'ok' except one order line, whose answer is cut out.
    const lost = results.findLastIndex(({ table }) => table === 'order_items');
    void server.disturb(PUSH, { body: { results: results.toSpliced(lost, 1) } });
    await syncNow(true);
    expect(await unsent()).toEqual([{ id: orderId }]);
    await syncNow(true);
    expect(await unsent()).toEqual([]);
    // The lines were sent more than once, yet the server still has two, not four.
    expect(server.business.sync.records.rows('order_items')).toHaveLength(2);
  });

  test('goes again when only a line of it has changed meanwhile', async () => {
    await syncNow(true);
    await run("UPDATE orders SET notes = 'Bungkus', is_dirty = 1");
    const records = await collectPushRecords(OUTLET_ID);
    // This comes after the records were collected, so the answers below speak of the line as it
    // was before.
    await run("UPDATE order_items SET notes = 'Tanpa es', is_dirty = 1 WHERE quantity = 2");
    const results = records.map(({ table, data }) => ({
      id: String(data.id),
      table,
      status: 'ok',
      kode: '',
      error: '',
    }));
    await applyPushResults(records, { results });
    expect(await unsent()).toEqual([{ id: orderId }]);
  });

  test('that a cashier changes while it is collected goes as a whole with the next run', async () => {
    await syncNow(true);
    await run("UPDATE orders SET notes = 'Bungkus', is_dirty = 1");
    // The change falls between the reading of the bill and that of its lines. Put together, the
    // two would give the old notes with only one line, a bill that never existed.
    landBeforeReading(
      'order_items',
      `DELETE FROM order_items WHERE quantity = 1; UPDATE orders SET notes = 'Tanpa teh', is_dirty = 1`,
    );
    const ofOrder = ({ table }: PushRecord) => table === 'orders' || table === 'order_items';
    // Such a bill is left out altogether, head and lines, and stays marked for the next run.
    expect((await collectPushRecords(OUTLET_ID)).filter(ofOrder)).toEqual([]);
    await syncNow(true);
    const { records } = server.business.sync;
    expect(records.rows('orders')).toMatchObject([{ notes: 'Tanpa teh' }]);
    expect(records.rows('order_items')).toMatchObject([{ quantity: 2 }]);
  });

  test('that changes here while its copy comes keeps its own lines', async () => {
    await syncNow(true);
    const { records } = server.business.sync;
    const [one, other] = await query<{ id: string }>('SELECT id FROM order_items');
    // The server changes one line, removes the other and changes the bill, so that each way of
    // losing local content is tried.
    records.change('order_items', one!.id, { notes: 'Dari pusat' });
    records.remove('order_items', other!.id);
    records.change('orders', orderId, { notes: 'Dari pusat' });
    landBeforeNextChange(`UPDATE orders SET notes = 'Di sini', is_dirty = 1;
      UPDATE order_items SET notes = 'Di sini'`);
    await pullFromServer(OUTLET_ID);
    // One bill and two lines make three rows. UNION ALL keeps them apart, whereas UNION would fold
    // the equal notes into one.
    expect(await query('SELECT notes FROM orders UNION ALL SELECT notes FROM order_items')).toEqual(
      Array.from({ length: 3 }, () => ({ notes: 'Di sini' })),
    );
  });

  test.each(['paid', 'cancelled'])(
    'that the server had refused for good goes again once it is %s',
    async (status) => {
      // The payment is set apart because the bill is first saved open; only the paid case uses it
      // later.
      const { payment, ...bill } = cashSale(counter, await cartOf(1), { customerName: 'Ratna' });
      const { orderId: billId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
      await syncNow(true);
      // Puts the bill into the state after a final refusal, in which a plain sync would leave it
      // alone.
      await run("UPDATE orders SET is_dirty = 1, push_gagal = 3, push_alasan = 'Kasir tidak dikenal.'");
      const { owner: userId } = counter;
      if (status === 'cancelled') {
        await cancelOrder({ orderId: billId, userId, reason: 'Tamu pergi', approvedBy: null });
      } else {
        const { items, potonganDimuat } = await resumeOrderToCart(billId);
        await promoteOpenOrderToPaid({ ...bill, orderId: billId, items, potonganDimuat, payment });
      }
      await syncNow(true);
      expect(server.business.sync.records.find('orders', billId)!.data.status).toBe(status);
    },
  );

  test.each(['void', 'refund', 'partial refund'])(
    'that the server had refused for good goes again with its %s',
    async (undoing) => {
      await syncNow(true);
      await run("UPDATE orders SET is_dirty = 1, push_gagal = 3, push_alasan = 'Kasir tidak dikenal.'");
      const { owner: userId, shiftId: activeShiftId } = counter;
      const request = {
        orderId,
        userId,
        activeShiftId,
        approvedBy: approvalBy(userId),
        reason: 'Salah pesan',
      };
      if (undoing === 'void') await voidOrder(request);
      else if (undoing === 'refund') await refundOrder(request);
      else {
        // One piece of a line of two is given back, so the refund is partial even within that
        // line.
        const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE quantity = 2');
        await refundOrderItems({
          ...request,
          refundId: 'retur',
          items: [{ order_item_id: line!.id, quantity: 1 }],
        });
      }
      await syncNow(true);
      expect(await unsent()).toEqual([]);
      const { records } = server.business.sync;
      // A refund leaves the bill 'paid' and adds a row of its own, while a void changes the status
      // and adds none. Only the partial refund lists items.
      expect(records.find('orders', orderId)!.data.status).toBe(undoing === 'void' ? 'voided' : 'paid');
      expect(records.rows('refunds')).toHaveLength(undoing === 'void' ? 0 : 1);
      expect(records.rows('refund_items')).toHaveLength(undoing === 'partial refund' ? 1 : 0);
    },
  );
});

/** Every table that is sent has one row, and all rows refer to each other. */
async function openPlainWorld(): Promise<void> {
  await openTestDatabase();
  // The last three tables are not among the sent ones, but are added so that references to them
  // find a row too.
  for (const table of [...tablesWith('sent'), 'outlets', 'dining_rooms', 'dining_tables']) {
    await addPlainRow(table, keyColumnOf(table));
  }
}

async function pullOnly(table: string, ...rows: Record<string, unknown>[]): Promise<void> {
  // The answer names a single table, so the pull has no rows for the others. The cursor is read
  // anew each time, as an earlier pull may have moved it.
  const answer = { [table]: rows, outlet: { id: OUTLET_ID, name: 'Pusat' }, server_time: nowIso() };
  await applyPullAnswer(OUTLET_ID, answer, await PullCursor.read());
}

/** With no more than the table asks for; it refers to the other tables' plain rows, whether they are there or not. */
async function addPlainRow(table: string, key: string): Promise<void> {
  // Columns that may be empty or have a default are left to the database; the key is left out
  // because it is put in front below.
  const columns = await query<{ name: string; type: string }>(
    'SELECT name, type FROM pragma_table_info(?) WHERE "notnull" = 1 AND dflt_value IS NULL AND name <> ?',
    [table, key],
  );
  const names = [key, ...columns.map(({ name }) => name)];
  // Since each key is 'baris', a text reference filled with 'baris' meets the row of the other
  // table. A table that needs `name TEXT` and `quantity INTEGER` gets 'baris', 'baris', 1.
  const values = ["'baris'", ...columns.map(({ type }) => (type === 'TEXT' ? "'baris'" : '1'))];
  const statement = `INSERT INTO ${table} (${names.join()}) VALUES (${values.join()})`;
  // Foreign keys must be off here, because a row may go in before the rows it refers to, or
  // without them.
  await dalamTransaksiTanpaKunciAsing(({ runBatch }) => runBatch([{ statement, values: [] }]));
}
