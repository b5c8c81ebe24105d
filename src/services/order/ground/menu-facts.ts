import type { Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { loadBundleComponentsMap, type BundleComponent } from '@/services/menu/bundles';

/** What the menu says now of everything that is in a cart. */
export interface MenuFacts {
  items: ReadonlyMap<string, Tables['menu_items']>;
  variants: ReadonlyMap<string, Tables['item_variants']>;
  options: ReadonlyMap<string, Tables['modifier_options']>;
  /** By item, where the price level has its own. */
  levelPrices: ReadonlyMap<string, number>;
  /** By bundle. */
  contents: ReadonlyMap<string, BundleComponent[]>;
}

export async function readMenu(
  read: Query,
  cart: readonly Pick<CartLine, 'menu_item_id' | 'variant_id' | 'modifiers'>[],
  priceLevelId: string | null,
): Promise<MenuFacts> {
  const itemIds = distinct(cart.map((line) => line.menu_item_id));
  const [items, variants, options, prices, contents] = await Promise.all([
    readRows(read, 'menu_items', itemIds),
    readRows(read, 'item_variants', distinct(cart.map((line) => line.variant_id))),
    readRows(
      read,
      'modifier_options',
      distinct(cart.flatMap((line) => line.modifiers.map(({ option_id }) => option_id))),
    ),
    read<{ item_id: string; price: number }>(
      `SELECT item_id, price FROM price_level_prices WHERE level_id = ? AND item_id IN (${marks(itemIds)})
       ORDER BY id`,
      [priceLevelId, ...itemIds],
    ),
    loadBundleComponentsMap(itemIds, read),
  ]);
  return {
    items,
    variants,
    options,
    levelPrices: new Map(prices.map(({ item_id, price }) => [item_id, price])),
    contents,
  };
}

type TableWithId = {
  [Table in keyof Tables]: 'id' extends keyof Tables[Table] ? Table : never;
}[keyof Tables];

/** The rows with these ids, by id; nothing is asked for none. */
export async function readRows<Table extends TableWithId>(
  read: Query,
  table: Table,
  ids: readonly string[],
): Promise<ReadonlyMap<string, Tables[Table]>> {
  if (ids.length === 0) return new Map();
  const rows = await read<Tables[Table] & { id: string }>(
    `SELECT * FROM ${table} WHERE id IN (${marks(ids)})`,
    ids,
  );
  return new Map(rows.map((row) => [row.id, row]));
}

export function distinct(ids: readonly (string | null | undefined)[]): string[] {
  return [...new Set(ids.filter((id): id is string => Boolean(id)))];
}
