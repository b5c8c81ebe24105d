/*
 * Holds a cart against the menu as stored now and throws at the first line that doesn't fit. All
 * rows are loaded up front, so the check of each line needs no further query. Lines that
 * findUnchangedSavedLines returns may still contain what has been switched off since. Prices are
 * compared and never rewritten; the tax and service flags, however, are set on the cart's own
 * lines.
 */
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { periksaPecahanKeranjang } from './sale-rules';
import { findUnchangedSavedLines } from './saved-lines';

/**
 * The extra isi counts the item's component rows; it matters for bundles only, which can't be sold
 * with 0.
 */
type MasterItem = Tables['menu_items'] & { isi: number };

interface Master {
  items: Map<string, MasterItem>;
  levelPrices: Map<string, number>;
  isLevelInactive: boolean;
  variants: Map<string, Tables['item_variants']>;
  options: Map<string, Tables['modifier_options']>;
}

/** Every price is read from the menu again; the lines take their tax flags from it. */
export async function assertItemPricesAuthoritative(
  cart: readonly CartLine[],
  priceLevelId: string | null,
): Promise<void> {
  if (cart.length === 0) return;
  const master = await readMaster(cart, priceLevelId);
  // Needed before both checks, as each treats lines that were saved and left alone differently
  // from new ones.
  const unchanged = await findUnchangedSavedLines(cart);
  await periksaPecahanKeranjang(cart, unchanged);
  for (const line of cart) {
    const item = assertLinePrice(line, master, unchanged.has(line.line_id));
    // Written into the caller's line, with null counting as 1. If a later line throws, the lines
    // before it have already been changed.
    line.is_taxable = item.is_taxable ?? 1;
    line.is_service_charged = item.is_service_charged ?? 1;
  }
}

export function isMoneyEqual(a: number, b: number): boolean {
  // Allows for rounding in fractions: 15,000 and 15,000.01 may differ, 15,000 and 15,001 may not.
  // NaN and infinity equal nothing, not even themselves, so a broken price can't pass.
  return Number.isFinite(a) && Number.isFinite(b) && Math.abs(a - b) <= 0.01;
}

async function readMaster(cart: readonly CartLine[], priceLevelId: string | null): Promise<Master> {
  const itemIds = [...new Set(cart.map((line) => line.menu_item_id))];
  // A line without a variant adds an empty array, which flatMap drops, so no null gets among the
  // ids.
  const variantIds = [...new Set(cart.flatMap((line) => line.variant_id ?? []))];
  const optionIds = [...new Set(cart.flatMap((line) => line.modifiers.map(({ option_id }) => option_id)))];
  // A null level matches no row in SQL, so without a level there are no level prices and base
  // prices apply.
  const [items, prices, level, variants, options] = await Promise.all([
    rowsById<MasterItem>(
      `menu_items AS t`,
      itemIds,
      ', (SELECT COUNT(*) FROM menu_item_components WHERE parent_item_id = t.id) AS isi',
    ),
    query<{ item_id: string; price: number }>(
      `SELECT item_id, price FROM price_level_prices WHERE level_id = ? AND item_id IN (${marks(itemIds)})`,
      [priceLevelId, ...itemIds],
    ),
    getFirst<{ is_active: number | null }>('SELECT is_active FROM price_levels WHERE id = ?', [priceLevelId]),
    rowsById<Tables['item_variants']>('item_variants AS t', variantIds),
    rowsById<Tables['modifier_options']>('modifier_options AS t', optionIds),
  ]);
  // Selling without a level isn't the same as selling under an inactive one. A level id that finds
  // no row does count as inactive.
  return {
    items,
    levelPrices: new Map(prices.map(({ item_id, price }) => [item_id, price])),
    isLevelInactive: priceLevelId !== null && (level === null || level.is_active === 0),
    variants,
    options,
  };
}

function assertLinePrice(line: CartLine, master: Master, isUnchanged: boolean): MasterItem {
  const item = master.items.get(line.menu_item_id);
  if (!item) throw new Error(`Menu "${line.name}" tidak ditemukan.`);
  const { name } = item;
  if (item.is_active === 0 && !isUnchanged) throw new Error(`Menu "${name}" sudah dinonaktifkan.`);
  // Holds for unchanged lines too: an empty bundle can't be sold, even if it was saved before.
  if (item.is_bundle === 1 && item.isi === 0) {
    throw new Error(`Paket "${name}" belum diisi menu apa pun. Lengkapi isinya dulu sebelum dijual.`);
  }
  if (item.is_bundle === 1 && (line.variant_id || line.modifiers.length > 0)) {
    throw new Error(`Paket "${name}" tidak boleh memakai varian atau tambahan.`);
  }
  // The level's price goes before the base price, and a level price of 0 counts as well. With a
  // base of 18,000 and 16,000 under the level, 16,000 is expected.
  let expected = master.levelPrices.get(item.id) ?? item.base_price;
  // Collects whether any part of the line has been switched off: level, item, variant or option.
  // Only then may an unchanged line keep a price that differs.
  let isRetired = master.isLevelInactive || item.is_active === 0;
  if (line.variant_id) {
    const variant = master.variants.get(line.variant_id);
    if (!variant) throw new Error(`Varian untuk "${name}" tidak ditemukan.`);
    // Otherwise a cheaper variant of another item could set this line's price.
    if (variant.item_id !== item.id) throw new Error(`Varian tidak cocok dengan menu "${name}".`);
    if (variant.is_active === 0 && !isUnchanged) throw new Error(`Varian "${name}" sudah dinonaktifkan.`);
    // A variant has one price, whatever the level.
    expected = variant.price;
    isRetired ||= variant.is_active === 0;
  }
  for (const { option_id } of line.modifiers) {
    const option = master.options.get(option_id);
    if (!option) throw new Error(`Pilihan tambahan pada "${name}" tidak dikenal.`);
    if (option.is_active === 0 && !isUnchanged) {
      throw new Error(`Pilihan tambahan "${option.name}" sudah nonaktif.`);
    }
    // Options are added to whichever price stands by then: 16,000 with an option of 2,000 makes
    // 18,000. An option listed twice is added twice.
    expected += option.price ?? 0;
    isRetired ||= option.is_active === 0;
  }
  // What was stored before a part of it was switched off keeps its price.
  if (!isMoneyEqual(line.unit_price, expected) && !(isUnchanged && isRetired)) {
    // Rounded for the message only; the comparison above uses the exact amounts.
    throw new Error(
      `Harga "${name}" tidak sesuai data master (tercatat ${Math.round(line.unit_price)}, seharusnya ${Math.round(expected)}).`,
    );
  }
  return item;
}

async function rowsById<T extends { id: string }>(
  table: string,
  ids: readonly string[],
  extra = '',
): Promise<Map<string, T>> {
  // The table must be aliased as t, and extra goes into the SQL as it is, so both have to be fixed
  // text. Ids without a row are simply missing from the map, and assertLinePrice turns that into
  // an error.
  if (ids.length === 0) return new Map();
  const rows = await query<T>(`SELECT t.*${extra} FROM ${table} WHERE t.id IN (${marks(ids)})`, ids);
  return new Map(rows.map((row) => [row.id, row]));
}
