import { muatPelakuStaf } from '@/services/accounts/rights/person';
import { syncTersambung } from '@/services/central/server-connection';
import {
  menuEditRefusal,
  PESAN_IMPOR_BELUM_BERHAK,
  PESAN_IMPOR_HANYA_ATASAN,
  stockInputRefusal,
} from '@/lib/people/hak-akses';
import { pickFile } from '@/platform/pick';
import { uploadImportToCentre } from './centre';
import { GalatFormatImpor } from './format-error';
import { importMaterialsLocally } from './import-materials';
import { importMenuLocally } from './import-menu';
import { IMPORT_MAX_BYTES } from './read-file';
import { ImporDitolakError, type ImportResult } from './result';
import type { ImportKind } from './specs';

/** "pusat": the central server reads, checks and stores the file; "lokal": the tablet does. */
export type ImportMode = 'pusat' | 'lokal';

export interface ImportRequest {
  kind: ImportKind;
  file: File;
  userId: string;
  /** Else the file is only checked. */
  save: boolean;
}

/** Some file managers go by the ending, others by the type. */
const ACCEPTED =
  '.xlsx,.csv,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet,text/csv,text/comma-separated-values';

const LOCAL = { menu: importMenuLocally, bahan: importMaterialsLocally };
const REFUSALS = { menu: menuEditRefusal, bahan: stockInputRefusal };

export async function importMode(): Promise<ImportMode> {
  return (await syncTersambung()) ? 'pusat' : 'lokal';
}

/** Checks or stores the rows of a file: all of them, or none when one isn't right. */
export async function runImport({
  kind,
  file,
  userId,
  save,
}: ImportRequest): Promise<{ result: ImportResult; mode: ImportMode }> {
  checkImportFileName(file);
  const mode = await importMode();
  if (mode === 'pusat') return { result: await uploadImportToCentre(kind, file, userId, save), mode };

  await assertMayImport(kind, userId);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const result = await LOCAL[kind](bytes, userId, save).catch((error: unknown) => {
    if (!(error instanceof GalatFormatImpor)) throw error;
    throw new ImporDitolakError('format', error.message, { rincian: error.rincian });
  });
  if (save && result.galat > 0) {
    throw new ImporDitolakError('baris', `${result.galat} baris belum sesuai format.`, { hasil: result });
  }
  return { result, mode };
}

/** The file that somebody chooses, null when they don't. */
export async function pickImportFile(): Promise<File | null> {
  const file = await pickFile(ACCEPTED);
  if (file) checkImportFileName(file);
  return file;
}

/** Refuses what can't be an import by its name or size, as soon as it is picked. */
export function checkImportFileName({ name, size }: Pick<File, 'name' | 'size'>): void {
  if (!/\.(xlsx|csv)$/i.test(name)) {
    throw fileRefusal(
      `Berkas ${name} bukan .xlsx atau .csv.`,
      'Unduh template, isi datanya lalu simpan sebagai .xlsx atau .csv.',
    );
  }
  if (size > IMPORT_MAX_BYTES) {
    throw fileRefusal(
      'Berkas terlalu besar. Maksimal 2 MB per unggahan.',
      'Pecah datanya menjadi beberapa berkas lalu unggah satu per satu.',
    );
  }
}

function fileRefusal(pesan: string, saran: string): ImporDitolakError {
  return new ImporDitolakError('format', pesan, { rincian: { pesan, saran } });
}

async function assertMayImport(kind: ImportKind, userId: string): Promise<void> {
  const user = await muatPelakuStaf(userId);
  const refusal = REFUSALS[kind](user, user?.permissions);
  if (refusal === 'peran') throw new ImporDitolakError('akses', PESAN_IMPOR_HANYA_ATASAN);
  if (refusal === 'hak') throw new ImporDitolakError('akses', PESAN_IMPOR_BELUM_BERHAK);
}
