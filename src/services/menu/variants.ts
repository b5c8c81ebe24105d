import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { logMenuChange } from './menu-log';
import { removalStatements } from './row-removal';

export type ItemVariant = Tables['item_variants'];
export type ItemVariantChanges = Partial<Pick<ItemVariant, 'name' | 'price' | 'is_active'>>;

/** All of them, those no longer offered too, the oldest first. */
export function listItemVariants(itemId: string): Promise<ItemVariant[]> {
  return query('SELECT * FROM item_variants WHERE item_id = ? ORDER BY rowid', [itemId]);
}

export async function createItemVariant(
  itemId: string,
  name: string,
  price: number,
  userId: string,
): Promise<string> {
  // Its price takes the place of the product's: without one, it would be given away.
  if (!(price > 0)) throw new Error('Harga varian harus lebih dari 0.');
  const id = newId();
  await runBatch([insertRow('item_variants', { id, item_id: itemId, name, price, is_active: 1 })]);
  logMenuChange('variant_create', userId, id, { itemId, name, price });
  return id;
}

export async function updateItemVariant(
  id: string,
  { name, price, is_active }: ItemVariantChanges,
  userId: string,
): Promise<void> {
  const changes = { name, price, is_active };
  if (!hasChanges(changes)) return;
  await runBatch([updateRow('item_variants', id, { ...changes })]);
  logMenuChange('variant_update', userId, id, changes);
}

/** Removes the variant for good, unless a sale or a recipe names it. */
export async function deleteItemVariant(id: string, userId: string): Promise<void> {
  const used = await getFirst(
    `SELECT 1 FROM order_items WHERE variant_id = ? UNION ALL SELECT 1 FROM resep_varian WHERE variant_id = ? LIMIT 1`,
    [id, id],
  );
  if (used) {
    throw new Error(
      'Varian ini sudah pernah terjual atau punya resep, jadi tidak bisa dihapus. Nonaktifkan saja.',
    );
  }
  await runBatch(removalStatements('item_variants', id));
  logMenuChange('variant_delete', userId, id);
}
