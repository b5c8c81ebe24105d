import { beforeEach, describe, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { standInForSync } from '#test/sync-engine';
import { refusalAfter, writtenBy } from '#test/written';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { todayWib } from '@/lib/time';
import type { BatchCancelRequest, StokMinusBatalError } from './batch-void';
import { cancelProductionBatch } from './cancel-production';
import { refreshLowStockAlertCount } from './low-stock';
import {
  getBatchSyncStatus,
  listBatchItems,
  listProductionBatches,
  mapBatchSyncStatuses,
  summarizeProduction,
} from './production-history';
import { createProductionBatch, type ProductionBatchInput } from './production.service';
import { createPurchaseOrder } from './purchases';

const today = todayWib();
let isSyncing = false;

beforeEach(async () => {
  await openTestDatabase();
  isSyncing = false;
  standInForSync({ sinkronSedangBerjalan: () => isSyncing });
  const user = (id: string, role: 'owner' | 'manager' | 'cashier') =>
    insertRow('users', { id, name: id, role, is_active: 1 });
  const material = (id: string, unit: string, cost: number) =>
    insertRow('inventory_materials', { id, name: id, unit, cost, is_active: 1, dikenal_pusat: 1 });
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    user('owner', 'owner'),
    user('manager', 'manager'),
    user('cook', 'cashier'),
    insertRow('user_permissions', { user_id: 'cook', can_input_stock_mutation: 1 }),
    insertRow('suppliers', { id: 'toko', name: 'Toko', is_active: 1 }),
    material('cabai', 'gram', 2),
    material('tomat', 'kg', 100.4),
    material('air', 'liter', 0),
    material('sambal', 'porsi', 0),
    insertRow('satuan_konversi', { id: 's', material_id: 'cabai', nama: 'Ons', faktor: 100, is_active: 1 }),
    insertRow('satuan_konversi', { id: 'x', material_id: 'cabai', nama: 'karung', faktor: 9, is_active: 0 }),
  ]);
});

const item = (materialId: string, quantity: number, satuan?: string) => ({ materialId, quantity, satuan });
const make = (changes: Partial<ProductionBatchInput> = {}) =>
  createProductionBatch({
    outletId: 'pusat',
    outputMaterialId: 'sambal',
    outputQty: 2,
    productionDate: today,
    items: [item('tomat', 1), item('tomat', 1)],
    notes: ' ',
    userId: 'cook',
    ...changes,
  });
const cancel = (productionId: string, changes: Partial<BatchCancelRequest> = {}) =>
  cancelProductionBatch({
    productionId,
    alasan: ' salah timbang ',
    userId: 'owner',
    paksa: false,
    ...changes,
  });
const stocks = async () =>
  Object.fromEntries(
    (await query<{ material_id: string; quantity: number }>('SELECT * FROM outlet_stocks')).map((row) => [
      row.material_id,
      row.quantity,
    ]),
  );
const sambalCost = async () =>
  (await getFirst<{ cost: number | null }>("SELECT cost FROM outlet_stocks WHERE material_id = 'sambal'"))
    ?.cost;

test('a batch turns ingredients into stock at what they cost', async () => {
  const id = await make();
  expect(await stocks()).toEqual({ tomat: -2, sambal: 2 });
  expect(await sambalCost()).toBe(100);
  expect(await listProductionBatches('pusat', today, today)).toMatchObject([
    { id, total_cost: 201, cost_per_unit: 100, notes: null, is_dirty: 1, output_material_name: 'sambal' },
  ]);
  expect(
    await query('SELECT type, quantity FROM stock_mutations WHERE reference_id = ? ORDER BY rowid', [id]),
  ).toEqual([
    { type: 'production_out', quantity: -1 },
    { type: 'production_out', quantity: -1 },
    { type: 'production_in', quantity: 2 },
  ]);
});

test('a batch is written whole, each ingredient as it was typed and as it left the stock', async () => {
  const { productions, production_items, outlet_stocks, stock_mutations } = await writtenBy(() =>
    make({ notes: ' pagi ', items: [item('tomat', 1), item('cabai', 2, ' ons ')] }),
  );
  const made = { production_id: 'productions', is_dirty: 0 };
  const moved = {
    outlet_id: 'pusat',
    reference_id: 'productions',
    reference_type: 'production',
    created_by: 'cook',
  };
  const used = { ...moved, type: 'production_out', notes: 'Dipakai produksi productions' };
  expect({ productions, production_items, outlet_stocks, stock_mutations }).toEqual({
    productions: [
      {
        outlet_id: 'pusat',
        output_material_id: 'sambal',
        output_qty: 2,
        total_cost: 500,
        cost_per_unit: 250,
        production_date: 'today',
        notes: 'pagi',
        created_by: 'cook',
      },
    ],
    production_items: [
      { ...made, material_id: 'tomat', quantity: 1, unit_cost: 100.4, subtotal: 100.4 },
      {
        ...made,
        material_id: 'cabai',
        quantity: 200,
        unit_cost: 2,
        subtotal: 400,
        qty_input: 2,
        satuan_input: 'ons',
      },
    ],
    outlet_stocks: [
      { outlet_id: 'pusat', material_id: 'tomat', quantity: -1 },
      { outlet_id: 'pusat', material_id: 'cabai', quantity: -200 },
      { outlet_id: 'pusat', material_id: 'sambal', quantity: 2, cost: 250 },
    ],
    stock_mutations: [
      { ...used, material_id: 'tomat', quantity: -1 },
      { ...used, material_id: 'cabai', quantity: -200 },
      {
        ...moved,
        material_id: 'sambal',
        quantity: 2,
        type: 'production_in',
        notes: 'Hasil produksi productions',
      },
    ],
  });
});

test('ingredients are weighed in any unit that they know', async () => {
  const id = await make({ items: [item('cabai', 2, ' ons '), item('cabai', 5, 'GRAM'), item('air', 1.5)] });
  expect(await listBatchItems(id)).toMatchObject([
    { quantity: 200, qty_input: 2, satuan_input: 'ons', subtotal: 400, is_dirty: 0 },
    { quantity: 5, qty_input: null, satuan_input: null, subtotal: 10 },
    { quantity: 1.5, material_name: 'air', unit: 'liter', unit_cost: 0 },
  ]);
  expect(await stocks()).toMatchObject({ cabai: -205 });
});

test.each<[string, Partial<ProductionBatchInput>]>([
  ['Anda tidak berhak menjalankan produksi.', { userId: 'manager' }],
  ['Bahan hasil produksi wajib dipilih.', { outputMaterialId: '' }],
  ['Tanggal produksi tidak sah.', { productionDate: '2026-1-5' }],
  ['Tanggal produksi tidak boleh di masa depan.', { productionDate: addDaysToDate(today, 1) }],
  ['Jumlah hasil produksi harus lebih dari nol.', { outputQty: Number.NaN }],
  ['Kuantitas bahan produksi harus berupa angka lebih dari nol.', { items: [item('tomat', 0)] }],
  ['Minimal satu bahan input harus diisi.', { items: [item('', 3)] }],
  ['Bahan input tidak ditemukan.', { items: [item('entah', 3)] }],
  ['Satuan "karung" tidak dikenal untuk bahan ini.', { items: [item('cabai', 1, 'karung')] }],
  ['Bahan hasil tidak boleh sama dengan bahan input.', { items: [item('sambal', 1)] }],
  ['Data bahan atau harga pokok produksi tidak valid.', { outputMaterialId: 'entah' }],
])('%s', async (message, changes) => {
  await expect(make(changes)).rejects.toThrow(message);
  expect(await query('SELECT 1 FROM productions UNION SELECT 1 FROM outlet_stocks')).toEqual([]);
});

describe('cancelling on a tablet without a server', () => {
  test('gives the ingredients back, and the output costs what it did before', async () => {
    const first = await make({ items: [item('cabai', 10)] });
    const second = await make();
    expect(await cancel(second)).toBe('lokal');
    expect(await stocks()).toEqual({ cabai: -10, tomat: 0, sambal: 2 });
    expect(await sambalCost()).toBe(10);
    await cancel(first);
    // Not free, but at the price that holds everywhere.
    expect(await sambalCost()).toBeNull();

    expect(await summarizeProduction('pusat', today, today)).toEqual({ batch_count: 0, total_cost: 0 });
    expect(await listProductionBatches('pusat', today, today)).toMatchObject([
      { void_reason: 'salah timbang', voided_by_name: 'owner' },
      {},
    ]);
    await expect(cancel(first)).rejects.toThrow('Batch ini sudah dibatalkan.');
    const left =
      'SELECT 1 FROM productions WHERE is_dirty = 1 UNION SELECT 1 FROM stock_mutations WHERE is_dirty = 1';
    expect(await query(left)).toEqual([]);
  });

  test('is refused for a batch that reaches the server meanwhile', async () => {
    const id = await make();
    await refreshLowStockAlertCount();
    const sent = "UPDATE productions SET is_dirty = 0, synced_at = '2026-05-01'";
    expect(await refusalAfter(sent, () => cancel(id))).toContain('dikenal pusat');
  });

  test('leaves a price that a purchase has set since', async () => {
    const id = await make();
    await createPurchaseOrder({
      supplierId: 'toko',
      purchaseDate: today,
      items: [{ materialId: 'sambal', quantity: 1, unitCost: 777 }],
      createdBy: 'owner',
    });
    await cancel(id);
    expect(await sambalCost()).toBe(777);
  });

  test('asks first when what was made is used up in part', async () => {
    const id = await make({ outputQty: 5 });
    await run("UPDATE outlet_stocks SET quantity = 2 WHERE material_id = 'sambal'");
    const refusal = await cancel(id).catch((error: unknown) => error as StokMinusBatalError);
    expect(refusal).toMatchObject({
      name: 'StokMinusBatalError',
      message:
        'Hasil batch ini sudah terpakai: sambal tinggal 2 porsi dan akan menjadi -3 porsi. Batalkan tetap bila memang itu yang terjadi.',
      bahan: [{ nama: 'sambal', satuan: 'porsi', stok: 2, sesudah: -3 }],
    });
    expect(await stocks()).toEqual({ tomat: -2, sambal: 2 });
    await cancel(id, { paksa: true });
    expect(await stocks()).toEqual({ tomat: 0, sambal: -3 });
  });

  test.each<[string, Partial<BatchCancelRequest>]>([
    ['Hanya owner dan manajer yang boleh membatalkan batch produksi.', { userId: 'cook' }],
    ['Anda belum punya hak untuk membatalkan batch produksi.', { userId: 'manager' }],
    ['Alasan pembatalan wajib diisi.', { alasan: '  ' }],
    ['Alasan pembatalan maksimal 500 karakter.', { alasan: 'a'.repeat(501) }],
    ['Batch produksi tidak ditemukan.', { productionId: 'entah' }],
  ])('%s', async (message, changes) => {
    const id = await make();
    await expect(cancel(id, changes)).rejects.toThrow(message);
    expect(await stocks()).toEqual({ tomat: -2, sambal: 2 });
  });
});

describe('on a linked tablet', () => {
  const HELD = "UPDATE inventory_materials SET dikenal_pusat = 0 WHERE id IN ('tomat', 'sambal')";
  const REFUSED = `INSERT INTO tolakan_baris (tabel, baris_id, gagal, alasan, terakhir)
    SELECT 'productions', id, 1, 'Tanggal terkunci', '2026-01-01' FROM productions`;
  beforeEach(() => runBatch([settingUpsertStatement('sync_server_ready', '1')]));

  test.each([
    ['', 'antre', null],
    ['UPDATE productions SET is_dirty = 0', 'di_pusat', null],
    [HELD, 'tertahan', expect.stringContaining('Bahan sambal, tomat belum ada di pusat.')],
    [REFUSED, 'tertahan', 'Pusat menolak batch ini: Tanggal terkunci.'],
    [REFUSED.replace('Tanggal terkunci', 'bahan belum ada di server'), 'antre', null],
  ])('a batch tells where it is: %s', async (before, status, alasan) => {
    const id = await make();
    if (before) await run(before);
    expect(await getBatchSyncStatus(id)).toEqual({ status, alasan });
    expect(await mapBatchSyncStatuses('pusat', today, today)).toEqual(new Map([[id, status]]));
  });

  test('one that is held is cancelled here, but not while a run may carry it away', async () => {
    const id = await make();
    await run(REFUSED);
    isSyncing = true;
    await expect(cancel(id)).rejects.toThrow('Sinkron sedang berjalan. Tunggu sebentar lalu coba lagi.');
    isSyncing = false;
    expect(await cancel(id)).toBe('lokal');
    expect(await query('SELECT 1 FROM tolakan_baris')).toEqual([]);
  });
});
