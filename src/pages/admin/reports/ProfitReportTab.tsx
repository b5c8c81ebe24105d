/*
 * Compares revenue with the cost of goods for one outlet and period, by day in a chart and by
 * product in a table. useTabReport supplies the answer, from which QueryView passes the report's
 * data to the figures, notices, chart and product list. The export button and the source banner
 * stand apart from that data: they take the whole answer, since they need to know its origin.
 * Sections without rows are left out instead of being drawn empty.
 */
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { partColour } from '@/components/charts/part-colour';
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { formatRupiah } from '@/lib/money/money';
import { formatPercent } from '@/lib/money/percent';
import { formatQtyUnit } from '@/lib/money/quantity';
import { formatShortAmount } from '@/lib/sales-chart';
import { formatDay, formatDayOfYear } from '@/lib/time';
import { parseProfitReport } from '@/reports/central-answers';
import { localProfitReport, type ProfitReport, type TopItemRow } from '@/reports/profit';
import { ReportExportButton } from './ReportExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { useTabReport } from './use-tab-report';

/**
 * Made once at module level. Calling lazyChart inside the component would create a new component
 * type on each render, and React would then unmount and remount the chart.
 */
const AreasChart = lazyChart(() => import('@/components/charts/AreasChart'));

/** What is left of the sales once the goods are paid for, by day and by product. */
export function ProfitReportTab({ head, period, outletId }: ReportTabProps) {
  // One object serves both the local calculation and the export, so the saved file is asked for
  // with the same outlet and days as the screen.
  const query = { outletId, ...period };
  const report = useTabReport<ProfitReport>(
    { period, outletId },
    {
      jalur: 'profit-detail',
      bentuk: 'ProfitTab',
      // Handed over as a function, so the hook decides whether and when the local calculation
      // runs.
      lokal: () => localProfitReport(query),
      peta: parseProfitReport,
    },
  );
  // An average margin of null is shown as N/A, which keeps it apart from a real margin of zero.
  // The sentence about returns appears when either the returned revenue or the returned cost
  // differs from zero, because one can change without the other. The chart needs at least one day;
  // its labels and both series are mapped from the same daily_profit array, so position 3 in each
  // belongs to the same day. The summary repeats those days as text.
  return (
    <ReportScreen
      head={head}
      action={<ReportExportButton kind="profit" answer={report.data} query={query} />}
    >
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Gross Profit', value: data.total_gross_profit }}
              others={[
                { label: 'Total HPP', value: <Amount value={data.total_hpp} size="judul" /> },
                {
                  label: 'Margin %',
                  value: data.avg_margin_pct === null ? 'N/A' : formatPercent(data.avg_margin_pct),
                },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            {data.resep_tanpa_hpp && (
              <Notice tone="awas">
                {data.resep_tanpa_hpp} menu yang terjual punya resep tetapi belum punya HPP, jadi laba di sini
                belum dikurangi biaya bahannya. Isi HPP-nya lewat Menu → Produk.
              </Notice>
            )}
            {(data.retur_pendapatan !== 0 || data.retur_hpp !== 0) && (
              <p className="text-label text-tinta-2">
                Sudah dikurangi retur di periode ini: pendapatan {formatRupiah(data.retur_pendapatan)} dan HPP
                barang yang kembali {formatRupiah(data.retur_hpp)}.
              </p>
            )}
            {data.daily_profit.length > 0 && (
              <ChartPanel
                title="Revenue vs HPP"
                summary={data.daily_profit.map(
                  ({ date, revenue, hpp }) =>
                    `${formatDay(date)}: revenue ${formatRupiah(revenue)}, HPP ${formatRupiah(hpp)}`,
                )}
              >
                <AreasChart
                  labels={data.daily_profit.map(({ date }) => formatDayOfYear(date))}
                  series={[
                    {
                      name: 'Revenue',
                      colour: partColour(2),
                      values: data.daily_profit.map(({ revenue }) => revenue),
                    },
                    { name: 'HPP', colour: partColour(0), values: data.daily_profit.map(({ hpp }) => hpp) },
                  ]}
                  say={formatRupiah}
                  sayShort={formatShortAmount}
                />
              </ChartPanel>
            )}
            {data.top_items.length > 0 && <TopItems items={data.top_items} />}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}

/**
 * Rows are keyed by name and satuan together, so one product sold in two units has two distinct
 * rows: a name of Gula with kg and with pcs gives the keys "Gula kg" and "Gula pcs". The caller
 * leaves the panel out when there are no items.
 */
function TopItems({ items }: { items: readonly TopItemRow[] }) {
  // Shared by the revenue, HPP and GP columns so that their amounts have the same size.
  const money = (value: number) => <Amount value={value} size="baris" />;
  return (
    <Panel title="Produk Teratas" flush>
      <p className="px-4 pb-2 text-label text-tinta-2">
        Barang yang diretur sudah dikurangi pada tanggal returnya, sama dengan Laba Rugi.
      </p>
      <DataTable
        label="Produk Teratas"
        rows={items}
        rowKey={({ name, satuan }) => `${name} ${satuan}`}
        columns={[
          { id: 'item', title: 'Item', cell: ({ name }) => name },
          { id: 'qty', title: 'Qty', number: true, cell: ({ qty, satuan }) => formatQtyUnit(qty, satuan) },
          { id: 'revenue', title: 'Revenue', number: true, cell: ({ revenue }) => money(revenue) },
          { id: 'hpp', title: 'HPP', number: true, wideOnly: true, cell: ({ hpp }) => money(hpp) },
          { id: 'gp', title: 'GP', number: true, cell: ({ gross_profit }) => money(gross_profit) },
          {
            id: 'margin',
            title: 'Margin',
            number: true,
            // A margin of 0 is a real value and is formatted as a percentage; the strict test for
            // null keeps it from turning into a dash.
            cell: ({ margin_pct: margin }) => (margin === null ? '—' : formatPercent(margin)),
          },
        ]}
      />
    </Panel>
  );
}
