/*
 * Compares sales per price list and order type, one card for each pair, with an Excel export.
 * useTabReport gives the rows and their source; the cards draw the rows, the banner tells the
 * source, and the export gets both. One permission runs through the whole tab and decides whether
 * costs and margins appear in the introduction, on the cards and in the workbook. The colour of a
 * margin is worked out once per card and shared by the figures that depend on it.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Panel } from '@/components/ui/Panel';
import { formatPercent } from '@/lib/money/percent';
import { orderTypeLabel } from '@/lib/order/kasir';
import { parsePriceLevelReport } from '@/reports/central-answers';
import { localPriceLevelReport, type PriceLevelRow } from '@/reports/price-levels';
import { exportSourceOf } from '@/reports/report-source';
import { useAuthStore } from '@/stores/auth.store';
import { useHasPermission } from '@/stores/hak-akses';
import { ExportButton } from './ExportButton';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { useTabReport } from './use-tab-report';

/**
 * In percent, on the same scale as margin_pct. Both limits belong to their own band: a margin of
 * exactly 50 counts as good, one of exactly 30 as fair.
 */
const GOOD_MARGIN = 50;
const FAIR_MARGIN = 30;

/** What each price list brings, by the way in which guests order. Costs are only for those who may see profits. */
export function PriceLevelReportTab({ head, period, outletId }: ReportTabProps) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // Handed on to every place that shows costs: the text above the cards, each Level, and the
  // exporter. A new cost figure has to ask for it as well.
  const seesCosts = useHasPermission('can_view_profit_report');
  // The rows may hold the same price list several times, once for each order type. That is why the
  // cards are keyed by both; the id alone would give duplicate keys.
  const report = useTabReport<PriceLevelRow[]>(
    { period, outletId },
    {
      jalur: 'price-levels',
      bentuk: 'PriceLevelTab',
      // Must give the same row shape as parsePriceLevelReport, since the cards and the export read
      // either one without a distinction.
      lokal: () => localPriceLevelReport({ outletId, ...period }),
      peta: parsePriceLevelReport,
    },
  );
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          kinds={['excel']}
          disabled={!report.data?.data.length}
          save={async () => {
            // Fetched on the press, as the workbook code is needed only then. The exporter is
            // given the result already on the screen together with the outlet and period, and the
            // permission decides about the costs in the file too.
            const { exportPriceLevelReport } = await import('@/reports/report-exports');
            return exportPriceLevelReport(
              { outletId, ...period },
              seesCosts,
              exportSourceOf(report.data),
              userId,
            );
          }}
        />
      }
    >
      <ReportSourceBanner hasil={report.data} outletId={outletId} />
      <p className="text-label text-tinta-2">
        {seesCosts
          ? 'Bandingkan margin per harga khusus & tipe order. HPP tetap sama untuk 1 SKU; harga jual berbeda → margin berbeda.'
          : 'Bandingkan penjualan per harga khusus & tipe order.'}{' '}
        Pendapatan usaha{seesCosts && ' dan HPP'} sudah dikurangi retur pada tanggal returnya, sama dengan
        Laba Rugi.
      </p>
      <QueryView query={report}>
        {({ data }) =>
          data.length === 0 ? (
            <p>Tidak ada data pada periode ini.</p>
          ) : (
            <div className="grid gap-4 tegak:grid-cols-2 lebar:grid-cols-3">
              {data.map((row) => (
                <Level key={`${row.price_level_id} ${row.order_type}`} row={row} seesCosts={seesCosts} />
              ))}
            </div>
          )
        }
      </QueryView>
    </ReportScreen>
  );
}

/**
 * Draws one pair of price list and order type. Revenue lines are there for everyone; the margin in
 * the header and the lines for HPP and gross profit need seesCosts. The gross profit is measured
 * against sales without tax, not against net revenue, as its label says.
 */
function Level({ row, seesCosts }: { row: PriceLevelRow; seesCosts: boolean }) {
  // Keeps all amounts on the card at one size; the class is only for those that carry a colour.
  const money = (value: number, className?: string) => (
    <Amount value={value} size="baris" className={className} />
  );
  // Used for the margin and for the gross profit, so the two never show different colours on one
  // card.
  const tone = marginTone(row.margin_pct);
  return (
    <Panel>
      <header className="flex items-start justify-between gap-3 pb-2">
        <div>
          <h2 className="text-judul font-tebal">{row.price_level_name}</h2>
          <p className="text-label text-tinta-2">
            {orderTypeLabel(row.order_type)} · {row.transaction_count} transaksi
          </p>
        </div>
        {seesCosts && (
          <p className={`text-right ${tone}`}>
            <b className="block text-layar font-tebal">
              {row.margin_pct === null ? '—' : formatPercent(row.margin_pct)}
            </b>
            <span className="text-kecil">margin</span>
          </p>
        )}
      </header>
      <dl className="flex flex-col gap-1">
        <LabelValueRow label="Gross Revenue" value={money(row.gross_revenue)} />
        <LabelValueRow label="Net Revenue" value={money(row.net_revenue)} />
        <LabelValueRow label="Penjualan ex-Pajak" value={money(row.net_sales_ex_tax)} />
        {seesCosts && (
          <>
            <LabelValueRow label="HPP" value={money(row.hpp, 'text-bahaya')} />
            <LabelValueRow label="Gross Profit (ex-Pajak − HPP)" value={money(row.gross_profit, tone)} />
          </>
        )}
      </dl>
    </Panel>
  );
}

/**
 * From the top down: 62 is good, 49.9 and 30 are fair, 29.9 and anything negative are bad. Null
 * means there is no margin to judge and has to be caught first, because in a comparison JavaScript
 * treats null as 0, which would put it among the bad ones instead of in the muted tone.
 */
function marginTone(margin: number | null): string {
  if (margin === null) return 'text-tinta-2';
  return margin >= GOOD_MARGIN ? 'text-baik' : margin >= FAIR_MARGIN ? 'text-awas' : 'text-bahaya';
}
