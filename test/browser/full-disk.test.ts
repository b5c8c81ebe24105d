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

test('where a backup finds no room, the oldest one of the night makes it, and none that was made by hand', async () => {
  const { page } = await openForTest(WITH_DATABASE, { stretchesWaits: false });
  await page.getByText('Email', { exact: true }).waitFor();
  const backUp = (act: 'backUp' | 'backUpByNight') =>
    page.evaluate(async (how) => {
      const { perform, look } = await appDatabase.dataSafety();
      await perform({ act: how, kept: { a: '', b: '' }, pin: '', password: '' });
      // Their names tell them apart by the second.
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return Object.keys((await look([])).files).toSorted();
    }, act);
  await page.evaluate(async () => (await appDatabase.dataSafety()).prepare(10_000, ['rahasia-1']));
  for (let night = 0; night < 3; night += 1) await backUp('backUpByNight');
  const [a, b, first, second, ...last] = await backUp('backUpByNight');

  const { usage } = await page.evaluate(() => navigator.storage.estimate());
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  // For what a backup of this size needs, the browser wants 128 MB; a few are missing.
  const quotaSize = usage! + 121 * 1024 * 1024;
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
  const third = await backUp('backUp');
  expect(third).toEqual([a, b, second, ...last, third.at(-1)]);
  expect(third).not.toContain(first);
  await cdp.send('Storage.overrideQuotaForOrigin', { origin });

  // The browser may know nothing of it until the disk takes no more.
  const fullDisk = () => {
    const files = FileSystemSyncAccessHandle.prototype;
    const write = Reflect.get(files, 'write') as (...args: unknown[]) => number;
    files.write = function (data, options) {
      return data.byteLength < 100_000 ? write.call(this, data, options) : 0;
    };
  };
  await page.route(
    /backup\.worker/,
    async (route) => {
      const response = await route.fetch();
      await route.fulfill({ response, body: `(${String(fullDisk)})();\n${await response.text()}` });
    },
    { times: 1 },
  );
  const fourth = await backUp('backUp');
  expect(fourth).toEqual([a, b, ...last, third.at(-1), fourth.at(-1)]);
});

test('whoever closes a shift and has no room for its backup reads where old ones can be deleted', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone', stretchesWaits: false });
  await openShift(page, '100000');
  await page.evaluate(async () => {
    const { perform } = await appDatabase.dataSafety();
    await perform({ act: 'changePassword', kept: { a: '', b: '' }, pin: '', password: 'rahasia-1' });
  });
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 60 * 1024 * 1024 });
  await page.evaluate(() => (location.hash = '/shift/close'));
  await page.getByText('Per pecahan').click();
  await page.getByLabel('Jumlah lembar/koin 100000').fill('1');
  await page.getByRole('button', { name: /Sudah saya hitung/ }).click();
  await page.getByRole('button', { name: 'Semua ditinggal' }).click();
  await page.getByRole('button', { name: 'Tutup Shift', exact: true }).click();
  await page.getByRole('button', { name: 'Backup Sekarang' }).click();
  await page.getByText('Hapus cadangan lama di menu Backup & Restore').waitFor();
  // Other failures have gone by then.
  await page.waitForTimeout(2500);
  await page.getByRole('button', { name: 'Buka Backup & Restore' }).click();
  await page.getByText('Riwayat Backup').waitFor();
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
