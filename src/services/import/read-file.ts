import { readImportCsv } from './csv';
import { importFormatError } from './format-error';
import type { ImportRow } from './rows';
import type { ImportSpec } from './specs';
import { PESAN_EXCEL_TIDAK_TERBACA, readImportWorkbook } from './workbook';
import { checkXlsxLimits } from './zip-guard';

export const IMPORT_MAX_BYTES = 2 * 1024 * 1024;

const ZIP = [0x50, 0x4b, 0x03, 0x04];
const OLD_EXCEL = [0xd0, 0xcf, 0x11, 0xe0];
const PDF = [0x25, 0x50, 0x44, 0x46];

/** The rows of a picked file, recognised by what it holds and not by its name. */
export async function readGuardedImportFile(
  bytes: Uint8Array<ArrayBuffer>,
  spec: ImportSpec,
): Promise<ImportRow[]> {
  const refusal = (pesan: string) => importFormatError(spec, pesan);
  if (bytes.length > IMPORT_MAX_BYTES) {
    throw refusal('Berkas terlalu besar. Maksimal 2 MB per unggahan.');
  }
  if (startsWith(bytes, ZIP)) {
    if (!(await checkXlsxLimits(bytes))) throw refusal(PESAN_EXCEL_TIDAK_TERBACA);
    return readImportWorkbook(bytes, spec);
  }
  if (startsWith(bytes, OLD_EXCEL)) {
    throw refusal(
      'Berkas .xls versi lama belum didukung. Buka di Excel lalu simpan sebagai .xlsx atau pakai template yang diunduh dari layar impor.',
    );
  }
  if (startsWith(bytes, PDF)) throw refusal('Ini berkas PDF, bukan template impor.');
  if (!new TextDecoder().decode(bytes).trim()) throw refusal('Berkasnya kosong.');
  if (bytes.includes(0)) throw refusal('Berkas ini bukan CSV atau Excel.');
  return readImportCsv(bytes, spec);
}

function startsWith(bytes: Uint8Array, signature: readonly number[]): boolean {
  return signature.every((byte, at) => bytes[at] === byte);
}
