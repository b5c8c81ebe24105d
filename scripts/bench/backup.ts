import type { Page } from 'playwright-core';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { OWNER_PIN, startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';
import { fillHistory } from './long-history';
import { watchMemory } from './memory';
import { tellAnswers, tellCount } from './tell';

/** As many as make a database of 170 MB and one of 680. */
const ORDERS = [192_000, 768_000];
/** Long enough for whatever else holds up a sale now and then. */
const REST_MS = 30_000;
const MB = 1024 * 1024;

/** What a backup asks of a tablet with a long history, whose counter goes on meanwhile. */
export async function benchBackup(): Promise<void> {
  const server = await serveApp('.cache/bench');
  try {
    for (const orders of ORDERS) {
      const app = await openApp(server.url + WITH_DATABASE, { hasLittleMemory: true });
      try {
        await startBusiness(app.page);
        await app.page.evaluate(fillHistory, { orders, debts: 0, openBills: 0, products: 0 });
        await backUp(await app.restart());
      } finally {
        await app.close();
      }
    }
  } finally {
    await server.close();
  }
}

async function backUp(page: Page): Promise<void> {
  await page.getByText('Masukkan PIN').waitFor();
  await page.evaluate(setPassword, OWNER_PIN);
  // What a start has needed is given back by then.
  const atRest = await page.evaluate(sellDuring, REST_MS);
  const memory = await watchMemory(page);
  const { size, ms, waits } = await page.evaluate(sellDuring, 'backup' as const);
  const most = await memory.end();
  const longest = Math.max(...atRest.waits);
  console.info(`\nbackup of a database of ${(size / MB).toFixed(0)} MB`);
  if (most === null) console.info('memory beyond the app: this system doesn’t tell it, Linux does');
  else tellCount('memory beyond the app', most / MB, ' MB', '150 MB');
  tellCount('until it is stored', ms / 1000, ' s');
  tellAnswers('a sale without a backup', atRest.waits, 50);
  tellAnswers('a sale meanwhile', waits, 50);
  tellCount('the longest without a backup', longest, ' ms');
  tellCount('the longest meanwhile', Math.max(...waits), ' ms', `${(longest + 50).toFixed(0)} ms`);
}

/** Runs in the browser. */
async function setPassword(pin: string): Promise<void> {
  const { perform } = await appDatabase.dataSafety();
  await perform({ act: 'changePassword', kept: { a: '', b: '' }, pin, password: 'rahasia-0' });
}

/** Runs in the browser: how long each sale takes, one after the other, during a backup or for so many ms. */
async function sellDuring(work: 'backup' | number): Promise<{ size: number; ms: number; waits: number[] }> {
  const { dataSafety, getFirst, insertRow, runBatch } = appDatabase;
  const { perform } = await dataSafety();
  const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
  const start = performance.now();
  let end = 0;
  const working =
    work === 'backup'
      ? perform({ act: 'backUp', kept: { a: '', b: '' }, pin: '', password: '' })
      : wait(work);
  const isOver = working.finally(() => (end = performance.now()));
  const waits: number[] = [];
  for (; end === 0; await wait(100)) {
    const tapped = performance.now();
    const order = {
      id: `uji-${tapped}`,
      local_order_number: `uji-${tapped}`,
      order_type: 'takeaway' as const,
    };
    await runBatch([insertRow('orders', { ...order, status: 'paid', total: 1 })]);
    waits.push(performance.now() - tapped);
  }
  await isOver;
  const { size } = (await getFirst<{ size: number }>(
    'SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size',
  ))!;
  return { size, ms: end - start, waits };
}
