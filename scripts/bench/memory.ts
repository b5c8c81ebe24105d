import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';

const LOOK_EVERY_MS = 100;

/** Of all the browser's processes: how much more they take at most than now, in bytes. null where nobody tells it. */
export async function watchMemory(page: Page): Promise<{ end: () => Promise<number | null> }> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const takenNow = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const all = await Promise.all(processInfo.map(({ id }) => takenBy(id)));
    return all.reduce((sum, one) => sum + one, 0);
  };
  const before = await takenNow();
  let most = before;
  let isOver = false;
  const watching = (async () => {
    for (; !isOver; await wait(LOOK_EVERY_MS)) most = Math.max(most, await takenNow());
  })();
  return {
    async end() {
      isOver = true;
      await watching;
      await session.detach();
      return before === 0 ? null : most - before;
    },
  };
}

/** Without what lies in files. */
async function takenBy(process: number): Promise<number> {
  const status = await readFile(`/proc/${process}/status`, 'utf8').catch(() => '');
  const kilobytes = [...status.matchAll(/^Rss(?:Anon|Shmem):\s+(\d+)/gm)].map(([, size]) => Number(size));
  return kilobytes.reduce((sum, one) => sum + one, 0) * 1024;
}
