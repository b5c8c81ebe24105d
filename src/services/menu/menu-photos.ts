import { queryOptions } from '@tanstack/react-query';
import { getAll } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { files } from '@/platform/files';

export const menuPhotosQuery = queryOptions({
  queryKey: ['menu-primary-images'],
  queryFn: loadPrimaryImageMap,
});

/** Each item's chosen photo, as the address of an image. */
export async function loadPrimaryImageMap(): Promise<ReadonlyMap<string, string>> {
  const rows = await getAll<{ item_id: string; local_path: string }>(
    `SELECT item_id, local_path FROM menu_images
     WHERE is_primary = 1 AND COALESCE(local_path, '') <> '' AND item_id IS NOT NULL
     ORDER BY item_id, jalur_server IS NOT NULL, sort_order, id`,
  );
  const chosen = [...groupBy(rows, (row) => row.item_id)].map(async ([itemId, [photo]]) => {
    const url = photo && (await imageUrl(photo.local_path));
    return url ? [[itemId, url] as const] : [];
  });
  return new Map((await Promise.all(chosen)).flat());
}

/** One address for each stored photo: photo files never change. */
const urls = new Map<string, string>();

async function imageUrl(path: string): Promise<string | null> {
  const known = urls.get(path);
  if (known) return known;
  const photo = await files.read('app', path).catch(() => null);
  if (!photo?.size) return null;
  const url = URL.createObjectURL(photo);
  urls.set(path, url);
  return url;
}
