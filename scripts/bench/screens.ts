import type { Page } from 'playwright-core';
import { tellAnswers } from './tell';

const OPENINGS = 5;

/** Each with what stands on it as soon as it can be read. */
const SCREENS: readonly (readonly [what: string, path: string, text: string, goal: number])[] = [
  ['past orders', '/kasir/history', 'T1-2025', 300],
  ['debts of guests', '/admin/receivables', 'jatuh tempo', 300],
  ['summary of the open shift', '/shift/summary/:shift', 'Seharusnya di laci', 300],
  ['closing the shift', '/shift/close', 'Pesanan belum dibayar', 300],
  ['200 open bills', '/kasir/open-bill', 'Ibu 1', 300],
  ['100 orders in the kitchen', '/kasir/kds', 'T1-2026', 500],
  ['dashboard', '/admin/dashboard', 'Modal: Rp', 300],
  ['discounts of a month', '/admin/reports-advanced', 'Laporan dari data', 300],
];

/** From the tap until the list can be read. */
export async function benchScreens(page: Page): Promise<void> {
  const [shift] = await page.evaluate(() =>
    appDatabase.query<{ id: string }>("SELECT id FROM shifts WHERE status = 'open'"),
  );
  for (const [what, path, text, goal] of SCREENS) {
    const taken: number[] = [];
    for (let turn = 0; turn < OPENINGS; turn += 1) {
      taken.push(await timeOpening(page, path.replace(':shift', shift!.id), text));
    }
    tellAnswers(what, taken, goal);
  }
}

export function timeOpening(page: Page, path: string, text: string): Promise<number> {
  return page.evaluate(openScreen, { path, text });
}

/** Runs in the browser. */
async function openScreen({ path, text }: { path: string; text: string }): Promise<number> {
  const isShown = () => document.querySelector('main')!.textContent.includes(text);
  location.hash = '/semua-menu';
  while (isShown()) await new Promise(requestAnimationFrame);
  // As after a sale: nothing that was read before is still good.
  for (const table of ['orders', 'receivables']) {
    await appDatabase.run(`UPDATE ${table} SET notes = notes WHERE rowid = 1`);
  }
  await new Promise((resolve) => setTimeout(resolve, 300));
  const start = performance.now();
  location.hash = path;
  while (!isShown()) {
    if (performance.now() - start > 20_000) throw new Error(`${path} never shows "${text}".`);
    await new Promise(requestAnimationFrame);
  }
  // The frame that shows it has been drawn by then.
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - start;
}
