/*
 * Keeps price levels, each for one outlet or for all, and the item prices set under them. Steps
 * that depend on each other, such as making a level the default and clearing the one before, go
 * into one runBatch call, in an order that matters. A synced_at decides what can be removed: a
 * price that has one can't be cleared by itself, and removing in bulk keeps it as long as its
 * level has one too. Changes to a level are logged after the batch has succeeded; the price of a
 * single item isn't logged.
 */
import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { derivedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import { nextPosition } from './list-position';
import { logMenuChange } from './menu-log';
import { removalStatements } from './row-removal';

export type PriceLevelRow = Tables['price_levels'];

export interface PriceLevelInput extends Pick<PriceLevelRow, 'name'> {
  description?: string | null;
  /** None: for all outlets. */
  outlet_id?: string | null;
  /**
   * Exactly 1 makes the level a default and takes the flag from the others; left out on creation,
   * it counts as 0.
   */
  is_default?: number;
}

export interface PriceLevelItemPrice {
  item_id: string;
  item_name: string;
  category_name: string | null;
  base_price: number;
  override_id: string | null;
  /**
   * Null, like override_id, where the level has no price for the item and base_price applies. A 0
   * is a price.
   */
  override_price: number | null;
  /** 1 where the central server has the price: only there can it be removed. */
  di_pusat: number;
}

/** The central server is never told of a removal, and would bring the price back with its next list. */
export const PESAN_HARGA_DI_PUSAT = 'Harga yang sudah ada di pusat hanya bisa dihapus di dashboard.';

/**
 * The outlet is part of the key, so each outlet's list is cached apart. With an empty id the query
 * doesn't fetch by itself.
 */
export const priceLevelsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['price-levels', outletId],
    queryFn: () => listPriceLevels(outletId),
    enabled: outletId !== '',
  });

export const priceLevelQuery = (id: string) =>
  queryOptions({
    queryKey: ['price-level', id],
    queryFn: () => getPriceLevel(id),
  });

export const priceLevelItemsQuery = (levelId: string) =>
  queryOptions({
    queryKey: ['price-level-items', levelId],
    queryFn: () => listPriceLevelItemPrices(levelId),
  });

/** The outlet's own levels and those that all outlets share. */
export async function listPriceLevels(
  outletId?: string | null,
  read: Query = query,
): Promise<PriceLevelRow[]> {
  // The outlet is resolved with the same reader as the list, so a caller that passes its own gets
  // both reads from it. Should the outlet be null, the first comparison matches nothing and only
  // the shared levels remain.
  return read(
    `SELECT * FROM price_levels WHERE (outlet_id = ? OR outlet_id IS NULL) AND is_active = 1
     ORDER BY sort_order, name`,
    [await resolveOutletId(outletId, read)],
  );
}

/**
 * Finds a level that was switched off too, unlike listPriceLevels.
 */
export function getPriceLevel(id: string): Promise<PriceLevelRow | null> {
  return getFirst('SELECT * FROM price_levels WHERE id = ?', [id]);
}

export async function createPriceLevel(
  { name, description, outlet_id, is_default }: PriceLevelInput,
  userId: string,
): Promise<string> {
  const id = newId();
  // The position is awaited while the array is built, before the batch starts. The insert has to
  // come first: onlyDefaultStatement looks up the new row to learn its outlet and its flag.
  await runBatch([
    insertRow('price_levels', {
      id,
      name,
      description: description ?? null,
      outlet_id: outlet_id ?? null,
      is_default: is_default ?? 0,
      sort_order: await nextPosition('price_levels'),
    }),
    ...(is_default === 1 ? [onlyDefaultStatement(id)] : []),
  ]);
  logMenuChange('price_level_create', userId, id, { name, description, outlet_id, is_default });
  return id;
}

export async function updatePriceLevel(
  id: string,
  { name, description, outlet_id, is_default }: Partial<PriceLevelInput>,
  userId: string,
): Promise<void> {
  const changes = { name, description, outlet_id, is_default };
  if (!hasChanges(changes)) return;
  // Moving a level can bring a default into an outlet that already has one, so a change of outlet
  // counts as well. Null is such a change, to all outlets, hence the comparison with undefined. If
  // the level is no default, the extra statement changes nothing.
  const movesDefault = is_default === 1 || outlet_id !== undefined;
  await runBatch([
    updateRow('price_levels', id, { ...changes }),
    ...(movesDefault ? [onlyDefaultStatement(id)] : []),
  ]);
  logMenuChange('price_level_update', userId, id, changes);
}

/**
 * Refuses a default and a level that any order names, before anything is written.
 */
export async function deletePriceLevel(id: string, userId: string): Promise<void> {
  if ((await getPriceLevel(id))?.is_default === 1) {
    throw new Error('Tidak bisa hapus harga khusus yang aktif sebagai default.');
  }
  if (await getFirst('SELECT 1 FROM orders WHERE price_level_id = ? LIMIT 1', [id])) {
    throw new Error('Harga khusus ini sudah dipakai transaksi, jadi tidak bisa dihapus.');
  }
  // The prices go first, because removePrices looks up the level's synced_at. With the level's row
  // already deleted, that lookup would find nothing and prices with a synced_at of their own would
  // be left behind.
  await runBatch([removePrices(id), ...removalStatements('price_levels', id)]);
  logMenuChange('price_level_delete', userId, id);
}

/** Every active item with its price under this level, where it has one. */
export function listPriceLevelItemPrices(levelId: string): Promise<PriceLevelItemPrice[]> {
  // With MAX(id) SQLite takes the bare price column from the row that has the highest id, so of
  // two rows for one item the last id decides. COUNT skips nulls, so di_pusat is 1 as soon as any
  // of the item's rows has a synced_at, not just the one whose price is shown. The level is
  // filtered inside the subquery, which keeps items without a price in the list.
  return query(
    `SELECT item.id AS item_id, item.name AS item_name, kategori.name AS category_name, item.base_price,
       khusus.id AS override_id, khusus.price AS override_price, COALESCE(khusus.di_pusat, 0) AS di_pusat
     FROM menu_items AS item
     LEFT JOIN menu_categories AS kategori ON kategori.id = item.category_id
     LEFT JOIN (SELECT item_id, price, MAX(id) AS id, COUNT(synced_at) > 0 AS di_pusat FROM price_level_prices
       WHERE level_id = ? GROUP BY item_id) AS khusus ON khusus.item_id = item.id
     WHERE item.is_active = 1 ORDER BY kategori.sort_order, item.sort_order`,
    [levelId],
  );
}

/** No price: the item costs its base price again. */
export async function setPriceLevelItemPrice(
  levelId: string,
  itemId: string,
  price: number | null,
): Promise<void> {
  // Shared by all the statements below, so that they mean the same rows. A save updates every row
  // of the pair and inserts only where there is none: of 15,000 and then 16,000 for a new pair,
  // the first inserts and the second updates.
  const which = 'level_id = ? AND item_id = ?';
  // Only null removes; a price of 0 is stored like any other. One row with a synced_at is enough
  // to refuse, and then none of the pair's rows is deleted.
  if (price === null) {
    const known = await getFirst(
      `SELECT 1 FROM price_level_prices WHERE ${which} AND synced_at IS NOT NULL`,
      [levelId, itemId],
    );
    if (known) throw new Error(PESAN_HARGA_DI_PUSAT);
    return runBatch([
      { statement: `DELETE FROM price_level_prices WHERE ${which}`, values: [levelId, itemId] },
    ]);
  }
  // In one batch, so that two saves that wait behind each other can't both insert.
  return runBatch([
    {
      statement: `UPDATE price_level_prices SET price = ?, is_dirty = 1 WHERE ${which}`,
      values: [price, levelId, itemId],
    },
    {
      statement: `INSERT INTO price_level_prices (id, level_id, item_id, price, is_dirty)
        SELECT ?, ?, ?, ?, 1 WHERE NOT EXISTS (SELECT 1 FROM price_level_prices WHERE ${which})`,
      values: [derivedId(levelId, itemId), levelId, itemId, price, levelId, itemId],
    },
  ]);
}

/** All prices but those that only the dashboard can remove. */
export async function resetPriceLevelOverrides(levelId: string, userId: string): Promise<void> {
  await runBatch([removePrices(levelId)]);
  logMenuChange('price_level_reset_overrides', userId, levelId);
}

/** Where this level is a default, no other of exactly its outlet (or of all outlets) stays one. */
function onlyDefaultStatement(id: string): BatchStatement {
  // Has to run after the level's own write, since it reads the stored flag and outlet; for a level
  // that is no default it does nothing. IS treats two nulls as equal, which = would not, so shared
  // levels compete with each other. When the shared Anggota becomes a default, the shared Umum
  // loses its flag and Pusat's own default stays.
  return {
    statement: `UPDATE price_levels SET is_default = 0, is_dirty = 1
      WHERE is_default = 1 AND id <> ? AND EXISTS (
        SELECT 1 FROM price_levels AS utama
        WHERE utama.id = ? AND utama.is_default = 1 AND utama.outlet_id IS price_levels.outlet_id)`,
    values: [id, id],
  };
}

function removePrices(levelId: string): BatchStatement {
  // A price stays only if both it and its level have a synced_at. Under a level without one, all
  // prices go, their own synced_at notwithstanding.
  return {
    statement: `DELETE FROM price_level_prices WHERE level_id = ? AND (synced_at IS NULL
      OR level_id IN (SELECT id FROM price_levels WHERE synced_at IS NULL))`,
    values: [levelId],
  };
}
