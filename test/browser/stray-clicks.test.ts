import type { CDPSession, Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { arriveAt, clickTwice, holdWaits, WITH_DATABASE } from './app';
import { openShift, OWNER_PIN } from './business';
import { openBusiness, openForTest } from './for-test';

test('a double tap presses only what lay there at first; the last key of a PIN and the touch that wakes a tablet nothing else', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  const dish = (name: string) => page.locator('[data-menu]', { hasText: name }).first();
  const sheet = page.locator('[data-uji="opsi-menu"]');

  await tapTwice(finger, dish('Nasi Goreng Spesial'));
  const notes = sheet.getByLabel('Catatan');
  await notes.tap();
  await expect.poll(() => notes.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await sheet.getByRole('radio', { checked: true }).innerText()).toContain('Standar');
  await page.keyboard.press('Escape');
  await sheet.waitFor({ state: 'detached' });

  await tapTwice(finger, dish('Ayam Bakar Madu'));
  const sold = () => page.locator('[aria-label$=", kurangi"]').allTextContents();
  await expect.poll(sold).toEqual(['2×']);

  await page.getByRole('button', { name: 'Kunci layar' }).click();
  const leaves = await middle(page.getByRole('button', { name: 'Logout & ganti akun' }));
  for (const key of OWNER_PIN) {
    const { x, y } = await middle(page.getByRole('button', { name: key, exact: true }).last());
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
    // The last finger stays until the lock has gone from under it.
    if (key === OWNER_PIN.at(-1)) await page.getByText('Masukkan PIN').waitFor({ state: 'detached' });
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  }
  // The next tap finds the counter as it was.
  await dish('Ayam Bakar Madu').tap();
  await expect.poll(sold).toEqual(['3×']);
  expect(await sheet.isVisible()).toBe(false);

  // Just before the touch, so that no timer has noticed the hour that the tablet has slept.
  await page.evaluate(() => {
    const now = Date.now;
    const wake = () => (Date.now = () => now() + 3_600_000);
    window.addEventListener('pointerover', wake, { capture: true, once: true });
  });
  await tapAt(finger, leaves, Date.now() / 1000);
  await page.getByText('Masukkan PIN').waitFor();
  await page.waitForTimeout(500);
  await page.keyboard.type(OWNER_PIN);
  await page.getByText('Masukkan PIN').waitFor({ state: 'detached' });
  expect(await sold()).toEqual(['3×']);
});

async function middle(button: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await button.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** The times given make the taps equally quick, however late the machine plays them. */
async function tapAt(finger: CDPSession, point: { x: number; y: number }, timestamp: number): Promise<void> {
  await Promise.all([
    finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point], timestamp }),
    finger.send('Input.dispatchTouchEvent', {
      type: 'touchEnd',
      touchPoints: [],
      timestamp: timestamp + 0.02,
    }),
  ]);
}

async function tapTwice(finger: CDPSession, button: Locator): Promise<void> {
  const point = await middle(button);
  const start = Date.now() / 1000;
  await tapAt(finger, point, start);
  await tapAt(finger, point, start + 0.08);
}

test('every tap on a dish is one more until its minus is in sight, which takes off', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const bringMinus = await holdWaits(page, 1500);
  const finger = await page.context().newCDPSession(page);
  const ordered = (count: number) =>
    page.getByRole('button', { name: `${count}× Es Jeruk, kurangi` }).waitFor();
  for (const look of ['Tampilan daftar kompak', 'Tampilan kartu foto']) {
    await page.getByRole('button', { name: look }).tap();
    const card = page.locator('[data-lawan]', { hasText: 'Es Jeruk' });
    const minus = card.getByRole('button', { name: /kurangi$/ }).locator('svg');
    const start = Date.now() / 1000;
    // Where the minus will be is only known once it is there.
    await tapAt(finger, await middle(card), start);
    await ordered(1);
    await minus.waitFor();
    const place = await middle(minus);
    await tapAt(finger, place, start + 10);
    await minus.waitFor({ state: 'detached' });
    // What took the last one off isn't followed by one more.
    await tapAt(finger, place, start + 11);
    for (const [count, at] of [20, 21, 22].entries()) {
      await tapAt(finger, place, start + at);
      await ordered(count + 1);
      expect(await minus.isVisible()).toBe(false);
    }
    await bringMinus();
    await minus.waitFor();
    await tapAt(finger, place, start + 30);
    await ordered(2);
    await tapAt(finger, await middle(card.locator('b', { hasText: '2×' })), start + 40);
    await ordered(3);
    // It was in sight all the time.
    await minus.waitFor();
    for (const count of [2, 1]) {
      await tapAt(finger, place, start + 60 - count);
      await ordered(count);
    }
    await tapAt(finger, place, start + 60);
    await minus.waitFor({ state: 'detached' });
  }
});

test('whoever has just clocked out isn’t clocked in again by a second tap', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await arriveAt(page, '/admin/attendance');
  const finger = await page.context().newCDPSession(page);
  const comes = page.getByRole('button', { name: 'Absen Masuk' });
  const goes = page.getByRole('button', { name: 'Absen Pulang' });
  const place = await middle(comes);
  const start = Date.now() / 1000;
  await tapAt(finger, place, start);
  await goes.and(page.locator(':enabled')).waitFor();
  await tapAt(finger, place, start + 10);
  await comes.and(page.locator(':enabled')).waitFor();
  await tapAt(finger, place, start + 11);
  await page.waitForTimeout(300);
  expect(await comes.isEnabled()).toBe(true);
  await tapAt(finger, place, start + 20);
  await goes.waitFor();
  // Who had forgotten to leave yesterday means both taps.
  await page.evaluate(() =>
    appDatabase.run(
      "UPDATE attendances SET work_date = '2026-01-05', clock_in = '2026-01-05T01:00:00.000Z' WHERE clock_out IS NULL",
    ),
  );
  await page.getByText(/^Masuk sejak 05\/01\/2026/).waitFor();
  await tapAt(finger, place, start + 30);
  await comes.and(page.locator(':enabled')).waitFor();
  await tapAt(finger, place, start + 31);
  await goes.waitFor();
});

test('a choice is made by keyboard also where the last touch has closed what it lay on', async () => {
  const { page } = await openBusiness();
  await openShift(page, '100000');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().click();
  await page.evaluate(() => (location.hash = '/pos/checkout'));
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByRole('menuitem', { name: 'Diskon nota…' }).click();
  await page.getByRole('radio', { name: 'Nominal (Rp)' }).focus();
  await page.keyboard.press('Space');
  await page.getByLabel('Nilai diskon (Rp)').waitFor();
});

test('a slow second tap on a table orders nothing, on what leads to the payment pays nothing, and on that leaves its change', async () => {
  const { page } = await openBusiness();
  await openShift(page, '100000');
  await arriveAt(page, '/kasir/tables');
  const table = page.getByRole('button', { name: /Kosong/ }).first();
  await table.waitFor();
  await clickTwice(page, table, ['[data-menu]']);
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().click();
  await clickTwice(page, page.getByRole('button', { name: 'Bayar Sekarang' }), ['[data-uji="uang-pas"]']);
  const pay = page.getByRole('button', { name: /Uang pas/ });
  await clickTwice(page, pay, ['[data-uji="lunas"] footer button', '[data-menu]']);
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.getByText('Keranjang kosong').waitFor();
});

test('a slow second tap on what keeps a bill doesn’t leave for another screen', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().tap();
  await page.getByRole('button', { name: 'Bayar Nanti' }).tap();
  const sheet = page.getByRole('dialog', { name: 'Bayar Nanti' });
  await sheet.getByLabel('Nama pembeli').fill('Sari');
  const place = await middle(sheet.getByRole('button', { name: 'Simpan, Bayar Nanti' }));
  const start = Date.now() / 1000;
  await tapAt(finger, place, start);
  await page.getByText(/^Pesanan atas nama Sari tersimpan/).waitFor();
  await tapAt(finger, place, start + 0.55);
  await page.waitForTimeout(300);
  expect(page.url()).toMatch(/pos$/);
  // Meant, it does lead there.
  await tapAt(finger, place, Date.now() / 1000 + 10);
  await page.waitForURL(/open-bill/);
});

test('a slow second tap on a part of a payment doesn’t take that back', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().tap();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).tap();
  await page.getByRole('button', { name: 'Lainnya' }).tap();
  await page.getByText('Bagi rata…').tap();
  await page.getByRole('button', { name: 'Lanjut bayar 2 orang' }).tap();
  const sheet = page.locator('[data-uji="bayar-campuran"]');
  await sheet.getByRole('button', { name: 'Tunai' }).tap();
  const taken = (await sheet.getByRole('button', { name: 'Terima tunai' }).boundingBox())!;
  const x = taken.x + taken.width / 2;
  const start = Date.now() / 1000;
  await tapAt(finger, { x, y: taken.y + 4 }, start);
  const takesBack = sheet.getByRole('button', { name: 'Hapus bagian terakhir' });
  await takesBack.waitFor();
  // The bar at the foot comes back then, and pushes the button up.
  await page.getByLabel('Menu utama').waitFor();
  const { y, height } = (await takesBack.boundingBox())!;
  await tapAt(finger, { x, y: y + height - 4 }, start + 0.5);
  await page.waitForTimeout(300);
  expect(await sheet.getByText('Sudah dibayar').isVisible()).toBe(true);
});

test('a tap that comes as soon as a button says something else, or lies where a table was, is not for it, unless something was scanned since the last one', async () => {
  const { page } = await openForTest('#/dev/kit');
  await page.getByRole('heading', { name: 'Bahan layar' }).waitFor();
  const pressed = await page.evaluate(async () => {
    const said: string[] = [];
    const button = document.createElement('button');
    const words = button.appendChild(new Text('Generate'));
    button.onclick = () => said.push(words.data);
    const pause = () => new Promise((resolve) => setTimeout(resolve, 400));
    const tap = (target: Element = button) => {
      const touch = { bubbles: true, cancelable: true, pointerType: 'touch', detail: 1 };
      for (const kind of ['pointerdown', 'click']) target.dispatchEvent(new PointerEvent(kind, touch));
    };
    const say = async (text: string) => {
      await pause();
      words.data = text;
      await Promise.resolve();
      tap();
    };
    const plan = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    plan.innerHTML = '<g role="button" />';
    document.body.append(plan);
    tap(plan.firstElementChild!);
    plan.replaceWith(button);
    tap();
    await pause();
    tap();
    await say('Selesai');
    await pause();
    tap();
    await say('Selesai 2');
    await say('Transaksi baru');
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    await say('Bayar Sekarang');
    return said;
  });
  expect(pressed).toEqual(['Generate', 'Selesai', 'Selesai 2', 'Bayar Sekarang']);
});
