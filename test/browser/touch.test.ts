import { expect, test } from 'vitest';
import { openShift } from './business';
import { openBusiness } from './for-test';

test('a tap sells once, and a finger that scrolls the menu or stops it sells nothing', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 100, y }] });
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

  const place = () => page.locator('[data-gulir]').evaluate((menu) => menu.scrollTop);
  await touch('touchStart', 600);
  for (let y = 575; y > 350; y -= 25) {
    await touch('touchMove', y);
    await page.waitForTimeout(8);
  }
  await touch('touchEnd');
  const first = await place();
  await touch('touchStart', 500);
  await touch('touchEnd');
  expect(await place(), 'the menu was still in motion').toBeGreaterThan(first);
  // A tap of the browser's own making would have come by now.
  await page.waitForTimeout(300);
  expect(await sold()).toEqual(['2']);
  expect(await options.isVisible()).toBe(false);
});
