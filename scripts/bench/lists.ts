import type { Page } from 'playwright-core';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';
import { slowDown, SLOWDOWN, timeKeys, timeScrolling } from './counter';
import { at, note, tellAnswers } from './tell';

const PRODUCTS = 5000;
const CUSTOMERS = 20_000;
const MOVEMENTS = 100_000;
const SCROLL_STEPS = 40;

interface MeasuredList {
  path: string;
  /** Part of the screen, where it has several. */
  tab?: string;
  label: string;
  search?: { field: string; word: string };
}

const products = { field: 'Cari produk', word: 'kopi 4321' };
const people = { field: 'Cari', word: 'sari 19990' };

const LISTS: readonly MeasuredList[] = [
  { path: '/admin/menu', label: 'Produk', search: products },
  { path: '/admin/menu', tab: 'Varian', label: 'Produk', search: products },
  { path: '/admin/price-levels/khusus', label: 'Harga per produk' },
  { path: '/admin/inventory', label: 'Bahan baku', search: { field: 'Cari bahan baku', word: 'gula 4322' } },
  {
    path: '/admin/inventory',
    tab: 'Stok',
    label: 'Stok',
    search: { field: 'Cari bahan', word: 'gula 4322' },
  },
  { path: '/admin/inventory', tab: 'Mutasi', label: 'Mutasi stok' },
  { path: '/admin/inventory', tab: 'Pembelian', label: 'Pembelian' },
  { path: '/admin/inventory', tab: 'Pemakaian', label: 'Pemakaian' },
  { path: '/admin/customers', label: 'Pelanggan', search: people },
  { path: '/admin/promo', tab: 'Voucher', label: 'Daftar Voucher' },
];

/** The lists of the back office, as long as those of a large business. */
export async function benchLists(): Promise<void> {
  const server = await serveApp('.cache/bench-lists');
  const app = await openApp(server.url + WITH_DATABASE);
  try {
    await startBusiness(app.page);
    await app.page.evaluate(fillBusiness, {
      products: PRODUCTS,
      customers: CUSTOMERS,
      movements: MOVEMENTS,
    });
    await measureLists(app.page);
    await watchProducts(app.page);
  } finally {
    await app.close();
    await server.close();
  }
}

/** What each list costs the page's processor, which a busy machine changes less than the time on the clock. */
export async function measureLists(page: Page): Promise<void> {
  console.info(
    `\nlists of ${PRODUCTS} products, ${CUSTOMERS} customers and ${MOVEMENTS} movements, processor ${SLOWDOWN} times slower
${''.padEnd(32)} letters (goal 100 ms)  steps of scrolling (goal 34 ms), half and 95 of 100 within`,
  );
  const work = await workOf(page);
  for (const { path, tab, label, search } of LISTS) {
    const list = page.locator(`[role=list][aria-label="${label}"], table[aria-label="${label}"]`);
    await page.evaluate((hash) => (location.hash = hash), path);
    if (tab) {
      await page
        .locator('[role=tab], [role=radio]')
        .filter({ hasText: new RegExp(`^${tab}$`) })
        .click();
    }
    await list.locator('[role=listitem], tbody tr').first().waitFor();
    const keys: number[] = [];
    if (search) {
      await page.getByLabel(search.field, { exact: true }).focus();
      const typed = search.word.split('');
      const erased = typed.map(() => 'Backspace');
      for (const key of [...typed, ...erased, ...typed, ...erased]) {
        keys.push(await work(() => page.keyboard.press(key)));
      }
    }
    await list.hover({ position: { x: 200, y: 20 } });
    const steps: number[] = [];
    for (let step = 0; step < SCROLL_STEPS; step += 1) steps.push(await work(() => page.mouse.wheel(0, 100)));
    const name = [path, tab].filter(Boolean).join(' ');
    console.info(
      `${name.padEnd(32)} ${within(`${name}, letters`, keys)} ${within(`${name}, scrolling`, steps)}`,
    );
  }
}

/** The longest list that is often searched, until it is really there. */
async function watchProducts(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/admin/menu'));
  const list = page.getByRole('list', { name: 'Produk' });
  await list.getByRole('listitem').first().waitFor();
  const slowed = await slowDown(page);
  const keys = await timeKeys(page, 'Cari produk', ['kopi 4321', 'roti 12', '99'], 'main');
  tellAnswers('key until the products are drawn', keys, 100);
  await list.hover({ position: { x: 200, y: 20 } });
  tellAnswers('frame while scrolling them', await timeScrolling(page), 34);
  await slowed.detach();
}

function within(what: string, taken: readonly number[]): string {
  if (taken.length === 0) return ''.padStart(21);
  const [half, most] = [at(taken, 0.5), at(taken, 0.95)];
  note(what, half);
  note(`${what}, 95 of 100 within`, most);
  return `${half.toFixed(0)} ms ${most.toFixed(0)} ms`.padStart(21);
}

/** Tells how long the page's processor works for something, until there is nothing left to draw. */
async function workOf(page: Page): Promise<(task: () => Promise<unknown>) => Promise<number>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const time = async (task: () => Promise<unknown>) => {
    const before = await worked();
    await task();
    await page.evaluate(drawn);
    return (await worked()) - before;
  };
  // What the page does after its start isn't the lists' work, nor is being asked.
  await page.waitForTimeout(5000);
  const idle: number[] = [];
  for (let turn = 0; turn < 20; turn += 1) idle.push(await time(async () => {}));
  const asked = idle.toSorted((a, b) => a - b)[idle.length / 2]!;
  return async (task) => Math.max(0, (await time(task)) - asked) * SLOWDOWN;
}

/** Runs in the browser. */
async function drawn(): Promise<void> {
  await new Promise(requestAnimationFrame);
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 5000 }));
  await new Promise(requestAnimationFrame);
}

/** Runs in the browser. */
export async function fillBusiness(counts: {
  products: number;
  customers: number;
  movements: number;
}): Promise<void> {
  const { execute, tuntaskanWal } = appDatabase;
  const upTo = (count: number) =>
    `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${count})`;
  const outlet = '(SELECT id FROM outlets)';
  const named = (...names: string[]) =>
    `CASE n % ${names.length} ${names.map((name, at) => `WHEN ${at} THEN '${name}'`).join(' ')} END || ' ' || n`;
  const time = `strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (n * 5) || ' minutes')`;
  await execute(`
    ${upTo(counts.products)} INSERT INTO menu_items (id, category_id, name, base_price, hpp, is_active, sort_order)
      SELECT 'produk-' || n, (SELECT id FROM menu_categories LIMIT 1),
        ${named('Teh', 'Kopi', 'Roti', 'Nasi')}, 10000 + n, 5000, 1, n FROM urutan;
    INSERT INTO price_levels (id, name, outlet_id, is_active) VALUES ('khusus', 'Khusus', ${outlet}, 1);
    ${upTo(counts.products)} INSERT INTO inventory_materials (id, name, unit, cost, min_stock, is_active)
      SELECT 'bahan-' || n, ${named('Beras', 'Garam', 'Gula', 'Susu')}, 'kg', 10000 + n, n % 20, 1 FROM urutan;
    ${upTo(counts.products)} INSERT INTO outlet_stocks (id, outlet_id, material_id, quantity)
      SELECT 'stok-' || n, ${outlet}, 'bahan-' || n, n % 50 FROM urutan;
    ${upTo(counts.movements)} INSERT INTO stock_mutations (id, outlet_id, material_id, type, quantity, notes, created_at)
      SELECT 'gerak-' || n, ${outlet}, 'bahan-' || (1 + n % ${counts.products}), 'order_deduct', -0.25,
        'Auto deduct dari order ' || n, ${time} FROM urutan;
    INSERT INTO suppliers (id, name, is_active) VALUES ('toko', 'Toko Makmur', 1);
    ${upTo(counts.products)} INSERT INTO purchase_orders (id, supplier_id, purchase_date, total_amount, created_at)
      SELECT 'beli-' || n, 'toko', date('now', '-' || (n / 10) || ' days'), 100000, ${time} FROM urutan;
    ${upTo(counts.customers)} INSERT INTO customers (id, outlet_id, name, phone, address, is_active)
      SELECT 'tamu-' || n, ${outlet}, ${named('Budi', 'Dewi', 'Sari', 'Agus')}, '0812' || (10000000 + n),
        'Jl. Melati No. ' || n, 1 FROM urutan;
    ${upTo(counts.customers)} INSERT INTO loyalty_members (id, outlet_id, name, phone, total_points, joined_at)
      SELECT 'member-' || n, ${outlet}, ${named('Budi', 'Dewi', 'Sari', 'Agus')}, '0812' || (10000000 + n),
        n, '2026-01-01' FROM urutan;
    ${upTo(counts.products)} INSERT INTO vouchers (id, code, valid_from, valid_to) SELECT 'v' || n, 'HEMAT' || n,
      '2026-01-01', '2026-12-31' FROM urutan;`);
  await tuntaskanWal();
}
