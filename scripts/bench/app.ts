import type { CDPSession, Page } from 'playwright-core';
import { openApp, WITH_DATABASE, type OpenedApp } from '#test/browser/app';
import { openShift, OWNER_PIN, startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';

const ORDERS = 100_000;
const PRODUCTS = 1000;
const STARTS = 5;
const SUPERIORS = 10;
const TAPS = 100;
const FINGER_DOWN_MS = 70;
/** How many times slower than this machine the cashier's tablet is taken to be. */
const SLOWDOWN = 4;

/** Starting the app with a long history, and the cashier's screen with a long menu. */
export async function benchApp(): Promise<void> {
  const server = await serveApp('.cache/bench');
  const app = await openApp(server.url + WITH_DATABASE);
  try {
    await startBusiness(app.page);
    await openShift(app.page, '100000');
    const empty = await measureStarts(app);
    await app.page.evaluate(fillHistory, ORDERS);
    await app.page.evaluate(fillMenu, PRODUCTS);
    const long = await measureStarts(app);
    console.info(`\nafter ${ORDERS} orders, beside a tablet without any`);
    tellRatio('opening the database', long.database, empty.database);
    tellRatio('page until the first screen', long.screen, empty.screen);
    for (const [what, ms] of long.slowest) console.info(`  ${ms.toFixed(1).padStart(6)} ms  ${what}`);

    tellAnswers(`wrong PIN, ${SUPERIORS} superiors`, await app.page.evaluate(tryWrongPins, SUPERIORS), 300);

    console.info(`\ncashier's screen, ${PRODUCTS} products, processor ${SLOWDOWN} times slower`);
    await benchCounter(app.page);
  } finally {
    await app.close();
    await server.close();
  }
}

interface Start {
  /** From opening the file to the end of the last migration. */
  database: number;
  screen: number;
  slowest: [string, number][];
}

async function measureStarts(app: OpenedApp): Promise<Start> {
  const starts: Start[] = [];
  const page = await app.restart();
  await page.addInitScript(timeWorkerCalls);
  for (let turn = 0; turn < STARTS; turn += 1) {
    await page.reload({ waitUntil: 'commit' });
    const shown = await page.waitForFunction(
      () => document.body?.textContent.includes('Masukkan PIN') && performance.now(),
    );
    const screen = Number(await shown.jsonValue());
    const calls = await page.evaluate(() => workerCalls.filter(({ end }) => end > 0));
    const migrated = calls.find(({ what }) => what.startsWith('commitTransaction'))!;
    const slowest = calls.map(({ what, start, end }) => [what, end - start] as [string, number]);
    starts.push({
      database: migrated.end - calls[0]!.start,
      screen,
      slowest: slowest.toSorted((a, b) => b[1] - a[1]).slice(0, 5),
    });
  }
  return starts.toSorted((a, b) => a.screen - b.screen)[Math.floor(STARTS / 2)]!;
}

function tellRatio(what: string, long: number, empty: number): void {
  console.info(
    `${what.padEnd(28)} ${long.toFixed(0).padStart(6)} ms  ${empty.toFixed(0).padStart(6)} ms  ${(long / empty).toFixed(2)} ×`,
  );
}

async function benchCounter(page: Page): Promise<void> {
  // Without a mouse, like a tablet: the browser would look after every change what lies under it.
  for (const key of OWNER_PIN) {
    await page.getByRole('button', { name: key, exact: true }).last().dispatchEvent('click');
  }
  await page.getByText('Masukkan PIN').waitFor({ state: 'detached' });
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByText('Produk 0001').waitFor();
  const slowed = await page.context().newCDPSession(page);
  await slowed.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });

  tellAnswers('tap until the line is drawn', await timeTaps(page, slowed), 50);

  await page.evaluate(watchAnswers, { event: 'keydown', answer: '[data-gulir]' });
  const search = page.getByLabel('Cari menu');
  for (const word of ['produk 07', 'kopi', '99']) {
    for (const key of word) {
      await search.press(key);
      await page.waitForTimeout(150);
    }
    await search.fill('');
    await page.waitForTimeout(300);
  }
  tellAnswers('key until the menu is drawn', await page.evaluate(() => answers), 100);

  const frames = page.evaluate(timeFrames, 3000);
  await page.locator('[data-menu]').first().hover();
  for (let turn = 0; turn < 100; turn += 1) {
    await page.mouse.wheel(0, 150);
    await page.waitForTimeout(20);
  }
  tellAnswers('frame while scrolling', await frames, 34);

  for (let turn = 0; turn < 60; turn += 1) {
    await page.mouse.wheel(0, 800);
    await page.waitForTimeout(30);
  }
  tellAnswers('tap far down the menu', await timeTaps(page, slowed), 50);
}

/** From the moment the finger leaves the product. */
async function timeTaps(page: Page, session: CDPSession): Promise<number[]> {
  const { height } = page.viewportSize()!;
  await page.waitForTimeout(500);
  const boxes = await page
    .locator('[data-menu]')
    .evaluateAll((cards) => cards.map((card) => card.getBoundingClientRect().toJSON() as DOMRect));
  const places = boxes.filter(({ y }) => y > 180 && y + 80 < height - 120);
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await page.evaluate(watchAnswers, { event: 'pointerup', answer: '[aria-label="Keranjang"]' });
  for (let tap = 0; tap < TAPS; tap += 1) {
    const { x, y } = places[tap % places.length]!;
    const touchPoints = [{ x: x + 40, y: y + 40 }];
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
    await page.waitForTimeout(FINGER_DOWN_MS);
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await page.waitForTimeout(200);
  }
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: false });
  return page.evaluate(() => answers);
}

function tellAnswers(what: string, taken: number[], limit: number): void {
  const sorted = taken.toSorted((a, b) => a - b);
  const at = (share: number) => sorted[Math.ceil(sorted.length * share) - 1]!.toFixed(0).padStart(6);
  console.info(`${what.padEnd(28)} ${at(0.5)} ms  95 of 100 within ${at(0.95)} ms (wanted: ${limit} ms)`);
}

declare global {
  /** What the page has asked of its workers so far. */
  var workerCalls: { what: string; start: number; end: number }[];
  /** From touch or key to the drawn answer, in the order in which they came. */
  var answers: number[];
}

/** Runs in the browser before the app: notes every call to the database and the hashing worker. */
function timeWorkerCalls(): void {
  const calls: typeof workerCalls = (globalThis.workerCalls = []);
  type Call = { id: number; operation?: string; args?: unknown[] };
  globalThis.Worker = class extends Worker {
    override postMessage(message: Call): void {
      const first = [message.args?.[0]].flat()[0] as string | { statement: string } | undefined;
      const text = typeof first === 'object' ? first.statement : String(first ?? '');
      const what = `${message.operation} ${text.replace(/\s+/g, ' ').slice(0, 90)}`;
      const call = { what, start: performance.now(), end: 0 };
      calls.push(call);
      const onAnswer = ({ data }: MessageEvent<{ id: number }>) => {
        if (data.id !== message.id) return;
        call.end = performance.now();
        this.removeEventListener('message', onAnswer);
      };
      this.addEventListener('message', onAnswer);
      super.postMessage(message);
    }
  };
}

/** Runs in the browser: times from each event to the frame that draws a change of the given part. */
function watchAnswers({ event, answer }: { event: string; answer: string }): void {
  const taken: number[] = (globalThis.answers = []);
  let begun: number | null = null;
  document.addEventListener(event, ({ timeStamp }) => (begun = timeStamp), { capture: true });
  new MutationObserver(() => {
    const start = begun;
    if (start === null) return;
    begun = null;
    // Before anything that the app does next.
    const drawn = () =>
      scheduler.postTask(() => taken.push(performance.now() - start), { priority: 'user-blocking' });
    requestAnimationFrame(() => void drawn());
  }).observe(document.querySelector(answer)!, { subtree: true, childList: true, characterData: true });
}

/** Runs in the browser. */
async function timeFrames(duration: number): Promise<number[]> {
  const times: number[] = [];
  const end = performance.now() + duration;
  while (performance.now() < end) times.push(await new Promise(requestAnimationFrame));
  return times.slice(1).map((time, place) => time - times[place]!);
}

/** Runs in the browser: how long each refusal takes. */
async function tryWrongPins(superiors: number): Promise<number[]> {
  const { approveWithPin, run } = appDatabase;
  await run(
    `WITH RECURSIVE urutan (n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM urutan WHERE n < ?)
     INSERT INTO users (id, name, role, pin_hash, is_active)
       SELECT 'atasan-' || n, 'Atasan ' || n, 'manager', (SELECT pin_hash FROM users WHERE role = 'owner'), 1 FROM urutan`,
    [superiors],
  );
  const taken: number[] = [];
  for (let turn = 0; turn < 20; turn += 1) {
    const start = performance.now();
    await approveWithPin('111222');
    taken.push(performance.now() - start);
    await run(`DELETE FROM app_settings WHERE key LIKE 'rem_percobaan:%'`);
  }
  return taken;
}

/** Runs in the browser: a history of years, with the lines and the notes that belong to it. */
async function fillHistory(orders: number): Promise<void> {
  const { execute, tuntaskanWal } = appDatabase;
  const each = `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${orders})`;
  const time = `strftime('%Y-%m-%dT%H:%M:%fZ', '2025-01-01', '+' || (n * 5) || ' minutes')`;
  await execute(`
    ${each} INSERT INTO orders (id, local_order_number, outlet_id, order_type, subtotal, total, status, created_at, is_dirty)
      SELECT 'lama-' || n, 'T1-20250101-' || n, (SELECT id FROM outlets), 'takeaway', 10000, 10000, 'paid', ${time}, 0 FROM urutan;
    ${each} INSERT INTO order_items (id, order_id, menu_item_id, name, unit_price, quantity, subtotal, created_at)
      SELECT 'lama-' || n, 'lama-' || n, (SELECT id FROM menu_items WHERE is_bundle = 0), 'Kopi', 10000, 1, 10000, ${time} FROM urutan;
    ${each} INSERT INTO audit_log (id, action, category, target_id, created_at)
      SELECT 'lama-' || n, 'order_created', 'order', 'lama-' || n, ${time} FROM urutan;`);
  // A history grown day by day leaves no log of its size behind.
  await tuntaskanWal();
}

/** Runs in the browser. */
async function fillMenu(products: number): Promise<void> {
  await appDatabase.run(
    `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ?)
     INSERT INTO menu_items (id, category_id, name, base_price, is_active, is_available, sort_order)
       SELECT 'produk-' || n, (SELECT id FROM menu_categories), printf('Produk %04d', n),
         10000 + n, 1, 1, n - 10000 FROM urutan`,
    [products],
  );
}
