import { getAll, getFirst, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { collapseSpaces, plainText } from '@/lib/text';
import { newId } from '@/lib/uuid';
import { nextPosition } from './list-position';
import { logMenuChange } from './menu-log';
import { requireMenuDeleteRight } from '@/services/accounts/rights/goods';

export type MenuCategory = Tables['menu_categories'];
export type MenuCategoryChanges = Partial<Pick<MenuCategory, 'name' | 'is_active' | 'printer_target'>>;

export const CATEGORY_NAME_MAX = 60;

/** All of them, those switched off too. */
export function listMenuCategories(): Promise<MenuCategory[]> {
  return getAll('SELECT * FROM menu_categories ORDER BY sort_order, name');
}

export async function createMenuCategory(name: string, userId: string): Promise<MenuCategory> {
  const id = newId();
  await runBatch([
    insertRow('menu_categories', {
      id,
      name,
      sort_order: await nextPosition('menu_categories'),
      is_active: 1,
      printer_target: 'dapur',
    }),
  ]);
  logMenuChange('category_create', userId, id, { name });
  return (await getFirst<MenuCategory>('SELECT * FROM menu_categories WHERE id = ?', [id]))!;
}

/** The category of this name: the one that is there, else a new one. */
export async function findOrCreateCategory(
  typed: string,
  userId: string,
): Promise<{ category: MenuCategory; isNew: boolean }> {
  const name = collapseSpaces(typed);
  if (!name) throw new Error('Ketik nama kategori dulu.');
  if (name.length > CATEGORY_NAME_MAX) {
    throw new Error(`Nama kategori paling panjang ${CATEGORY_NAME_MAX} huruf.`);
  }
  const named = (await listMenuCategories()).filter((one) => plainText(one.name) === plainText(name));
  const active = named.find((one) => one.is_active === 1);
  if (active) return { category: active, isNew: false };
  if (named.length > 0) {
    throw new Error(`Kategori ${name} sudah ada tetapi sedang nonaktif. Aktifkan dulu di tab Kategori.`);
  }
  return { category: await createMenuCategory(name, userId), isNew: true };
}

export async function updateMenuCategory(
  id: string,
  { name, is_active, printer_target }: MenuCategoryChanges,
  userId: string,
): Promise<void> {
  if (is_active === 0) await requireMenuDeleteRight(userId);
  const changes = { name, is_active, printer_target };
  if (!hasChanges(changes)) return;
  await runBatch([updateRow('menu_categories', id, { ...changes })]);
  logMenuChange('category_update', userId, id, changes);
}

/** Switches the category off; it must be empty, so that nothing vanishes from the counter with it. */
export async function deleteMenuCategory(id: string, userId: string): Promise<void> {
  await requireMenuDeleteRight(userId);
  const items = await getFirst<{ n: number }>(
    'SELECT COUNT(*) AS n FROM menu_items WHERE category_id = ? AND is_active = 1',
    [id],
  );
  if (items && items.n > 0) {
    throw new Error(`Kategori ini punya ${items.n} item aktif. Nonaktifkan item dulu.`);
  }
  await runBatch([updateRow('menu_categories', id, { is_active: 0 })]);
  logMenuChange('category_delete', userId, id);
}

/** Puts the categories in the order of this list. */
export function reorderMenuCategories(ids: readonly string[]): Promise<void> {
  return runBatch(ids.map((id, position) => updateRow('menu_categories', id, { sort_order: position })));
}
