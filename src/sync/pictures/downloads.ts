import { query, runBatch, tellTogether } from '@/db/background';
import { cacheServerImage } from '@/services/settings/server-pictures';
import { removeOrphanImageFiles } from './orphans';

const IMAGE_DOWNLOAD_BUDGET_MS = 60_000;
const PAUSE_MS = 30 * 60_000;

/** The picture of a photo in the size in which lists show it. */
const SMALLEST = "COALESCE(NULLIF(foto.jalur_thumb, ''), foto.jalur_server)";
const UNWANTED = `jalur_server NOT IN (
  SELECT ${SMALLEST} FROM menu_images AS foto WHERE foto.jalur_server <> ''
  UNION SELECT qris_image_url FROM outlets WHERE qris_image_url <> '')`;

/** Pictures that the server didn't give, and when they may be asked for again. */
const paused = new Map<string, number>();
/** Folders are looked through once after each start, and after that when a copy has gone. */
let isTidy = false;

/**
 * Fetches the pictures that the server has and this tablet hasn't, until the budget is spent or something more
 * urgent comes up. Returns how many menu photos have changed.
 */
export async function downloadServerImages(isUrgent: () => boolean): Promise<number> {
  const changed = await tellTogether(() => fetchMissing(isUrgent));
  const gone = await query(`SELECT 1 FROM gambar_server WHERE ${UNWANTED} LIMIT 1`);
  if (gone.length > 0) await runBatch([{ statement: `DELETE FROM gambar_server WHERE ${UNWANTED}` }]);
  if (gone.length > 0 || !isTidy) await removeOrphanImageFiles();
  isTidy = true;
  return changed;
}

async function fetchMissing(isUrgent: () => boolean): Promise<number> {
  const end = Date.now() + IMAGE_DOWNLOAD_BUDGET_MS;
  const missing = await query<{ id: string | null; jalur: string }>(
    `SELECT NULL AS id, qris_image_url AS jalur FROM outlets WHERE qris_image_url <> ''
       AND qris_image_url NOT IN (SELECT jalur_server FROM gambar_server)
     UNION ALL SELECT foto.id, ${SMALLEST} FROM menu_images AS foto
       LEFT JOIN gambar_server AS salinan ON salinan.jalur_server = ${SMALLEST}
       WHERE foto.jalur_server <> ''
         AND (salinan.jalur_lokal IS NULL OR foto.local_path IS NOT salinan.jalur_lokal)`,
  );
  let changed = 0;
  for (const { id, jalur } of missing) {
    if (isUrgent() || Date.now() > end) break;
    if ((paused.get(jalur) ?? 0) > Date.now()) continue;
    const path = await cacheServerImage(jalur);
    if (!path) {
      paused.set(jalur, Date.now() + PAUSE_MS);
      // Without a network the others wouldn't come either.
      break;
    }
    if (id === null) continue;
    // The server has no part in where a tablet keeps its files.
    await runBatch([{ statement: 'UPDATE menu_images SET local_path = ? WHERE id = ?', values: [path, id] }]);
    changed += 1;
  }
  return changed;
}
