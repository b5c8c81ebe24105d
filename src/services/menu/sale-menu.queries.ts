/*
 * Reads what is needed to sell from the menu: categories, items, prices under a level, variants
 * and modifiers. Each cached query wraps a plain list function and has a key of its own, so that
 * one can be refreshed without the others. Except for level prices, the SQL here leaves out what
 * is switched off.
 */
import { queryOptions } from '@tanstack/react-query';
import { getAll } from '@/db/database';
import type { Tables } from '@/db/rows';
import { listItemModifierGroups } from './modifiers';

/** What the counter sells.  */

export type MenuItem = Tables['menu_items'];
/**
 * An item that has neither is missing from the map, so a lookup that finds nothing means there is
 * nothing to ask.
 */
export type MenuMeta = ReadonlyMap<string, { has_variant: boolean; has_modifier: boolean }>;

export const menuCategoriesQuery = queryOptions({
  queryKey: ['menu-categories'],
  queryFn: listActiveMenuCategories,
});

export const sellableItemsQuery = queryOptions({
  queryKey: ['menu-items'],
  queryFn: listSellableMenuItems,
});

export const menuMetaQuery = queryOptions({
  queryKey: ['menu-meta'],
  queryFn: loadMenuMeta,
});

/**
 * Cached under another key than priceLevelItemsQuery, which reads the same table: refreshing one
 * doesn't refresh the other.
 */
export const levelPricesQuery = (levelId: string | null) =>
  queryOptions({
    queryKey: ['price-overrides', levelId],
    queryFn: async () => {
      // The fallback only satisfies the type, as the query doesn't fetch by itself while there is
      // no level.
      const rows = await listLevelPrices(levelId ?? '');
      // A later entry replaces an earlier one with the same key. As the rows come ordered by id,
      // the highest id wins, just as in listPriceLevelItemPrices.
      return new Map(rows.map(({ item_id, price }) => [item_id, price]));
    },
    enabled: levelId !== null,
  });

export const itemVariantsQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['item-variants', itemId],
    queryFn: () => listActiveItemVariants(itemId),
  });

export const itemModifiersQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['item-modifiers', itemId],
    queryFn: () => listItemModifierGroups(itemId),
  });

export function listActiveMenuCategories(): Promise<Tables['menu_categories'][]> {
  return getAll('SELECT * FROM menu_categories WHERE is_active = 1 ORDER BY sort_order');
}

export function listSellableMenuItems(): Promise<MenuItem[]> {
  return getAll(
    'SELECT * FROM menu_items WHERE is_active = 1 AND is_available = 1 ORDER BY sort_order, name',
  );
}

export function listLevelPrices(levelId: string): Promise<{ item_id: string; price: number }[]> {
  // levelPricesQuery depends on this order to choose between two prices for one item.
  return getAll('SELECT item_id, price FROM price_level_prices WHERE level_id = ? ORDER BY id', [levelId]);
}

export function listActiveItemVariants(itemId: string): Promise<Tables['item_variants'][]> {
  return getAll('SELECT * FROM item_variants WHERE item_id = ? AND is_active = 1 ORDER BY price', [itemId]);
}

/** Which items ask something before they go into the cart. */
export async function loadMenuMeta(): Promise<MenuMeta> {
  const [variants, groups] = await Promise.all([
    getAll<{ item_id: string }>('SELECT DISTINCT item_id FROM item_variants WHERE is_active = 1'),
    getAll<{ item_id: string }>(
      `SELECT DISTINCT tautan.item_id FROM item_modifiers AS tautan
       JOIN modifiers ON modifiers.id = tautan.modifier_id AND modifiers.is_active = 1`,
    ),
  ]);
  const withVariant = new Set(variants.map(({ item_id }) => item_id));
  const withModifier = new Set(groups.map(({ item_id }) => item_id));
  // The union gives each item one entry, even if it is in both sets. An item with variants only
  // gets true and false.
  return new Map(
    [...new Set([...withVariant, ...withModifier])].map((id) => [
      id,
      { has_variant: withVariant.has(id), has_modifier: withModifier.has(id) },
    ]),
  );
}
