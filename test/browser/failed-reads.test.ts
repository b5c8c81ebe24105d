import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { openShift } from './business';
import { openBusiness } from './for-test';

type Post = (message: { operation?: string }, ...rest: unknown[]) => void;

/** What these show comes from memory, or from the server. */
const READ_NOTHING = ['/semua-menu', '/settings/tentang', '/settings/account', '/admin/arena-pengaturan'];

test('every screen says when its data can’t be read, and offers to try again', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { stretchesWaits: false });
  await openShift(page, '100000');
  const paths = await page.evaluate(breakReading);
  const silent: string[] = [];
  for (const path of paths) {
    if (path === '*' || READ_NOTHING.includes(path)) continue;
    // Whatever is said afterwards, the screen before hasn't said it. One that leads elsewhere may do so late.
    const isBetween = async () => {
      await page.evaluate(() => (location.hash = '/semua-menu'));
      return page.getByRole('heading', { name: 'Semua menu' }).isVisible();
    };
    await expect.poll(isBetween).toBe(true);
    const opened = path.replace(/:\w+/, 'x');
    await page.evaluate((hash) => (location.hash = hash), opened);
    await page.waitForFunction(saysSo, opened).catch(() => silent.push(path));
  }
  expect(silent).toEqual([]);
});

/** Or it leads elsewhere. */
function saysSo(path: string): boolean {
  const isHere = location.hash === `#${path}`;
  return !isHere || /Coba lagi/.test(document.body.innerText);
}

/** Runs in the browser: from now on the database answers no question, and all that is known is out of date. */
async function breakReading(): Promise<string[]> {
  const tables = await appDatabase.query<{ name: string }>('SELECT name FROM sqlite_schema');
  const { setTimeout: wait } = globalThis;
  // Each failed read is tried once more, a second later.
  globalThis.setTimeout = ((act: TimerHandler, ms = 0, ...values: unknown[]) =>
    wait(act, ms === 1000 ? 0 : ms, ...values)) as typeof setTimeout;
  const engine = Worker.prototype as unknown as { postMessage: Post };
  const post = engine.postMessage;
  engine.postMessage = function (message, ...rest) {
    const isRead = message.operation === 'query';
    post.call(this, isRead ? { ...message, args: ['SELECT rusak'] } : message, ...rest);
  };
  appDatabase.tellWritten(new Set(tables.map(({ name }) => name)), false);
  return appDatabase.paths;
}
