import { getFirst, runBatch } from '@/db/database';
import { upsertQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { files } from '@/platform/files';
import { downloadFromServer } from '@/services/central/ask-server';
import { alamatServerSah } from '@/services/central/server-address';

export const SERVER_PICTURES_FOLDER = 'gambar-server';
const LONGEST_NAME = 120;
const REQUEST_MS = 45_000;
const BODY_MS = { total: 45_000, piece: 30_000 };

/** This tablet's copy of a picture that the central server keeps; null when it can't be had now. */
export async function cacheServerImage(serverPath: string): Promise<string | null> {
  return copyServerImage(serverPath).catch((error: unknown) => {
    console.warn('[sync] gambar dari pusat belum tersimpan:', serverPath, error);
    return null;
  });
}

/**
 * The same for the sync, which must know why: null when the server has no such picture, and a failure when it
 * wasn't reached. The server never changes a picture under its name, so a copy is good for ever.
 */
export async function copyServerImage(serverPath: string, signal?: AbortSignal): Promise<string | null> {
  const path = serverPath.replace(/^\//, '');
  if (!path) return null;
  const known = await getFirst<{ jalur_lokal: string }>(
    'SELECT jalur_lokal FROM gambar_server WHERE jalur_server = ?',
    [serverPath],
  );
  if (known && (await files.read('app', known.jalur_lokal))?.size) return known.jalur_lokal;
  const base = await alamatServerSah();
  if (!base) return null;
  const answer = await downloadFromServer({
    path: `/${path}`,
    as: { base },
    limitMs: REQUEST_MS,
    bodyMs: BODY_MS,
    label: 'gambar',
    signal,
  });
  if (answer.kind === 'unreachable') throw answer.error;
  if (answer.kind === 'refused' || answer.data.length === 0) return null;
  const local = serverImageLocalPath(path);
  await files.write('app', local, new Blob([answer.data]));
  await runBatch([
    upsertQuietly(
      'gambar_server',
      { jalur_server: serverPath, jalur_lokal: local, ukuran: answer.data.length, diunduh_pada: nowIso() },
      'jalur_server',
    ),
  ]);
  return local;
}

function serverImageLocalPath(path: string): string {
  return `${SERVER_PICTURES_FOLDER}/${path.replace(/[^\w.-]/g, '_').slice(-LONGEST_NAME)}`;
}
