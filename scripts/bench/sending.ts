import { openApp, WITH_DATABASE } from '#test/browser/app';
import { openShift, startBusiness } from '#test/browser/business';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import { serveApp } from '#test/browser/serve';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { fillHistory, HISTORY } from './long-history';
import { watchMemory } from './memory';
import { timePayments } from './payment';
import { tellCount, tellRatio } from './tell';

/** Of 150 sales a day: half a year, or five. */
const ORDERS = { sending: 27_000, 'sending-years': 270_000 };
type Part = keyof typeof ORDERS;
const GOALS = { sending: '15 min', 'sending-years': '30 min' } satisfies Record<Part, string>;
const LOOK_EVERY_MS = 500;
const MB = 1024 * 1024;

/** A café that has worked alone joins its business: all that it has sold is sent, while its cashier goes on selling. */
export async function benchSending(part: Part): Promise<void> {
  const orders = ORDERS[part];
  const central = await startCentralServer();
  const server = await serveApp('.cache/bench-sending', central);
  const { page, close } = await openApp(server.url + WITH_DATABASE, { hasLittleMemory: true });
  try {
    await startBusiness(page);
    await openShift(page, '100000');
    await page.evaluate(fillHistory, { ...HISTORY, orders, debts: 1 });
    await page.evaluate(markUnsent);
    const quiet = await timePayments(page);
    await shareMasters(page, central);
    const news = watchNews(central);
    const memory = await watchMemory(page);
    const start = performance.now();
    await linkTo(central, page);
    const { records } = central.business.sync;
    while (records.table('orders').size === 0) await page.waitForTimeout(20);
    const busy = await timePayments(page);
    while (!(await page.evaluate(isAllSent))) await page.waitForTimeout(LOOK_EVERY_MS);
    const minutes = (performance.now() - start) / 60_000;
    const most: number | null = await memory.end();
    console.info(`\nwith ${orders} sales that the central server doesn't have`);
    tellRatio('payment while they are sent', busy, quiet, 2);
    tellCount('until all have gone', minutes, ' min', GOALS[part]);
    tellCount('longest time without news', news.longestGapMs() / 1000, ' s', '90 s');
    if (most !== null) tellCount('memory beyond the app', most / MB, ' MB', '300 MB');
  } finally {
    await close();
    await server.close();
    await central.close();
  }
}

/** How long nobody has asked what is new. */
function watchNews({ calls }: CentralServer) {
  const asked = [performance.now()];
  // Kept, they would fill the memory with years of sales.
  calls.push = (...more) => {
    if (more.some(({ path }) => path.endsWith('/sync/pull'))) asked.push(performance.now());
    return 0;
  };
  return {
    longestGapMs: () =>
      Math.max(...[...asked.slice(1), performance.now()].map((time, index) => time - asked[index]!)),
  };
}

/** Runs in the browser: as real sales leave it, with two movements of stock for each. */
async function markUnsent(): Promise<void> {
  for (const table of ['orders', 'order_items', 'audit_log']) {
    await appDatabase.run(`UPDATE ${table} SET is_dirty = 1`);
  }
  for (const material of ['biji', 'susu']) {
    await appDatabase.run(`INSERT INTO inventory_materials (id, name, unit) VALUES (?1, ?1, 'gram')`, [
      material,
    ]);
    await appDatabase.run(
      `INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity, reference_type, reference_id, created_at, is_dirty)
       SELECT ?1 || id, outlet_id, ?1, 'order_deduct', -5, 'order', id, created_at, 1 FROM orders`,
      [material],
    );
  }
}

/** Runs in the browser. */
async function isAllSent(): Promise<boolean> {
  const left = await appDatabase.getFirst(
    'SELECT 1 FROM orders WHERE is_dirty = 1 UNION ALL SELECT 1 FROM stock_mutations WHERE is_dirty = 1 LIMIT 1',
  );
  return left === null;
}
