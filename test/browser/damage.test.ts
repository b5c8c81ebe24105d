import { access, cp, mkdtemp, open, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { openBackup, parseBackupEnvelope } from '@/lib/backup/backup-format';
import { unwrapBackupKey } from '@/lib/backup/backup-key';
import { wholeOf } from '@/platform/files';
import { isOlderThan, openApp, WITH_DATABASE } from './app';
import { OWNER_PIN, startBusiness, tapPin } from './business';
import { openBusiness, openForTest } from './for-test';

/** Where the engine keeps a file's own bytes, behind the name that it gave the file. */
const CONTENT = 4096;

test('two damaged bytes in the log of the first day cost no account', async () => {
  const first = await openApp(inject('appUrl'));
  await startBusiness(first.page);
  const files = await mkdtemp(join(tmpdir(), 'sorvena-rusak-'));
  onTestFinished(() => rm(files, { recursive: true, force: true }));
  await first.close(join(files, 'profil'));
  await overwrite(join(files, 'profil'), '/sorvena.db-wal', CONTENT + 100, 2);

  const { page } = await openForTest('', { kept: join(files, 'profil') });
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
});

test.each([
  ['whose very name is lost', 0, 8],
  ['whose first page is damaged', CONTENT, 16],
  ['whose tables are damaged', CONTENT + 100, 300],
])('a database %s is an error, not a first start', async (_, from, length) => {
  const kept = inject('businessFiles');
  await vi.waitFor(() => access(kept), { timeout: 300_000, interval: 100 });
  const files = await mkdtemp(join(tmpdir(), 'sorvena-rusak-'));
  onTestFinished(() => rm(files, { recursive: true, force: true }));
  await cp(kept, join(files, 'profil'), { recursive: true });
  await overwrite(join(files, 'profil'), '/sorvena.db', from, length);

  const { page } = await openForTest('', { kept: join(files, 'profil') });
  await page.getByText('jangan hapus data browser').waitFor();
});

test.each([
  ['can still be had as a backup', null],
  ['can be had also where the disk is full', 40 * 1024 * 1024],
])('data that is deleted in the browser under the open app %s', async (_, quotaSize) => {
  const app = await openBusiness(WITH_DATABASE);
  const { page } = app;
  await page.evaluate(() => appDatabase.run("UPDATE outlets SET name = 'Warung Ratna'"));
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  if (quotaSize) await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });

  const screen = page.getByRole('alertdialog', { name: 'Data Sorvena dihapus dari browser ini' });
  await screen.getByLabel(/^Sandi untuk cadangan ini/).fill('kopi-susu-7');
  await screen.getByLabel('PIN owner').fill(OWNER_PIN);
  const downloading = page.waitForEvent('download');
  await screen.getByRole('button', { name: 'Unduh cadangan' }).click();
  const file = new Blob([await readFile(await (await downloading).path())]);
  const envelope = (await parseBackupEnvelope(file))!;
  const dek = await unwrapBackupKey(envelope.bungkus, 'kopi-susu-7');
  const { found } = await openBackup(file, envelope, dek, wholeOf);
  expect(await found.text()).toContain('Warung Ratna');

  await screen.getByRole('button', { name: 'Buka lagi Sorvena' }).click();
  const fresh = page.getByText('Pertama kali memakai tablet ini?');
  const held = page.getByText('Tutup browser sepenuhnya, lalu buka lagi.');
  await fresh.or(held).first().waitFor();
  // Before version 156, Chromium often keeps no new files until it is started again.
  if (isOlderThan(156, page) && (await held.isVisible())) await app.restart();
  await app.page.getByText('Pertama kali memakai tablet ini?').waitFor();
});

/** Damages the file that the engine has stored in the browser under the given name. */
async function overwrite(profile: string, name: string, from: number, length: number): Promise<void> {
  const folder = join(profile, 'Default', 'File System');
  for (const path of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!path.isFile()) continue;
    const file = await open(join(path.parentPath, path.name), 'r+');
    const { buffer } = await file.read(Buffer.alloc(name.length + 1), 0, name.length + 1, 0);
    const isIt = buffer.toString('latin1') === `${name}\0`;
    if (isIt) await file.write(Buffer.alloc(length, 0x5a), 0, length, from);
    await file.close();
    if (isIt) return;
  }
  throw new Error(`${name} wasn't found in the browser's files.`);
}
