import { PESAN_IMPOR_HANYA_ATASAN } from '@/lib/people/hak-akses';
import { recordOf } from '@/lib/parse-object';
import { GalatBatasWaktu, masihDiJalan } from '@/lib/web/ambil-berbatas';
import { askServer, GalatBelumTersambung, type Refused } from '@/services/central/ask-server';
import type { FormatDetails } from './format-error';
import { ImporDitolakError, type ImportResult } from './result';
import type { ImportKind } from './specs';

export const PESAN_IMPOR_BELUM_DIJAWAB =
  'Pusat belum menjawab. Impor mungkin tetap tersimpan di pusat. Periksa daftarnya di dasbor web sebelum mengulang supaya datanya tidak masuk dua kali.';

const SAVE_LANE = 'impor-simpan';
const LIMIT_MS = 180_000;

/** Has the central server check or store the file. What it stores comes back with the next sync. */
export async function uploadImportToCentre(
  kind: ImportKind,
  file: File,
  userId: string,
  save: boolean,
): Promise<ImportResult> {
  if (save && masihDiJalan(SAVE_LANE)) throw new Error(PESAN_IMPOR_BELUM_DIJAWAB);
  const form = new FormData();
  form.append('berkas', file, file.name);
  form.append('user_id', userId);
  const answer = await askServer({
    path: `/api/v1/mobile/sync/impor/${kind}${save ? '?simpan=1' : ''}`,
    method: 'POST',
    body: form,
    limitMs: LIMIT_MS,
    lane: save ? SAVE_LANE : undefined,
  });
  if (answer.kind === 'refused') throw refusalOf(answer);
  const result = answer.kind === 'done' && resultOf(answer.data);
  if (result) return result;
  const error = answer.kind === 'unreachable' && answer.error;
  if (error instanceof GalatBelumTersambung) throw new Error('Perangkat ini belum didaftarkan ke pusat.');
  // After a limit, or an answer that nobody could read, the rows may be stored all the same.
  const mayBeStored = save && (answer.status !== undefined || error instanceof GalatBatasWaktu);
  throw new Error(
    mayBeStored
      ? PESAN_IMPOR_BELUM_DIJAWAB
      : 'Pusat tidak terjangkau. Impor massal butuh koneksi; coba lagi sebentar.',
  );
}

/** The server's result. null when it is none. */
function resultOf(value: unknown): ImportResult | null {
  const result = recordOf(value) as unknown as ImportResult;
  return Array.isArray(result.baris) ? { ...result, catatan: result.catatan ?? [] } : null;
}

function refusalOf({ status, message, reply }: Refused): Error {
  if (status === 403) return new ImporDitolakError('akses', message || PESAN_IMPOR_HANYA_ATASAN);
  if (status !== 422) return new Error(message || `Pusat menolak impor (${status}).`);
  const data = recordOf(reply.data);
  return new ImporDitolakError(
    typeof data.jenis_galat === 'string' ? data.jenis_galat : 'lain',
    message || 'Berkas ditolak pusat.',
    {
      rincian: recordOf(data.rincian) as Partial<FormatDetails>,
      hasil: resultOf(data.hasil) ?? undefined,
    },
  );
}
