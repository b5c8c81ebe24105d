import type { CDPSession, Page } from 'playwright-core';
import { tellAnswers } from './tell';

const TAPS = 100;
const FINGER_DOWN_MS = 70;
/** So long that what is drawn beyond the screen after a pause isn't taken for the next key's answer. */
const BETWEEN_KEYS_MS = 400;
/** How many times slower than this machine the cashier's tablet is taken to be. */
export const SLOWDOWN = 4;

export async function benchCounter(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByText('Produk 0001').waitFor();
  const slowed = await slowDown(page);

  tellAnswers('tap until the line is drawn', await timeTaps(page, slowed), 50);

  tellAnswers(
    'key until the menu is drawn',
    await timeKeys(page, 'Cari menu', ['nasi', '712', 'es', '99', 'kopi', '345'], '[data-gulir]'),
    100,
  );
  await page.locator('[data-menu]').first().hover();
  tellAnswers('frame while scrolling', await timeScrolling(page), 34);

  for (let turn = 0; turn < 60; turn += 1) {
    await page.mouse.wheel(0, 800);
    await page.waitForTimeout(30);
  }
  tellAnswers('tap far down the menu', await timeTaps(page, slowed), 50);
  await slowed.detach();
}

export async function slowDown(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  return session;
}

/** Types words and deletes them again: from each key until what it finds is drawn, where that is something else. */
export async function timeKeys(
  page: Page,
  field: string,
  words: readonly string[],
  list: string,
): Promise<number[]> {
  await page.evaluate(watchAnswers, { event: 'keydown', answer: list });
  // Once: looking for the field before each key would be a search through the whole page.
  await page.getByLabel(field, { exact: true }).focus();
  for (const letters of words.map((word) => word.split(''))) {
    for (const key of [...letters, ...letters.map(() => 'Backspace')]) {
      await page.keyboard.press(key);
      await page.waitForTimeout(BETWEEN_KEYS_MS);
    }
  }
  return page.evaluate(() => answers);
}

/** Frames while the list under the pointer is scrolled fast. */
export async function timeScrolling(page: Page): Promise<number[]> {
  const frames = page.evaluate(timeFrames, 3000);
  for (let turn = 0; turn < 100; turn += 1) {
    await page.mouse.wheel(0, 150);
    await page.waitForTimeout(20);
  }
  return frames;
}

/** From the moment the finger leaves the product. */
export async function timeTaps(page: Page, session: CDPSession): Promise<number[]> {
  const { height } = page.viewportSize()!;
  await page.waitForTimeout(500);
  const boxes = await page
    // Others ask for options first.
    .locator('[data-menu]', { hasNotText: 'Opsi' })
    .evaluateAll((cards) => cards.map((card) => card.getBoundingClientRect().toJSON() as DOMRect));
  const places = boxes.filter(({ y }) => y > 180 && y + 80 < height - 120);
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await page.evaluate(watchAnswers, { event: 'pointerup', answer: '[aria-label="Keranjang"]' });
  for (let tap = 0; tap < TAPS; tap += 1) {
    const { x, y } = places[tap % places.length]!;
    const touchPoints = [{ x: x + 40, y: y + 40 }];
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
    await page.waitForTimeout(FINGER_DOWN_MS);
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await page.waitForTimeout(200);
  }
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: false });
  return page.evaluate(() => answers);
}

declare global {
  /** From touch or key to the drawn answer, in the order in which they came. */
  var answers: number[];
}

/** Runs in the browser: times from each event to the frame that draws a change of the given part. */
function watchAnswers({ event, answer }: { event: string; answer: string }): void {
  const taken: number[] = (globalThis.answers = []);
  let begun: number | null = null;
  document.addEventListener(event, ({ timeStamp }) => (begun = timeStamp), { capture: true });
  new MutationObserver((changes) => {
    const start = begun;
    // A field that shows the letter hasn't found anything yet.
    const isField = ({ target }: MutationRecord) => target.parentElement?.closest('[data-field]');
    if (start === null || changes.every(isField)) return;
    begun = null;
    // Before anything that the app does next.
    const drawn = () =>
      scheduler.postTask(() => taken.push(performance.now() - start), { priority: 'user-blocking' });
    requestAnimationFrame(() => void drawn());
  }).observe(document.querySelector(answer)!, { subtree: true, childList: true, characterData: true });
}

/** Runs in the browser. */
export async function timeFrames(duration: number): Promise<number[]> {
  const times: number[] = [];
  const end = performance.now() + duration;
  while (performance.now() < end) times.push(await new Promise(requestAnimationFrame));
  return times.slice(1).map((time, place) => time - times[place]!);
}
