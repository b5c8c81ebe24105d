import type { Page } from 'playwright-core';
import { timePayments } from './payment';
import { tellAnswers, tellRatio } from './tell';

const ROUNDS = 3;
const PAYMENTS = 8;

const REPORTS = [
  ['sales of a month', 'sales', '30d', 300],
  ['sales of a year', 'sales', 'year', 1500],
  ['profit of a month', 'profit', '30d', 300],
  ['profit of a year', 'profit', 'year', 1500],
] as const;

/** Reports over a long history, and what the guest at the counter feels of them. */
export async function benchReports(page: Page): Promise<void> {
  for (const [what, report, preset, goal] of REPORTS) {
    const read = async (asked: { report: typeof report; preset: typeof preset }) =>
      (await appDatabase.openReports()).timeReport(asked.report, asked.preset);
    tellAnswers(what, await page.evaluate(read, { report, preset }), goal);
  }
  const frames: { busy: number; quiet: number }[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    frames.push(await page.evaluate(async () => (await appDatabase.openReports()).longestFrames()));
  }
  const [beside, otherwise] = [frames.map(({ busy }) => busy), frames.map((one) => one.quiet)];
  tellRatio('longest frame beside an export', beside, otherwise, 2);

  const quiet: number[] = [];
  const busy: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    quiet.push(...(await timePayments(page, PAYMENTS)));
    busy.push(
      ...(await page.evaluate(
        async (times) => (await appDatabase.openReports()).payBesideReport(times),
        PAYMENTS,
      )),
    );
  }
  tellRatio('payment beside a report of a year', busy, quiet, 2);
}
