import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { newId } from '@/lib/uuid';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import type { CentralServer } from '#test/central-server/server';
import { slowDown, timeTaps } from './counter';
import { timePayments } from './payment';
import { tellAnswers, tellCount, tellRatio } from './tell';

/** Two years of a busy café. */
const ORDERS = 50_000;
const PRODUCTS = 1000;
const MATERIALS = 100;
const MEMBERS = 5000;
/** 100 Mbit, more than most cafés have. What comes as fast as memory is read ahead by the browser, in one go. */
const BYTES_A_SECOND = 12_500_000;

/** A tablet that connects to a business with a long history, while its cashier goes on selling. */
export async function benchSync(page: Page, server: CentralServer): Promise<void> {
  await shareMasters(page, server);
  fillServer(server);
  const quiet = await timePayments(page);
  const idle = await memoryOf(page);
  const line = await page.context().newCDPSession(page);
  const speed = { downloadThroughput: BYTES_A_SECOND, uploadThroughput: BYTES_A_SECOND };
  await line.send('Network.emulateNetworkConditions', { offline: false, latency: 0, ...speed });
  const wasSilent = watchSilence(page);
  await linkTo(server, page);
  const start = performance.now();
  const busy = await timePayments(page);
  let most = 0;
  // What follows the news.
  while (!server.calls.some(({ path }) => path.endsWith('/setelan-tablet'))) {
    most = Math.max(most, await memoryOf(page));
    await page.waitForTimeout(500);
  }
  const seconds = (performance.now() - start) / 1000;
  tellRatio('payment during the first pull', busy, quiet, 2);
  tellCount('memory during the first pull', most - idle, ' MB more', '200 MB');
  tellCount('longest silence during the first pull', await wasSilent(), ' ms', '100 ms');
  tellCount('first pull', seconds, ' s');
  tellCount('orders pulled in a second', ORDERS / seconds);
  await benchOrdinaryRuns(page, server);
  await line.detach();
  await page.evaluate(() => (location.hash = '/pos'));
  await page.locator('[data-menu]').first().waitFor();
  tellAnswers('tap during the first pull, 4 × slower', await timeTaps(page, await slowDown(page)), 50);
}

/** The menu and the members come whole each minute, and nothing has changed. */
async function benchOrdinaryRuns(page: Page, { business }: CentralServer): Promise<void> {
  const { records } = business.sync;
  // The stand-in would add up what each member has spent.
  for (const { id } of records.rows('orders')) records.remove('orders', id);
  const outlet_id = records.rows('outlets').at(-1)!.id;
  for (let n = 1; n <= MEMBERS; n += 1) {
    const member = { id: newId(), outlet_id, name: `Tamu ${n}`, phone: `0812${String(n).padStart(8, '0')}` };
    records.store('loyalty_members', { ...member, joined_at: records.now(), is_active: 1 });
  }
  await page.evaluate(syncAgain, 1);
  const wasSilent = watchSilence(page);
  tellAnswers('run of the sync without news', await page.evaluate(syncAgain, 10), 1000);
  tellCount('longest silence during these runs', await wasSilent(), ' ms', '100 ms');
}

/** Runs in the browser. */
async function syncAgain(times: number): Promise<number[]> {
  const { syncNow, sinkronSedangBerjalan } = await appDatabase.sync();
  const taken: number[] = [];
  while (taken.length < times) {
    while (sinkronSedangBerjalan()) await new Promise((resolve) => setTimeout(resolve, 100));
    const start = performance.now();
    const { success } = await syncNow(true);
    if (success) taken.push(performance.now() - start);
  }
  return taken;
}

/** How long a tap may have had to wait, at worst, in milliseconds. */
function watchSilence(page: Page): () => Promise<number> {
  const watching = page.evaluate(async () => {
    const watch = { longest: 0, isOver: false };
    Object.assign(globalThis, { watch });
    for (let last = performance.now(); !watch.isOver; last = performance.now()) {
      await new Promise((resolve) => setTimeout(resolve, 10));
      watch.longest = Math.max(watch.longest, performance.now() - last - 10);
    }
    return watch.longest;
  });
  return async () => {
    await page.evaluate(
      () => ((globalThis as unknown as { watch: { isOver: boolean } }).watch.isOver = true),
    );
    return watching;
  };
}

function fillServer({ business }: CentralServer): void {
  const { records } = business.sync;
  const outlet_id = records.rows('outlets').at(-1)!.id;
  const category_id = records.rows('menu_categories')[0]!.id;
  const shown = { is_active: 1, is_available: 1 };
  for (let n = 1; n <= PRODUCTS; n += 1) {
    const dish = { id: `barang-${n}`, name: `Barang ${n}`, base_price: 10_000, sort_order: n };
    records.store('menu_items', { ...dish, ...shown, category_id });
  }
  for (let n = 1; n <= MATERIALS; n += 1) {
    records.store('inventory_materials', { id: `bahan-${n}`, name: `Bahan ${n}`, unit: 'gram' });
  }
  for (let n = 1; n <= ORDERS; n += 1) {
    const created_at = new Date(Date.now() - n * 20 * 60_000).toISOString();
    const id = newId();
    const sums = { subtotal: 20_000, total: 20_000, discount_amount: 0, tax_amount: 0, rounding_amount: 0 };
    const guest = { customer_name: 'Bu Sri', customer_phone: null, notes: null, table_id: null };
    const order = { id, outlet_id, order_type: 'takeaway', payment_method: 'cash', status: 'paid' };
    const times = { created_at, updated_at: created_at };
    const receipt = { local_order_number: `K2-20260101-${n}`, struk_kode: newId().slice(0, 12) };
    records.store('orders', { ...order, ...sums, ...guest, ...receipt, ...times });
    for (let dish = 0; dish < 2; dish += 1) {
      const menu_item_id = `barang-${((n + dish) % PRODUCTS) + 1}`;
      const line = { id: newId(), order_id: id, menu_item_id, name: 'Barang', variant_name: null };
      const price = {
        unit_price: 10_000,
        quantity: 1,
        subtotal: 10_000,
        discount_amount: 0,
        hpp_snapshot: 4000,
      };
      records.store('order_items', {
        ...line,
        ...price,
        status: 'served',
        cancelled: 0,
        notes: null,
        created_at,
      });
      for (let goods = 0; goods < 2; goods += 1) {
        const material_id = `bahan-${((n + dish + goods) % MATERIALS) + 1}`;
        const move = { id: newId(), outlet_id, material_id, type: 'order_deduct', quantity: -18, created_at };
        const reason = { reference_id: id, reference_type: 'order', notes: `Order K2-20260101-${n}` };
        records.store('stock_mutations', { ...move, ...reason });
      }
    }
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
