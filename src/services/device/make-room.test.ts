import { beforeEach, expect, test, vi } from 'vitest';
import type { keepFilesInMemory } from '#test/files';
import { cartOf, cashSale, type Counter } from '#test/sale';
import { openTabletWithFiles } from '#test/tablet-with-files';
import { query, run } from '@/db/database';
import { hashSecret } from '@/lib/people/secret';
import { files } from '@/platform/files';
import { saveOrder } from '@/services/order/pay/save-paid';
import { listBackupFiles, runAutoBackupIfDue } from './backup-files';
import { setBackupPassword, storeBackupKeyWithPassword } from './backup-keys';
import { createBackup } from './backup.service';
import { nightlyCopies } from './nightly-copies';
import { restoreBackup } from './restore.service';

const PIN = '270915';
let device: ReturnType<typeof keepFilesInMemory>;
let counter: Counter;

beforeEach(async () => {
  ({ device, counter } = await openTabletWithFiles());
  await storeBackupKeyWithPassword('rahasia123');
  await make(byHand, 1);
});

const byHand = () => createBackup(counter.outlet.id, counter.owner);
const nightly = () => runAutoBackupIfDue(counter.outlet.id, counter.owner);

/** On those days of one month, whose numbers tell the files apart. */
async function make(how: () => Promise<unknown>, ...days: number[]): Promise<void> {
  for (const day of days) {
    vi.useFakeTimers({ now: new Date(2026, 10, day, 9), toFake: ['Date'] });
    await how().finally(() => vi.useRealTimers());
  }
}

const days = () => [...device.kept.keys()].map((path) => Number(/_202611(\d\d)_/.exec(path)![1]));
const pathOf = (day: number) => [...device.kept.keys()][days().indexOf(day)]!;

/** One more needs the room of a whole one: each is a little larger than the one before. */
const fillDisk = () =>
  (device.disk.size = device.disk.used() + (device.kept.get(pathOf(2)) as Blob).size / 2);

test('the oldest nightly copies make room for the next backup, and none that people have made', async () => {
  await make(nightly, 2, 3, 4, 5);
  await files.write('documents', 'Sorvena/dari-lain_20261101_.svbackup', 'x');
  fillDisk();
  await make(nightly, 6);
  expect(days()).toEqual([1, 3, 4, 5, 1, 6]);
  await make(byHand, 7);
  expect(days()).toEqual([1, 4, 5, 1, 6, 7]);
  await make(byHand, 8);
  expect(days()).toEqual([1, 5, 1, 6, 7, 8]);
  const refusal =
    /^Penyimpanan tablet tidak cukup .* Hapus cadangan lama di menu Backup & Restore, atau foto/;
  await expect(make(byHand, 9)).rejects.toThrow(refusal);
  await make(nightly, 9);
  expect(days()).toEqual([1, 5, 1, 6, 7, 8]);

  const listed = (await listBackupFiles()).filter(({ logId }) => logId !== null);
  const logged = await query<{ file_name: string }>(
    "SELECT file_name FROM backup_log WHERE status = 'success' ORDER BY created_at DESC",
  );
  expect(listed.map(({ fileName }) => fileName)).toEqual(logged.map((row) => row.file_name));
  expect((await nightlyCopies()).map(({ path }) => `documents/${path}`)).toEqual([pathOf(5), pathOf(6)]);
});

test('after years of sales, nightly copies take no more than one GB of a small tablet, and two whole ones stay', async () => {
  const list = vi.mocked(files.list).getMockImplementation()!;
  let size = 300 * 1024 ** 2;
  vi.mocked(files.list).mockImplementation(async (...folder) =>
    (await list(...folder)).map((file) => ({ ...file, size })),
  );
  const room = vi.spyOn(files, 'room').mockResolvedValue(8 * 1024 ** 3);
  await make(nightly, 2, 3, 4, 5);
  expect(days()).toEqual([1, 2, 3, 4, 5]);
  room.mockResolvedValue(2 * 1024 ** 3);
  await make(nightly, 6);
  expect(days()).toEqual([1, 4, 5, 6]);
  size *= 5;
  await make(nightly, 7);
  expect(days()).toEqual([1, 6, 7]);
});

test('what an ended app has left half goes first, and doesn’t count among those that stay', async () => {
  await make(nightly, 2, 3, 4);
  const write = vi.mocked(files.write).getMockImplementation()!;
  const remove = vi.mocked(files.remove).getMockImplementation()!;
  vi.mocked(files.write).mockImplementation(async (place, path, data) => {
    if (place === 'documents') await write(place, path, data);
    device.kept.set(pathOf(5), (device.kept.get(pathOf(5)) as Blob).slice(0, 9000));
    throw new Error('Aplikasi ditutup.');
  });
  vi.mocked(files.remove).mockResolvedValue();
  await make(nightly, 5);
  vi.mocked(files.write).mockImplementation(write);
  vi.mocked(files.remove).mockImplementation(remove);
  // Its head and its end are there, but not all between them.
  const text = await (device.kept.get(pathOf(4)) as Blob).text();
  device.kept.set(pathOf(4), new Blob([text.slice(0, 5000), 'AAAA', text.slice(5004)]));
  fillDisk();
  await make(byHand, 6);
  expect(days()).toEqual([1, 2, 3, 6]);
  await expect(make(byHand, 7)).rejects.toThrow('tidak cukup');
  expect(days()).toEqual([1, 2, 3, 6]);
});

test('no copy goes where a backup fails for another reason', async () => {
  await make(nightly, 2, 3, 4, 5);
  fillDisk();
  device.broken.add('.svbackup');
  await expect(make(byHand, 6)).rejects.toThrow('tidak bisa disimpan');
  await make(nightly, 6);
  expect(days()).toEqual([1, 2, 3, 4, 5]);
});

test('the copy that is being restored stays, whatever has to be saved before', async () => {
  await run('UPDATE users SET pin_hash = ? WHERE id = ?', [await hashSecret(PIN), counter.owner]);
  await make(nightly, 2, 3, 4, 5);
  await saveOrder(cashSale(counter, await cartOf(1)));
  fillDisk();
  const [, oldest] = (await listBackupFiles()).toReversed();
  const options = { pinPemilik: PIN, cadangkanDulu: true };
  await make(() => restoreBackup(oldest!, counter.outlet.id, counter.owner, options), 6);
  expect(days()).toEqual([1, 2, 4, 5, 6]);
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
});

test('a new password on a full tablet costs no copy', async () => {
  await make(nightly, 2, 3, 4, 5);
  fillDisk();
  const { owner: userId, outlet } = counter;
  await setBackupPassword({ userId, outletId: outlet.id, sandiBaru: 'lebihbaru9', bukti: 'rahasia123' });
  expect(days()).toEqual([1, 2, 3, 4, 5]);
});
