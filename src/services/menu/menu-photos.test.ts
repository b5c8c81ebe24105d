import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { query, run, runBatch } from '@/db/database';
import { insertRow, updateQuietly } from '@/db/statements';
import {
  deleteMenuImage,
  listMenuImages,
  loadPrimaryImageMap,
  saveMenuImage,
  setMenuImagePrimary,
  type MenuPhoto,
} from './menu-photos';

const FULL = 'Maksimal 5 gambar per item.';
let device: ReturnType<typeof keepFilesInMemory>;

beforeEach(async () => {
  await openTestDatabase();
  device = keepFilesInMemory();
  await runBatch([
    insertRow('menu_items', { id: 'kopi', name: 'Kopi', base_price: 1 }),
    insertRow('menu_items', { id: 'teh', name: 'Teh', base_price: 1 }),
  ]);
});

const picture = (text = 'foto') => ({ full: new Blob([text]), small: new Blob([`${text} kecil`]) });
const keptPhotos = () => new Set([...device.kept.keys()].filter((path) => path.startsWith('menu-images')));
const queued = () =>
  query('SELECT aksi, item_id, gambar_id, percobaan FROM gambar_antrian ORDER BY aksi, gambar_id');

async function take(count: number): Promise<MenuPhoto[]> {
  for (let photo = 0; photo < count; photo += 1)
    await saveMenuImage('kopi', picture(`${photo}`), photo === 0);
  return listMenuImages('kopi');
}

/** As after an upload: the row goes on under the server's id. */
async function upload({ id }: MenuPhoto, serverId: string): Promise<void> {
  await run('UPDATE menu_images SET id = ?, jalur_server = ?, is_dirty = 0 WHERE id = ?', [
    serverId,
    `/m/${serverId}`,
    id,
  ]);
}

test('an item has five photos at most, whoever is faster', async () => {
  await take(4);
  const both = await Promise.allSettled([
    saveMenuImage('kopi', picture(), false),
    saveMenuImage('kopi', picture(), false),
  ]);
  expect(both.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  expect(both[1]).toMatchObject({ reason: new Error(FULL) });
  await expect(saveMenuImage('kopi', picture(), true)).rejects.toThrow(FULL);
  const photos = await listMenuImages('kopi');
  expect(photos).toHaveLength(5);
  expect(keptPhotos()).toEqual(new Set(photos.map((photo) => photo.local_path)));
  expect(photos.filter((photo) => photo.is_primary === 1)).toHaveLength(1);
});

test('the chosen photo is the only one, also after an upload gave it another id', async () => {
  const [first, second] = (await take(2)) as [MenuPhoto, MenuPhoto];
  await setMenuImagePrimary(second);
  expect(await queued()).toEqual([]);
  await upload(first, 'server-1');
  for (let tap = 0; tap < 3; tap += 1) await setMenuImagePrimary(first);
  expect(await queued()).toEqual([{ aksi: 'utama', item_id: 'kopi', gambar_id: 'server-1', percobaan: 0 }]);
  const chosen = (await listMenuImages('kopi')).filter((photo) => photo.is_primary === 1);
  expect(chosen.map(({ id }) => id)).toEqual(['server-1']);

  await deleteMenuImage(second);
  await expect(setMenuImagePrimary(second)).rejects.toThrow('Foto ini sudah tidak ada.');
  expect((await listMenuImages('kopi')).map(({ is_primary }) => is_primary)).toEqual([1]);
});

test('a removed photo goes with its file, and the next one stands for the item', async () => {
  const [first, second, third] = (await take(3)) as [MenuPhoto, MenuPhoto, MenuPhoto];
  await deleteMenuImage(third);
  expect(await queued()).toEqual([]);
  await upload(first, 'server-1');
  await deleteMenuImage(first);
  await deleteMenuImage(first);
  expect(await queued()).toMatchObject([{ aksi: 'hapus', gambar_id: 'server-1' }]);
  expect(await listMenuImages('kopi')).toMatchObject([{ id: second.id, is_primary: 1 }]);
  expect([...keptPhotos()]).toEqual([second.local_path]);
  expect(device.kept.size).toBe(2);
});

test('each item shows its chosen photo, rather one that is new here, and none that is missing', async () => {
  const [first, second] = (await take(2)) as [MenuPhoto, MenuPhoto];
  await upload(first, 'server-1');
  await runBatch([
    updateQuietly('menu_images', second.id, { is_primary: 1 }),
    insertRow('menu_images', { id: 'x', item_id: 'teh', local_path: 'hilang.jpg', is_primary: 1 }),
  ]);
  const shown = await loadPrimaryImageMap();
  expect([...shown.keys()]).toEqual(['kopi']);
  expect(await (await fetch(shown.get('kopi')!)).text()).toBe('1 kecil');
});
