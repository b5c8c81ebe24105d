import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { getFirst, query, run } from '@/db/database';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import { moveOpenOrder } from '@/services/floor/tables.service';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import {
  gabungArenaKeArena,
  gabungKeBillArena,
  jadikanBillArena,
  menuKafeSesi,
  periksaGabungKeArena,
  ringkasKafePerSesi,
} from './arena-bills';
import { satukanTagihan } from './bill-orders';
import { gabungBillSemua, mergeIntoBill, type BillMergeChoice } from './merge-bills';
import { daftarOpenBill } from './open-bills';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
});

async function openBill(quantities = [1], columns = ''): Promise<string> {
  const sale = cashSale(counter, await cartOf(...quantities), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  if (columns) await run(`UPDATE orders SET ${columns} WHERE id = ?`, [orderId]);
  return orderId;
}

async function choiceOf(orderId: string, ...picked: number[]): Promise<BillMergeChoice> {
  const cards = await daftarOpenBill(counter.outlet.id, { semuaNota: true });
  const lines = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);
  return {
    kartu: cards.find(({ orderIds }) => orderIds.includes(orderId))!,
    cara: picked.length > 0 ? 'sebagian' : 'semua',
    asalId: picked.length > 0 ? orderId : null,
    pilihan: picked.map((jumlah, index) => ({ id: lines[index]!.id, jumlah })),
  };
}

const portions = async (orderId: string) =>
  (
    await query<{ quantity: number }>(
      'SELECT quantity FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY rowid',
      [orderId],
    )
  ).map(({ quantity }) => quantity);
const statusOf = (orderId: string) => getFirst('SELECT status FROM orders WHERE id = ?', [orderId]);

test('a dish that moves to another bill leaves the delivery fee with the rest', async () => {
  const [target, source] = [
    await openBill([1]),
    await openBill([2], 'delivery_fee = 9000, total = total + 9000'),
  ];
  const before = await query<{ total: number }>('SELECT SUM(total) AS total FROM orders');
  await mergeIntoBill((await choiceOf(target)).kartu, await choiceOf(source, 1), counter.owner);
  expect(await query('SELECT SUM(total) AS total FROM orders')).toEqual(before);
  const fees = await query('SELECT id FROM orders WHERE delivery_fee > 0');
  expect(fees).toEqual([{ id: source }]);
});

test('some dishes move to another bill; picking all of them moves the bill', async () => {
  const [target, source] = [await openBill([1]), await openBill([3, 1])];
  const card = (await choiceOf(target)).kartu;
  await mergeIntoBill(card, await choiceOf(source, 2), counter.owner);
  expect([await portions(target), await portions(source)]).toEqual([
    [1, 2],
    [1, 1],
  ]);
  await run(
    'UPDATE order_items SET cancelled = 1 WHERE order_id = ? AND cancelled = 0 AND rowid = (SELECT MAX(rowid) FROM order_items WHERE order_id = ?)',
    [source, source],
  );
  const rest = await query<{ id: string }>(
    'SELECT id FROM order_items WHERE order_id = ? AND cancelled = 0',
    [source],
  );
  const choice = { ...(await choiceOf(source, 1)), pilihan: rest.map(({ id }) => ({ id, jumlah: 1 })) };
  await mergeIntoBill(card, choice, counter.owner);
  expect(await statusOf(source)).toEqual({ status: 'cancelled' });
});

test('the kitchen hears of each bill that moves, and of which dishes', async () => {
  const [tableId] = (await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 1')).map(({ id }) => id);
  const told: CommittedChange[] = [];
  const stop = onCommitted((change) => told.push(change));
  const { owner: userId } = counter;
  const hears = async (change: () => Promise<unknown>) => {
    told.length = 0;
    await change();
    return [...told];
  };
  const [target, source, divided, food] = [
    await openBill(),
    await openBill(),
    await openBill([3]),
    await openBill(),
  ];
  const [own, also] = [
    await openBill([1], "tagihan_tamu_id = 't', created_at = '2026-01-01'"),
    await openBill([1], "tagihan_tamu_id = 't'"),
  ];
  expect(await hears(() => moveOpenOrder(target, tableId!, userId))).toMatchObject([
    { kind: 'moved', orderId: target },
  ]);
  expect(await hears(() => gabungBillSemua(target, [source], userId))).toMatchObject([
    { kind: 'merged', orderId: source, otherOrderId: target },
  ]);
  const part = await choiceOf(divided, 1);
  const card = (await choiceOf(target)).kartu;
  const otherOrderId = expect.any(String);
  expect(await hears(() => mergeIntoBill(card, part, userId))).toMatchObject([
    { kind: 'divided', orderId: divided, otherOrderId },
    { kind: 'merged', orderId: otherOrderId, otherOrderId: target, dishesFrom: divided },
  ]);
  expect(await hears(() => jadikanBillArena('sesi', [food], userId))).toMatchObject([
    { kind: 'saved', orderId: food },
  ]);
  expect(await hears(() => satukanTagihan(also, userId))).toMatchObject([{ kind: 'merged', orderId: own }]);
  stop();
});

test('nothing is merged while one of the bills may not be; what was paid meanwhile is left out', async () => {
  const target = await openBill();
  const [free, held] = [await openBill(), await openBill([1], 'deposit_amount = 5000')];
  await expect(gabungBillSemua(target, [free, held], counter.owner)).rejects.toThrow(/^Nota .* punya DP/);
  expect(await portions(target)).toEqual([1]);
  await run("UPDATE orders SET status = 'paid' WHERE id = ?", [held]);
  expect(await gabungBillSemua(target, [held, free], counter.owner)).toMatchObject([{ id: free }]);
  await expect(gabungBillSemua(target, [held, free], counter.owner)).rejects.toThrow(
    'Bill itu sudah dibayar atau sudah digabung. Muat ulang daftarnya.',
  );
});

test.each<[string, number[]]>([
  ['whole bills', []],
  ['some dishes', [1]],
])('%s: a merge that breaks in the middle leaves everything as it was', async (_, picked) => {
  const [target, own, source] = [
    await openBill([1], "tagihan_tamu_id = 'tamu'"),
    await openBill([2], "tagihan_tamu_id = 'tamu'"),
    await openBill([3, 1]),
  ];
  const stored = () =>
    Promise.all(['orders', 'order_items', 'order_discounts'].map((table) => query(`SELECT * FROM ${table}`)));
  const before = await stored();
  const choice = await choiceOf(source, ...picked);
  const card = (await choiceOf(target)).kartu;
  expect(card.orderIds).toContain(own);
  // What comes last fails: the order whose dishes have just been copied can't be closed.
  await run(`CREATE TRIGGER rusak BEFORE UPDATE OF status ON orders WHEN NEW.status = 'cancelled' AND OLD.id <> '${own}'
    BEGIN SELECT RAISE(ABORT, 'rusak'); END`);
  await expect(mergeIntoBill(card, choice, counter.owner)).rejects.toThrow('rusak');
  expect(await stored()).toEqual(before);

  await run('DROP TRIGGER rusak');
  await mergeIntoBill(card, choice, counter.owner);
  expect(await portions(target)).toEqual(picked.length > 0 ? [1, 2, 1] : [1, 2, 3, 1]);
});

test('food joins a game as a whole or in part, and never two games', async () => {
  const [whole, divided] = [await openBill([2]), await openBill([3, 1])];
  await gabungKeBillArena('sesi', await choiceOf(whole), counter.owner, 'Meja 3');
  const [part] = await gabungKeBillArena('sesi', await choiceOf(divided, 1), counter.owner, 'Meja 3');
  const places = 'SELECT arena_sesi_id, arena_meja, table_id FROM orders WHERE id IN (?, ?)';
  const place = { arena_sesi_id: 'sesi', arena_meja: 'Meja 3', table_id: null };
  expect(await query(places, [whole, part!])).toEqual([place, place]);
  expect((await menuKafeSesi('sesi', false)).map(({ jumlah }) => jumlah)).toEqual([2, 1]);
  expect((await ringkasKafePerSesi(counter.outlet.id)).get('sesi')).toMatchObject({ menu: 2 });

  await jadikanBillArena('sesi', [whole], counter.owner);
  const reserved = await openBill([1], 'deposit_amount = 5000');
  await expect(jadikanBillArena('sesi', [reserved], counter.owner)).rejects.toThrow('Bill dengan DP');
  const elsewhere = 'Bill itu sudah menjadi bill Arena meja lain.';
  await expect(jadikanBillArena('lain', [whole], counter.owner)).rejects.toThrow(elsewhere);
  await expect(periksaGabungKeArena(await choiceOf(whole))).rejects.toThrow(elsewhere);
});

test('only what is made of the food is counted, in proportion', async () => {
  await openBill([4], "arena_sesi_id = 'sesi'");
  expect(await menuKafeSesi('sesi', true)).toEqual([]);
  await run('UPDATE order_items SET jumlah_dibuat = 1');
  const [line] = await menuKafeSesi('sesi', true);
  const row = await getFirst<{ subtotal: number }>('SELECT subtotal FROM order_items');
  expect(line).toMatchObject({ jumlah: 1, nilai: row!.subtotal / 4 });
});

test('the bills of two games become one; a game without a bill takes none', async () => {
  const own = await openBill([1], "arena_sesi_id = 'a', notes = 'Sewa Meja 1'");
  const other = await openBill([2], "arena_sesi_id = 'b'");
  await expect(gabungArenaKeArena('c', await choiceOf(other), counter.owner)).rejects.toThrow(
    'belum punya bill',
  );
  await gabungArenaKeArena('a', await choiceOf(other), counter.owner);
  expect([await portions(own), await statusOf(other)]).toEqual([[1, 2], { status: 'cancelled' }]);
});
