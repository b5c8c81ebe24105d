import { query, runBatch } from '@/db/background';
import { nowIso } from '@/lib/time';
import { files } from '@/platform/files';
import { photoFilesOf, PHOTO_FOLDERS } from '@/services/menu/menu-photos';
import { SERVER_PICTURES_FOLDER } from '@/services/settings/server-pictures';

/** A picture that is just being saved has no row yet. */
const SAVING_MS = 24 * 60 * 60_000;

/** Deletes pictures that nothing shows any more. Copies whose file has vanished are forgotten, and fetched again. */
export async function removeOrphanImageFiles(): Promise<void> {
  const start = nowIso();
  // The files first: what is saved from now on isn't among them.
  const found = await listPictures();
  const rows = await query<{ path: string }>(
    `SELECT local_path AS path FROM menu_images WHERE local_path <> ''
     UNION SELECT jalur_lokal FROM gambar_server`,
  );
  const used = new Set(rows.flatMap(({ path }) => photoFilesOf(path)));
  const savedBefore = Date.now() - SAVING_MS;
  const orphans = found.filter(({ path, changedAt }) => !used.has(path) && changedAt < savedBefore);
  for (const { path } of orphans) await files.remove('app', path).catch(() => undefined);
  if (orphans.length > 0) console.info(`[sync] ${orphans.length} berkas gambar yatim dibuang`);
  await runBatch([
    {
      statement: `DELETE FROM gambar_server
        WHERE diunduh_pada < ? AND jalur_lokal NOT IN (SELECT value FROM json_each(?))`,
      values: [start, JSON.stringify(found.map(({ path }) => path))],
    },
  ]);
}

async function listPictures(): Promise<{ path: string; changedAt: number }[]> {
  const folders = [...PHOTO_FOLDERS, SERVER_PICTURES_FOLDER].map(async (folder) =>
    (await files.list('app', folder)).map(({ name, changedAt }) => ({
      path: `${folder}/${name}`,
      changedAt,
    })),
  );
  return (await Promise.all(folders)).flat();
}
