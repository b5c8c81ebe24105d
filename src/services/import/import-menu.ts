/*
 * Turns the rows of an uploaded file into menu items and creates the categories they name that no
 * active category has. Names are compared by normalizeNameKey throughout, and one map from that
 * key to an id serves both old and new categories. A check stops after building the result, so ids
 * made for new categories are then simply dropped. A save writes categories and items in one batch
 * and logs it without waiting.
 */
import { logAction } from '@/db/audit';
import { query, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { nextPosition } from '@/services/menu/list-position';
import { collapseUnicodeSpace, normalizeNameKey } from './cell-text';
import { checkRows, importResult } from './check-rows';
import { readImportRows } from './read-beside-screen';
import type { ImportResult } from './result';
import { MENU_IMPORT_SPEC } from './specs';

const NOTE =
  'Menu hasil impor belum punya gambar, varian dan resep. Tambahkan fotonya dari daftar menu supaya tampil rapi di kasir.';

/** Adds the menu items of a file, with the categories that aren't there yet. */
export async function importMenuLocally(
  bytes: Uint8Array<ArrayBuffer>,
  userId: string,
  save: boolean,
): Promise<ImportResult> {
  // userId serves only the log entry below; runImport settles the user's rights before it calls
  // this.
  const rows = await readImportRows(bytes, 'menu');
  const [items, categories] = await Promise.all([
    query<{ name: string }>('SELECT name FROM menu_items WHERE is_active = 1'),
    query<{ id: string; name: string }>('SELECT id, name FROM menu_categories WHERE is_active = 1'),
  ]);
  // Only active items are in here, so a file may bring back the name of an inactive one as a new
  // item.
  const taken = new Set(items.map(({ name }) => normalizeNameKey(name)));
  const checked = checkRows(rows, MENU_IMPORT_SPEC, {
    takenMessage: (key) =>
      taken.has(key) ? 'Menu dengan nama ini sudah ada. Ubah namanya atau hapus baris ini.' : undefined,
    repeatedMessage: (first) => `Nama ini sudah dipakai di baris ${first}. Setiap menu cukup ditulis sekali.`,
  });
  // Of several categories with one name, the first takes the items.
  const categoryIds = new Map(categories.reverse().map(({ id, name }) => [normalizeNameKey(name), id]));
  const newCategories: { id: string; name: string }[] = [];
  // Goes over all rows, not just the ready ones, so a check also names the new categories of rows
  // that still have errors. A save with such rows returns before anything is written.
  for (const { nilai } of rows) {
    const name = collapseUnicodeSpace(nilai.kategori);
    const key = normalizeNameKey(name);
    // Each new key enters the map at once, so "Snack" and a later " SNACK" share one category,
    // which keeps the first spelling. A blank category creates nothing, and its item gets null.
    if (!name || categoryIds.has(key)) continue;
    const category = { id: newId(), name };
    categoryIds.set(key, category.id);
    newCategories.push(category);
  }
  const newNames = newCategories.map(({ name }) => name);
  const result: ImportResult = {
    ...importResult(MENU_IMPORT_SPEC, checked, save, NOTE),
    ...(newNames.length > 0 ? { kategori_baru: newNames } : {}),
  };
  if (!save || result.galat > 0) return result;

  // Read only when something will be stored. Each list counts on from its start: with 10 as the
  // first free position, three items get 10, 11 and 12.
  const [firstCategory, firstItem] = [
    await nextPosition('menu_categories'),
    await nextPosition('menu_items'),
  ];
  // Categories stand before the items in the batch because the items refer to their ids.
  await runBatch([
    ...newCategories.map(({ id, name }, position) =>
      insertRow('menu_categories', {
        id,
        name,
        sort_order: firstCategory + position,
        is_active: 1,
        printer_target: 'dapur',
      }),
    ),
    ...checked.ready.map(({ name, teks, rupiah }, position) =>
      insertRow('menu_items', {
        id: newId(),
        category_id: categoryIds.get(normalizeNameKey(teks.kategori ?? '')) ?? null,
        name,
        description: teks.deskripsi ?? null,
        base_price: rupiah.harga!,
        hpp: rupiah.hpp ?? 0,
        is_available: 1,
        is_active: 1,
        sort_order: firstItem + position,
        is_taxable: 1,
        is_service_charged: 1,
      }),
    ),
  ]);
  void logAction({
    category: 'menu',
    action: 'impor_menu',
    userId,
    detail: { jumlah: checked.ready.length, kategori_baru: newNames, sumber: 'tablet-mandiri' },
  });
  return { ...result, tersimpan: checked.ready.length };
}
