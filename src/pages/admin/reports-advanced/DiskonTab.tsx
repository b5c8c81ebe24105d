/*
 * Shows how much discount was given, split by where it came from. The report is a flat list with a
 * row for each pair of source and type. The headline adds up all rows, the shares add up those of
 * one source, and the table keeps the pairs apart, so the three views rest on the same numbers.
 */
import { SharesPanel } from '@/components/charts/SharesPanel';
import { Amount } from '@/components/ui/Amount';
import { groupBy } from '@/lib/group-by';
import { promoTypeLabel } from '@/pages/admin/promo/promo-types';
import { ReportFigures } from '@/pages/admin/reports/ReportFigures';
import { ReportTable } from '@/pages/admin/reports/ReportTable';
import { useTabReport } from '@/pages/admin/reports/use-tab-report';
import { parseDiscountReport } from '@/reports/central-answers';
import { localDiscountReport, type DiscountRow, type DiscountSource } from '@/reports/discounts';
import { Analysis, type AnalysisProps } from './Analysis';

/**
 * Typed by DiscountSource, so a source added to that type will not compile until it has a label
 * here.
 */
const DISCOUNT_SOURCE_LABELS: Readonly<Record<DiscountSource, string>> = {
  promo: 'Promo Otomatis',
  voucher: 'Voucher',
  manual: 'Diskon Manual',
  loyalty: 'Diskon Member',
};

/** Who gave how much away: promotions, vouchers, the cashiers or the members' programme. */
export function DiskonTab({ outletId, period }: AnalysisProps) {
  // The rows of one source may differ in type. Promo rows of 20,000 and 5,000 make one share of
  // 25,000 but stay two lines in the table, whose key therefore joins source and type.
  const report = useTabReport<DiscountRow[]>(
    { outletId, period },
    {
      jalur: 'discounts',
      bentuk: 'DiskonTab',
      lokal: () => localDiscountReport({ outletId, ...period }),
      peta: parseDiscountReport,
    },
  );
  return (
    <Analysis
      report={report}
      outletId={outletId}
      isEmpty={(rows) => rows.length === 0}
      figures={(rows) => <ReportFigures main={{ label: 'Total Diskon', value: sumOf(rows) }} others={[]} />}
    >
      {(rows) => (
        <>
          <SharesPanel
            title="Proporsi per Sumber"
            parts={[...groupBy(rows, ({ sumber }) => sumber)].map(([source, own]) => ({
              name: sourceLabel(source),
              value: sumOf(own),
            }))}
            worth={(value) => <Amount value={value} size="baris" />}
          />
          <ReportTable
            label="Diskon per sumber"
            rows={rows}
            rowKey={({ sumber, tipe }) => `${sumber} ${tipe}`}
            columns={(of) => [
              of.text('sumber', 'Sumber', (row) => sourceLabel(row.sumber)),
              of.text('tipe', 'Tipe', (row) => typeLabel(row.tipe)),
              of.count('jumlah', 'Jml', (row) => row.jumlah),
              of.money('total', 'Total', (row) => row.total_diskon),
            ]}
          />
        </>
      )}
    </Analysis>
  );
}

/**
 * Serves the headline with all rows and each share with its own; no rows give 0.
 */
function sumOf(rows: readonly DiscountRow[]): number {
  return rows.reduce((sum, { total_diskon: total }) => sum + total, 0);
}

/** The server may know more sources than this tablet. */
function sourceLabel(source: string): string {
  // The cast only satisfies the compiler. At run time the lookup can still miss, and the source's
  // own name is then shown.
  return DISCOUNT_SOURCE_LABELS[source as DiscountSource] ?? source;
}

/**
 * The loyalty discount is not among the promotion types, so promoTypeLabel would show its raw
 * name. It gets its label here, and the rest goes on to that function.
 */
function typeLabel(type: string): string {
  return type === 'discount_loyalty' ? 'Member & Poin' : promoTypeLabel(type);
}
