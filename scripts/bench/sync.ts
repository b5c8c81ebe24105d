import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { newId } from '@/lib/uuid';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import type { CentralServer } from '#test/central-server/server';
import { slowDown, timeTaps } from './counter';
import { timePayments } from './payment';
import { tellAnswers, tellCount, tellRatio } from './tell';

const ORDERS = 100_000;
const PRODUCTS = 5000;

/** A tablet that connects to a business with a long history, while its cashier goes on selling. */
export async function benchSync(page: Page, server: CentralServer): Promise<void> {
  await shareMasters(page, server);
  fillServer(server);
  const quiet = await timePayments(page);
  const idle = await memoryOf(page);
  await linkTo(server, page);
  const start = performance.now();
  const busy = await timePayments(page);
  const more = (await memoryOf(page)) - idle;
  // What follows the news.
  while (!server.calls.some(({ path }) => path.endsWith('/setelan-tablet'))) await page.waitForTimeout(50);
  const seconds = (performance.now() - start) / 1000;
  tellRatio('payment during the first pull', busy, quiet, 2);
  tellCount('memory during the first pull', more, ' MB more', '300 MB');
  tellCount('orders pulled in a second', ORDERS / seconds);
  await page.evaluate(() => (location.hash = '/pos'));
  await page.locator('[data-menu]').first().waitFor();
  tellAnswers('tap during the first pull, 4 × slower', await timeTaps(page, await slowDown(page)), 50);
}

function fillServer({ business }: CentralServer): void {
  const { records } = business.sync;
  const outlet_id = records.rows('outlets').at(-1)!.id;
  const category_id = records.rows('menu_categories')[0]!.id;
  for (let n = 1; n <= PRODUCTS; n += 1) {
    records.store('menu_items', {
      id: `barang-${n}`,
      category_id,
      name: `Barang ${n}`,
      base_price: 10_000,
      is_active: 1,
      is_available: 1,
      sort_order: n,
    });
  }
  for (let n = 1; n <= ORDERS; n += 1) {
    const created_at = new Date(Date.now() - n * 300_000).toISOString();
    const id = newId();
    records.store('orders', {
      id,
      local_order_number: `K2-${n}`,
      outlet_id,
      order_type: 'takeaway',
      subtotal: 10_000,
      total: 10_000,
      payment_method: 'cash',
      status: 'paid',
      created_at,
      updated_at: created_at,
    });
    records.store('order_items', {
      id,
      order_id: id,
      menu_item_id: `barang-${(n % PRODUCTS) + 1}`,
      name: 'Barang',
      unit_price: 10_000,
      quantity: 1,
      subtotal: 10_000,
      status: 'served',
      created_at,
    });
  }
}

/** Of the page's own process with its workers, in MB. */
async function memoryOf(page: Page): Promise<number> {
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => String(id));
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', pages.join(',')], { encoding: 'utf8' });
  return (
    sizes
      .trim()
      .split(/\s+/)
      .reduce((sum, size) => sum + Number(size), 0) / 1024
  );
}
