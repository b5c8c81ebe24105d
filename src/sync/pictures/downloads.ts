import { query, runBatch, tellTogether } from '@/db/background';
import { files } from '@/platform/files';
import { copyServerImage } from '@/services/settings/server-pictures';
import { removeOrphanImageFiles } from './orphans';
import { transferPictures } from './transfers';

/** The picture of a photo in the size in which lists show it. */
const SMALLEST = "COALESCE(NULLIF(foto.jalur_thumb, ''), foto.jalur_server)";

const DAY_MS = 24 * 60 * 60_000;
/** Folders are looked through after each start, when a copy has gone, and once a day. */
let tidyUntil = 0;

/** Fetches the pictures that the server has and this tablet hasn't. Returns how many menu photos have changed. */
export async function downloadServerImages(urgent: AbortSignal): Promise<number> {
  const changed = await tellTogether(() => fetchMissing(urgent));
  const hasDropped = await dropUnwantedCopies();
  if (hasDropped || Date.now() > tidyUntil) {
    await removeOrphanImageFiles();
    tidyUntil = Date.now() + DAY_MS;
  }
  return changed;
}

/** A photo may still show an older copy while the one that it wants is on its way. */
async function dropUnwantedCopies(): Promise<boolean> {
  const unwanted = await query<{ jalur_lokal: string }>(
    `SELECT jalur_lokal FROM gambar_server
     WHERE jalur_lokal NOT IN (SELECT local_path FROM menu_images WHERE local_path <> '')
       AND jalur_server NOT IN (
         SELECT ${SMALLEST} FROM menu_images AS foto WHERE foto.jalur_server <> ''
         UNION SELECT qris_image_url FROM outlets WHERE qris_image_url <> '')`,
  );
  if (unwanted.length === 0) return false;
  const paths = unwanted.map(({ jalur_lokal }) => jalur_lokal);
  for (const path of paths) await files.remove('app', path).catch(() => undefined);
  await runBatch([
    {
      statement: 'DELETE FROM gambar_server WHERE jalur_lokal IN (SELECT value FROM json_each(?))',
      values: [JSON.stringify(paths)],
    },
  ]);
  return true;
}

async function fetchMissing(urgent: AbortSignal): Promise<number> {
  const missing = await query<{ id: string | null; jalur: string }>(
    `SELECT NULL AS id, qris_image_url AS jalur FROM outlets WHERE qris_image_url <> ''
       AND qris_image_url NOT IN (SELECT jalur_server FROM gambar_server)
     UNION ALL SELECT foto.id, ${SMALLEST} FROM menu_images AS foto
       LEFT JOIN gambar_server AS salinan ON salinan.jalur_server = ${SMALLEST}
       WHERE foto.jalur_server <> ''
         AND (salinan.jalur_lokal IS NULL OR foto.local_path IS NOT salinan.jalur_lokal)`,
  );
  let changed = 0;
  const fetch = async ({ id, jalur }: (typeof missing)[number]) => {
    const path = await copyServerImage(jalur, urgent);
    if (path && id !== null) {
      // The server has no part in where a tablet keeps its files.
      await runBatch([
        { statement: 'UPDATE menu_images SET local_path = ? WHERE id = ?', values: [path, id] },
      ]);
      changed += 1;
    }
    return path !== null;
  };
  await transferPictures(missing, ({ jalur }) => jalur, urgent, fetch);
  return changed;
}
