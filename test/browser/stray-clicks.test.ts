import type { CDPSession, Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { openShift, OWNER_PIN } from './business';
import { openBusiness, openForTest } from './for-test';

test('a double tap presses only what lay there at first, and the last key of a PIN nothing else', async () => {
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
});

async function middle(button: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await button.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** The times given make the taps equally quick, however late the machine plays them. */
async function tapTwice(finger: CDPSession, button: Locator): Promise<void> {
  const touchPoints = [await middle(button)];
  const start = Date.now() / 1000;
  for (const timestamp of [start, start + 0.08]) {
    await Promise.all([
      finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp }),
      finger.send('Input.dispatchTouchEvent', {
        type: 'touchEnd',
        touchPoints: [],
        timestamp: timestamp + 0.02,
      }),
    ]);
  }
}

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

test('nothing lies under a second tap on the payment until its change can have been read', async () => {
  const { page } = await openBusiness('', { stretchesWaits: false });
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
  const touchable = page.evaluate(
    () =>
      new Promise<string[]>((resolve) => {
        // On a busy machine, the menu comes later than the end of the moment in which nothing can be touched.
        const { setTimeout: wait } = globalThis;
        globalThis.setTimeout = ((act: TimerHandler, ms = 0) =>
          wait(act, ms === 600 ? 5000 : ms)) as typeof setTimeout;
        const look = () => {
          const next = document.querySelector('[data-uji="lunas"] footer button');
          const dish = document.querySelector('[data-menu]');
          if (!next || !dish) return void requestAnimationFrame(look);
          const touched = [next, dish].map((button) => {
            const { x, y, width, height } = button.getBoundingClientRect();
            return (
              document.elementFromPoint(x + width / 2, y + height / 2)?.closest('button')?.innerText ?? ''
            );
          });
          resolve(touched);
        };
        look();
      }),
  );
  await page.getByRole('button', { name: /Uang pas/ }).click();
  expect(await touchable).toEqual(['', '']);
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.getByText('Keranjang kosong').waitFor();
});

test('a tap that comes as soon as a button says something else is not for it', async () => {
  const { page } = await openForTest('#/dev/kit');
  await page.getByRole('heading', { name: 'Bahan layar' }).waitFor();
  const pressed = await page.evaluate(async () => {
    const said: string[] = [];
    const button = document.body.appendChild(document.createElement('button'));
    const words = button.appendChild(new Text('Generate'));
    button.onclick = () => said.push(words.data);
    const pause = () => new Promise((resolve) => setTimeout(resolve, 400));
    const tap = () => {
      const touch = { bubbles: true, cancelable: true, pointerType: 'touch', detail: 1 };
      for (const kind of ['pointerdown', 'click']) button.dispatchEvent(new PointerEvent(kind, touch));
    };
    const say = async (text: string) => {
      await pause();
      words.data = text;
      await Promise.resolve();
      tap();
    };
    tap();
    await say('Selesai');
    await pause();
    tap();
    await say('Selesai 2');
    return said;
  });
  expect(pressed).toEqual(['Generate', 'Selesai', 'Selesai 2']);
});
