/*
 * Shows how the money cashiers received shrinks to net profit for one outlet and period. The tab
 * gives useTabReport a local calculation and a parser, and QueryView hands the resulting report to
 * the parts below. Figures, steps, sales details and discounts are all drawn from that one report,
 * so they agree with each other. The returned-tax note and the export get the surrounding answer
 * as well, because they depend on where the figures came from.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import { formatPercent } from '@/lib/money/percent';
import { parseProfitLossReport } from '@/reports/central-answers';
import { localProfitLoss, profitLossRows, type ProfitLossReport } from '@/reports/profit-loss';
import { exportSourceOf } from '@/reports/report-source';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';
import { ProfitSteps } from './ProfitSteps';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReturnedTax } from './ReturnedTax';
import { useTabReport } from './use-tab-report';

/**
 * The satisfies clause makes a key that is not a field of ProfitLossReport a compile error, while
 * as const keeps each key literal so that report[key] can be used as a number. The order here is
 * the order of the bars.
 */
const SOURCES = [
  ['total_discount_promo', 'Promo'],
  ['total_discount_voucher', 'Voucher'],
  ['total_discount_manual', 'Manual (kasir)'],
  ['total_discount_loyalty', 'Member & Poin'],
] as const satisfies readonly (readonly [keyof ProfitLossReport, string])[];

/** From the money that cashiers received to what really remains. */
export function ProfitLossReportTab({ head, period, outletId }: ReportTabProps) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const report = useTabReport<ProfitLossReport>(
    { period, outletId },
    {
      jalur: 'neraca',
      bentuk: 'NeracaTab',
      // The period is spread into the query, so the local calculation gets the same outlet and
      // days as the export and the returned-tax note further down.
      lokal: () => localProfitLoss({ outletId, ...period }),
      peta: parseProfitLossReport,
    },
  );
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          kinds={['excel']}
          disabled={!report.data}
          save={async () => {
            // The export module is loaded on the click, which keeps it out of the tab's first
            // load. The button stays disabled until there is an answer, so exportSourceOf has one
            // to read here.
            const { exportProfitLoss } = await import('@/reports/report-exports');
            return exportProfitLoss({ outletId, ...period }, exportSourceOf(report.data), userId);
          }}
        />
      }
    >
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Laba Bersih', value: data.net_profit_after_expense }}
              others={[
                { label: 'Net Revenue', value: <Amount value={data.net_revenue} size="judul" /> },
                { label: 'HPP Total', value: <Amount value={data.hpp} size="judul" /> },
                { label: 'Margin Bersih', value: netMargin(data) },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-2">
              <ProfitSteps
                report={data}
                taxNote={<ReturnedTax answer={report.data} query={{ outletId, ...period }} />}
              />
              <div className="flex min-w-0 flex-col gap-4">
                <SalesDetails report={data} />
                {data.total_discount > 0 && <Discounts report={data} />}
              </div>
            </div>
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}

function netMargin({
  net_profit_after_expense: profit,
  business_revenue: revenue,
}: ProfitLossReport): string {
  // Works to one decimal: a profit of 1,234 on revenue of 10,000 gives 123.4, rounded to 123, then
  // 12.3. Zero or negative revenue gives a dash, which avoids dividing by zero and a margin with a
  // misleading sign. A loss on positive revenue still gives a negative percentage.
  return revenue > 0 ? formatPercent(Math.round((profit / revenue) * 1000) / 10) : '—';
}

function SalesDetails({ report }: { report: ProfitLossReport }) {
  // Keyed by the row's jenis, so a new kind of row needs an entry here. Rows of kind info also
  // lose their minus sign below, while the other kinds keep theirs.
  const looks = {
    jumlah: '',
    rinci: 'pl-4 text-tinta-2',
    hasil: 'border-t border-garis-kuat pt-1.5 font-tebal',
    info: 'text-kecil text-tinta-2',
  };
  return (
    <Panel title="Rincian Penjualan">
      <dl className="flex flex-col gap-1.5 text-label">
        {profitLossRows(report).map(({ kunci, jenis, label, nilai }) => (
          <div key={kunci} className={`flex justify-between gap-4 ${looks[jenis]}`}>
            <dt>{label.trim()}</dt>
            <dd>
              <Amount value={jenis === 'info' ? Math.abs(nilai) : nilai} size="baris" />
            </dd>
          </div>
        ))}
      </dl>
    </Panel>
  );
}

/**
 * Divides by total_discount, so the caller must render it only when that total is above zero.
 */
function Discounts({ report }: { report: ProfitLossReport }) {
  return (
    <Panel title="Komposisi Diskon" className="flex flex-col gap-3">
      {SOURCES.map(([key, label]) => {
        // 2,500 out of 10,000 gives 25, used for both the text and the bar's width. Each share is
        // rounded by itself, so they need not add up to 100: three equal parts show 33 each. A
        // source without a positive amount gets no row.
        const share = Math.round((report[key] / report.total_discount) * 100);
        return (
          report[key] > 0 && (
            <div key={key} className="text-label">
              <p className="flex justify-between">
                {label}
                <span>
                  <Amount value={report[key]} size="baris" /> ({share}%)
                </span>
              </p>
              <div className="mt-1 h-2 rounded-tanda bg-baki">
                <div className="h-full rounded-tanda bg-golongan-2" style={{ width: `${share}%` }} />
              </div>
            </div>
          )
        );
      })}
    </Panel>
  );
}
