import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { execute, query, run } from '@/db/database';
import { postStockOpname } from '@/services/stock/opname';
import { sinkronSedangBerjalan, syncNow } from '@/sync/sync.service';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { openCounter, type Counter } from '#test/sale';

let server: CentralServer;
let counter: Counter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await execute(
    "INSERT INTO inventory_materials (id, name, unit, dikenal_pusat) VALUES ('kopi', 'Kopi', 'gram', 1)",
  );
  server.business.sync.records.store('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' });
});
afterEach(async () => {
  await server.close();
  await vi.waitUntil(() => !sinkronSedangBerjalan());
});

const MINUTE_MS = 60_000;

test.each([
  { what: 'just before the count', moved: -1, told: 0, stock: 500 },
  { what: 'after it', moved: 1, told: 0, stock: 1500 },
  { what: 'after it, by a clock that is slow', moved: -60, told: 30, stock: 1500 },
])('goods that another tablet has bought $what', async ({ moved, told, stock }) => {
  const { outlet, owner: userId } = counter;
  await syncNow(true);
  const items = [{ materialId: 'kopi', qtySistem: 0, qtyFisik: 500 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  await syncNow(true);
  const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString();
  await run('UPDATE hitungan_stok SET pada = ?', [at(-told)]);
  const purchase = { material_id: 'kopi', outlet_id: outlet.id, type: 'purchase', quantity: 1000 };
  const created_at = at(moved - told);
  server.business.sync.records.store('stock_mutations', { id: 'beli', ...purchase, created_at });
  for (const times of [1, 2]) {
    await syncNow(true);
    expect(await query('SELECT quantity FROM outlet_stocks'), `sync ${times}`).toEqual([{ quantity: stock }]);
  }
});
