/*
 * Checks stock movements, low-stock counts, the movement log, the usage report and recipe lines
 * against a database that is opened and seeded anew before each test. The tests write through the
 * services or insert rows directly, then compare what the services or plain SQL read back. Calls
 * that name no outlet land in pusat, which the expected rows rely on.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { readSetting } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { todayWib } from '@/lib/time';
import { countLowStock, listLowStockMaterials, refreshLowStockAlertCount } from './low-stock';
import { materialCostMap } from './material-cost';
import { listRecipeLines, revokeRecipeLine, upsertRecipeLine } from './recipes';
import { listMaterialStock, recordStockMutation, type StockMutationInput } from './stock';
import { listStockMutations, materialUsageReport } from './stock-history';

const daysAgo = (days: number) => addDaysToDate(todayWib(), -days);

beforeEach(async () => {
  await openTestDatabase();
  const material = (id: string, min_stock: number, more = {}) =>
    insertRow('inventory_materials', { id, name: id, unit: 'kg', min_stock, cost: 100, ...more });
  // The id joins outlet and material, which gives the pusatgula that the first test expects as
  // stock_id. A cost of null means that the outlet has no price of its own.
  const stock = (outlet_id: string, material_id: string, quantity: number, cost: number | null = null) =>
    insertRow('outlet_stocks', { id: outlet_id + material_id, outlet_id, material_id, quantity, cost });
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    insertRow('outlets', { id: 'timur', name: 'Timur', created_at: '2026-01-02' }),
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
    material('beras', 10),
    material('gula', 4),
    material('kopi', 4, { harga_efektif: 900 }),
    material('susu', 0, { cost: null }),
    material('teh', 1),
    material('lama', 5, { is_active: 0 }),
    stock('pusat', 'beras', 10, 120),
    stock('pusat', 'gula', 3),
    stock('pusat', 'kopi', 8, 1),
    stock('timur', 'teh', 9, 77),
  ]);
});

const move = (changes: Partial<StockMutationInput>) =>
  recordStockMutation({ materialId: 'teh', type: 'adjustment', quantity: 1, userId: 'u', ...changes });

test('stock lists what runs out first, at the price that holds in the outlet', async () => {
  // The order follows quantity divided by minimum: teh 0 / 1, gula 3 / 4, beras 10 / 10, kopi 8 /
  // 4. susu has no minimum and comes last; lama is inactive and missing. For the price, the
  // harga_efektif of kopi beats the 1 in its outlet row, beras takes its outlet's 120 and gula
  // falls back to the general 100.
  expect((await listMaterialStock()).map((row) => [row.name, row.quantity, row.cost, row.stock_id])).toEqual([
    ['teh', 0, 100, null],
    ['gula', 3, 100, 'pusatgula'],
    ['beras', 10, 120, 'pusatberas'],
    ['kopi', 8, 900, 'pusatkopi'],
    ['susu', 0, 0, null],
  ]);
  expect(await materialCostMap('timur')).toEqual(
    new Map(Object.entries({ beras: 100, gula: 100, kopi: 900, susu: 0, teh: 77, lama: 100 })),
  );
});

test('a material at its minimum is on the badge, but not yet in the alert', async () => {
  // In pusat beras (10 of 10), gula (3 of 4) and teh (0 of 1) are low, and teh is empty as well.
  // susu stands at 0 too, but its minimum is 0, so it counts in neither.
  expect(await countLowStock('pusat')).toEqual({ low: 3, empty: 1 });
  expect(await countLowStock('timur')).toEqual({ low: 3, empty: 3 });
  // beras is exactly at its minimum and therefore missing here, so the stored count is 2 where the
  // badge says 3.
  expect((await listLowStockMaterials()).map(({ name }) => name)).toEqual(['gula', 'teh']);
  await refreshLowStockAlertCount();
  expect(await readSetting('low_stock_alert_count')).toBe('2');
});

test('a movement changes its stock by what moved, below zero too', async () => {
  // The three run at once and must not overwrite each other: teh has no row in pusat, so 0 + 2 - 3
  // = -1, and timur goes from 9 to 14. The unit cost of 0 leaves the 77 in place.
  await Promise.all([
    move({ quantity: 2, notes: 'Stok awal' }),
    move({ type: 'spoilage', quantity: -3 }),
    move({ type: 'purchase', quantity: 5, unitCost: 0, outletId: 'timur' }),
  ]);
  const stock = () =>
    query(`SELECT outlet_id, quantity, stok.cost, m.cost AS umum FROM outlet_stocks AS stok
      JOIN inventory_materials AS m ON m.id = material_id WHERE material_id = 'teh' ORDER BY outlet_id`);
  expect(await stock()).toEqual([
    { outlet_id: 'pusat', quantity: -1, cost: null, umum: 100 },
    { outlet_id: 'timur', quantity: 14, cost: 77, umum: 100 },
  ]);
  // The purchase brings pusat from -1 to 0 and sets both its price and the general one to 250. The
  // adjustment brings it to 1, and its 999 is ignored because it isn't a purchase.
  await move({ type: 'purchase', quantity: 1, unitCost: 250 });
  await move({ type: 'adjustment', quantity: 1, unitCost: 999 });
  expect(await stock()).toMatchObject([{ quantity: 1, cost: 250, umum: 250 }, { cost: 77 }]);
  expect(await query("SELECT detail FROM audit_log WHERE action = 'stock_spoilage'")).toEqual([
    { detail: '{"qty":-3,"notes":""}' },
  ]);
  expect(
    await getFirst("SELECT created_by, is_dirty FROM stock_mutations WHERE notes = 'Stok awal'"),
  ).toEqual({
    created_by: 'u',
    is_dirty: 1,
  });
});

test('ten dishes of 100 g use up a kilogram to the last grain', async () => {
  await move({ quantity: 1 });
  // In plain floating point, taking 0.1 from 1 ten times leaves about 1.4e-16, so an exact 0 shows
  // that such a remainder is removed.
  for (let dish = 0; dish < 10; dish++) await move({ type: 'spoilage', quantity: -0.1, notes: 'Hidangan' });
  expect(
    await getFirst("SELECT quantity FROM outlet_stocks WHERE material_id = 'teh' AND outlet_id = 'pusat'"),
  ).toEqual({ quantity: 0 });
});

test.each([
  [{ limit: 2 }, [1, 10]],
  [{}, [1, 10, 100, 400]],
  [{ offset: 1, limit: 2 }, [10, 100]],
  [{ offset: 1, limit: 2, type: 'order_deduct' }, [10, 100]],
  [{ from: daysAgo(200) }, [1, 10, 100]],
  [{ from: daysAgo(20) }, [1, 10]],
  [{ to: daysAgo(50) }, [100, 400]],
  [{ to: daysAgo(90), limit: 1 }, [100]],
])('what was sold of one material is listed from its newest day on: %j', async (filter, expected) => {
  // Each quantity is the negated age in days, so it identifies its row. The ages are out of order
  // to show that the sorting doesn't come from insertion, and 05:00 UTC is noon in WIB, so the
  // date is the same in both.
  const rows = [400, 1, 100, 10].flatMap((days) =>
    ['beras', 'gula'].map((material_id) =>
      insertRow('stock_mutations', {
        id: `${material_id}-${days}`,
        material_id,
        quantity: -days,
        created_at: `${daysAgo(days)}T05:00:00.000Z`,
        outlet_id: 'pusat',
        type: 'order_deduct',
      }),
    ),
  );
  await runBatch(rows);
  const found = await listStockMutations({ ...filter, materialId: 'beras' });
  expect(found.map(({ quantity }) => -quantity)).toEqual(expected);
});

test('days of the log and of the usage report are business days', async () => {
  // A business day in WIB starts at 17:00 UTC of the day before: row 0 is the last millisecond of
  // 5 January, rows 1 and 2 open the 6th, row 3 is in its last second and row 4 opens the 7th.
  const rows = [
    ['beras', -1, '2026-01-05T16:59:59.999Z', 'pusat'],
    ['beras', -2, '2026-01-05T17:00:00.000Z', 'pusat'],
    // The server writes times its own way.
    ['gula', 4, '2026-01-05T17:00:00Z', 'pusat'],
    ['gula', -0.5, '2026-01-06 16:59:59', 'timur'],
    ['kopi', -8, '2026-01-06T17:00:00Z', 'pusat'],
  ] as const;
  await runBatch(
    rows.map(([material_id, quantity, created_at, outlet_id], index) =>
      insertRow('stock_mutations', {
        id: `${index}`,
        material_id,
        quantity,
        created_at,
        outlet_id,
        type: 'opname',
      }),
    ),
  );
  const log = async (filter: Parameters<typeof listStockMutations>[0]) =>
    (await listStockMutations(filter)).map(({ id }) => id).toSorted();
  // Row 3 falls on the 6th as well but belongs to timur, and a log without an outlet is that of
  // pusat.
  expect(await log({ from: '2026-01-06', to: '2026-01-06' })).toEqual(['1', '2']);
  expect(await log({ to: '2026-01-05' })).toEqual(['0']);
  expect(await log({ from: '2026-01-07' })).toEqual(['4']);
  expect(await log({ materialId: 'beras', type: 'opname', limit: 1 })).toEqual(['1']);
  expect(await log({ type: 'spoilage' })).toEqual([]);
  expect((await listStockMutations({ outletId: 'timur' }))[0]).toMatchObject({
    material_name: 'gula',
    material_unit: 'kg',
  });

  const used = await materialUsageReport('2026-01-06', '2026-01-06');
  // The report adds up both outlets: the 0.5 that gula lost is from timur, the 4 it gained from
  // pusat. Active materials without a movement that day are listed with zeros.
  expect(used.map((row) => [row.material_name, row.total_out, row.total_in, row.net_change])).toEqual([
    ['beras', 2, 0, -2],
    ['gula', 0.5, 4, 3.5],
    ['kopi', 0, 0, 0],
    ['susu', 0, 0, 0],
    ['teh', 0, 0, 0],
  ]);
});

test('a recipe has one line of each material, which can be removed and come back', async () => {
  await run(
    "INSERT INTO menu_items (id, name, base_price) VALUES ('nasi', 'Nasi', 1), ('paket', 'Paket', 1)",
  );
  await run("UPDATE menu_items SET is_bundle = 1 WHERE id = 'paket'");
  const line = (id: string, quantity: number, item_id = 'nasi', material_id = 'beras') =>
    upsertRecipeLine({ id, item_id, material_id, quantity, unit: 'kg', outlet_id: 'pusat' });
  await line('a', 0.1);
  await line('g', 0.2, 'nasi', 'gula');
  await run("UPDATE item_recipes SET qty_input = 100, satuan_input = 'gram', is_dirty = 0");
  await revokeRecipeLine('a');
  expect(await listRecipeLines('nasi')).toMatchObject([{ id: 'g', qty_input: 100, satuan_input: 'gram' }]);
  await line('b', 0.3);
  // The new id b is dropped: the removed line of beras comes back under its old id a, with the new
  // quantity and without the entered 100 gram, which would no longer fit 0.3 kg.
  expect(await listRecipeLines('nasi')).toMatchObject([
    { id: 'a', material_name: 'beras', quantity: 0.3, qty_input: null, satuan_input: null },
    { id: 'g' },
  ]);
  expect(await getFirst("SELECT is_dirty, dicabut FROM item_recipes WHERE id = 'a'")).toEqual({
    is_dirty: 1,
    dicabut: 0,
  });
  await expect(line('c', 0)).rejects.toThrow('quantity > 0');
  await expect(line('d', 1, 'paket')).rejects.toThrow('Paket tidak boleh punya resep sendiri');
});
