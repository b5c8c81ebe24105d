/*
 * Runs the price level service against a test database and checks it through its own lists and
 * through raw SQL. The tests share nothing but the rows seeded before each of them. They follow a
 * level through its life: how the default flag moves between levels, which level an outlet falls
 * back to, how item prices are set, replaced and cleared, and what removal leaves behind once a
 * row has a synced_at.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import {
  createPriceLevel,
  deletePriceLevel,
  listPriceLevelItemPrices,
  listPriceLevels,
  PESAN_HARGA_DI_PUSAT,
  resetPriceLevelOverrides,
  setPriceLevelItemPrice,
  updatePriceLevel,
} from './price-level.service';

// Two of the items are there for their edge cases: Tas has no category, and Lama is inactive, so
// that it must not turn up in any price list.
beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    insertRow('outlets', { id: 'timur', name: 'Timur', created_at: '2026-01-02' }),
    insertRow('menu_categories', { id: 'minum', name: 'Minuman', sort_order: 3 }),
    insertRow('menu_items', { id: 'kopi', name: 'Kopi', base_price: 18_000, category_id: 'minum' }),
    insertRow('menu_items', {
      id: 'teh',
      name: 'Teh',
      base_price: 8000,
      category_id: 'minum',
      sort_order: 1,
    }),
    insertRow('menu_items', { id: 'tas', name: 'Tas', base_price: 5000 }),
    insertRow('menu_items', { id: 'lama', name: 'Lama', base_price: 5000, is_active: 0 }),
  ]);
});

/**
 * Reads the flag straight from the table, for all outlets and with no filter on is_active, so a
 * second default would show here even where listPriceLevels leaves it out.
 */
async function defaults(): Promise<string[]> {
  const rows = await query<{ name: string }>(
    'SELECT name FROM price_levels WHERE is_default = 1 ORDER BY name',
  );
  return rows.map(({ name }) => name);
}

test('every outlet, and all of them together, have one default at most', async () => {
  const level = (name: string, outlet_id: string | null, is_default = 1) =>
    createPriceLevel({ name, outlet_id, is_default }, 'u');
  const shared = await level('Umum', null);
  const own = await level('Pusat', 'pusat');
  await level('Timur', 'timur');
  const member = await level('Anggota', null, 0);
  // Three defaults stand side by side because their outlet_id differs: pusat, timur and null. Null
  // is a group of its own.
  expect(await defaults()).toEqual(['Pusat', 'Timur', 'Umum']);

  // Anggota and Umum both have a null outlet_id, so only Umum loses the flag.
  await updatePriceLevel(member, { is_default: 1 }, 'u');
  expect(await defaults()).toEqual(['Anggota', 'Pusat', 'Timur']);
  // A default that moves to another outlet takes the place of the one there.
  await updatePriceLevel(own, { outlet_id: 'timur' }, 'u');
  expect(await defaults()).toEqual(['Anggota', 'Pusat']);
  // Taking the flag away names no successor: the levels shared by all outlets are then left
  // without a default.
  await updatePriceLevel(member, { is_default: 0 }, 'u');
  expect(await defaults()).toEqual(['Pusat']);

  await run('UPDATE price_levels SET is_active = 0 WHERE id = ?', [shared]);
  // Umum is switched off, and both Timur and Pusat belong to timur by now, which leaves pusat with
  // the shared Anggota alone.
  expect((await listPriceLevels('pusat')).map(({ name }) => name)).toEqual(['Anggota']);
  // Without an outlet id the result is the same. Anggota was the fourth level created and has
  // position 3, so positions count from 0.
  expect((await listPriceLevels()).map(({ name, sort_order }) => [name, sort_order])).toEqual([
    ['Anggota', 3],
  ]);
  // Pusat is still the default of timur, and a default has to lose its flag before it can be
  // deleted.
  await expect(deletePriceLevel(own, 'u')).rejects.toThrow(
    'Tidak bisa hapus harga khusus yang aktif sebagai default.',
  );
});

// Each case leaves out the winner of the case before, so the rows spell out the order of
// preference from top to bottom.
test.each([
  ['its own default', [], 'Pusat'],
  ['the default of all', ['Pusat'], 'Umum'],
  ['the first of its own', ['Pusat', 'Umum'], 'Murah'],
  ['what all have', ['Pusat', 'Umum', 'Murah'], 'Anggota'],
])('an outlet sells at %s', async (_, missing, expected) => {
  // Anggota is created first and so sorts before Murah. That Murah still wins in the third case
  // shows that an outlet's own level goes before a shared one, whatever the position. Timur, a
  // default of another outlet, must never be chosen.
  const levels = [
    ['Anggota', null, 0],
    ['Umum', null, 1],
    ['Timur', 'timur', 1],
    ['Murah', 'pusat', 0],
    ['Pusat', 'pusat', 1],
  ] as const;
  for (const [name, outlet_id, is_default] of levels) {
    if (!missing.includes(name)) await createPriceLevel({ name, outlet_id, is_default }, 'u');
  }
  expect(defaultPriceLevel(await listPriceLevels('pusat'), 'pusat')?.name).toBe(expected);
});

test('an item has one price under a level, or its own', async () => {
  const id = await createPriceLevel({ name: 'Anggota' }, 'u');
  const other = await createPriceLevel({ name: 'VIP' }, 'u');
  // Two saves that overtake each other while the database is busy.
  await Promise.all([setPriceLevelItemPrice(id, 'kopi', 15_000), setPriceLevelItemPrice(id, 'kopi', 16_000)]);
  // Setting and clearing leaves no row for teh. The price of 1 under the other level must not leak
  // into this one's list.
  await setPriceLevelItemPrice(id, 'teh', 7000);
  await setPriceLevelItemPrice(id, 'teh', null);
  await setPriceLevelItemPrice(other, 'teh', 1);
  expect(
    await query('SELECT item_id, price, is_dirty FROM price_level_prices WHERE level_id = ?', [id]),
  ).toEqual([{ item_id: 'kopi', price: 16_000, is_dirty: 1 }]);
  // Tas comes first because SQLite sorts the null of its missing category before any number. Lama
  // is left out as inactive.
  const shown = await listPriceLevelItemPrices(id);
  expect(shown.map((row) => [row.item_name, row.category_name, row.base_price, row.override_price])).toEqual([
    ['Tas', null, 5000, null],
    ['Kopi', 'Minuman', 18_000, 16_000],
    ['Teh', 'Minuman', 8000, null],
  ]);
  // The dashboard has set one, too, before it knew of this. Of two, the one with the last id counts.
  const theirs = { id: 'pusat', level_id: id, item_id: 'kopi', price: 14_000 };
  await runBatch([insertRow('price_level_prices', theirs)]);
  expect((await listPriceLevelItemPrices(id)).map((row) => row.override_price)).toEqual([null, 14_000, null]);

  // Neither this level nor its prices have a synced_at, so both rows for kopi go. The price under
  // the other level stays.
  await resetPriceLevelOverrides(id, 'u');
  expect(await query('SELECT level_id FROM price_level_prices')).toEqual([{ level_id: other }]);
  await run(
    "INSERT INTO orders (id, local_order_number, order_type, price_level_id) VALUES ('o', '1', 'dine_in', ?)",
    [other],
  );
  await expect(deletePriceLevel(other, 'u')).rejects.toThrow(
    'Harga khusus ini sudah dipakai transaksi, jadi tidak bisa dihapus.',
  );
  await run('DELETE FROM orders');
  // With the order gone nothing refers to the level any more, and its prices are removed along
  // with it.
  await deletePriceLevel(other, 'u');
  expect(await query('SELECT 1 FROM price_level_prices')).toEqual([]);
});

test('a price that the central server has stays: only the dashboard can remove it', async () => {
  const id = await createPriceLevel({ name: 'Anggota' }, 'u');
  await setPriceLevelItemPrice(id, 'kopi', 15_000);
  // Any synced_at that isn't null marks a row as one the central server has; the date itself plays
  // no part.
  await run("UPDATE price_levels SET synced_at = '2026-12-29'");
  await run("UPDATE price_level_prices SET synced_at = '2026-12-29'");
  // Saved after the marking, so this row has no synced_at. It is the one price here that can still
  // be removed.
  await setPriceLevelItemPrice(id, 'teh', 7000);
  await expect(setPriceLevelItemPrice(id, 'kopi', null)).rejects.toThrow(PESAN_HARGA_DI_PUSAT);
  const shown = async () =>
    (await listPriceLevelItemPrices(id)).flatMap(({ item_id, override_price, di_pusat }) =>
      override_price === null ? [] : [[item_id, override_price, di_pusat]],
    );
  expect(await shown()).toEqual([
    ['kopi', 15_000, 1],
    ['teh', 7000, 0],
  ]);

  await resetPriceLevelOverrides(id, 'u');
  expect(await shown()).toEqual([['kopi', 15_000, 1]]);
  // The owner may say no, and then it sells at its prices again.
  await deletePriceLevel(id, 'u');
  // The level has a synced_at, so its row is kept and only switched off, and the price that was
  // marked stays with it.
  expect(await query('SELECT is_active FROM price_levels')).toEqual([{ is_active: 0 }]);
  expect(await shown()).toEqual([['kopi', 15_000, 1]]);
});
