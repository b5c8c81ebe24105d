import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addManyDishes, openShift } from './business';
import { openBusiness } from './for-test';

test('a tap sells once; a finger that scrolls the menu, stops it or pulls past its end sells and ends nothing', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  // The menu is long enough to be still in motion when the finger comes back.
  await addManyDishes(page);
  await openShift(page, '100000');
  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number, timestamp?: number, x = 100) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: y === undefined ? [] : [{ x, y }],
      timestamp,
    });
  const sold = () => page.locator('[aria-label$=", kurangi"]').allTextContents();
  const options = page.locator('[data-uji="opsi-menu"]');
  const search = page.getByLabel('Cari menu');
  const isSearching = () => search.evaluate((field) => field === document.activeElement);

  await page.getByRole('button', { name: 'Tampilan kartu foto' }).tap();
  await search.fill('e');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).tap();
  await expect.poll(isSearching).toBe(false);
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).tap();
  await search.fill('');
  await page.locator('[data-menu]', { hasText: 'Kopi Susu' }).first().tap();
  await options.waitFor();
  await page.keyboard.press('Escape');
  await options.waitFor({ state: 'detached' });
  expect(await sold()).toEqual(['2×']);

  // Two thumbs: the second dish is touched before the first one is let go.
  const [left, right] = await Promise.all(
    ['Es Jeruk', 'Ayam Bakar Madu'].map(async (name, id) => {
      const { x, y } = (await page.locator('[data-menu]', { hasText: name }).boundingBox())!;
      return { x: x + 30, y: y + 20, id };
    }),
  );
  const thumbs = (type: 'touchStart' | 'touchEnd', ...touchPoints: NonNullable<typeof left>[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await Promise.all([
    thumbs('touchStart', left!),
    thumbs('touchStart', left!, right!),
    thumbs('touchEnd', left!),
    thumbs('touchEnd'),
  ]);
  await expect.poll(sold).toEqual(['1×', '3×']);

  const { y } = (await page.getByRole('tab', { name: 'Semua' }).boundingBox())!;
  for (const [aside, down] of [
    [0, 60],
    [30, 0],
  ] as const) {
    await touch('touchStart', y);
    for (let step = 1; step <= 10; step += 1) {
      await touch('touchMove', y + step * down, undefined, 100 + step * aside);
    }
    await touch('touchEnd');
    // Until the browser would have gone elsewhere.
    await page.waitForTimeout(500);
    expect(await sold()).toEqual(['1×', '3×']);
  }

  const menu = page.locator('[data-gulir]');
  await menu.evaluate((list) => {
    let last = { top: 0, at: 0, speed: 0 };
    list.addEventListener('scroll', ({ timeStamp: at }) => {
      last = { top: list.scrollTop, at, speed: (list.scrollTop - last.top) / (at - last.at) };
    });
    // Where it had only just come to rest, the touch is a tap. By then it is slow, however few steps a busy machine shows.
    list.addEventListener('touchstart', ({ timeStamp }) => {
      list.setAttribute('data-moving', String(last.speed > 0.3 && timeStamp - last.at < 50));
    });
  });
  const toTop = () => menu.evaluate((list) => (list.scrollTop = 0));
  /** Throws the menu up and touches it; on a busy machine it may have come to rest by then. */
  const stopsInMotion = async () => {
    await toTop();
    await page.waitForTimeout(300);
    const before = await sold();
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
    await page.waitForTimeout(200);
    await Promise.all([touch('touchStart', 500), touch('touchEnd')]);
    const isMoving = (await menu.getAttribute('data-moving')) === 'true';
    if (isMoving) {
      // A tap of the browser's own making comes before the next one.
      await search.tap();
      await expect.poll(isSearching).toBe(true);
      expect(await options.isVisible()).toBe(false);
      await toTop();
      await expect.poll(sold).toEqual(before);
    } else if (await options.isVisible()) {
      await page.keyboard.press('Escape');
      await options.waitFor({ state: 'detached' });
    }
    return isMoving;
  };
  while (!(await stopsInMotion()));
});
