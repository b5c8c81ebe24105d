import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addAccount, connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { leaveSyncIdle } from '#test/sync-engine';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { todayWib } from '@/lib/time';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { cancelProductionBatch } from '@/services/stock/cancel-production';
import { getBatchSyncStatus } from '@/services/stock/production-history';
import { createProductionBatch } from '@/services/stock/production.service';
import { applyServerBatchVoid } from '@/services/stock/void-batch-on-server';
import { resetSync } from './reset-sync';
import { startSyncEngine, sinkronSedangBerjalan, sinkronSegeraDanTunggu, syncNow } from './sync.service';

let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'owner', role: 'owner' });
  await runBatch([insertRow('outlets', { id: OUTLET_ID, name: 'Pusat' })]);
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  server = await reachCentralServer();
  const { records } = server.business.sync;
  for (const [id, quantity] of [
    ['tepung', 10],
    ['adonan', 0],
  ] as const) {
    records.store('inventory_materials', { id, name: id, unit: 'kg', cost: 5000, is_active: 1 });
    records.store('outlet_stocks', { id, outlet_id: OUTLET_ID, material_id: id, quantity });
  }
  startSyncEngine();
  await syncNow(true);
});
afterEach(async () => {
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  await server.close();
  leaveSyncIdle();
});

const bake = () =>
  createProductionBatch({
    outletId: OUTLET_ID,
    outputMaterialId: 'adonan',
    outputQty: 5,
    productionDate: todayWib(),
    items: [{ materialId: 'tepung', quantity: 4 }],
    notes: null,
    userId: 'owner',
  });
const cancel = (productionId: string, paksa = false) =>
  cancelProductionBatch({ productionId, alasan: 'gosong', userId: 'owner', paksa });
const stocks = async () => {
  const rows = await query<{ material_id: string; quantity: number }>('SELECT * FROM outlet_stocks');
  return Object.fromEntries(rows.map((row) => [row.material_id, row.quantity]));
};

test('a batch that waits is sent first and cancelled at the server, which moves its stock once', async () => {
  const id = await bake();
  expect(await getBatchSyncStatus(id)).toEqual({ status: 'antre', alasan: null });
  expect(await cancel(id)).toBe('pusat');
  expect(await stocks()).toEqual({ tepung: 10, adonan: 0 });
  const { records } = server.business.sync;
  expect(records.find('productions', id)?.data).toMatchObject({ void_reason: 'gosong' });

  await sinkronSegeraDanTunggu();
  expect(await stocks()).toEqual({ tepung: 10, adonan: 0 });
  const reversals = "SELECT 1 FROM stock_mutations WHERE type = 'production_void'";
  expect(await query(reversals)).toHaveLength(2);
  expect(records.rows('stock_mutations')).toHaveLength(4);
});

test('what a pull brings while the answer is being stored moves the stock once', async () => {
  const id = await bake();
  landBeforeNextChange(`UPDATE outlet_stocks SET quantity = 10 WHERE material_id = 'tepung';
    INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity)
      VALUES ('balik', '${OUTLET_ID}', 'tepung', 'production_void', 4)`);
  const mutasi = [{ id: 'balik', material_id: 'tepung', quantity: 4 }];
  await applyServerBatchVoid(id, 'owner', { produksi: {}, mutasi });
  expect(await stocks()).toMatchObject({ tepung: 10 });
  expect(await getBatchSyncStatus(id)).toMatchObject({ status: 'batal' });
});

test('the server asks before a stock falls below zero', async () => {
  const id = await bake();
  await sinkronSegeraDanTunggu();
  server.business.sync.records.store('stock_mutations', {
    id: 'terjual',
    outlet_id: OUTLET_ID,
    material_id: 'adonan',
    type: 'order_deduct',
    quantity: -3,
    created_at: '2026-01-01',
  });
  const before = await stocks();
  await expect(cancel(id)).rejects.toMatchObject({
    name: 'StokMinusBatalError',
    bahan: [{ nama: 'adonan', stok: 2, sesudah: -3 }],
  });
  expect(await stocks()).toEqual(before);
  expect(await cancel(id, true)).toBe('pusat');
  await sinkronSegeraDanTunggu();
  expect(await stocks()).toEqual({ tepung: 10, adonan: -3 });
});

test('an answer that is lost cancels nothing twice', async () => {
  const id = await bake();
  await sinkronSegeraDanTunggu();
  void server.disturb(`/api/v1/mobile/sync/produksi/${id}/batal`, 'answer lost');
  await expect(cancel(id)).rejects.toThrow('Pusat tidak terjangkau.');
  expect(await cancel(id)).toBe('pusat');
  expect(await stocks()).toEqual({ tepung: 10, adonan: 0 });
});

test('a batch that can not be sent stands until it can', async () => {
  const id = await bake();
  await run("UPDATE app_settings SET value = 'offline' WHERE key = 'mode'");
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const clock = setInterval(() => vi.advanceTimersByTime(500), 1);
  await expect(cancel(id)).rejects.toThrow('Batch ini belum terkirim ke pusat');
  clearInterval(clock);
  vi.useRealTimers();
  expect(await stocks()).toEqual({ tepung: 6, adonan: 5 });
});

test('what a batch took that the server refuses stays out of the stock that it sends', async () => {
  const { sync: state } = server.business;
  const isOfBatch = (table: string) => table.startsWith('production') || table === 'stock_mutations';
  state.overrule = (table) => (isOfBatch(table) ? { status: 'rejected', error: 'Tidak bisa.' } : undefined);
  await bake();
  await sinkronSegeraDanTunggu();
  state.records.change('outlet_stocks', 'tepung', { quantity: 12 });
  await sinkronSegeraDanTunggu();
  expect(await stocks()).toEqual({ tepung: 8, adonan: 5 });
  delete state.overrule;
});

test('the server never hears of a batch that was cancelled here alone', async () => {
  const id = await bake();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  await run("UPDATE inventory_materials SET dikenal_pusat = 0 WHERE id = 'adonan'");
  expect(await cancel(id)).toBe('lokal');
  await resetSync();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await sinkronSegeraDanTunggu();
  expect(server.business.sync.records.rows('stock_mutations')).toEqual([]);
  expect(await stocks()).toEqual({ tepung: 10, adonan: 0 });
});
