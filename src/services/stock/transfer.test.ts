/*
 * Checks that a transfer writes its stock, lines, movements and prices together, that the summary
 * counts it in both outlets, and that a refused one writes nothing. Each test starts from a new
 * database where pusat holds three materials and timur holds none. Transfers go through move,
 * whose defaults send from pusat to timur on 2026-03-01.
 */
import { beforeEach, expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { writtenBy } from '#test/written';
import {
  createStockTransfer,
  listStockTransfers,
  listTransferItems,
  summarizeStockTransfers,
  type StockTransferInput,
} from './transfer.service';

beforeEach(async () => {
  await openTestDatabase();
  // The three materials cover three sources of a price: beras has 333.5 in its outlet row, gula a
  // harga_efektif of 9000, and garam just the general 0.
  const material = (id: string, more = {}) =>
    insertRow('inventory_materials', { id, name: id, unit: 'kg', cost: 0, ...more });
  const stock = (material_id: string, quantity: number, cost: number | null = null) =>
    insertRow('outlet_stocks', { id: material_id, outlet_id: 'pusat', material_id, quantity, cost });
  // garam gets 0.09999999999999998, a hair less than the 0.1 that the first test sends.
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    insertRow('outlets', { id: 'timur', name: 'Timur', created_at: '2026-01-02' }),
    insertRow('users', { id: 'owner', name: 'Rani', role: 'owner' }),
    material('beras'),
    material('garam'),
    material('gula', { harga_efektif: 9000 }),
    stock('beras', 5, 333.5),
    stock('garam', 1 - 0.9),
    stock('gula', 4),
  ]);
});

const move = (items: StockTransferInput['items'], changes: Partial<StockTransferInput> = {}) =>
  createStockTransfer({
    fromOutletId: 'pusat',
    toOutletId: 'timur',
    transferDate: '2026-03-01',
    userId: 'owner',
    items,
    ...changes,
  });
const of = (materialId: string, quantity: number) => ({ materialId, quantity });
const stocks = (outletId: string) =>
  query('SELECT material_id, quantity, cost FROM outlet_stocks WHERE outlet_id = ? ORDER BY material_id', [
    outletId,
  ]);

test('goods leave one outlet and reach the other at the price that they had', async () => {
  let id = '';
  // The two lines of beras merge into 3, and the line without a material is skipped although its
  // quantity is NaN.
  const items = [of('beras', 1), of('', Number.NaN), of('beras', 2), of('garam', 0.1)];
  const { stock_transfers, stock_transfer_items, stock_mutations } = await writtenBy(async () => {
    id = await move(items, { notes: ' Rak ' });
  });
  // 3 × 333.5 = 1000.5, and garam adds 0.1 × 0, so the stored total rounds to 1001.
  expect(stock_transfers).toEqual([
    {
      from_outlet_id: 'pusat',
      to_outlet_id: 'timur',
      transfer_date: '2026-03-01',
      notes: 'Rak',
      total_value: 1001,
      created_by: 'owner',
    },
  ]);
  // The expected rows show the transfer's id as the name of its table. is_dirty is 0 because the
  // lines are inserted quietly.
  const line = { transfer_id: 'stock_transfers', is_dirty: 0 };
  expect(stock_transfer_items).toEqual([
    { ...line, material_id: 'beras', quantity: 3, unit_cost: 333.5, subtotal: 1000.5 },
    { ...line, material_id: 'garam', quantity: 0.1 },
  ]);
  const moved = { reference_id: 'stock_transfers', reference_type: 'transfer', created_by: 'owner' };
  const out = {
    ...moved,
    type: 'transfer_out',
    outlet_id: 'pusat',
    notes: 'Transfer keluar stock_transfers',
  };
  const into = { ...moved, type: 'transfer_in', outlet_id: 'timur', notes: 'Transfer masuk stock_transfers' };
  expect(stock_mutations).toEqual([
    { ...out, material_id: 'beras', quantity: -3 },
    { ...into, material_id: 'beras', quantity: 3 },
    { ...out, material_id: 'garam', quantity: -0.1 },
    { ...into, material_id: 'garam', quantity: 0.1 },
  ]);
  expect(await listStockTransfers('2026-03-01', '2026-03-01')).toMatchObject([
    { from_outlet_name: 'Pusat', to_outlet_name: 'Timur', item_count: 2 },
  ]);
  expect(await listTransferItems(id)).toMatchObject([
    { material_name: 'beras', unit: 'kg', quantity: 3, unit_cost: 333.5, subtotal: 1000.5 },
    { material_name: 'garam', subtotal: 0 },
  ]);
  // A price of 0 would hide the one of the next purchase.
  expect(await stocks('timur')).toEqual([
    { material_id: 'beras', quantity: 3, cost: 333.5 },
    { material_id: 'garam', quantity: 0.1, cost: null },
  ]);

  // With a price of 10 of its own, timur keeps it while the quantity goes from 3 to 4 at an
  // incoming price of 333.5.
  await run("UPDATE outlet_stocks SET cost = 10 WHERE outlet_id = 'timur'");
  await move([of('beras', 1)]);
  expect(await stocks('timur')).toMatchObject([{ quantity: 4, cost: 10 }, {}]);
});

test('what was sent and received is summed by outlet, also where one is switched off', async () => {
  // The first two lie on the first and last day of the range and cancel out: 9000 each way, 18,000
  // in total. The third, on 1 April, falls outside.
  await move([of('gula', 1)]);
  await move([of('gula', 1)], { fromOutletId: 'timur', toOutletId: 'pusat', transferDate: '2026-03-31' });
  await move([of('gula', 2)], { transferDate: '2026-04-01' });
  await run("UPDATE outlets SET is_active = 0 WHERE id = 'timur'");
  const even = { value_in: 9000, value_out: 9000, net: 0 };
  expect(await summarizeStockTransfers('2026-03-01', '2026-03-31')).toEqual({
    transfer_count: 2,
    total_value: 18_000,
    byOutlet: [
      { outlet_id: 'pusat', outlet_name: 'Pusat', ...even },
      { outlet_id: 'timur', outlet_name: 'Timur', ...even },
    ],
  });
  // Without transfers the sums are 0 rather than null, and no outlet is listed.
  expect(await summarizeStockTransfers('2025-01-01', '2025-12-31')).toEqual({
    transfer_count: 0,
    total_value: 0,
    byOutlet: [],
  });
});

// Two cases pair a valid line of beras with a bad one, so they also show that one bad line stops
// the whole transfer. In the last, 2.5 + 2.5 = 5 exceeds the 4 in stock, though each line alone
// would fit.
test.each<[string, StockTransferInput['items'], Partial<StockTransferInput>]>([
  ['Outlet asal dan tujuan wajib dipilih.', [of('beras', 1)], { toOutletId: '' }],
  ['Outlet asal dan tujuan tidak boleh sama.', [of('beras', 1)], { toOutletId: 'pusat' }],
  ['Isi tanggalnya.', [of('beras', 1)], { transferDate: '' }],
  ['Kuantitas transfer harus berupa angka lebih dari nol.', [of('beras', 1), of('gula', 0)], {}],
  ['Kuantitas transfer harus berupa angka lebih dari nol.', [of('beras', Number.NaN)], {}],
  ['Minimal satu bahan harus diisi.', [of('', 3)], {}],
  ['Data bahan atau harga pokok transfer tidak valid.', [of('entah', 1)], {}],
  [
    'Stok gula di outlet asal hanya 4 kg, tidak cukup untuk transfer 5.',
    [of('beras', 1), of('gula', 2.5), of('gula', 2.5)],
    {},
  ],
])('%s', async (message, items, changes) => {
  const before = await stocks('pusat');
  await expect(move(items, changes)).rejects.toThrow(message);
  expect(await stocks('pusat')).toEqual(before);
  // The union is empty just when neither table has a row.
  expect(await query('SELECT 1 FROM stock_transfers UNION SELECT 1 FROM stock_mutations')).toEqual([]);
});

test('goods that are sold in the same moment are not sent away', async () => {
  // The stock of 5 covers 2 at first, then drops to 1 before the write. The message names 1 kg, so
  // the refusal rests on the new figure and not on the 5 that was there before.
  landBeforeNextChange("UPDATE outlet_stocks SET quantity = 1 WHERE material_id = 'beras'");
  await expect(move([of('beras', 2)])).rejects.toThrow('Stok beras di outlet asal hanya 1 kg');
  expect(await query('SELECT 1 FROM stock_transfers')).toEqual([]);
});
