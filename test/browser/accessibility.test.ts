import axe from 'axe-core';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { arriveAt, KIT, SCREENS, WITH_DATABASE } from './app';
import { addFirstItem, openShift, untilPaid } from './business';
import { fillHouse } from './busy-house';
import { openBusiness } from './for-test';
import { textFaults } from './text-faults';

/** The second one brings nothing but other colours. */
const THEMES: Readonly<Record<string, axe.RunOptions>> = {
  terang: { rules: { 'label-content-name-mismatch': { enabled: true } } },
  gelap: { runOnly: ['color-contrast', 'link-in-text-block'] },
};

/** Where an address names a row: one that is there. */
const ROWS: Readonly<Record<string, string>> = {
  '/admin/staff/:id': 'SELECT id FROM users LIMIT 1',
  '/admin/price-levels/:id': 'SELECT id FROM price_levels LIMIT 1',
  '/shift/summary/:shiftId': 'SELECT id FROM shifts LIMIT 1',
};

/** The counter needs its room for dishes and money. */
const OWN_HEADS = ['/pos', '/pos/checkout'];

const LETTERS = ['label', 'isi', 'judul', 'layar', 'uang', 'uang-besar'];
const SMALL_LETTERS = ['mini', 'kecil'];

/** What the number or code on a button says is no part of its name, which staff know it by. */
const OWN_NAMES = /aria-label="(Open Bill, |Antrean, |QR )/;

/** What a business in full swing fills, and something that stands there then. */
const BUSY_SCREENS = {
  '/beranda': '5 main',
  '/kasir/kds': '#K1-20261225-0502',
  '/kasir/open-bill': 'Sinta',
  '/kasir/tables': 'Terisi',
  '/kasir/arena': 'Budi Santoso',
  '/kasir/cuci': 'B 1750 TRC',
  '/kasir/history': 'Bon',
  '/shift/close': 'Antar · Sinta',
  '/admin/dashboard': 'Bon / Piutang',
  '/admin/receivables': 'Ratna',
  '/admin/reports': 'Per Metode Bayar',
};

/** What the kit's page opens over itself. */
const FLOATING = ['Lembar', 'Dialog', 'Formulir', 'Panel', 'Lainnya', 'Buka kalender'];

test('every screen can be read and used by everybody, in both themes, and never scrolls as a whole', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  // Half-way through a movement, colours are paler than they will be.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await openShift(page, '100000');
  await addFirstItem(page);
  await page.evaluate(axe.source);
  const found: string[] = [];
  for (const path of await page.evaluate(() => appDatabase.paths)) {
    if (path === '*') continue;
    await open(page, path);
    found.push(...(await faults(page, path)));
  }
  for (const name of FLOATING) {
    await open(page, KIT);
    await page.getByRole('button', { name, exact: true }).first().click();
    await page.getByRole('dialog').or(page.getByRole('alertdialog')).or(page.getByRole('menu')).waitFor();
    found.push(...(await faults(page, name, '[role=dialog], [role=alertdialog], [role=menu]')));
    const cancel = page.getByRole('button', { name: 'Batal' });
    if (await cancel.count()) await cancel.click();
    else await page.keyboard.press('Escape');
  }
  expect(found).toEqual([]);
});

test('a full house can be read by everybody, and on a narrow phone with larger letters, too', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await fillHouse(page, server);
  await page.evaluate(axe.source);
  const found: string[] = [];
  const openBusy = async (path: string, shown: string) => {
    await open(page, path);
    await page.getByText(shown).first().waitFor();
  };
  const check = async (place: string) => found.push(...(await unreadable(page, place)));
  for (const [path, shown] of Object.entries(BUSY_SCREENS)) {
    await openBusy(path, shown);
    await check(path);
  }
  for (const tab of await page.getByRole('tab').all()) {
    await tab.click();
    await expect.poll(() => page.getByLabel('Memuat', { exact: true }).count()).toBe(0);
    await check(`report ${await tab.textContent()}`);
  }
  await openBusy('/kasir/arena', 'Budi Santoso');
  await page.getByRole('button', { name: /^Meja 3, / }).click();
  await page.getByRole('button', { name: /^Selesai dan Tagih/ }).waitFor();
  await check('a game');
  await openBusy('/kasir/history', 'Bon');
  await page.getByRole('button', { name: /0507/ }).click();
  await page.getByRole('button', { name: 'Cetak Ulang Struk' }).waitFor();
  await check('an order');

  await page.setViewportSize({ width: 360, height: 740 });
  await page.evaluate(enlargeLetters, { times: 1.3, names: [...SMALL_LETTERS, ...LETTERS] });
  for (const [path, shown] of Object.entries(BUSY_SCREENS)) {
    await openBusy(path, shown);
    await check(`${path} on a phone`);
    found.push(...(await page.evaluate(textFaults)).map((fault) => `${path} ${fault}`));
  }
  expect(found).toEqual([]);
});

test('with letters twice as large, totals, the change and the day’s sales keep all their digits in sight', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await page.evaluate(enlargeLetters, { times: 2, names: LETTERS });
  for (const dish of await page.locator('[data-menu]', { hasText: 'Rp' }).all()) await expectWhole(dish);
  await expectWhole(page.getByLabel('Keranjang', { exact: true }).locator('footer'));
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByLabel('Diterima tunai').fill('500000');
  await page.getByRole('button', { name: 'LUNAS' }).click();
  await untilPaid(page);
  await expectWhole(page.getByRole('alert').filter({ hasText: 'Kembalian' }));
  await page.setViewportSize(SCREENS.phone);
  await page.evaluate(() => appDatabase.run("UPDATE orders SET total = 1234567890 WHERE status = 'paid'"));
  await arriveAt(page, '/admin/dashboard');
  const today = page.locator('dl').first();
  await today.getByText('1.234.567.890').first().waitFor();
  await expectWhole(today);
});

test('with letters twice as large, a phone shows all digits of a price and of an amount that is typed above its keyboard', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  const canBeRead = async (field: Locator, amount: string) => {
    await page.setViewportSize({ width: 360, height: 616 });
    await field.click();
    // The keyboard takes half of the screen.
    await page.setViewportSize({ width: 360, height: 296 });
    await field.press('ControlOrMeta+a');
    await page.keyboard.type(amount);
    await expect.poll(() => field.evaluate(isReadable)).toBe(true);
  };
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.evaluate(enlargeLetters, { times: 2, names: [...LETTERS, ...SMALL_LETTERS] });
  const dish = page.locator('[data-menu]', { hasText: 'Kentang Goreng' });
  for (let portion = 1; portion <= 12; portion += 1) await dish.click();
  await page.getByRole('button', { name: '12× Kentang Goreng, kurangi' }).waitFor();
  await expectWhole(dish);
  await page.getByRole('button', { name: /^Bayar Sekarang/ }).click();
  await canBeRead(page.getByLabel('Diterima tunai'), '150000');
  await arriveAt(page, '/shift/close');
  await canBeRead(page.getByLabel('Uang di laci', { exact: true }), '2697900');

  await page.evaluate(() =>
    appDatabase.run(`INSERT INTO receivables (id, outlet_id, customer_name, amount, paid_amount, status)
      SELECT 'bon', id, 'Bu Tejo', 57000, 0, 'open' FROM outlets`),
  );
  await arriveAt(page, '/admin/receivables');
  await page.getByRole('button', { name: /^Bu Tejo/ }).click();
  await canBeRead(page.getByLabel('Nominal dibayar'), '20000');
});

/** Runs in the browser: the amount has room in its field, and nothing lies over it. */
function isReadable(field: Element): boolean {
  const { left, top, width, height } = field.getBoundingClientRect();
  const isFree = (part: number) => document.elementFromPoint(left + width / 2, top + height * part) === field;
  return field.clientWidth > 0 && field.scrollWidth <= field.clientWidth && isFree(0.3) && isFree(0.7);
}

/** Runs in the browser, as the system's own setting does it: nothing but the letters grows. */
function enlargeLetters({ times, names }: { times: number; names: string[] }): void {
  const root = document.documentElement;
  const sizes = getComputedStyle(root);
  for (const name of names) {
    for (const size of [`--text-${name}`, `--text-${name}--line-height`]) {
      root.style.setProperty(size, `${times * Number.parseFloat(sizes.getPropertyValue(size))}px`);
    }
  }
}

async function expectWhole(part: Locator): Promise<void> {
  await expect.poll(() => part.evaluate(cutTexts)).toEqual([]);
}

/** Runs in the browser: what sticks out of a part, and amounts that are cut within it. */
function cutTexts(part: Element): string[] {
  const range = document.createRange();
  const texts = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
  const cut: string[] = [];
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    range.selectNodeContents(node);
    const { left, right, bottom, width } = range.getBoundingClientRect();
    if (width === 0) continue;
    // Before version 128, Chromium tells where a line that was made smaller would be if the whole page were so.
    const shrunk = Reflect.has(part, 'currentCSSZoom')
      ? null
      : node.parentElement!.closest<HTMLElement>('[style*=zoom]');
    const zoom = Number(shrunk?.style.zoom || 1);
    const isAmount = /\d\.\d{3}/.test(node.textContent!);
    for (let frame = node.parentElement!; ; frame = frame.parentElement!) {
      const place = frame.getBoundingClientRect();
      const isOut =
        left * zoom < place.left - 1 || right * zoom > place.right + 1 || bottom * zoom > place.bottom + 1;
      const cuts = frame === part || (isAmount && getComputedStyle(frame).overflowX !== 'visible');
      if (isOut && cuts) cut.push(node.textContent!);
      if (frame === part) break;
    }
  }
  return cut;
}

async function open(page: Page, path: string): Promise<void> {
  const sql = ROWS[path];
  if (path.includes(':') && !sql) throw new Error(`Which row does ${path} open? Say it in ROWS.`);
  const [row] = sql ? await page.evaluate((query) => appDatabase.query<{ id: string }>(query), sql) : [];
  await arriveAt(page, path.replace(/:\w+/, row?.id ?? ''));
  if (path === '/ganti-kredensial') {
    // Whoever has secrets of their own is led on.
    await page.getByText('Ganti sandi dan PIN bawaan').waitFor({ state: 'detached' });
    await page.locator('h1').first().waitFor({ state: 'attached' });
  }
  if (path !== KIT) await expect.poll(() => page.getByLabel('Memuat', { exact: true }).count()).toBe(0);
}

/** What the checker finds in both themes. */
async function unreadable(page: Page, place: string, within = 'html'): Promise<string[]> {
  const found: string[] = [];
  for (const [theme, rules] of Object.entries(THEMES)) {
    found.push(
      ...(await page.evaluate(
        async ([shown, context, options]) => {
          document.documentElement.dataset.tema = shown;
          const checker = (globalThis as unknown as { axe: typeof axe }).axe;
          const { violations } = await checker.run(context, { resultTypes: ['violations'], ...options });
          return violations.flatMap(({ id, nodes }) =>
            nodes.map(({ html, failureSummary }) => `${shown} ${id}: ${html} ${failureSummary}`),
          );
        },
        [theme, within, rules] as const,
      )),
    );
  }
  return found.filter((fault) => !OWN_NAMES.test(fault)).map((fault) => `${place} ${fault}`);
}

async function faults(page: Page, place: string, within = 'html'): Promise<string[]> {
  const found = await unreadable(page, place, within);
  for (const [name, size] of Object.entries(SCREENS)) {
    await page.setViewportSize(size);
    const fits = () => {
      const { documentElement: root } = document;
      return root.scrollWidth <= innerWidth && root.scrollHeight <= innerHeight;
    };
    // Turning the tablet may take the screen a moment.
    const isWhole = page.waitForFunction(fits, undefined, { timeout: 10_000 });
    if (!(await isWhole.catch(() => false))) found.push(`${place} ${name}: the page itself scrolls`);
    const head = await page.evaluate(headOf);
    if (within === 'html' && !OWN_HEADS.includes(head.path)) {
      const expected = head.isInBar ? { title: 16, hasArrow: false } : { title: 60, hasArrow: true };
      if (head.title !== expected.title || head.hasArrow !== expected.hasArrow)
        found.push(
          `${place} ${name}: its title stands elsewhere than on other screens: ${JSON.stringify(head)}`,
        );
    }
  }
  await page.setViewportSize(SCREENS.tablet);
  return found;
}

/** Runs in the browser: an arrow leads back from every screen that the bar below doesn't hold. */
function headOf() {
  return {
    path: location.hash.slice(1),
    title: document.querySelector('main h1')!.getBoundingClientRect().left,
    hasArrow: document.querySelector('main [aria-label=Kembali]') !== null,
    isInBar: document.querySelector('nav [aria-current=page]') !== null,
  };
}
