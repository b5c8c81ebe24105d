import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { killWhileWriting } from './kills';
import { arriveAt, openApp, WITH_DATABASE } from './app';
import { openBusiness, openForTest } from './for-test';
import { closeFiles } from './safari';
import { databaseFrom } from '#test/database';

test('a write that has returned outlives the death of the browser', async () => {
  const { confirmed, faults } = await killWhileWriting(inject('appUrl'), 3);
  expect(faults).toEqual([]);
  expect(confirmed).toBeGreaterThan(0);
});

test('a second tab says that the app is open elsewhere, and opens it once the first has gone', async () => {
  const { page, close } = await openApp(inject('appUrl'));
  try {
    await page.getByText('Isi otomatis').waitFor();
    const second = await page.context().newPage();
    await second.goto(inject('appUrl'));
    const isElsewhere = second.getByText('Sorvena sudah terbuka di tab atau jendela lain');
    await isElsewhere.waitFor();
    const comeBack = () => second.mouse.click(1, 1);
    await comeBack();

    await page.getByText('Isi otomatis').click();
    await page.getByRole('button', { name: 'Masuk', exact: true }).click();
    await page.getByLabel(/^Sandi baru/).waitFor();
    expect(await isElsewhere.isVisible()).toBe(true);
    await page.close();
    await comeBack();
    await isElsewhere.waitFor({ state: 'detached' });
    await second.getByRole('button').first().waitFor();
  } finally {
    await close();
  }
});

test('a window in which somebody works isn’t loaded anew, though another one has had the database meanwhile', async () => {
  const { page, close } = await openApp(inject('appUrl'));
  try {
    await page.getByText('Isi otomatis').click();
    const second = await page.context().newPage();
    await second.goto(inject('appUrl'));
    await second.getByText('Sorvena sudah terbuka di tab atau jendela lain').waitFor();
    const taken = second.getByText('Isi otomatis');
    // The first window reads now and then, and may have opened the database again by then.
    const takeOver = async () => {
      const engine = page.workers().find((worker) => worker.url().includes('sqlite'));
      await engine?.evaluate(() => setTimeout(() => globalThis.close())).catch(() => undefined);
      await second.evaluate(() => void dispatchEvent(new Event('focus'))).catch(() => undefined);
      return taken.waitFor({ timeout: 5000 }).then(
        () => true,
        () => false,
      );
    };
    await expect.poll(takeOver).toBe(true);
    const enter = page.getByRole('button', { name: 'Masuk', exact: true });
    await enter.click();
    await page.getByText('Gagal login').waitFor();
    await second.close();
    await page.evaluate(async () => {
      dispatchEvent(new Event('focus'));
      await navigator.locks.request('database:sorvena', () => undefined);
    });
    await enter.click();
    await page.getByLabel(/^Sandi baru/).waitFor();
  } finally {
    await close();
  }
});

test('opened over plain http from another machine, the app says that https is missing', async () => {
  const { page, close } = await openApp('about:blank');
  onTestFinished(() => close());
  await page.context().route('http://kasir.lan/**', async (route) => {
    const path = new URL(route.request().url()).pathname;
    await route.fulfill({ response: await route.fetch({ url: new URL(path, inject('appUrl')).href }) });
  });
  await page.goto('http://kasir.lan/');
  await page.getByText('Buka dengan alamat yang diawali https://').waitFor();
});

test('a file that the browser refuses for a moment costs no data, only that moment', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  const readOutlets = () => globalThis.appDatabase.query('SELECT id FROM outlets');
  const outlets = await page.evaluate(readOutlets);

  await page.context().route(/sqlite\.worker/, async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `(${refuseOneFile.toString()})();${await response.text()}` });
  });
  await page.reload();
  await page.getByText('Email', { exact: true }).waitFor();
  expect(await page.evaluate(readOutlets)).toEqual(outlets);
});

test('a first start that was broken off between its files is made good by the next', async () => {
  const { page, close } = await openApp('about:blank');
  onTestFinished(() => close());
  const elsewhere = `${inject('appUrl')}kosong`;
  await page.route(elsewhere, (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  await page.goto(elsewhere);
  await page.evaluate(async () => {
    let folder = await navigator.storage.getDirectory();
    for (const name of ['sorvena', '.opaque'])
      folder = await folder.getDirectoryHandle(name, { create: true });
    await folder.getFileHandle('satu', { create: true });
  });
  await page.goto(inject('appUrl'));
  await page.getByText('Email', { exact: true }).waitFor();
});

test('a copy of the database is of one moment, though people sell on while it is read', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  const text = await page.evaluate(async () => {
    const { background, run, tuntaskanWal } = appDatabase;
    await run(`WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < 20000)
      INSERT INTO audit_log (id, category, action, created_at) SELECT n, 'order', 'sebelum', n FROM urutan`);
    const pieces: BlobPart[] = [];
    for await (const piece of background.databaseFile()) {
      if (pieces.length === 1) {
        await run("UPDATE audit_log SET action = 'sesudah'");
        await tuntaskanWal();
      }
      pieces.push(piece);
    }
    const reader = new FileReader();
    reader.readAsDataURL(new Blob(pieces));
    await new Promise((resolve) => (reader.onload = resolve));
    return (reader.result as string).split(',')[1]!;
  });
  // Without its log beside it, the file must not say that it has one.
  const copy = databaseFrom(new Uint8Array(Buffer.from(text, 'base64').fill(1, 18, 20)));
  expect(copy.selectValue('PRAGMA integrity_check')).toBe('ok');
  expect(copy.selectValue("SELECT COUNT(*) FROM audit_log WHERE action = 'sebelum'")).toBe(20_000);
});

test('an engine that ends amid a transaction leaves nothing half done, and the app goes on', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  await page.workers()[0]!.evaluate(() => void setTimeout(() => globalThis.close(), 1000));
  const found = await page.evaluate(async () => {
    const { dalamTransaksiTanpaKunciAsing, query } = globalThis.appDatabase;
    const failure = await dalamTransaksiTanpaKunciAsing(async (open) => {
      const statement = "INSERT INTO app_settings (key, value) VALUES ('uji', '1')";
      await open.runBatch([{ statement }]);
      for (;;) await open.query('SELECT 1');
    }).catch((error: Error) => error.message);
    const [state] = await query(
      "SELECT (SELECT COUNT(*) FROM app_settings WHERE key = 'uji') AS rows, foreign_keys FROM pragma_foreign_keys",
    );
    return { failure, ...state };
  });
  expect(found).toEqual({
    failure: expect.stringContaining('Tablet sempat berhenti menyimpan'),
    rows: 0,
    foreign_keys: 1,
  });
});

/** On a busy machine, opening takes its time. */
const SOON = { timeout: 60_000, interval: 100 };

test('files that Safari has closed in the background are open again when somebody comes back', async () => {
  const { page } = await openForTest(WITH_DATABASE);
  await page.getByText('Email', { exact: true }).waitFor();
  const write = (value: string) =>
    page.evaluate(
      (text) => globalThis.appDatabase.run("INSERT INTO app_settings (key, value) VALUES (?, '1')", [text]),
      value,
    );
  await write('sebelum');
  // Whoever comes before ends it, too.
  const ended = (await closeFiles(page)).waitForEvent('close');
  await page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')));
  await ended;
  await vi.waitFor(() => write('sesudah'), SOON);

  // While the app stays in front, whoever stores something learns of it, and the next one goes on.
  await closeFiles(page);
  await vi.waitFor(() => write('akhirnya'), SOON);
  await closeFiles(page);
  const kept = await page.evaluate(() =>
    globalThis.appDatabase.query(
      "SELECT COUNT(*) AS kept FROM app_settings WHERE key IN ('sebelum', 'sesudah', 'akhirnya')",
    ),
  );
  expect(kept).toEqual([{ kept: 3 }]);
});

test('a page that Safari keeps for its back button leaves the data to the next one, and starts anew once it is back', async () => {
  const { page } = await openForTest();
  const begin = page.getByText('Isi otomatis');
  await begin.waitFor();
  const tell = (event: string) =>
    page.evaluate((name) => void dispatchEvent(new PageTransitionEvent(name, { persisted: true })), event);
  await tell('pagehide');
  const next = await page.context().newPage();
  await next.goto(page.url());
  await next.getByText('Isi otomatis').waitFor();
  await next.close();
  const started = page.waitForEvent('domcontentloaded');
  await tell('pageshow');
  await started;
  await begin.waitFor();
});

test('a page with changed settings that Safari keeps starts anew without asking once more', async () => {
  const { page } = await openBusiness();
  await arriveAt(page, '/admin/operational-mode');
  await page.getByLabel('Nama Perangkat').fill('Kasir Depan');
  page.on('dialog', (dialog) => void dialog.dismiss());
  const started = page.waitForEvent('domcontentloaded');
  for (const event of ['pagehide', 'pageshow']) {
    await page.evaluate(
      (name) => void dispatchEvent(new PageTransitionEvent(name, { persisted: true })),
      event,
    );
  }
  await started;
});

/** Runs in the database's worker. The engine tries out a file of its own before it asks for the data. */
function refuseOneFile(): void {
  const files = FileSystemFileHandle.prototype;
  const open = Reflect.get(files, 'createSyncAccessHandle') as (
    this: FileSystemFileHandle,
  ) => Promise<FileSystemSyncAccessHandle>;
  let asked = 0;
  files.createSyncAccessHandle = function () {
    asked += 1;
    // What lies beside the data stays refused.
    if (asked === 2 || this.name.endsWith('-buka'))
      return Promise.reject(new DOMException('', 'NoModificationAllowedError'));
    return open.call(this);
  };
}
