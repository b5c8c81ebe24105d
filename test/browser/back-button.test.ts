import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { arriveAt, WITH_DATABASE, type OpenOptions } from './app';
import { menuReady, openShift, OWNER_PIN, payLater, tapPin } from './business';
import { openBusiness } from './for-test';

/** By then, a step that the browser has taken has brought its screen. */
const SEEN_MS = 700;

test.each([
  ['an Android device', false],
  ['Android 7, whose browser has already gone back when the app hears of it,', true],
])('the back button of %s closes what lies on top, and nothing typed is lost by it', async (_, isOld) => {
  const page = await openOnAndroid({}, isOld);
  await openShift(page, '100000');
  const sheet = page.getByRole('dialog');
  await page.locator('[data-menu]', { hasText: 'Opsi' }).first().click();
  await sheet.getByText('Catatan (opsional)').waitFor();
  await pressBack(page);
  await sheet.waitFor({ state: 'detached' });

  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await sheet.getByLabel('Nama pembeli').fill('Ratna');
  const question = page.getByRole('alertdialog', { name: 'Buang isian ini?' });
  // From the second press on without a touch in between, the browser asks nobody whether it may go on.
  for (let times = 0; times < 3; times += 1) {
    await pressBack(page);
    await question.waitFor();
    await pressBack(page);
    await question.waitFor({ state: 'detached' });
  }
  expect(await sheet.getByLabel('Nama pembeli').inputValue()).toBe('Ratna');
  await menuReady(page);
});

test('the back button changes nothing behind a lock, keeps changed settings and leads out of a bill again', async () => {
  const page = await openOnAndroid();
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await payLater(page, { name: 'Ratna' });
  await page.getByText('Keranjang kosong.').waitFor();
  await page.evaluate(() =>
    appDatabase.run("UPDATE order_items SET status = 'ready' WHERE name = 'Es Jeruk'"),
  );

  await arriveAt(page, '/kasir/open-bill');
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  const unmade = page.getByRole('alertdialog', { name: 'Masih ada menu yang belum dibuat' });
  await unmade.waitFor();
  await pressBack(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).waitFor();
  await pressBack(page);
  await page.getByRole('article', { name: 'Ratna' }).waitFor();

  await arriveAt(page, '/admin/operational-mode');
  const device = page.getByLabel('Nama Perangkat');
  await device.fill('Kasir Depan');
  const question = page.getByRole('alertdialog', { name: 'Buang perubahan?' });
  for (let times = 0; times < 3; times += 1) {
    await pressBack(page);
    await question.waitFor();
    await pressBack(page);
    await question.waitFor({ state: 'detached' });
  }
  expect(await device.inputValue()).toBe('Kasir Depan');
  await pressBack(page);
  await question.getByRole('button', { name: 'Ya, buang' }).click();

  await arriveAt(page, '/beranda');
  await page.getByRole('button', { name: 'Kunci' }).click();
  await page.getByText('Masukkan PIN').waitFor();
  for (let times = 0; times < 5; times += 1) await pressBack(page);
  await tapPin(page, OWNER_PIN);
  await page.getByText('Masukkan PIN').waitFor({ state: 'detached' });
  expect(page.url()).toMatch(/beranda$/);
});

test('the photo of a payment is taken within the page, and the back button closes only the camera; one press leaves the counter after all sales', async () => {
  const page = await openOnAndroid({ hasCamera: true });
  await openShift(page, '100000');
  for (let sales = 0; sales < 2; sales += 1) {
    await page.getByLabel('Mode order').selectOption('takeaway');
    await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
    await page.getByRole('button', { name: 'Bayar Sekarang' }).dblclick();
    await page.getByRole('button', { name: /^Uang pas/ }).click();
    await page.getByRole('button', { name: 'Transaksi baru' }).click();
    await page.getByText('Keranjang kosong').waitFor();
  }
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('radio', { name: 'QRIS' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  const wanted = page.getByRole('button', { name: /Ambil Foto Bukti/ });
  const take = page.getByRole('button', { name: 'Ambil foto', exact: true });
  await wanted.click();
  await take.waitFor();
  await pressBack(page);
  await take.waitFor({ state: 'detached' });
  // Whoever thinks for long refuses when the touch no longer counts, and the browser opens nothing by itself.
  await page.evaluate(() => {
    Object.defineProperty(navigator.userActivation, 'isActive', { value: false, configurable: true });
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'));
  });
  await wanted.click();
  await page.getByText('Kamera belum terbuka. Ketuk sekali lagi.').waitFor();
  await page.evaluate(() => Reflect.deleteProperty(navigator.userActivation, 'isActive'));
  const chooser = page.waitForEvent('filechooser');
  await wanted.click();
  await (await chooser).setFiles([]);
  await page.getByRole('button', { name: 'Batal' }).click();
  // It is allowed after all.
  await page.evaluate(() => Reflect.deleteProperty(navigator.mediaDevices, 'getUserMedia'));
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await wanted.click();
  await take.click();
  await page.getByRole('button', { name: 'LUNAS — Simpan Order' }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.getByText('Keranjang kosong').waitFor();
  await page.getByRole('button', { name: 'Kasir', exact: true }).click();
  await pressBack(page);
  await page.waitForURL(/#(?!\/pos)/);
});

test('one press leads out of a bill of which a guest has paid a part, once that is answered, and the next one doesn’t lead in again', async () => {
  const page = await openOnAndroid();
  await openShift(page, '100000');
  await page.getByRole('button', { name: 'Beranda', exact: true }).click();
  await page.waitForURL(/beranda/);
  await page.getByRole('button', { name: 'Kasir', exact: true }).click();
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  const sheet = page.locator('[data-uji="bayar-campuran"]');
  const takePart = async () => {
    await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
    await page.getByRole('button', { name: 'Lainnya' }).click();
    await page.getByText('Bagi rata…').click();
    await page.getByRole('button', { name: 'Lanjut bayar 2 orang' }).click();
    await sheet.getByRole('button', { name: 'Tunai' }).click();
    await sheet.getByRole('button', { name: 'Terima tunai' }).click();
    await sheet.getByText('Sudah dibayar').waitFor();
  };
  await takePart();
  await pressBack(page);
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await sheet.waitFor({ state: 'detached' });
  await pressBack(page);
  await page.waitForURL(/#\/pos$/);

  await takePart();
  // The bar below stays within reach of a finger.
  await page.locator('nav button', { hasText: 'Kasir' }).click();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).waitFor();
  await pressBack(page);
  await page.waitForURL(/#(?!\/pos$)/);
  expect(page.url()).toMatch(/beranda$/);
});

test('no number of presses leaves what would be lost, however quick they are, and without a touch between them', async () => {
  const page = await openOnAndroid({}, true);
  // A slow machine takes several presses for one, and goes as many screens back at first.
  for (const path of ['/semua-menu', '/admin/staff', '/admin/operational-mode']) await arriveAt(page, path);
  const device = page.getByLabel('Nama Perangkat');
  await device.fill('Kasir Depan');
  // Android asks nobody before it closes an app.
  page.on('dialog', (dialog) => dialog.accept());
  const browser = await page.context().newCDPSession(page);
  // A mouse's own button for it. Whatever else a test does counts as a touch.
  const press = () =>
    browser.send('Input.dispatchMouseEvent', { type: 'mouseReleased', button: 'back', x: 0, y: 0 });
  for (const times of [1, 1, 1, 2]) {
    await Promise.all(Array.from({ length: times }, press));
    await page.waitForTimeout(SEEN_MS);
  }
  expect(page.url()).toMatch(/operational-mode$/);
  expect(await device.inputValue()).toBe('Kasir Depan');
});

test('where somebody has gone meanwhile, a late step back doesn’t fetch them from', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.evaluate(holdSteps);
  await page.getByRole('button', { name: /^Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.evaluate(() => (location.hash = '/semua-menu'));
  await page.getByRole('button', { name: /^Pengaturan Outlet/ }).waitFor();
  await page.evaluate(() => dispatchEvent(new Event('steps-go-on')));
  await page.waitForTimeout(SEEN_MS);
  expect(page.url()).toMatch(/semua-menu$/);

  await page.getByRole('button', { name: /^Pengaturan Outlet/ }).click();
  await page.getByLabel('Service Charge (%)').waitFor();
  // Before the browser has taken the first step.
  await page.evaluate(() => {
    for (const label of ['[aria-label="Kembali"]', 'nav[aria-label="Menu utama"] button']) {
      const button = document.querySelector<HTMLElement>(label)!;
      const { x: clientX, y: clientY } = button.getBoundingClientRect();
      button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, clientX, clientY }));
      button.click();
    }
  });
  await page.waitForURL(/beranda$/);
  await page.waitForTimeout(SEEN_MS);
  expect(page.url()).toMatch(/beranda$/);
});

async function openOnAndroid(options?: OpenOptions, isOld = false): Promise<Page> {
  const { page } = await openBusiness(WITH_DATABASE, options);
  if (isOld) await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'CloseWatcher'));
  await page.addInitScript(beAndroid);
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  return page;
}

/** What closes layers there by the back button does so here by the Escape key. */
async function pressBack(page: Page): Promise<void> {
  if (await page.evaluate(() => openLayers.size > 0)) await page.keyboard.press('Escape');
  else await page.evaluate(() => history.back());
}

/** Runs in the browser, which has no time for its history. */
function holdSteps(): void {
  const go = history.go.bind(history);
  history.go = (steps) => addEventListener('steps-go-on', () => go(steps), { once: true });
  addEventListener('steps-go-on', () => (history.go = go), { once: true });
}

declare global {
  var openLayers: Set<object>;
}

/** Runs in the browser. The page itself doesn't hear the key. */
function beAndroid(): void {
  Object.defineProperty(navigator, 'userAgent', { value: 'Mozilla/5.0 (Linux; Android 14)' });
  const keepKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') event.stopImmediatePropagation();
  };
  addEventListener('keydown', keepKey, true);
  const layers = new Set<object>();
  globalThis.openLayers = layers;
  // As before Chrome 126.
  if (!('CloseWatcher' in globalThis)) return;
  globalThis.CloseWatcher = class extends CloseWatcher {
    constructor() {
      super();
      layers.add(this);
      this.addEventListener('close', () => layers.delete(this));
    }
    override destroy(): void {
      layers.delete(this);
      super.destroy();
    }
  };
}
