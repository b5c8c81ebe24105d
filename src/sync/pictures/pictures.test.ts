/*
 * Runs whole syncs between a tablet, with a test database and files in memory, and a test server,
 * then compares what both sides hold. A typical test saves or chooses photos, spoils a request
 * with `server.disturb`, and syncs again until both sides should agree. The repeated syncs matter,
 * since a failed transfer is left for a later run. The rests after failures and the time of the
 * next tidying live in module variables that the setup doesn't reset, so they outlast a single
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { decide } from '#test/central-server/sync/proposals';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow, updateRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { files } from '@/platform/files';
import { saveExpensePhoto } from '@/services/cash/expense-photo';
import {
  deleteMenuImage,
  listMenuImages,
  saveMenuImage,
  setMenuImagePrimary,
} from '@/services/menu/menu-photos';
import { sinkronSegeraDanTunggu, syncNow } from '@/sync/sync.service';
import { pullFromServer } from '@/sync/pull/pull.service';
import { uploadMenuImages } from './uploads';

let server: CentralServer;
let device: ReturnType<typeof keepFilesInMemory>;

beforeEach(async () => {
  await openTestDatabase();
  device = keepFilesInMemory();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  server = await reachCentralServer();
  server.business.sync.records.store('menu_items', {
    id: 'kopi',
    name: 'Kopi',
    base_price: 18_000,
    is_active: 1,
  });
  // Brings 'kopi' to the tablet as an item that the server knows. Photos of an item that is still
  // dirty and was never synced are left out by uploadMenuImages.
  await syncNow(true);
});
afterEach(() => server.close());

const picture = (text: string) => ({ full: new Blob([text]), small: new Blob([`${text} kecil`]) });
const atServer = () => server.business.sync.records.rows('menu_images');
/**
 * Holds for 'kopi' alone, so a disturbance set on it leaves uploads for other items untouched.
 */
const UPLOAD = '/api/v1/mobile/sync/menu/items/kopi/images/upload';

test('a photo taken here reaches the server once, also when its answer was lost', async () => {
  await saveMenuImage('kopi', picture('pertama'), true);
  void server.disturb(UPLOAD, 'answer lost');
  await syncNow(true);
  expect(atServer()).toHaveLength(1);
  // The lost answer made the transfer throw before anything was written, so the row is still
  // dirty. A first failure rests for 0 minutes, which lets the very next sync try again.
  expect(await listMenuImages('kopi')).toMatchObject([{ is_dirty: 1, jalur_server: null }]);

  await syncNow(true);
  await syncNow(true);
  const [stored] = atServer();
  expect(atServer()).toHaveLength(1);
  // The row has taken over the server's id. The repeated upload carried the same `kunci_unggah`,
  // the photo's local id, and added no second row.
  expect(await listMenuImages('kopi')).toMatchObject([
    { id: stored!.id, is_dirty: 0, is_primary: 1, jalur_server: stored!.jalur_server },
  ]);
});

test('the photo that was chosen here stands for its dish until the server has it', async () => {
  const { records } = server.business.sync;
  await saveMenuImage('kopi', picture('satu'), true);
  await syncNow(true);
  await syncNow(true);
  await saveMenuImage('kopi', picture('dua'), true);
  const chosen = await listMenuImages('kopi');
  // The new sort_order only serves to make the pull bring the first photo's row again, while the
  // second, chosen here, is still unsent.
  records.change('menu_images', atServer()[0]!.id, { sort_order: 1 });
  await pullFromServer(OUTLET_ID);
  const now = await listMenuImages('kopi');
  expect(now.filter(({ is_primary }) => is_primary).map(({ id }) => id)).toEqual(
    chosen.filter(({ is_primary }) => is_primary).map(({ id }) => id),
  );
});

test('a photo whose answer was lost stands for its dish if the owner has chosen it meanwhile', async () => {
  const { records } = server.business.sync;
  await saveMenuImage('kopi', picture('satu'), true);
  await syncNow(true);
  await saveMenuImage('kopi', picture('dua'), false);
  void server.disturb(UPLOAD, 'answer lost');
  await syncNow(true);
  // Swaps the choice at the server: 'satu' goes from 1 to 0 and 'dua' from 0 to 1, while the
  // tablet still holds 'dua' as unsent and not chosen.
  for (const { id, is_primary } of atServer())
    records.change('menu_images', id, { is_primary: is_primary ? 0 : 1 });
  await syncNow(true);
  await syncNow(true);
  const chosen = (await listMenuImages('kopi')).map(({ is_primary }) => is_primary);
  // Two entries, not three: if a pull has brought 'dua' under the server's id, uploadedStatements
  // deletes that row before the local one takes the id.
  expect(chosen).toEqual([0, 1]);
});

test('what was chosen and removed without a network stays so, however often the server could not be asked', async () => {
  for (const text of ['satu', 'dua', 'tiga']) await saveMenuImage('kopi', picture(text), text === 'satu');
  await syncNow(true);
  await syncNow(true);
  const [first, second, third] = await listMenuImages('kopi');
  await deleteMenuImage(first!);
  await setMenuImagePrimary(third!);
  const image = (id: string) => `/api/v1/mobile/sync/menu/items/kopi/images/${id}`;
  // Four rounds, one more than MAX_IMAGE_ACTION_ATTEMPTS: if a 503 counted as a try, the removal
  // would stand at 3 after the third round and the query would pass it over.
  for (let attempt = 0; attempt < 4; attempt += 1) {
    // While the server is being restarted, its gateway answers.
    void server.disturb(image(first!.id), attempt < 3 ? { status: 503 } : 'cut off');
    // Something else has changed, and so all photos come again.
    server.business.sync.records.change('menu_images', second!.id, {});
    await syncNow(true);
    expect((await listMenuImages('kopi')).map(({ id }) => id)).toEqual([second!.id, third!.id]);
  }
  await syncNow(true);
  const photos = [second, third].map((photo) => ({ id: photo!.id, is_primary: photo === third ? 1 : 0 }));
  expect(await listMenuImages('kopi')).toMatchObject(photos);
  expect(atServer().toSorted((one) => (one.id === second!.id ? -1 : 1))).toMatchObject(photos);
  expect(await query('SELECT * FROM gambar_antrian')).toEqual([]);
});

test('the photo that was chosen last stands for its item, also when it was chosen while photos were being sent', async () => {
  for (const text of ['satu', 'dua']) await saveMenuImage('kopi', picture(text), text === 'satu');
  const chosen = async () => (await listMenuImages('kopi')).filter((photo) => photo.is_primary === 1);
  const [, second] = await listMenuImages('kopi');
  // The choice falls between the query for unsent photos and the upload, so the row in hand is
  // already out of date. The blob mustn't be empty: at size 0 uploadMenuPhoto gives the photo up.
  vi.spyOn(files, 'read').mockImplementationOnce(async () => {
    await setMenuImagePrimary(second!);
    return new Blob(['x']);
  });
  await syncNow(true);
  await syncNow(true);
  // Checked by sort_order, because the uploads have replaced the ids that `second` was read with.
  expect(await chosen()).toMatchObject([{ sort_order: 1 }]);

  const [one, other] = await listMenuImages('kopi');
  for (const photo of [other, one, other]) await setMenuImagePrimary(photo!);
  // A 500 counts as a try and doesn't stop the queue. If the request for the earlier choice stayed
  // queued, it would go again after the later one and win, which the three runs would bring to
  // light.
  void server.disturb(`/api/v1/mobile/sync/menu/items/kopi/images/${one!.id}/utama`, { status: 500 });
  for (let run = 0; run < 3; run += 1) await syncNow(true);
  expect(await chosen()).toMatchObject([{ id: other!.id }]);
  expect(atServer().filter(({ is_primary }) => is_primary)).toMatchObject([{ id: other!.id }]);
});

test('whoever waits for a sync waits for no photo', async () => {
  await saveMenuImage('kopi', picture('besar'), true);
  const sending = server.disturb(UPLOAD, 'silent');
  void syncNow(true);
  await sending;
  // The upload under way may take up to UPLOAD_MS, 120 seconds, so this wait mustn't depend on its
  // answer.
  expect(await sinkronSegeraDanTunggu(20_000)).toBe(true);
  expect(atServer()).toHaveLength(1);
});

test('a photo that never gets through holds up no other, and one of an unknown product waits for it', async () => {
  const teh = { id: 'teh', name: 'Teh', base_price: 1 };
  server.business.sync.records.store('menu_items', { ...teh, is_active: 1 });
  await syncNow(true);
  await runBatch([insertRow('menu_items', { id: 'baru', name: 'Baru', base_price: 1 })]);
  for (const item of ['kopi', 'teh', 'baru']) await saveMenuImage(item, picture(item), true);
  await run("UPDATE menu_images SET id = '0' WHERE item_id = 'kopi'");
  // 'kopi' sorts before 'teh' and is tried first. Its first failure ends run 1 with a rest of 0,
  // its second ends run 2 with a rest of 2 ** 2 = 4 minutes, and run 3 skips it and sends 'teh'.
  for (let attempt = 0; attempt < 3; attempt += 1) {
    void server.disturb(UPLOAD, 'cut off');
    await uploadMenuImages(new AbortController().signal);
  }
  expect(atServer()).toMatchObject([{ item_id: 'teh' }]);
  expect(await listMenuImages('baru')).toMatchObject([{ is_dirty: 1, percobaan_kirim: 0 }]);
  expect(server.calls.filter(({ path }) => path.includes('/baru/images'))).toEqual([]);
});

test('the photo of a dish that its owner first refused goes once the dish is approved', async () => {
  await runBatch([insertRow('menu_items', { id: 'baru', name: 'Baru', base_price: 1 })]);
  await saveMenuImage('baru', picture('baru'), true);
  await syncNow(true);
  // As after as many refusals.
  await run('UPDATE menu_images SET percobaan_kirim = 3');
  // With 3 tries the photo is no longer selected, and uploads.ts sets the count back to 0 only
  // after a success. The last expectation therefore also needs the count to be lowered on the way
  // to the approval.
  decide(server.business, 'menu_items:baru', false);
  await syncNow(true);
  await runBatch([updateRow('menu_items', 'baru', { name: 'Lebih baik', is_active: 1 })]);
  await syncNow(true);
  expect(atServer()).toEqual([]);
  decide(server.business, 'menu_items:baru', true);
  await syncNow(true);
  expect(atServer()).toMatchObject([{ item_id: 'baru', is_primary: 1 }]);
});

test('pictures of the server come into the device; what nothing shows any more goes, but for one that is just being saved', async () => {
  const { records, pictures } = server.business.sync;
  const add = (id: string) => {
    pictures.set(`uploads/menu/${id}.jpg`, new Blob([id]));
    records.store('menu_images', { id, item_id: 'kopi', jalur_server: `uploads/menu/${id}.jpg` });
  };
  // One that the server has lost holds up no other.
  add('yang hilang');
  pictures.clear();
  add('lama');
  // Two photos lack a copy, but only 'lama' gets one, so the count is 1. In the next run its
  // local_path matches the copy and the query leaves it out.
  expect(await syncNow(true)).toMatchObject({ gambarBaru: 1 });
  const [photo] = await listMenuImages('kopi');
  expect(await new Response(device.kept.get(photo!.local_path!)).text()).toBe('lama');
  expect(await syncNow(true)).toMatchObject({ gambarBaru: 0 });

  device.kept.set('menu-images/kopi/yatim.jpg', 'x');
  // A new File bears the present time, which puts it within the 24 hours that
  // removeOrphanImageFiles spares. It has no tie to the server's photo 'baru' below.
  device.kept.set('menu-images/kopi/baru.jpg', new File(['x'], 'baru.jpg'));
  // Dropping the copy of 'lama' is what sets off the search for orphans again; otherwise the next
  // one is due only a day after the last.
  records.remove('menu_images', 'lama');
  add('baru');
  await syncNow(true);
  expect([...device.kept.keys()].toSorted()).toEqual([
    'gambar-server/uploads_menu_baru.jpg',
    'menu-images/kopi/baru.jpg',
  ]);
});

test.each([
  ['', undefined],
  [', also when its answer was lost', 'answer lost'],
] as const)(
  'a receipt goes after its purchase, and leaves the device when the server has it%s',
  async (_, trouble) => {
    const path = await saveExpensePhoto(new Blob(['nota']));
    await runBatch([
      insertRow('expenses', {
        id: 'es-batu',
        outlet_id: OUTLET_ID,
        description: 'Es batu',
        payment_source: 'cash',
        amount: 5000,
        expense_date: '2026-05-01',
        foto_lokal: path,
      }),
    ]);
    // After the lost answer foto_lokal is still set. If a pull has brought foto_url by the next
    // sync, uploadReceipt sends nothing and just clears the tablet's side.
    if (trouble) {
      void server.disturb('/api/v1/mobile/sync/expenses/es-batu/images/upload', trouble);
      await syncNow(true);
    }
    await syncNow(true);
    expect(await getFirst('SELECT foto_lokal, foto_url FROM expenses')).toEqual({
      foto_lokal: null,
      foto_url: 'uploads/belanja/es-batu.jpg',
    });
    // The file is deleted only after the row has let go of it, so a failure in between leaves a
    // spare file and not a row that points to nothing.
    expect(device.kept.has(path)).toBe(false);
  },
);
