/*
 * Shows gross profit and margin for the period, day by day, from the costs recorded with the
 * sales. It reads the local history through its own query rather than through the frame that the
 * other tabs use, and so draws its own figures, warnings and empty message. The warnings stand
 * above the chart and table because they tell how far the margins can be relied on. Everything on
 * the screen comes from the one history that was found.
 */
import { useQuery } from '@tanstack/react-query';
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Notice } from '@/components/ui/Notice';
import { EmptyState } from '@/components/ui/StateMessage';
import { formatRupiah } from '@/lib/money/money';
import { formatPercent } from '@/lib/money/percent';
import { formatDay, formatDayOfYear } from '@/lib/time';
import { ReportFigures } from '@/pages/admin/reports/ReportFigures';
import { ReportTable } from '@/pages/admin/reports/ReportTable';
import { localCogsHistory, type CogsHistory } from '@/reports/cogs-history';
import { NOTHING, type AnalysisProps } from './Analysis';

const AreasChart = lazyChart(() => import('@/components/charts/AreasChart'));
/**
 * How many dishes without a cost are named before the rest are merely counted.
 */
const NAMED = 5;
/**
 * Both limits are percentages and belong to the better side: exactly 50 is still good and exactly
 * 30 still fair.
 */
const GOOD_MARGIN = 50;
const FAIR_MARGIN = 30;

/** What was left of each day's sales at the costs of that day. Only this tablet knows them. */
export function HppHistorisTab({ outletId, period }: AnalysisProps) {
  // The key holds the outlet and both ends of the period, so each combination has its own cached
  // answer. If the function comes to read something more, that belongs in the key as well, or an
  // old answer would be shown for it.
  const history = useQuery({
    queryKey: ['adv-hpp', outletId, period.from, period.to],
    // Not run until an outlet is known; enabled holds it back while the id is empty.
    queryFn: () => localCogsHistory({ outletId, ...period }),
    enabled: outletId !== '',
  });
  // Without rows only the empty message appears. Otherwise the two warnings are decided
  // separately, so both can stand at once: one about lines without a cost, the other about a
  // period in which no cost was stored at the time of sale.
  return (
    <QueryView query={history}>
      {(found) =>
        found.rows.length === 0 ? (
          <EmptyState message={NOTHING} />
        ) : (
          <>
            <ReportFigures
              main={{ label: 'Gross Profit', value: found.totalGrossProfit }}
              others={[
                { label: 'Total Pendapatan', value: <Amount value={found.totalRevenue} size="judul" /> },
                { label: 'Total HPP', value: <Amount value={found.totalCogs} size="judul" /> },
                { label: 'Rata-rata Margin', value: formatPercent(found.avgMarginPct) },
              ]}
            />
            {found.barisTanpaHpp > 0 && <MissingCosts history={found} />}
            {!found.hasSnapshotData && (
              <Notice tone="awas">
                Nota di rentang ini belum menyimpan HPP saat dijual. HPP-nya dihitung Rp 0 dan omzetnya tampil
                sebagai omzet tanpa HPP.
              </Notice>
            )}
            <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-2">
              <ChartPanel
                title="Margin Kotor Harian (%)"
                tall={false}
                summary={found.rows.map(
                  ({ date, margin_pct: margin }) => `${formatDay(date)}: ${formatPercent(margin)}`,
                )}
              >
                <AreasChart
                  labels={found.rows.map(({ date }) => formatDayOfYear(date))}
                  series={[
                    {
                      name: 'Margin',
                      colour: 'var(--color-baik)',
                      values: found.rows.map(({ margin_pct: margin }) => margin),
                    },
                  ]}
                  say={formatPercent}
                  sayShort={formatPercent}
                />
              </ChartPanel>
              <Days rows={found.rows} />
            </div>
          </>
        )
      }
    </QueryView>
  );
}

/**
 * Warns that lines without a cost count wholly as profit. A sale of 100,000 with no cost adds all
 * of it to the gross profit, which pushes the margin up.
 */
function MissingCosts({ history }: { history: CogsHistory }) {
  // The list takes the dishes in the order they arrive. With 8 of them, 5 are named and the last
  // item says that 3 more remain; with 5 or fewer that item is absent.
  const { barisTanpaHpp: lines, omzetTanpaHpp: worth, menuTanpaHpp: dishes } = history;
  return (
    <Notice tone="awas">
      <b className="font-tebal">Margin di bawah ini lebih besar daripada yang sebenarnya</b>
      <p>
        {lines} baris penjualan senilai {formatRupiah(worth)} belum punya HPP, jadi seluruhnya terhitung
        untung. Isi HPP-nya lewat Menu → Produk.
      </p>
      <ul className="flex flex-wrap gap-x-4 font-biasa">
        {dishes.slice(0, NAMED).map(({ nama, omzet }) => (
          <li key={nama}>
            {nama}: {formatRupiah(omzet)}
          </li>
        ))}
        {dishes.length > NAMED && <li>dan {dishes.length - NAMED} menu lain</li>}
      </ul>
    </Notice>
  );
}

/**
 * A "~" after the day marks a row whose uses_snapshot is not set.
 */
function Days({ rows }: Pick<CogsHistory, 'rows'>) {
  return (
    <ReportTable
      label="Margin per hari"
      rows={rows}
      rowKey={({ date }) => date}
      columns={(of) => [
        of.text('tanggal', 'Tanggal', (row) => `${formatDay(row.date)}${row.uses_snapshot ? '' : ' ~'}`),
        of.money('pendapatan', 'Pendapatan', (row) => row.revenue),
        of.money('hpp', 'HPP', (row) => row.cogs),
        {
          id: 'margin',
          title: 'Margin',
          number: true,
          // This column is written out by hand because its cell is coloured by the margin.
          cell: ({ margin_pct: margin }) => <b className={toneOf(margin)}>{formatPercent(margin)}</b>,
        },
      ]}
    />
  );
}

/**
 * The higher limit must be tested first, or a margin of 60 would already pass as fair. So 50 is
 * good, 49.9 and 30 are fair, and 29.9 or a loss is bad.
 */
function toneOf(margin: number): string {
  return margin >= GOOD_MARGIN ? 'text-baik' : margin >= FAIR_MARGIN ? 'text-awas' : 'text-bahaya';
}
