/*
 * Checks a tablet's upload of dishes or materials, stores it on request, and hands out the
 * template for it. An upload runs through the app's own reader and row checks and comes back as a
 * result. With simpan=1 and no faulty row, the accepted rows are stored too. The kind in the path
 * decides the columns for both routes, and the table that an upload goes into.
 */
import { readImportCsv } from '@/services/import/csv';
import { GalatFormatImpor } from '@/services/import/format-error';
import { checkRows, importResult } from '@/services/import/check-rows';
import { normalizeNameKey } from '@/services/import/cell-text';
import { IMPORT_SPECS, type ImportKind } from '@/services/import/specs';
import type { Call, Reply, Routes } from './server';
import { asTablet } from './tablets';

const PATH = '/api/v1/mobile/sync/impor/:kind';

/** The server checks files by the rules of the tablets. This one reads CSV alone. */
export const importRoutes: Routes = {
  [`POST ${PATH}`]: asTablet((call, { sync: { records } }) => {
    const spec = IMPORT_SPECS[call.params.kind as ImportKind];
    const isMenu = spec.jenis === 'menu';
    const table = isMenu ? 'menu_items' : 'inventory_materials';
    // takenMessage looks its key up here as it comes, so both sides need the same normalizing, or
    // a name that is already stored would pass as new.
    const taken = new Set(records.rows(table).map(({ name }) => normalizeNameKey(String(name))));
    const isSave = call.query.get('simpan') === '1';
    try {
      const checked = checkRows(readImportCsv(pickedFile(call), spec), spec, {
        takenMessage: (key) => (taken.has(key) ? 'Nama ini sudah ada.' : undefined),
        repeatedMessage: (first) => `Nama ini sudah dipakai di baris ${first}.`,
      });
      const result = importResult(spec, checked, isSave, 'Diperiksa di pusat.');
      // A mere check ends here with nothing stored, and succeeds even if rows are faulty: the
      // result tells about them.
      if (!isSave) return { body: { data: result } };
      // All or nothing: with nine good rows and one faulty one, none of the ten is stored.
      if (result.galat > 0) return refusal('Ada baris yang belum benar.', 'baris', { hasil: result });
      for (const { name, teks, rupiah } of checked.ready) {
        const row = isMenu
          ? { base_price: rupiah.harga, hpp: rupiah.hpp ?? 0, is_available: 1 }
          : { unit: teks.satuan, cost: rupiah.harga ?? 0 };
        records.store(table, { id: records.newId(), name, is_active: 1, ...row });
      }
      return { body: { data: { ...result, tersimpan: checked.ready.length } } };
    } catch (error) {
      // Other errors go on up, so that a mistake in the code doesn't look like a badly formatted
      // file.
      if (!(error instanceof GalatFormatImpor)) throw error;
      return refusal(error.message, 'format', { rincian: error.rincian });
    }
  }),

  [`GET ${PATH}/template`]: asTablet(({ params }) => {
    const { kolom } = IMPORT_SPECS[params.kind as ImportKind];
    // The byte order mark lets spreadsheet programs recognise UTF-8.
    return { body: `\uFEFF${kolom.map(({ judul }) => judul).join(',')}\r\n` };
  }),
};

function refusal(error: string, jenis_galat: string, about: object): Reply {
  return { status: 422, body: { error, data: { jenis_galat, ...about } } };
}

/** The bytes as they came: a form gives them only later. */
function pickedFile({ bytes }: Call): Uint8Array<ArrayBuffer> {
  // The part's headers end with an empty line, whose four characters are skipped.
  const start = bytes.indexOf('\r\n\r\n', bytes.indexOf('name="berkas"')) + 4;
  // The line break before the next boundary belongs to the form, not to the file.
  return new Uint8Array(bytes.subarray(start, bytes.indexOf('\r\n--', start)));
}
