import type { Page } from 'playwright-core';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';
import { SLOWDOWN, timeFrames, watchAnswers } from './app';

const PRODUCTS = 5000;
const CUSTOMERS = 20_000;
const MOVEMENTS = 100_000;
const WANTED_KEY_MS = 100;
const WANTED_FRAME_MS = 34;

interface LongOne {
  path: string;
  /** Part of the screen, where it has several. */
  tab?: string;
  /** What the list is called, and the field that searches it. */
  list: string;
  search?: string;
  /** Each of its letters leaves other rows than the one before. */
  word?: string;
}

const LISTS: readonly LongOne[] = [
  { path: '/admin/menu', list: 'Produk', search: 'Cari produk', word: 'kopi 4321' },
  { path: '/admin/menu', tab: 'Varian', list: 'Produk', search: 'Cari produk', word: 'kopi 4321' },
  { path: '/admin/price-levels/khusus', list: 'Harga per produk' },
  { path: '/admin/inventory', list: 'Bahan baku', search: 'Cari bahan baku', word: 'gula 4322' },
  { path: '/admin/inventory', tab: 'Stok', list: 'Stok', search: 'Cari bahan', word: 'gula 4322' },
  { path: '/admin/inventory', tab: 'Mutasi', list: 'Mutasi stok' },
  { path: '/admin/inventory', tab: 'Pembelian', list: 'Pembelian' },
  { path: '/admin/inventory', tab: 'Pemakaian', list: 'Pemakaian' },
  { path: '/admin/customers', list: 'Pelanggan', search: 'Cari', word: 'sari 19990' },
  { path: '/admin/loyalty/members', list: 'Member', search: 'Cari', word: 'sari 19990' },
  { path: '/admin/promo', tab: 'Voucher', list: 'Daftar Voucher' },
];

/** The lists of the back office, as long as those of a large business. */
export async function benchLists(): Promise<void> {
  const server = await serveApp('.cache/bench-lists');
  const app = await openApp(server.url + WITH_DATABASE);
  try {
    await startBusiness(app.page);
    await app.page.evaluate(fillBusiness, { products: PRODUCTS, customers: CUSTOMERS, movements: MOVEMENTS });
    await measureLists(app.page);
  } finally {
    await app.close();
    await server.close();
  }
}

export async function measureLists(page: Page): Promise<void> {
  console.info(
    `\nlists of ${PRODUCTS} products, ${CUSTOMERS} customers and ${MOVEMENTS} stock movements, processor ${SLOWDOWN} times slower
${''.padEnd(28)}    opened    95 of 100 keys (wanted: ${WANTED_KEY_MS} ms), frames (${WANTED_FRAME_MS} ms)`,
  );
  const slowed = await page.context().newCDPSession(page);
  await slowed.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  for (const one of LISTS) {
    const { path, tab, list } = one;
    const opened = await page.evaluate(openList, one);
    const keys = await timeKeys(page, one);
    const frames = await timeScrolling(page, list);
    const ms = (value: number | undefined) => `${(value ?? Number.NaN).toFixed(0).padStart(7)} ms`;
    console.info(
      `${[path, tab].filter(Boolean).join(' ').padEnd(28)}${ms(opened)}${one.search ? ms(late(keys)) : ''.padStart(10)}${ms(late(frames))}`,
    );
  }
}

async function timeKeys(page: Page, { list, search, word = '' }: LongOne): Promise<number[]> {
  if (!search) return [];
  const field = page.getByLabel(search, { exact: true });
  await page.evaluate(watchAnswers, { event: 'keydown', answer: `[aria-label="${list}"]` });
  for (const key of word) {
    await field.press(key);
    await page.waitForTimeout(250);
  }
  for (const _ of word) {
    await field.press('Backspace');
    await page.waitForTimeout(250);
  }
  return page.evaluate(() => answers);
}

async function timeScrolling(page: Page, list: string): Promise<number[]> {
  await page.getByLabel(list, { exact: true }).hover({ position: { x: 200, y: 20 } });
  const frames = page.evaluate(timeFrames, 2500);
  for (let turn = 0; turn < 80; turn += 1) {
    await page.mouse.wheel(0, 300);
    await page.waitForTimeout(20);
  }
  return frames;
}

function late(taken: readonly number[]): number | undefined {
  return taken.toSorted((a, b) => a - b)[Math.ceil(taken.length * 0.95) - 1];
}

/** Runs in the browser: from the tap that opens the list to its first rows. */
async function openList({ path, tab, list }: LongOne): Promise<number> {
  const until = async <Found>(find: () => Found | null | undefined) => {
    for (;;) {
      const found = find();
      if (found) return found;
      await new Promise(requestAnimationFrame);
    }
  };
  location.hash = '/beranda';
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const tabOf = () =>
    [...document.querySelectorAll<HTMLElement>('[role=tab], [role=radio], button')].find(
      (one) => one.textContent?.trim() === tab,
    );
  let start = performance.now();
  location.hash = path;
  if (tab) {
    const found = await until(tabOf);
    await new Promise((resolve) => setTimeout(resolve, 1500));
    start = performance.now();
    found.click();
  }
  await until(() =>
    document.querySelector(`[aria-label="${list}"]`)?.querySelector('[role=listitem], tbody tr'),
  );
  await new Promise(requestAnimationFrame);
  return performance.now() - start;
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
