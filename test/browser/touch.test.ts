import { expect, test } from 'vitest';
import { openShift } from './business';
import { openBusiness } from './for-test';

test('a tap sells once, and a finger that scrolls the menu or stops it sells nothing', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    y?: number,
    timestamp = Date.now() / 1000,
  ) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: y === undefined ? [] : [{ x: 100, y }],
      timestamp,
    });
  const sold = () => page.locator('[aria-label^="Kurangi"]').allTextContents();
  const options = page.locator('[data-uji="opsi-menu"]');

  await page.getByLabel('Cari menu').fill('e');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).tap();
  expect(await page.getByLabel('Cari menu').evaluate((field) => field === document.activeElement)).toBe(
    false,
  );
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).tap();
  await page.getByLabel('Cari menu').fill('');
  await page.locator('[data-menu]', { hasText: 'Kopi Susu' }).first().tap();
  await options.waitFor();
  await page.keyboard.press('Escape');
  await options.waitFor({ state: 'detached' });
  expect(await sold()).toEqual(['2']);

  const menu = page.locator('[data-gulir]');
  await menu.evaluate((list) => {
    let movedAt = -Infinity;
    list.addEventListener('scroll', ({ timeStamp }) => (movedAt = timeStamp));
    list.addEventListener('touchstart', ({ timeStamp }) => {
      list.setAttribute('data-still', String(timeStamp - movedAt));
    });
  });
  /** Throws the menu up and touches it; on a busy machine it may have come to rest by then. */
  const stopsInMotion = async () => {
    await menu.evaluate((list) => (list.scrollTop = 0));
    await page.waitForTimeout(300);
    // The times given make the throw equally strong, however late the machine plays it.
    const start = Date.now() / 1000;
    const strokes = Array.from({ length: 10 }, (_, step) => ({
      y: 600 - step * 25,
      at: start + step * 0.01,
    }));
    await Promise.all([
      ...strokes.map(({ y, at }, step) => touch(step === 0 ? 'touchStart' : 'touchMove', y, at)),
      touch('touchEnd', undefined, start + 0.1),
    ]);
    // So slow by then that the finger leaves the same dish that it touched.
    await page.waitForTimeout(400);
    await touch('touchStart', 500);
    const isMoving = Number(await menu.getAttribute('data-still')) < 100;
    await touch(isMoving ? 'touchEnd' : 'touchCancel');
    return isMoving;
  };
  await expect.poll(stopsInMotion, { timeout: 300_000 }).toBe(true);
  // A tap of the browser's own making would have come by now.
  await page.waitForTimeout(300);
  expect(await sold()).toEqual(['2']);
  expect(await options.isVisible()).toBe(false);
});
