import { openApp, WITH_DATABASE, type OpenedApp } from '#test/browser/app';
import { startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';
import { fillCafe } from './long-history';
import { timePayments } from './payment';
import { timeOpening } from './screens';
import { measureStarts } from './start';
import { tellRatio } from './tell';
import { unlock } from './unlock';

const SALES_A_DAY = 150;
const MONTH = 30;
const FIVE_YEARS = 5 * 365;
const MOST = 1.5;
const TURNS = 5;
const PAYMENTS = 8;

/** Each with what stands on it as soon as it can be read. */
const SCREENS: readonly (readonly [what: string, path: string, text: string])[] = [
  ['counter', '/pos', 'Nasi Goreng'],
  ['Open Bill', '/kasir/open-bill', 'Ratna'],
  ['Riwayat', '/kasir/history', 'T1-20'],
  ['kitchen', '/kasir/kds', 'T1-20'],
  ['closing the shift', '/shift/close', 'Pesanan belum dibayar'],
  ['dashboard', '/admin/dashboard', 'Modal: Rp'],
  ['stock', '/admin/inventory', 'Beras'],
  ['members', '/admin/loyalty/members', 'Ibu Ratna'],
  ['attendance', '/admin/attendance', 'Rekap jam kerja'],
  ['audit log', '/admin/audit-log', 'halaman 1'],
  ['reports', '/admin/reports', 'Laporan dari data'],
];

/** In turn, so that both meet the same moments of a busy machine. */
type Both = readonly [years: OpenedApp, month: OpenedApp];

/** What people wait for on a café's tablet after five years, beside the same one after its first month. */
export async function benchYears(): Promise<void> {
  const server = await serveApp('.cache/bench-years');
  const opened: OpenedApp[] = [];
  try {
    for (const days of [FIVE_YEARS, MONTH]) {
      const app = await openApp(server.url + WITH_DATABASE, { hasLittleMemory: true });
      opened.push(app);
      await startBusiness(app.page);
      await app.page.evaluate(fillCafe, { days, salesADay: SALES_A_DAY });
    }
    const both = opened as unknown as Both;
    console.info(`\nafter ${FIVE_YEARS * SALES_A_DAY} sales, otherwise after ${MONTH * SALES_A_DAY}`);
    await compareStarts(both);
    await compare(both, 'PIN', async (app) => [await unlock(await app.restart())]);
    for (const [what, path, text] of SCREENS) {
      await compare(both, what, async ({ page }) => [await timeOpening(page, path, text)]);
    }
    for (const { page } of both)
      await page.evaluate(async () => (await appDatabase.cafeDay()).plugInPrinter());
    await compare(both, 'payment', ({ page }) => timePayments(page, PAYMENTS));
    for (const report of ['sales', 'profit'] as const) {
      const read = async (asked: typeof report) =>
        (await appDatabase.openReports()).timeReport(asked, '30d', 1);
      await compare(both, `${report} of a month`, ({ page }) => page.evaluate(read, report));
    }
  } finally {
    for (const app of opened) await app.close();
    await server.close();
  }
}

async function compareStarts([years, month]: Both): Promise<void> {
  const [long, short] = [await measureStarts(years), await measureStarts(month)];
  tellRatio('opening the database', [long.database], [short.database], MOST);
  tellRatio('page until the first screen', [long.screen], [short.screen], MOST);
}

async function compare(
  both: Both,
  what: string,
  measure: (app: OpenedApp) => Promise<number[]>,
): Promise<void> {
  const taken: [number[], number[]] = [[], []];
  for (let turn = 0; turn < TURNS; turn += 1) {
    for (const [place, app] of both.entries()) taken[place]!.push(...(await measure(app)));
  }
  tellRatio(what, ...taken, MOST);
}
