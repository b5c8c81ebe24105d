/*
 * Turns the rows of an uploaded file into new materials, or only reports on them when save is
 * false. Rights are asserted first, then the rows are read and held against the materials already
 * in the table, whose names and units answer the callbacks given to checkRows. Statements are
 * built once the check has found no error, and they go to the database in one batch. The log entry
 * follows the batch and isn't awaited, so the result doesn't wait for it.
 */
import { logAction } from '@/db/audit';
import { resolveOutletId } from '@/db/current-outlet';
import { query, runBatch } from '@/db/database';
import { newId } from '@/lib/uuid';
import { assertCanEditMaterials } from '@/services/accounts/rights/goods';
import { newMaterialStatements } from '@/services/stock/materials';
import { normalizeNameKey, trimUnicodeSpace } from './cell-text';
import { checkRows, importResult } from './check-rows';
import { readImportRows } from './read-beside-screen';
import type { ImportResult } from './result';
import { MATERIAL_IMPORT_SPEC } from './specs';

const NOTE = 'Satuan pakai, harga standar dan stok awal diatur sesudah impor dari daftar bahan.';

/** Units that nobody has mistyped, besides those that materials here already have. */
const KNOWN_UNITS =
  'g kg ml L pcs butir ikat bungkus botol kaleng lembar pack porsi gram gr kilogram kilo liter lt ltr mililiter cc buah biji potong sachet dus box karton renteng siung batang ekor sisir papan cup gelas sdm sdt slice kotak tray'
    .toLowerCase()
    .split(' ');

/** Adds the materials of a file, each with an empty stock in this outlet. */
export async function importMaterialsLocally(
  bytes: Uint8Array<ArrayBuffer>,
  userId: string,
  save: boolean,
): Promise<ImportResult> {
  await assertCanEditMaterials(userId);
  const rows = await readImportRows(bytes, 'bahan');
  const materials = await query<{ name: string; unit: string; is_active: number }>(
    'SELECT name, unit, is_active FROM inventory_materials',
  );
  // Both sides are compared by unitKey, so "Kg" in a file matches "kg" here. Units of inactive
  // materials count as known too.
  const units = new Set([...KNOWN_UNITS, ...materials.map(({ unit }) => unitKey(unit))]);
  const taken = new Set(materials.map(({ name }) => normalizeNameKey(name)));
  const active = new Set(
    materials.filter((one) => one.is_active === 1).map(({ name }) => normalizeNameKey(name)),
  );
  const checked = checkRows(rows, MATERIAL_IMPORT_SPEC, {
    // Active names are asked first because taken holds them as well; asked the other way round, an
    // active material would be reported as inactive.
    takenMessage: (key) =>
      active.has(key)
        ? 'Bahan dengan nama ini sudah ada. Ubah namanya atau hapus baris ini.'
        : taken.has(key)
          ? 'Bahan dengan nama ini sudah ada tetapi nonaktif. Aktifkan lagi dari daftar bahan.'
          : undefined,
    repeatedMessage: (first) =>
      `Nama ini sudah dipakai di baris ${first}. Setiap bahan cukup ditulis sekali.`,
    notices: ({ nilai: { satuan = '' } }) =>
      satuan && !units.has(unitKey(satuan))
        ? [`Satuan ${satuan} belum pernah dipakai. Pastikan tidak salah ketik.`]
        : [],
  });
  const result = importResult(MATERIAL_IMPORT_SPEC, checked, save, NOTE);
  // Rows with errors go back in the result rather than as an exception; runImport turns them into
  // a refusal when a save was asked for.
  if (!save || result.galat > 0) return result;

  const outletId = await resolveOutletId();
  // Adding one material can take several statements, hence flatMap. The unit must be present in
  // each ready row, as satuan! relies on it.
  await runBatch(
    checked.ready.flatMap(({ name, teks, rupiah, angka }) =>
      newMaterialStatements(
        newId(),
        { name, unit: teks.satuan!, cost: rupiah.harga, min_stock: angka.stok_min },
        outletId,
      ),
    ),
  );
  void logAction({
    category: 'stock',
    action: 'impor_bahan',
    userId,
    detail: { jumlah: checked.ready.length, sumber: 'tablet-mandiri' },
  });
  // The result was made before anything was written, so the number stored is filled in only here.
  return { ...result, tersimpan: checked.ready.length };
}

function unitKey(unit: string): string {
  return trimUnicodeSpace(unit).toLowerCase();
}
