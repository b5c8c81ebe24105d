/*
 * Shows an outlet's sales for a period as figures, a chart over time and a split by payment
 * method. The cashier filter is settled first, from a lock or from the user's choice, and that one
 * value then goes into the central request, the local calculation and the export, so they ask for
 * the same sales. The answer is a wrapper: the banner and the export button take it whole, while
 * the panels read its inner data. SalesOverTime and Methods only shape what they are given and
 * draw nothing when they have no points or methods.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { partColour } from '@/components/charts/part-colour';
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { MethodBreakdownList } from '@/components/ShiftFigures';
import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { useHistoryPerShiftLock } from '@/components/use-history-per-shift-lock';
import { useReport } from '@/components/use-report';
import { formatRupiah } from '@/lib/money/money';
import { isPaymentKind, paymentMethodLabel } from '@/lib/money/payment-methods';
import { bucketSalesChart, placeOfToday } from '@/lib/sales-chart';
import { formatDay } from '@/lib/time';
import { parseSalesReport } from '@/reports/central-answers';
import { localSalesReport, reportCashiersQuery, type SalesReport } from '@/reports/sales';
import { ReportExportButton } from './ReportExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';

/**
 * Made once at module level, because a component type created during a render would be new each
 * time and React would remount the chart. The import sits inside a function, so the chart's code
 * is requested only when that function is called.
 */
const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));
const RingChart = lazyChart(() => import('@/components/charts/RingChart'));

/** What was sold, when, and how it was paid. */
export function SalesReportTab({ head, period, outletId }: ReportTabProps) {
  // A value in lockedTo overrides the choice, hides the select and brings up the sentence about
  // the user's own shifts.
  const { lockedTo } = useHistoryPerShiftLock(outletId);
  const [chosen, setChosen] = useState('');
  // The list depends on outlet and period, so its options can change while the chosen id stays in
  // state. That is why the choice is checked against the list below instead of being used
  // directly.
  const cashiers = useQuery(reportCashiersQuery({ outletId, ...period }));
  // While the list of another period is still coming, everybody's sales must not flash up.
  const isKnown = !cashiers.data || cashiers.data.some(({ id }) => id === chosen);
  // The lock comes first, then a choice that the loaded list contains, then null for everybody.
  // With 'a' chosen and a list of only 'b', isKnown is false and the result is null; while the
  // list is loading, 'a' is kept. An empty choice also ends as null through the ||, so '' never
  // goes out as a cashier id. The choice itself isn't cleared, so it applies again once a period
  // lists 'a'.
  const kasirId = lockedTo ?? ((isKnown && chosen) || null);
  const query = { outletId, ...period, kasirId };
  // The filter is an empty object when no cashier applies, so kasir_id is left out rather than
  // sent as null. A change to what is filtered has to be made both here and in the query object,
  // since the local calculation reads only the latter.
  const report = useReport<SalesReport>({
    jalur: 'sales-detail',
    bentuk: 'SalesTab',
    outletId,
    dari: period.from,
    sampai: period.to,
    saringan: kasirId ? { kasir_id: kasirId } : {},
    // Closes over the query of this render, so the local figures cover the same outlet, period and
    // cashier as the request above.
    lokal: () => localSalesReport(query),
    peta: parseSalesReport,
  });
  const answer = report.data;
  return (
    <ReportScreen
      head={head}
      filter={
        !lockedTo &&
        cashiers.data &&
        cashiers.data.length > 0 && (
          <SelectField
            label="Kasir"
            hideLabel
            className="tegak:w-44"
            value={kasirId ?? ''}
            onChange={setChosen}
            options={[
              { value: '', label: 'Semua kasir' },
              ...cashiers.data.map(({ id, nama }) => ({ value: id, label: nama })),
            ]}
          />
        )
      }
      action={<ReportExportButton kind="penjualan" answer={answer} query={query} />}
    >
      {lockedTo && (
        <p className="text-label text-tinta-2">
          Menampilkan penjualan dari shift Anda sendiri. Owner dan manajer melihat semua kasir.
        </p>
      )}
      <QueryView query={report}>
        {({ data }) => (
          <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-[minmax(0,5fr)_minmax(0,3fr)]">
            <div className="flex min-w-0 flex-col gap-4">
              <ReportFigures
                main={{ label: 'Total Penjualan', value: data.total_revenue }}
                others={[
                  { label: 'Transaksi', value: data.total_transactions.toLocaleString('id-ID') },
                  { label: 'Rata-rata', value: <Amount value={data.avg_order_value} size="judul" /> },
                ]}
              />
              <ReportSourceBanner hasil={answer} outletId={outletId} />
              <SalesOverTime report={data} period={period} />
            </div>
            <Methods report={data} />
          </div>
        )}
      </QueryView>
    </ReportScreen>
  );
}

/**
 * Turns the daily sales into chart points and gives the same points as text lines for the summary.
 * The bucketing picks the form from the sales and the period, and both title and shape follow it:
 * 'bulanan' gives the monthly title and bars, 'garis' the daily title and a line, anything else
 * the daily title and bars. In the summary a monthly point uses its ready label, while a daily one
 * formats its key as a day.
 */
function SalesOverTime({ report, period }: { report: SalesReport; period: ReportTabProps['period'] }) {
  const { bentuk, titik } = bucketSalesChart(report.daily_sales, period);
  // Without points there is no panel at all, so no title stands above an empty chart.
  if (titik.length === 0) return null;
  return (
    <ChartPanel
      title={bentuk === 'bulanan' ? 'Penjualan per Bulan' : 'Penjualan per Hari'}
      summary={titik.map(
        ({ kunci, label, value }) =>
          `${bentuk === 'bulanan' ? label : formatDay(kunci)}: ${formatRupiah(value)}`,
      )}
    >
      <AmountChart
        points={titik}
        shape={bentuk === 'garis' ? 'line' : 'bars'}
        strong={placeOfToday(titik.map(({ kunci }) => kunci))}
      />
    </ChartPanel>
  );
}

/**
 * Draws the ring and its list from one array. The list takes each colour from the position in that
 * array, so sorting or filtering only one of the two would part the colours from their slices. The
 * ring is hidden from screen readers, as the list beside it carries the names and amounts in text.
 */
function Methods({ report }: { report: SalesReport }) {
  const methods = Object.entries(report.by_payment_method).map(([name, value]) => ({ name, value }));
  if (methods.length === 0) return null;
  // Only methods with at least one named detail get the lower section; if none has any, the
  // section and its heading are left out. The breakdown list below still receives the full
  // rincian_metode and picks by kind, and it's drawn only where jenis passes isPaymentKind, while
  // the label and total appear either way.
  const named = report.rincian_metode.filter(({ rincian }) => rincian.length > 0);
  return (
    <Panel title="Per Metode Bayar" className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-4">
        <div aria-hidden className="mx-auto size-32 shrink-0">
          <RingChart parts={methods} />
        </div>
        <ul className="flex min-w-0 grow basis-56 flex-col gap-2 text-label">
          {methods.map(({ name, value }, index) => (
            <li key={name} className="flex flex-wrap items-center gap-x-2">
              <i aria-hidden className="size-3 rounded-bulat" style={{ background: partColour(index) }} />
              <span className="grow">{paymentMethodLabel(name)}</span>
              <Amount value={value} size="baris" className="ml-auto" />
            </li>
          ))}
        </ul>
      </div>
      {named.length > 0 && (
        <section>
          <h3 className="pb-2 text-label font-tebal">Rincian per nama metode</h3>
          <dl className="flex flex-col gap-2 text-label">
            {named.map(({ jenis, label, total }) => (
              <div key={label} className="flex flex-col gap-2">
                <div className="flex justify-between gap-4">
                  <dt>{label}</dt>
                  <dd>
                    <Amount value={total} size="baris" />
                  </dd>
                </div>
                {isPaymentKind(jenis) && (
                  <MethodBreakdownList breakdown={report.rincian_metode} kind={jenis} />
                )}
              </div>
            ))}
          </dl>
        </section>
      )}
    </Panel>
  );
}
