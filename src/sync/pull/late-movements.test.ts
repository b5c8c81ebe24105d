/*
 * Runs whole syncs between a tablet's database and a central server, and checks what the stock of
 * one material comes to when movements and counts reach the tablet late, twice or out of order.
 * The tests put rows into the server's records, move or count goods here through the stock
 * services, call syncNow and read outlet_stocks. The first sync comes before anything is counted
 * or moved here, so that the tablet starts from what the server has. Rows are often dated by hand,
 * because a movement is in a count or not by which of the two is dated earlier. Several syncs
 * follow where a correction must not be made a second time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as background from '@/db/background';
import { execute, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { recallClockLead, serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { derivedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import { postStockOpname } from '@/services/stock/opname';
import { stockMovementStatements } from '@/services/stock/stock-movement';
import { recordRowRejection, requeueFailedRows } from '@/sync/push/refusals';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { lateMovementStatements } from './late-movements';
import type { PulledRow } from '@/sync/ground/statement';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { openCounter, type Counter } from '#test/sale';

let server: CentralServer;
let counter: Counter;

// The material is put on both sides under the same id, because the movements that the server tells
// of later name it as 'kopi' and must find it here.
beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await execute(
    "INSERT INTO inventory_materials (id, name, unit, dikenal_pusat) VALUES ('kopi', 'Kopi', 'gram', 1)",
  );
  server.business.sync.records.store('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' });
});
// Some tests start work without waiting for it, so a sync may still run when the server closes.
// Waiting for its end keeps it from reaching into the next test.
afterEach(async () => {
  recallClockLead(null);
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

const MINUTE_MS = 60_000;

// Minutes: `moved` is how long after the count the goods were bought, `told` how long ago the
// count was. The third case has the count at -30 and the purchase at -31. A purchase of 1000 comes
// on top of the 500 counted, and is taken back again if it was before the count. The last one is
// 300 days older than the count, more than clocks are taken to differ, so it isn't held to be in
// the count and 1500 stays.
test.each([
  { what: 'just before the count', moved: -1, told: 0, stock: 500 },
  { what: 'after it', moved: 1, told: 0, stock: 1500 },
  { what: 'before it, and tells long after', moved: -1, told: 30, stock: 500 },
  { what: 'after it by a clock that was never set', moved: -60 * 24 * 300, told: 0, stock: 1500 },
])('goods that another tablet has bought $what', async ({ moved, told, stock }) => {
  const { outlet, owner: userId } = counter;
  await syncNow(true);
  const items = [{ materialId: 'kopi', qtySistem: 0, qtyFisik: 500 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  await syncNow(true);
  const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString();
  // The count is dated back only after it was synced, and the purchase is dated from that same
  // moment, so their distance stays `moved` however long ago the count was.
  await run('UPDATE hitungan_stok SET pada = ?', [at(-told)]);
  const purchase = { material_id: 'kopi', outlet_id: outlet.id, type: 'purchase', quantity: 1000 };
  const created_at = at(moved - told);
  server.business.sync.records.store('stock_mutations', { id: 'beli', ...purchase, created_at });
  // By the second sync the purchase is known here and must change nothing more: taken back twice,
  // 500 would become -500.
  for (const times of [1, 2]) {
    await syncNow(true);
    expect(await query('SELECT quantity FROM outlet_stocks'), `sync ${times}`).toEqual([{ quantity: stock }]);
  }
});

// Had the count been dated by the tablet's own clock, it would lie nine minutes after the purchase
// of the first case, which would then be taken back: 500 instead of 1500.
test.each([
  { what: 'after the count', moved: 1, stock: 1500 },
  { what: 'before it', moved: -1, stock: 500 },
])('goods bought elsewhere $what, while the clock of this tablet is ten minutes ahead', async (sample) => {
  const { outlet, owner: userId } = counter;
  const { records } = server.business.sync;
  // Bound before the spy takes its place. serverTime reads the real time through it; asking the
  // mock, it would call itself without end.
  const now = records.now.bind(records);
  const serverTime = (minutes: number) => new Date(Date.parse(now()) + minutes * MINUTE_MS).toISOString();
  vi.spyOn(records, 'now').mockImplementation(() => serverTime(-10));
  await syncNow(true);
  const items = [{ materialId: 'kopi', qtySistem: 0, qtyFisik: 500 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  const purchase = { material_id: 'kopi', outlet_id: outlet.id, type: 'purchase', quantity: 1000 };
  // The server's present is ten minutes behind, so a minute before it is -1 - 10 = -11 from the
  // real time.
  records.store('stock_mutations', { ...purchase, id: 'beli', created_at: serverTime(sample.moved - 10) });
  for (let time = 0; time < 2; time += 1) await syncNow(true);
  expect(await query('SELECT quantity FROM outlet_stocks')).toEqual([{ quantity: sample.stock }]);
});

test('goods are moved after a count that was known by then, however slow the clock is', async () => {
  const { outlet, owner: userId } = counter;
  await syncNow(true);
  // The count lies twenty minutes ahead of this clock. A movement dated by the clock alone would
  // come before it, and be taken for goods that the count had in it already.
  const soon = new Date(Date.now() + 20 * MINUTE_MS).toISOString();
  const place = { material_id: 'kopi', outlet_id: outlet.id };
  const count = { ...place, type: 'opname', reference_type: 'opname', reference_id: 'sesi', quantity: 500 };
  server.business.sync.records.store('stock_mutations', { ...count, id: 'hitung', created_at: soon });
  await syncNow(true);
  const sold = { outletId: outlet.id, materialId: 'kopi', type: 'adjustment', quantity: -5, userId } as const;
  await runBatch(stockMovementStatements(sold));
  const [move] = await query<{ created_at: string }>(
    'SELECT created_at FROM stock_mutations WHERE quantity = -5',
  );
  // Both are ISO times in UTC of the same length, so comparing them as text compares the moments.
  expect(move!.created_at > soon).toBe(true);
});

test('goods that were bought while nobody could tell the other of it are counted once', async () => {
  const { outlet, owner: userId } = counter;
  const { records } = server.business.sync;
  await syncNow(true);
  const elsewhere = { material_id: 'kopi', outlet_id: outlet.id, created_by: userId };
  const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString();
  // What takes a movement back is inserted as still to be sent. The figure is read after a second
  // sync, so that it must also hold once that one has dealt with it.
  const stock = async () => {
    await syncNow(true);
    await syncNow(true);
    return (await query<{ quantity: number }>('SELECT quantity FROM outlet_stocks'))[0]!.quantity;
  };
  // Here it is bought, there it is counted.
  const bought = {
    outletId: outlet.id,
    materialId: 'kopi',
    type: 'purchase',
    quantity: 1000,
    userId,
  } as const;
  await runBatch(stockMovementStatements(bought));
  // Dated half an hour before the count at -60 that is stored next. Still unsent, it is found by
  // movedBeforeCounts and taken back: 1000 + 500 - 1000 = 500.
  await run('UPDATE stock_mutations SET created_at = ?', [at(-90)]);
  const count = { ...elsewhere, type: 'opname', reference_type: 'opname', reference_id: 'sesi' };
  records.store('stock_mutations', { ...count, id: 'hitung', quantity: 500, created_at: at(-60) });
  records.store('outlet_stocks', { ...elsewhere, id: 'stok', quantity: 0 });
  expect(await stock()).toBe(500);
  // And the other way round.
  const items = [{ materialId: 'kopi', qtySistem: 500, qtyFisik: 700 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  await run('UPDATE hitungan_stok SET pada = ?', [at(-20)]);
  const purchase = { ...elsewhere, type: 'purchase', quantity: 1000 };
  // Only the first of the two lies before the count at -20. Of 700 + 1000 + 1000, its 1000 are
  // taken back, which leaves 1700.
  records.store('stock_mutations', { ...purchase, id: 'sebelumnya', created_at: at(-30) });
  records.store('stock_mutations', { ...purchase, id: 'sesudahnya', created_at: at(-10) });
  expect(await stock()).toBe(1700);
});

test('stock that is only reckoned here changes together with its movements, however many come', async () => {
  const { outlet, owner: userId } = counter;
  await syncNow(true);
  const place = { outletId: outlet.id, materialId: 'kopi' };
  await runBatch(stockMovementStatements({ ...place, type: 'purchase', quantity: 1000, userId }));
  const sold = { material_id: 'kopi', outlet_id: outlet.id, type: 'order_deduct', quantity: -1 };
  for (let id = 0; id < 450; id += 1) {
    const created_at = new Date().toISOString();
    server.business.sync.records.store('stock_mutations', { ...sold, id: `jual-${id}`, created_at });
  }
  // The difference between the stock and the sum of its movements, read in one statement so that
  // both are of the same moment.
  const lacks = `SELECT (SELECT quantity FROM outlet_stocks) - SUM(quantity) AS lacks, COUNT(*) AS moves
    FROM stock_mutations`;
  const seen: number[] = [];
  // Looks again and again while the pull writes, until it has seen all 451 movements: the purchase
  // and the 450 sales.
  const watch = async () => {
    for (let moves = 1; moves < 451;) {
      const [found] = await background.query<{ lacks: number; moves: number }>(lacks);
      seen.push(found!.lacks);
      ({ moves } = found!);
    }
  };
  // From then on, the pull only writes.
  await syncNow(true, (step) => step === 'outlet' && void watch());
  // One look between the two writes would be enough to fail: with the sales written and the stock
  // still at 1000, it would find 1000 - 550 = 450.
  expect(new Set(seen)).toEqual(new Set([0]));
});

test('what is sold while the news of the stock is written stays sold', async () => {
  const place = { outletId: counter.outlet.id, materialId: 'kopi', userId: counter.owner };
  const bought = { material_id: 'kopi', outlet_id: counter.outlet.id, type: 'purchase', quantity: 100 };
  const { records } = server.business.sync;
  // The quantity must follow the spread, or the 100 of the purchase would take the place of the 0
  // that the stock starts with.
  records.store('outlet_stocks', { id: 'stok', ...bought, quantity: 0 });
  await syncNow(true);
  records.store('stock_mutations', { ...bought, id: 'beli', created_at: new Date().toISOString() });
  const sell = () => runBatch(stockMovementStatements({ ...place, type: 'order_deduct', quantity: -5 }));
  void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
  // The sale is started from within the pull and not waited for. A figure reckoned before it and
  // written after it would give 100, not 0 + 100 - 5 = 95.
  await syncNow(true, (step) => step === 'outlet_stocks' && void sell());
  expect(await query('SELECT quantity FROM outlet_stocks')).toEqual([{ quantity: 95 }]);
});

// The sale of 30 was already taken back for an earlier count, and the later count of 400 comes
// after both movements. So both are taken back for it, +30 and -30, and 400 stays. Leaving out
// either one would be 30 off.
test.each(['elsewhere', 'elsewhere, and told of one by one', 'here'])(
  'goods that two counts have missed, and were moved %s, are taken back once for each',
  async (where) => {
    const { outlet, owner: userId } = counter;
    const { records } = server.business.sync;
    const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString();
    const place = { material_id: 'kopi', outlet_id: outlet.id, created_by: userId };
    const count = { ...place, type: 'opname', reference_type: 'opname' };
    records.store('outlet_stocks', { ...place, id: 'stok', quantity: 500 });
    await syncNow(true);
    const sold = { ...place, id: newId(), type: 'order_deduct', quantity: -30, created_at: at(-60) } as const;
    const takesBack = { ...place, id: newId(), type: 'opname', quantity: 30 } as const;
    const back = {
      ...takesBack,
      reference_type: 'gerak_susulan',
      reference_id: sold.id,
      created_at: at(-50),
    };
    if (where === 'here') {
      // Written as plain rows, which leave the stock alone. That fits, as -30 and +30 come to
      // nothing and 500 is still right; the figure only has to be marked as unsent.
      await runBatch([sold, back].map((move) => insertRow('stock_mutations', move)));
      await run('UPDATE outlet_stocks SET is_dirty = 1');
      records.store('stock_mutations', { ...count, id: newId(), quantity: -100, created_at: at(-10) });
    } else {
      const items = [{ materialId: 'kopi', qtySistem: 500, qtyFisik: 400 }];
      await postStockOpname({ sesiId: 'hitungan', userId, items });
      for (const move of [sold, back]) {
        records.store('stock_mutations', move);
        // With a sync in between, the sale arrives alone and is taken back before its counterpart
        // is known, which then needs a movement of its own: 400 - 30 + 30, then + 30 - 30.
        if (where.endsWith('one')) await syncNow(true);
      }
    }
    for (let time = 0; time < 3; time += 1) await syncNow(true);
    expect(await query('SELECT quantity FROM outlet_stocks')).toEqual([{ quantity: 400 }]);
  },
);

test('a sale that had arrived unheard leaves the stock once, though somebody counts before its copy has come', async () => {
  const { outlet, owner: userId } = counter;
  const { sync } = server.business;
  const place = { material_id: 'kopi', outlet_id: outlet.id };
  sync.records.store('outlet_stocks', { ...place, id: 'stok', quantity: 500 });
  await syncNow(true);
  const sale = {
    outletId: outlet.id,
    materialId: 'kopi',
    type: 'order_deduct',
    quantity: -30,
    userId,
  } as const;
  await runBatch(stockMovementStatements(sale));
  for (const id of ['satu', 'dua'])
    sync.records.store('stock_mutations', {
      ...place,
      id,
      type: 'purchase',
      quantity: 100,
      created_at: nowIso(),
    });
  // Only the answer was lost.
  const [sent] = await query<{ id: string }>('SELECT * FROM stock_mutations');
  // The server now has the very row, id included, that the tablet still holds for unsent, and the
  // push that follows fails. So the sale can come back as news although the stock here has lost
  // its 30 already.
  sync.records.store('stock_mutations', sent!);
  void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
  await syncNow(true);
  const [stock] = await query<{ quantity: number }>('SELECT quantity FROM outlet_stocks');
  // Counted against whatever the tablet shows by then. Afterwards the sale may neither leave the
  // stock again, which would give 620, nor be taken back, which would give 680.
  const items = [{ materialId: 'kopi', qtySistem: stock!.quantity, qtyFisik: 650 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  for (let time = 0; time < 3; time += 1) await syncNow(true);
  expect(await query('SELECT quantity FROM outlet_stocks')).toEqual([{ quantity: 650 }]);
});

test.each(['another tablet', 'one that runs an older version'])(
  'goods that %s has taken back already are taken back once',
  async (who) => {
    const { outlet, owner: userId } = counter;
    const { sync } = server.business;
    const place = { material_id: 'kopi', outlet_id: outlet.id };
    sync.records.store('outlet_stocks', { ...place, id: 'stok', quantity: 500 });
    await syncNow(true);
    const items = [{ materialId: 'kopi', qtySistem: 500, qtyFisik: 400 }];
    await postStockOpname({ sesiId: 'hitungan', userId, items });
    await syncNow(true);
    const at = new Date(Date.now() - MINUTE_MS).toISOString();
    const sold = { ...place, id: newId(), type: 'order_deduct', quantity: -30, created_at: at };
    // What takes it back has an id that all tablets choose alike.
    const elsewhere = await takenBackHere(sold);
    // An older tablet's id follows from the sale alone, without the count. It is the `jejak` that
    // LATE looks for among what is coming, next to the id made for this count.
    if (who.includes('older')) elsewhere.id = derivedId(sold.id, 'terhitung');
    for (const move of [sold, elsewhere]) sync.records.store('stock_mutations', move);
    void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
    // Checked after each sync, because a stock that is 30 off for a while and then put right would
    // pass a check at the end.
    for (let time = 0; time < 3; time += 1) {
      await syncNow(true);
      expect(await query('SELECT quantity FROM outlet_stocks'), `sync ${time}`).toEqual([{ quantity: 400 }]);
    }
  },
);

/**
 * Makes the row another tablet would have sent, by letting the code under test write it here and
 * removing it again. The count must be in hitungan_stok and the sale not yet in stock_mutations,
 * or nothing is inserted and no row is found.
 */
async function takenBackHere(sold: PulledRow): Promise<PulledRow> {
  // Only the second statement, the insert, is used; the first would change the stock. No figure
  // here was synced at the time that is passed, so none is held to have known of the sale.
  const [, takesBack] = await lateMovementStatements([sold], nowIso());
  const before = new Set((await query<{ id: string }>('SELECT id FROM stock_mutations')).map(({ id }) => id));
  await runBatch([takesBack!]);
  const rows = await query<{ id: string }>('SELECT * FROM stock_mutations');
  const made = rows.find(({ id }) => !before.has(id))!;
  // Left here, it would no longer be new when the server tells of it, and the test would not show
  // what happens on its arrival.
  await run('DELETE FROM stock_mutations WHERE id = ?', [made.id]);
  return { ...made };
}

test.each(['here', 'elsewhere'])(
  'what was sold is gone though the server has refused to hear of it, and isn’t missing again once it was counted %s',
  async (where) => {
    const { outlet, owner: userId } = counter;
    const { records } = server.business.sync;
    const place = { material_id: 'kopi', outlet_id: outlet.id, created_by: userId };
    records.store('outlet_stocks', { ...place, id: 'stok', quantity: 500 });
    await syncNow(true);
    const sold = { outletId: outlet.id, materialId: 'kopi', type: 'order_deduct', quantity: -30 } as const;
    await runBatch(stockMovementStatements({ ...sold, id: 'jual', userId }));
    await runBatch([recordRowRejection('stock_mutations', 'jual', 'Tidak bisa disimpan.', true)]);
    const stock = async () => {
      for (let time = 0; time < 2; time += 1) await syncNow(true);
      return (await query('SELECT quantity FROM outlet_stocks'))[0]!.quantity;
    };
    // The server still has 500, as it never took the sale. Its figure must not bring back the 30
    // that are gone.
    expect(await stock()).toBe(470);
    if (where === 'elsewhere') {
      const count = { ...place, type: 'opname', reference_type: 'opname', reference_id: 'sesi' };
      // Dated after the refused sale, so the count of -100 has it in it: 470 - 100 + 30 = 400.
      records.store('stock_mutations', {
        ...count,
        id: 'hitung',
        quantity: -100,
        created_at: serverNowIso(),
      });
    } else {
      const items = [{ materialId: 'kopi', qtySistem: 470, qtyFisik: 400 }];
      await postStockOpname({ sesiId: 'sesi', userId, items });
      // The count took 70 off, from 470 to 400. Now the refused sale is to be sent again, and its
      // late arrival at the server must not cost another 30 here.
      await requeueFailedRows();
    }
    expect(await stock()).toBe(400);
  },
);
