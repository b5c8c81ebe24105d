/*
 * Measures in the browser how long reports take and how far heavy work holds up bill payments and
 * screen frames. Durations come from performance.now(), in milliseconds. Queries take their outlet
 * from the app store, so one must be chosen before a call, and the workbook export needs a
 * signed-in user too.
 */
import { reportDateRange, type PeriodPreset } from '@/lib/report-period';
import { localProfitReport } from '@/reports/profit';
import { localSalesReport } from '@/reports/sales';
import { exportReportXlsx } from '@/reports/workbooks';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { paySavedBills } from './saved-bills';

const REPORTS = { sales: localSalesReport, profit: localProfitReport };
export type TimedReport = keyof typeof REPORTS;

export async function timeReport(
  report: TimedReport,
  preset: PeriodPreset | 'year',
  times = 5,
): Promise<number[]> {
  const taken: number[] = [];
  for (let turn = 0; turn < times; turn += 1) {
    const start = performance.now();
    // Awaited one at a time, so runs of the same call never overlap and each entry times a single
    // report.
    await REPORTS[report](queryOf(preset));
    taken.push(performance.now() - start);
  }
  return taken;
}

/** Pays bills while a report of the whole year is read without a pause. */
export async function payBesideReport(times: number): Promise<number[]> {
  let isPaying = true;
  const read = async () => {
    while (isPaying) await localProfitReport(queryOf('year'));
  };
  // Not awaited yet, so reading overlaps the payments. Clearing the flag ends the loop after its
  // current report, and awaiting it then leaves no read running on return.
  const reading = read();
  const taken = await paySavedBills(times);
  isPaying = false;
  await reading;
  return taken;
}

/** The longest that the screen stood still while thousands of bills became a workbook, and as long after it. */
export async function longestFrames(): Promise<{ busy: number; quiet: number }> {
  const start = performance.now();
  const busy = await longestFrameDuring(() =>
    exportReportXlsx('penjualan', queryOf('7d'), useAuthStore.getState().currentUser!.id),
  );
  const taken = performance.now() - start;
  // Watching for the same length of time keeps the two maxima comparable, as a longer watch has
  // more chances to meet a slow frame.
  const quiet = await longestFrameDuring(() => new Promise((resolve) => setTimeout(resolve, taken)));
  return { busy, quiet };
}

async function longestFrameDuring(work: () => Promise<unknown>): Promise<number> {
  let isWorking = true;
  let longest = 0;
  const watch = async () => {
    // Work that blocks the main thread also delays the frame callback, so the block shows up as a
    // longer gap.
    for (let last = performance.now(); isWorking; last = performance.now()) {
      await new Promise(requestAnimationFrame);
      longest = Math.max(longest, performance.now() - last);
    }
  };
  const watching = watch();
  await work();
  isWorking = false;
  await watching;
  return longest;
}

/** The calendar's own year may have begun only yesterday. */
function queryOf(preset: PeriodPreset | 'year') {
  const outletId = useAppStore.getState().outlet!.id;
  if (preset !== 'year') return { outletId, ...reportDateRange(preset) };
  const { to } = reportDateRange('today');
  return { outletId, from: new Date(Date.parse(to) - 365 * 86_400_000).toISOString(), to };
}
