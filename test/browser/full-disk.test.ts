import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addFirstItem, openShift } from './business';
import { openBusiness, openForTest } from './for-test';

const CANT_STORE = /^Tablet tidak bisa menyimpan: penyimpanannya penuh atau rusak/;

test('a sale that a full disk refused at the last moment does not come back after a restart', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  await emptyLog(page);
  await limitDisk(page, Infinity);
  await storeOrder(page, 'lunas');
  const needed = await page.workers()[0]!.evaluate(() => globalThis.disk.writes);

  await emptyLog(page);
  await limitDisk(page, needed - 1);
  await expect(storeOrder(page, 'ditolak')).rejects.toThrow('disk I/O error');
  await page.reload();
  await page.getByText('Email', { exact: true }).waitFor();
  const orders = await page.evaluate(() => globalThis.appDatabase.query('SELECT id FROM orders'));
  expect(orders).toEqual([{ id: 'lunas' }]);
});

test('a full disk is named to the cashier, who takes the same payment once there is room', async () => {
  const { page } = await openBusiness();
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await limitDisk(page, 0);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByText(CANT_STORE).waitFor();
  await limitDisk(page, Infinity);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).waitFor();
});

test('a backup without room leaves what there is to the sales, and a start without any says so', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 60 * 1024 * 1024 });
  const failure = await page.evaluate(async () => {
    const { perform } = await appDatabase.dataSafety();
    const task = { kept: { a: '', b: '' }, pin: '', password: 'rahasia-1' };
    await perform({ ...task, act: 'changePassword' });
    return perform({ ...task, act: 'backUp' }).catch((error: Error) => error.message);
  });
  expect(failure).toMatch(/^Penyimpanan tablet tidak cukup untuk membuat cadangan: dibutuhkan [\d.]+ MB/);
  await storeOrder(page, 'terjual');

  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await page.reload();
  await page.getByText(CANT_STORE).waitFor();
  await cdp.send('Storage.overrideQuotaForOrigin', { origin });
  await page.reload();
  await page.getByText('Email', { exact: true }).waitFor();
});

test('a disk counts as no fuller than it is once backups have been made and deleted', async () => {
  const app = await openForTest(WITH_DATABASE, { stretchesWaits: false });
  await app.page.getByText('Email', { exact: true }).waitFor();
  await app.page.evaluate(async () => {
    const { perform, prepare } = await appDatabase.dataSafety();
    const { kept } = await prepare(1, ['rahasia-1']);
    await perform({ act: 'backUp', kept, pin: '', password: '' });
    await prepare(1, ['rahasia-1'], kept);
  });
  const page = await app.restart();
  await page.getByText('Email', { exact: true }).waitFor();
  const { usage } = await page.evaluate(() => navigator.storage.estimate());
  expect(usage).toBeLessThan(100 * 1024 * 1024);
});

declare global {
  /** The writes since the limit was set that made a file longer. */
  var disk: { writes: number; limit: number };
}

/** Leaves the database room for so many more writes. */
async function limitDisk(page: Page, writes: number): Promise<void> {
  await page.workers()[0]!.evaluate((limit) => {
    const isFirst = globalThis.disk === undefined;
    globalThis.disk = { writes: 0, limit };
    if (!isFirst) return;
    const files = FileSystemSyncAccessHandle.prototype;
    const write = Reflect.get(files, 'write') as (
      this: FileSystemSyncAccessHandle,
      ...args: Parameters<FileSystemSyncAccessHandle['write']>
    ) => number;
    files.write = function (data, options) {
      if ((options?.at ?? 0) + data.byteLength > this.getSize()) {
        if (globalThis.disk.writes >= globalThis.disk.limit) throw new DOMException('', 'QuotaExceededError');
        globalThis.disk.writes += 1;
      }
      return write.call(this, data, options);
    };
  }, writes);
}

/** Both sales then need the same room. Behind the work that follows a start. */
function emptyLog(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { databaseIn, tuntaskanWal } = globalThis.appDatabase;
    return tuntaskanWal(databaseIn('background').query);
  });
}

function storeOrder(page: Page, id: string): Promise<void> {
  return page.evaluate((order) => {
    const { insertRow, runBatch } = globalThis.appDatabase;
    const values = {
      id: order,
      local_order_number: order,
      order_type: 'takeaway' as const,
      status: 'paid' as const,
      total: 1,
    };
    return runBatch([insertRow('orders', values)]);
  }, id);
}
