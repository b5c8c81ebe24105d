/*
 * Shows through which channels guests ordered and how the transactions spread over the hours of
 * the day. One report carries both lists, and either may be empty without the other. The busiest
 * hour is picked by one helper for both the headline and the chart, so the two agree. Hours and
 * counts pass through small formatters that the panels share.
 */
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { SharesPanel } from '@/components/charts/SharesPanel';
import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import { formatRupiah } from '@/lib/money/money';
import { orderTypeLabel } from '@/lib/order/kasir';
import { ReportFigures } from '@/pages/admin/reports/ReportFigures';
import { ReportTable } from '@/pages/admin/reports/ReportTable';
import { useTabReport } from '@/pages/admin/reports/use-tab-report';
import { parseChannelReport } from '@/reports/central-answers';
import { localChannelReport, type ChannelReport } from '@/reports/channels';
import { Analysis, type AnalysisProps } from './Analysis';

const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));

/** How guests order, and when the counter is busy. */
export function ChannelTab({ outletId, period }: AnalysisProps) {
  const report = useTabReport<ChannelReport>(
    { outletId, period },
    {
      jalur: 'channels',
      bentuk: 'ChannelTab',
      // Both this and peta yield a ChannelReport, so the drawing below does not depend on which of
      // them supplied it.
      lokal: () => localChannelReport({ outletId, ...period }),
      peta: parseChannelReport,
    },
  );
  return (
    <Analysis
      report={report}
      outletId={outletId}
      isEmpty={({ channels, hourly }) => channels.length === 0 && hourly.length === 0}
      figures={({ hourly }) => <BusyHour hourly={hourly} />}
    >
      {({ channels, hourly }) => (
        <>
          <div className="flex min-w-0 flex-col gap-4">
            {channels.length === 0 ? (
              <Panel title="Distribusi Channel">Tidak ada data channel</Panel>
            ) : (
              <SharesPanel
                title="Distribusi Channel"
                parts={channels.map(({ order_type: type, cnt }) => ({
                  name: orderTypeLabel(type),
                  value: cnt,
                }))}
                worth={transactions}
              />
            )}
            <ReportTable
              label="Channel"
              rows={channels}
              rowKey={({ order_type: type }) => type}
              columns={(of) => [
                of.text('channel', 'Channel', (row) => orderTypeLabel(row.order_type)),
                of.count('transaksi', 'Transaksi', (row) => row.cnt),
                of.money('pendapatan', 'Pendapatan', (row) => row.revenue),
              ]}
            />
          </div>
          <Hours hourly={hourly} />
        </>
      )}
    </Analysis>
  );
}

function BusyHour({ hourly }: Pick<ChannelReport, 'hourly'>) {
  // Undefined when there are no hours at all, which can happen while channels has rows; the
  // headline is then left out.
  const busiest = busiestOf(hourly);
  if (!busiest) return null;
  const { hour, cnt, revenue } = busiest;
  return (
    <ReportFigures
      main={{ label: 'Jam Ramai', value: `${clock(hour)} – ${clock(hour + 1)}` }}
      others={[
        { label: 'Transaksi', value: count(cnt) },
        { label: 'Pendapatan', value: <Amount value={revenue} size="judul" /> },
      ]}
    />
  );
}

function Hours({ hourly }: Pick<ChannelReport, 'hourly'>) {
  // The report may lack hours, but the chart needs all 24, so a missing one counts as 0. Place and
  // hour are the same number here, which is why the busiest hour can be passed to the chart as the
  // strong point.
  const points = Array.from({ length: 24 }, (_, hour) => ({
    label: clock(hour),
    value: hourly.find((row) => row.hour === hour)?.cnt ?? 0,
  }));
  return (
    <ChartPanel
      title="Aktivitas per Jam (WIB)"
      tall={false}
      summary={hourly.map(
        ({ hour, cnt, revenue }) => `Jam ${clock(hour)}: ${transactions(cnt)}, ${formatRupiah(revenue)}`,
      )}
    >
      <AmountChart points={points} strong={busiestOf(hourly)?.hour} say={transactions} />
    </ChartPanel>
  );
}

/** The earliest of those that are equally busy. */
function busiestOf(hourly: ChannelReport['hourly']) {
  // The sort is stable, so the earliest wins only as long as the rows arrive in order of hour:
  // counts of 4, 9 and 9 at 10, 11 and 12 give 11. toSorted works on a copy and leaves the query's
  // data in its order, and an empty list gives undefined.
  return hourly.toSorted((a, b) => b.cnt - a.cnt)[0];
}

/**
 * Hour 9 becomes "09.00". The end of the busiest hour is asked for as hour + 1, so 23 is shown as
 * "23.00 – 24.00".
 */
function clock(hour: number): string {
  return `${String(hour).padStart(2, '0')}.00`;
}

/**
 * Indonesian grouping puts a dot between thousands: 1500 becomes "1.500".
 */
function count(value: number): string {
  return value.toLocaleString('id-ID');
}

function transactions(value: number): string {
  return `${count(value)} transaksi`;
}
