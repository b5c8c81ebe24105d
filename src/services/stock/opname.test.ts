import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { seededRandom } from '#test/random';
import { refusalAfter, writtenBy } from '#test/written';
import { query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import {
  buildOpnameRows,
  opnameInputError,
  opnamePostItems,
  parseOpnameCount,
  StokBergerak,
  summarizeOpname,
} from '@/lib/stock/opname-count';
import { refreshLowStockAlertCount } from './low-stock';
import { listLastCounts, postStockOpname, readStockToCount, type OpnameRequest } from './opname';
import { pendingPostingStatement } from './postings';

beforeEach(async () => {
  await openTestDatabase();
  const user = (id: string, role: 'owner' | 'manager' | 'cashier', is_active = 1) =>
    insertRow('users', { id, name: id, role, is_active });
  const material = (id: string, quantity: number) => [
    insertRow('inventory_materials', { id, name: id, unit: 'kg', is_active: 1 }),
    insertRow('outlet_stocks', { id, outlet_id: 'pusat', material_id: id, quantity }),
  ];
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    user('owner', 'owner'),
    user('gone', 'owner', 0),
    user('trusted', 'manager'),
    user('manager', 'manager'),
    user('cashier', 'cashier'),
    insertRow('user_permissions', { user_id: 'trusted', can_input_stock_mutation: 1 }),
    insertRow('user_permissions', { user_id: 'cashier', can_input_stock_mutation: 1 }),
    ...material('beras', 12.5),
    ...material('gula', 5 - 0.0125),
  ]);
});

const beras = { materialId: 'beras', qtySistem: 12.5, qtyFisik: 11.75 };
const post = (changes: Partial<OpnameRequest> = {}) =>
  postStockOpname({ sesiId: 'o1', userId: 'owner', items: [beras], ...changes });
const stockOf = async (id: string) =>
  (await query<{ quantity: number }>('SELECT quantity FROM outlet_stocks WHERE id = ?', [id]))[0]!.quantity;

test.each([
  ['12,5', 12.5],
  [' 1.25 ', 1.25],
  ['0', 0],
  ['0.250', 0.25],
  ['', null],
  ['1.2345', 'invalid'],
  ['1.000', 'invalid'],
  ['1.000,5', 'invalid'],
  ['-3', 'invalid'],
])('a count of "%s" reads as %s', (typed, read) => {
  expect(parseOpnameCount(typed)).toBe(read);
});

test('a count moves the stock by its difference, once, and says so in the log', async () => {
  const stocks = await readStockToCount('owner', 'pusat');
  const rows = buildOpnameRows(stocks, { beras: '11,75', gula: '4,988' });
  expect(opnameInputError(rows)).toBeNull();
  expect(summarizeOpname(rows)).toEqual({ dihitung: 2, berbeda: 1, lebih: 0, kurang: 1 });
  const request = { items: opnamePostItems(rows), notes: ' Rak belakang ' };
  const { stock_mutations } = await writtenBy(async () =>
    expect(await Promise.all([post(request), post(request)])).toEqual(
      expect.arrayContaining([
        { berbeda: 1, cocok: 1, sudahAda: false },
        { berbeda: 0, cocok: 0, sudahAda: true },
      ]),
    ),
  );
  expect(await stockOf('beras')).toBe(11.75);
  expect(stock_mutations).toEqual([
    {
      outlet_id: 'pusat',
      material_id: 'beras',
      quantity: -0.75,
      notes: 'Stok opname: tercatat 12,5, dihitung 11,75. Rak belakang',
      type: 'opname',
      reference_id: 'o1',
      reference_type: 'opname',
      created_by: 'owner',
    },
  ]);
  expect(await query("SELECT detail FROM audit_log WHERE action = 'stock_opname_sesi'")).toEqual([
    { detail: '{"dihitung":2,"berbeda":1,"cocok":1,"catatan":"Rak belakang"}' },
  ]);
  // What was as expected was counted, too.
  expect([...(await listLastCounts('pusat')).keys()]).toEqual(['beras', 'gula']);
});

test('a count that is posted meanwhile is not posted again', async () => {
  await refreshLowStockAlertCount();
  const posted = `INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity, reference_id, reference_type)
    VALUES ('m', 'pusat', 'beras', 'opname', -0.75, 'o1', 'opname')`;
  expect(await refusalAfter(posted, () => post())).toBe('none');
});

test('what was sold since the figures were read stops the count, and nothing is stored', async () => {
  await run('UPDATE outlet_stocks SET quantity = quantity - 2');
  const refusal = await post().catch((error: unknown) => error);
  expect(refusal).toBeInstanceOf(StokBergerak);
  expect(refusal).toMatchObject({ bahan: [{ materialId: 'beras', qtySekarang: 10.5 }] });
  expect(await query('SELECT 1 FROM stock_mutations')).toEqual([]);
});

test('a sale whose goods are still in the stock is taken out before the count', async () => {
  await runBatch([
    settingUpsertStatement('feature_recipe_enabled', '1'),
    insertRow('menu_items', { id: 'nasi', name: 'Nasi', base_price: 1 }),
    insertRow('item_recipes', {
      id: 'r',
      item_id: 'nasi',
      material_id: 'beras',
      quantity: 0.5,
      unit: 'kg',
      created_at: '2026-01-01',
      updated_at: '2026-01-01',
    }),
    insertRow('orders', {
      id: 'nota',
      local_order_number: '1',
      outlet_id: 'pusat',
      order_type: 'dine_in',
      status: 'paid',
    }),
    insertRow('order_items', {
      id: 'b',
      order_id: 'nota',
      menu_item_id: 'nasi',
      name: 'Nasi',
      quantity: 1,
      unit_price: 1,
      subtotal: 1,
    }),
    pendingPostingStatement('nota', 'pusat', 'deduct'),
  ]);
  const stocks = await readStockToCount('owner', 'pusat');
  expect(stocks.find(({ id }) => id === 'beras')?.quantity).toBe(12);
});

test.each<[string, Partial<OpnameRequest>]>([
  ['Stok opname hanya untuk owner atau manajer yang berhak mencatat mutasi stok.', { userId: 'manager' }],
  ['Stok opname hanya untuk owner atau manajer yang berhak mencatat mutasi stok.', { userId: 'gone' }],
  ['Stok opname hanya untuk owner atau manajer yang berhak mencatat mutasi stok.', { userId: 'cashier' }],
  ['Id opname tidak sah.', { sesiId: '', userId: 'trusted' }],
  ['Isi hasil hitung paling sedikit satu bahan.', { items: [] }],
  ['Bahan yang sama disebut dua kali.', { items: [beras, beras] }],
  ['Jumlah bahan di luar batas yang wajar.', { items: [{ ...beras, qtyFisik: 10_000_001 }] }],
  ['Jumlah bahan di luar batas yang wajar.', { items: [{ ...beras, qtyFisik: Number.NaN }] }],
  ['Hasil hitungan tidak boleh minus.', { items: [{ ...beras, qtyFisik: -1 }] }],
  ['Ada bahan yang tidak ada di daftar bahan.', { items: [{ ...beras, materialId: 'entah' }] }],
])('%s %o', async (message, changes) => {
  await expect(post(changes)).rejects.toThrow(message);
  expect(await query('SELECT 1 FROM stock_mutations UNION SELECT 1 FROM audit_log')).toEqual([]);
});

test('no count is refused for what a sum of fractions leaves behind', async () => {
  const random = seededRandom(13);
  for (let round = 0; round < 30; round += 1) {
    await run('UPDATE outlet_stocks SET quantity = quantity - ? / 7.0', [random(9)]);
    const count = random(20_000) / 1000;
    const rows = buildOpnameRows(await readStockToCount('owner', 'pusat'), {
      beras: String(count).replace('.', ','),
    });
    await post({ sesiId: `o${round}`, items: opnamePostItems(rows) });
    expect(Math.abs((await stockOf('beras')) - count)).toBeLessThan(0.0006);
  }
});
