import { queryOptions } from '@tanstack/react-query';
import { writeChecked } from '@/db/checked-change';
import { getAll, getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { smallPicture } from '@/lib/web/small-picture';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';

export const MAX_IMAGES_PER_ITEM = 5;

const FOLDER = 'menu-images/';
/** Where the small copies lie that lists show; each has the path of its photo. */
const SMALL_FOLDER = 'menu-kecil';
export const PHOTO_FOLDERS = ['menu-images', SMALL_FOLDER];

export type MenuPhoto = Tables['menu_images'];
/** Of an item's photos, the one that stands for it. */
const IS_SHOWN = "is_primary = 1 AND COALESCE(local_path, '') <> '' AND item_id IS NOT NULL";

/** A picture as it was taken, and in the size in which lists show it. */
export interface ProductPicture {
  full: Blob;
  small: Blob;
}
/** A photo's id changes with its upload, its file doesn't. */
type PhotoKey = Pick<MenuPhoto, 'id' | 'item_id' | 'local_path'>;

export const menuPhotosQuery = queryOptions({
  queryKey: ['menu-primary-images'],
  queryFn: loadPrimaryImageMap,
});

/** Known at once, while the photos are still read. */
export const hasMenuPhotosQuery = queryOptions({
  queryKey: ['has-menu-photos'],
  queryFn: async () => (await getFirst(`SELECT 1 FROM menu_images WHERE ${IS_SHOWN} LIMIT 1`)) !== null,
});

/** An item's photos, each with its address where this tablet has the file. */
export const itemPhotosQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['menu-images', itemId],
    queryFn: async () =>
      Promise.all(
        (await listMenuImages(itemId)).map(async (photo) => ({
          photo,
          src: photo.local_path && (await getImageDisplayUrl(photo.local_path)),
        })),
      ),
  });

/** Photo files never change. */
export const photoAddressQuery = (path: string) =>
  queryOptions({
    queryKey: ['menu-image-thumb', path],
    queryFn: () => getImageDisplayUrl(path),
    staleTime: Number.POSITIVE_INFINITY,
  });

export function listMenuImages(itemId: string): Promise<MenuPhoto[]> {
  return query('SELECT * FROM menu_images WHERE item_id = ? ORDER BY sort_order, id', [itemId]);
}

/** Each item's chosen photo, as the address of an image. */
export async function loadPrimaryImageMap(): Promise<ReadonlyMap<string, string>> {
  const rows = await getAll<{ item_id: string; local_path: string }>(
    `SELECT item_id, local_path FROM menu_images
     WHERE ${IS_SHOWN}
     ORDER BY item_id, jalur_server IS NOT NULL, sort_order, id`,
  );
  const chosen = [...groupBy(rows, (row) => row.item_id)].map(async ([itemId, [photo]]) => {
    const url = photo && (await getImageDisplayUrl(photo.local_path));
    return url ? [[itemId, url] as const] : [];
  });
  return new Map((await Promise.all(chosen)).flat());
}

/** One address for each stored photo: photo files never change. */
const urls = new Map<string, string>();

/** A stored photo as the address of an image; null when it can't be read. */
export async function getImageDisplayUrl(path: string): Promise<string | null> {
  const known = urls.get(path);
  if (known) return known;
  const read = (from: string) => files.read('app', from).catch(() => null);
  // Only photos taken here have a small copy; those from the server come small.
  const small = path.startsWith(FOLDER) && (await read(`${SMALL_FOLDER}/${path}`));
  const photo = small || (await read(path));
  if (!photo?.size) return null;
  const url = URL.createObjectURL(photo);
  urls.set(path, url);
  return url;
}

/** A picture that somebody chooses, null when they don't. Read at once: its own file may be gone later. */
export async function pickProductImage(): Promise<ProductPicture | null> {
  const picture = await pickPicture();
  if (!picture) return null;
  try {
    const full = new Blob([await picture.arrayBuffer()], { type: picture.type });
    return { full, small: await smallPicture(full) };
  } catch (error) {
    throw new Error('Gagal membaca file gambar.', { cause: error });
  }
}

/** Keeps a picture as a photo of the item. */
export async function saveMenuImage(
  itemId: string,
  picture: ProductPicture,
  primary: boolean,
): Promise<void> {
  const taken = 'SELECT COUNT(*) AS n FROM menu_images WHERE item_id = ?';
  assertRoomForPhoto((await getFirst<{ n: number }>(taken, [itemId]))!.n);
  const [path] = await keepPhotoFiles(itemId, [picture]);
  try {
    await writeChecked(
      async (read) => (await read<{ n: number }>(taken, [itemId]))[0]!.n,
      (photos) => {
        assertRoomForPhoto(photos);
        const noOther = {
          statement: 'UPDATE menu_images SET is_primary = 0 WHERE item_id = ?',
          values: [itemId],
        };
        return {
          statements: [...(primary ? [noOther] : []), photoStatement(itemId, path!, photos, primary)],
          obstacles: [{ condition: `(${taken}) <> ?`, values: [itemId, photos] }],
          result: undefined,
        };
      },
    );
  } catch (error) {
    await dropPhotoFiles([path!]);
    throw error;
  }
}

export function assertRoomForPhoto(photos: number): void {
  if (photos >= MAX_IMAGES_PER_ITEM) throw new Error(`Maksimal ${MAX_IMAGES_PER_ITEM} gambar per item.`);
}

/** Writes the files, which a photo's row then names. Returns their paths. */
export async function keepPhotoFiles(itemId: string, pictures: readonly ProductPicture[]): Promise<string[]> {
  const paths: string[] = [];
  try {
    for (const { full, small } of pictures) {
      const path = `${FOLDER}${itemId}/${newId()}.jpg`;
      paths.push(path);
      await files.write('app', path, full);
      await files.write('app', `${SMALL_FOLDER}/${path}`, small);
    }
    return paths;
  } catch (error) {
    await dropPhotoFiles(paths);
    throw error;
  }
}

/** A photo and its small copy. */
export const photoFilesOf = (path: string) => [path, `${SMALL_FOLDER}/${path}`];

/** Files that no row names are also swept up later. */
export async function dropPhotoFiles(paths: readonly string[]): Promise<void> {
  for (const path of paths.flatMap(photoFilesOf)) {
    await files.remove('app', path).catch(() => undefined);
  }
}

export function photoStatement(
  itemId: string,
  path: string,
  position: number,
  primary: boolean,
): BatchStatement {
  return insertRow('menu_images', {
    id: newId(),
    item_id: itemId,
    local_path: path,
    sort_order: position,
    is_primary: primary ? 1 : 0,
  });
}

/** Makes the photo the only one that stands for its item. */
export async function setMenuImagePrimary(photo: PhotoKey): Promise<void> {
  const [which, values] = thisPhoto(photo);
  if (!(await getFirst(`SELECT 1 FROM menu_images WHERE ${which}`, values))) {
    throw new Error('Foto ini sudah tidak ada. Pilih foto lain.');
  }
  await runBatch([
    {
      statement: `UPDATE menu_images SET is_primary = ${which}
        WHERE item_id = ? AND EXISTS (SELECT 1 FROM menu_images WHERE ${which})`,
      values: [...values, photo.item_id, ...values],
    },
    // An earlier choice that the server hasn't heard yet would come after this one.
    { statement: "DELETE FROM gambar_antrian WHERE aksi = 'utama' AND item_id = ?", values: [photo.item_id] },
    antrikanNiatGambar('utama', photo),
  ]);
}

/** Removes the photo. When it stood for its item, the first of the others does from now on. */
export async function deleteMenuImage(photo: PhotoKey): Promise<void> {
  const [which, values] = thisPhoto(photo);
  await runBatch([
    antrikanNiatGambar('hapus', photo),
    {
      statement: `UPDATE menu_images SET is_primary = 1
        WHERE EXISTS (SELECT 1 FROM menu_images WHERE ${which} AND is_primary = 1)
          AND id = (SELECT id FROM menu_images WHERE item_id = ? AND NOT ${which} ORDER BY sort_order, id LIMIT 1)`,
      values: [...values, photo.item_id, ...values],
    },
    { statement: `DELETE FROM menu_images WHERE ${which}`, values },
  ]);
  if (photo.local_path) await dropPhotoFiles([photo.local_path]);
}

/**
 * Notes for the central server that a photo stands for its item, or is removed, which the photo's own row can't
 * tell. The server doesn't know a photo that wasn't uploaded yet: nothing is noted for it.
 */
export function antrikanNiatGambar(aksi: 'utama' | 'hapus', photo: PhotoKey): BatchStatement {
  const [which, values] = thisPhoto(photo);
  return {
    statement: `INSERT INTO gambar_antrian (id, aksi, item_id, gambar_id, dibuat_pada, percobaan)
      SELECT ?, ?, item_id, id, ?, 0 FROM menu_images
      WHERE ${which} AND jalur_server IS NOT NULL ${aksi === 'utama' ? 'AND is_primary = 1' : ''}
      ON CONFLICT (aksi, gambar_id) DO UPDATE SET dibuat_pada = excluded.dibuat_pada, percobaan = 0`,
    values: [newId(), aksi, nowIso(), ...values],
  };
}

/** An upload under way gives the photo another id, while whoever looks at it still holds the old one. */
function thisPhoto({ id, item_id, local_path }: PhotoKey): [string, (string | null)[]] {
  return ['(item_id = ? AND (id = ? OR local_path IS ?))', [item_id, id, local_path ?? id]];
}
