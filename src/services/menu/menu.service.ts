import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import type { ItemKind } from '@/lib/menu/item-kind';
import { skuKey, skuRefusal, trimSku } from '@/lib/menu/product-code';
import { trimAndClip } from '@/lib/text';
import { newId } from '@/lib/uuid';
import { bundleCostRollupStatement, bundleNamesContaining } from './bundles';
import { nextPosition } from './list-position';
import { markStatements } from './marked-dishes';
import { logMenuChange } from './menu-log';
import { requireMenuDeleteRight } from '@/services/accounts/rights/goods';

export const MAX_BRAND = 80;
export const MAX_SHELF = 40;

type MenuItem = Tables['menu_items'];

export interface MenuItemRow extends MenuItem {
  category_name: string | null;
  primary_image_path: string | null;
}

type Required = 'name' | 'category_id' | 'base_price';
type Optional =
  | 'description'
  | 'hpp'
  | 'is_available'
  | 'is_taxable'
  | 'is_service_charged'
  | 'kitchen_id'
  | 'sku';

export interface MenuItemInput extends Pick<MenuItem, Required>, Partial<Pick<MenuItem, Optional>> {
  merek?: string;
  rak?: string;
  /** Bundles are made by `markAsBundle`. */
  jenis_item?: Exclude<ItemKind, 'paket'>;
}

/** Active items, those that are sold out for now included. */
export function listMenuItems({ categoryId }: { categoryId?: string } = {}): Promise<MenuItemRow[]> {
  return query(
    `SELECT menu_items.*, kategori.name AS category_name,
       (SELECT local_path FROM menu_images WHERE item_id = menu_items.id AND is_primary = 1 LIMIT 1)
         AS primary_image_path
     FROM menu_items LEFT JOIN menu_categories AS kategori ON kategori.id = menu_items.category_id
     WHERE menu_items.is_active = 1 ${categoryId ? 'AND menu_items.category_id = ?' : ''}
     ORDER BY menu_items.sort_order, menu_items.name`,
    categoryId ? [categoryId] : [],
  );
}

export function getMenuItem(id: string): Promise<MenuItem | null> {
  return getFirst('SELECT * FROM menu_items WHERE id = ?', [id]);
}

/** What belongs to the item, such as its photos, is stored with it or not at all. */
export async function createMenuItem(
  input: MenuItemInput,
  userId: string,
  { id = newId(), belongings = [] }: { id?: string; belongings?: readonly BatchStatement[] } = {},
): Promise<string> {
  const sku = await checkSku(input.sku, null);
  await runBatch([
    insertRow('menu_items', {
      id,
      category_id: input.category_id,
      name: input.name,
      description: input.description ?? null,
      base_price: input.base_price,
      hpp: input.hpp ?? 0,
      is_available: input.is_available ?? 1,
      is_active: 1,
      sort_order: await nextPosition('menu_items'),
      is_taxable: input.is_taxable ?? 1,
      is_service_charged: input.is_service_charged ?? 1,
      kitchen_id: input.kitchen_id ?? null,
      sku,
      jenis_item: input.jenis_item ?? 'racikan',
      // Empty text is a known "none" and goes to the server; NULL would mean that nobody knows.
      merek: trimAndClip(input.merek, MAX_BRAND),
      rak: trimAndClip(input.rak, MAX_SHELF),
    }),
    ...belongings,
  ]);
  logMenuChange('product_create', userId, id, { name: input.name });
  return id;
}

export async function updateMenuItem(
  id: string,
  patch: Partial<MenuItemInput>,
  userId: string,
  belongings: readonly BatchStatement[] = [],
): Promise<void> {
  const changes: Partial<MenuItem> = {
    name: patch.name,
    description: patch.description,
    category_id: patch.category_id,
    base_price: patch.base_price,
    hpp: patch.hpp,
    is_available: patch.is_available,
    is_taxable: patch.is_taxable,
    is_service_charged: patch.is_service_charged,
    kitchen_id: patch.kitchen_id,
    sku: patch.sku === undefined ? undefined : await checkSku(patch.sku, id),
    merek: patch.merek === undefined ? undefined : trimAndClip(patch.merek, MAX_BRAND),
    rak: patch.rak === undefined ? undefined : trimAndClip(patch.rak, MAX_SHELF),
    jenis_item: patch.jenis_item && ((await getMenuItem(id))?.is_bundle === 1 ? 'paket' : patch.jenis_item),
  };
  if (!hasChanges(changes) && belongings.length === 0) return;
  await runBatch([
    updateRow('menu_items', id, { ...changes }),
    // After the item's own change, which the sums read.
    ...(changes.hpp === undefined ? [] : [bundleCostRollupStatement(id)]),
    ...(patch.is_available === undefined ? [] : markStatements(id, patch.is_available)),
    ...belongings,
  ]);
  logMenuChange('product_update', userId, id, patch);
}

export async function setMenuItemAvailable(id: string, available: boolean, userId: string): Promise<void> {
  const isAvailable = available ? 1 : 0;
  await runBatch([
    updateRow('menu_items', id, { is_available: isAvailable }),
    ...markStatements(id, isAvailable),
  ]);
  logMenuChange('toggle_available', userId, id, { available });
}

/** Takes the item off the menu. Bundles that hold it go on selling it; their names come back. */
export async function deleteMenuItem(id: string, userId: string): Promise<{ paketTerdampak: string[] }> {
  await requireMenuDeleteRight(userId);
  const paketTerdampak = await bundleNamesContaining(id);
  await runBatch([updateRow('menu_items', id, { is_active: 0 })]);
  void logAction({
    category: 'menu',
    action: 'product_delete',
    userId,
    targetId: id,
    detail: paketTerdampak.length > 0 ? { paketTerdampak } : undefined,
  });
  return { paketTerdampak };
}

/** The product code as it is stored. Only active items keep a code for themselves. */
export async function checkSku(
  code: string | null | undefined,
  selfId: string | null,
): Promise<string | null> {
  const sku = trimSku(code);
  if (!sku) return null;
  const refusal = skuRefusal(sku);
  if (refusal) throw new Error(refusal);
  const others = await query<{ id: string; sku: string }>(
    "SELECT id, sku FROM menu_items WHERE is_active = 1 AND sku <> ''",
  );
  // Compared here, since the database lowers the letters of English only.
  if (others.some((other) => other.id !== selfId && skuKey(other.sku) === skuKey(sku))) {
    throw new Error('Kode barang itu sudah dipakai menu lain.');
  }
  return sku;
}
