import { openApp, WITH_DATABASE, type OpenedApp } from '#test/browser/app';
import { openShift, startBusiness } from '#test/browser/business';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { serveApp } from '#test/browser/serve';
import { benchChange } from './change';
import { benchCounter, slowDown, SLOWDOWN } from './counter';
import { fillHistory, fillMenu, fillOpenBills, HISTORY } from './long-history';
import { benchPayment } from './payment';
import { benchReports } from './reports';
import { benchSync } from './sync';
import { benchScreens } from './screens';
import { measureStarts, type Start } from './start';
import { tellAnswers, tellRatio } from './tell';
import { benchUnlocking, unlock } from './unlock';

const SUPERIORS = 10;

/** In this order. Each finds the tablet unlocked, and leaves it so. */
const PARTS = {
  unlock: benchPins,
  screens: benchOpening,
  payment: ({ page }) => benchPayment(page),
  reports: ({ page }) => benchReports(page),
  counter: benchMenu,
  change: benchPaying,
  pull: benchPull,
} as const satisfies Record<string, (app: OpenedApp, central: CentralServer) => Promise<void>>;

export const TABLET_PARTS = ['start', ...Object.keys(PARTS)];

/** The built app in a browser, as on a tablet that has been in use for years. */
export async function benchTablet(only?: string): Promise<void> {
  const central = await startCentralServer();
  const server = await serveApp('.cache/bench', central);
  const app = await openApp(server.url + WITH_DATABASE, { hasLittleMemory: true });
  try {
    await startBusiness(app.page);
    await openShift(app.page, '100000');
    const empty = only && only !== 'start' ? null : await measureStarts(app);
    await app.page.evaluate(fillHistory, HISTORY);
    await app.page.evaluate(fillMenu, HISTORY);
    if (empty) tellStarts(empty, await measureStarts(app));
    if (only !== 'start') await unlock(await app.restart());
    for (const [part, play] of Object.entries(PARTS)) if (!only || part === only) await play(app, central);
  } finally {
    await app.close();
    await server.close();
    await central.close();
  }
}

function tellStarts(empty: Start, long: Start): void {
  console.info(`\nafter ${HISTORY.orders} orders, beside a tablet without any`);
  tellRatio('opening the database', [long.database], [empty.database], 1.5);
  tellRatio('page until the first screen', [long.screen], [empty.screen], 1.5);
  for (const [what, ms] of long.slowest) console.info(`  ${ms.toFixed(1).padStart(6)} ms  ${what}`);
}

async function benchPins(app: OpenedApp): Promise<void> {
  tellAnswers(`wrong PIN, ${SUPERIORS} superiors`, await app.page.evaluate(tryWrongPins, SUPERIORS), 300);
  await benchUnlocking(app);
}

async function benchOpening({ page }: OpenedApp): Promise<void> {
  await page.evaluate(fillOpenBills, HISTORY);
  console.info(`\nopening a screen, with ${HISTORY.orders} orders and ${HISTORY.debts} debts`);
  await benchScreens(page);
}

async function benchMenu({ page }: OpenedApp): Promise<void> {
  console.info(`\ncashier's screen, ${HISTORY.products} products, processor ${SLOWDOWN} times slower`);
  await benchCounter(page);
}

async function benchPaying({ page }: OpenedApp): Promise<void> {
  const slowed = await slowDown(page);
  await benchChange(page);
  await slowed.detach();
}

async function benchPull(app: OpenedApp, central: CentralServer): Promise<void> {
  console.info('\nwith 100,000 orders and 5,000 products at the central server');
  // A browser that starts anew has its whole speed again.
  await unlock(await app.restart());
  await benchSync(app.page, central);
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
