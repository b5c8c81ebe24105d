import { openApp, WITH_DATABASE } from '#test/browser/app';
import { openShift, startBusiness } from '#test/browser/business';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import { serveApp } from '#test/browser/serve';
import { startCentralServer } from '#test/central-server/server';
import { fillHistory, HISTORY } from './long-history';
import { timePayments } from './payment';
import { tellCount, tellRatio } from './tell';

const ORDERS = 10_000;
const WATCHED_MS = 5000;

/** A tablet that was offline for weeks sends what it has sold, while its cashier goes on selling. */
export async function benchSending(): Promise<void> {
  const central = await startCentralServer();
  const server = await serveApp('.cache/bench-sending', central);
  const { page, close } = await openApp(server.url + WITH_DATABASE);
  try {
    await startBusiness(page);
    await openShift(page, '100000');
    await page.evaluate(fillHistory, { ...HISTORY, orders: ORDERS, debts: 1 });
    await page.evaluate(markUnsent);
    const quiet = await timePayments(page);
    await shareMasters(page, central);
    await linkTo(central, page);
    const sent = () => central.business.sync.records.table('orders').size;
    while (sent() === 0) await page.waitForTimeout(20);
    const busy = await timePayments(page);
    const [before, start] = [sent(), performance.now()];
    await page.waitForTimeout(WATCHED_MS);
    const aSecond = (sent() - before) / ((performance.now() - start) / 1000);
    console.info(`\nwith ${ORDERS} orders that the central server doesn't have`);
    tellRatio('payment while they are sent', busy, quiet, 2);
    tellCount('orders sent in a second', aSecond);
  } finally {
    await close();
    await server.close();
    await central.close();
  }
}

/** Runs in the browser. */
async function markUnsent(): Promise<void> {
  for (const table of ['orders', 'order_items', 'audit_log']) {
    await appDatabase.run(`UPDATE ${table} SET is_dirty = 1`);
  }
}
