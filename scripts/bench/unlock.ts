import type { Page } from 'playwright-core';
import type { OpenedApp } from '#test/browser/app';
import { OWNER_PIN } from '#test/browser/business';
import { slowDown, SLOWDOWN } from './counter';
import { tellAnswers } from './tell';

const TURNS = 5;
const BETWEEN_KEYS_MS = 120;

/** From the PIN's last digit until the lock has gone. Leaves the tablet unlocked. */
export async function benchUnlocking(app: OpenedApp): Promise<void> {
  const first: number[] = [];
  const later: number[] = [];
  for (let turn = 0; turn < TURNS; turn += 1) {
    const page = await app.restart();
    await page.getByText('Masukkan PIN').waitFor();
    const slowed = await slowDown(page);
    first.push(await unlock(page));
    await page.evaluate(() => (location.hash = '/pos'));
    await page.getByRole('button', { name: 'Kunci layar' }).dispatchEvent('click');
    later.push(await unlock(page));
    await slowed.detach();
  }
  console.info(`\nunlocking, screen ${SLOWDOWN} times slower`);
  tellAnswers('after a start', first, 200);
  tellAnswers('later', later, 200);
}

/** Without a mouse, like a tablet: the browser would look after every change what lies under it. */
export async function unlock(page: Page): Promise<number> {
  await page.getByText('Masukkan PIN').waitFor();
  return page.evaluate(typePin, { pin: OWNER_PIN, pause: BETWEEN_KEYS_MS });
}

/** Runs in the browser. */
async function typePin({ pin, pause }: { pin: string; pause: number }): Promise<number> {
  const isLocked = () => document.body.textContent.includes('Masukkan PIN');
  let start = 0;
  for (const digit of pin) {
    await new Promise((resolve) => setTimeout(resolve, pause));
    const keys = [...document.querySelectorAll('button')].filter(
      ({ innerText }) => innerText.trim() === digit,
    );
    start = performance.now();
    keys.at(-1)!.click();
  }
  while (isLocked()) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}
