import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { QueryView, type Reading } from '@/components/QueryView';
import { Panel } from '@/components/ui/Panel';
import { formatRupiah } from '@/lib/money/money';
import { wibDatePlusDays } from '@/lib/report-period';
import { formatDay, formatDayOfYear, wibDayStart } from '@/lib/time';
import type { ReportAnswer } from '@/reports/report-source';

export interface DayRevenue {
  date: string;
  revenue: number;
}

const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));
const TITLE = 'Penjualan 7 Hari Terakhir';
const DAYS = [-6, -5, -4, -3, -2, -1, 0];

/** The last bar is today's, also before the first sale. */
export function WeekChart({
  days,
  today,
}: {
  days: Reading<ReportAnswer<DayRevenue[]> | undefined>;
  today: string;
}) {
  return (
    <QueryView
      query={days}
      rows={1}
      loading={
        <Panel title={TITLE}>
          <div className="h-44" />
        </Panel>
      }
    >
      {({ data }) => {
        if (data.length === 0) {
          return (
            <Panel title={TITLE}>
              <p className="text-tinta-2">Belum ada data</p>
            </Panel>
          );
        }
        const points = DAYS.map((offset) => {
          const date = wibDatePlusDays(wibDayStart(today), offset);
          return { date, value: data.find((day) => day.date === date)?.revenue ?? 0 };
        });
        return (
          <ChartPanel
            title={TITLE}
            summary={points.map(({ date, value }) => `${formatDay(date)}: ${formatRupiah(value)}`)}
            tall={false}
          >
            <AmountChart
              points={points.map(({ date, value }) => ({ label: formatDayOfYear(date), value }))}
            />
          </ChartPanel>
        );
      }}
    </QueryView>
  );
}
