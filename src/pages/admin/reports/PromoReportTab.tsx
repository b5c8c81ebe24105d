/*
 * Lists the promotions used in a period with how often each was used and how much discount it
 * gave. useTabReport delivers the rows, from central or local figures, and the totals at the top
 * are added up here from those same rows, so they match the table below. An empty list still shows
 * its totals, as zero, with a short message in place of the table. Saving goes its own way: it
 * asks an export function for the outlet and period and passes along the source of the answer on
 * screen.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { Panel } from '@/components/ui/Panel';
import { promoTypeLabel } from '@/pages/admin/promo/promo-types';
import { parsePromoReport } from '@/reports/central-answers';
import { localPromoReport } from '@/reports/discounts';
import { exportSourceOf } from '@/reports/report-source';
import type { PromoUsage } from '@/services/customers/promo.service';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { useTabReport } from './use-tab-report';

/** What each promotion has given away. */
export function PromoReportTab({ head, period, outletId }: ReportTabProps) {
  // Falls back to an empty string when nobody is signed in, because the export is called with a
  // string.
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // The answer's data is a plain array with one entry per promotion, not an object with totals,
  // which is why both sums are made while rendering.
  const report = useTabReport<PromoUsage[]>(
    { period, outletId },
    {
      jalur: 'promo',
      bentuk: 'PromoTab',
      // Receives the same outlet and period that the hook is given above, so local figures cover
      // what was asked for.
      lokal: () => localPromoReport({ outletId, ...period }),
      peta: parsePromoReport,
    },
  );
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          save={async (kind) => {
            // Loaded when the user saves, so opening the tab does not fetch the export code.
            const { exportPromoCsv, exportPromoXlsx } = await import('@/reports/report-exports');
            // Anything other than csv is saved as a workbook.
            const save = kind === 'csv' ? exportPromoCsv : exportPromoXlsx;
            return save({ outletId, ...period }, exportSourceOf(report.data), userId);
          }}
        />
      }
    >
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{
                label: 'Total Diskon Diberikan',
                value: data.reduce((sum, row) => sum + row.total_discount_amount, 0),
              }}
              others={[
                { label: 'Jumlah Promo Dipakai', value: data.reduce((sum, row) => sum + row.usage_count, 0) },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            <Panel flush>
              {data.length === 0 ? (
                <p className="px-4 py-3 text-tinta-2">Tidak ada data promo</p>
              ) : (
                <DataTable
                  label="Promo"
                  rows={data}
                  rowKey={({ promotion_id: id }) => id ?? ''}
                  columns={[
                    { id: 'nama', title: 'Nama Promo', cell: (row) => row.promotion_name ?? '(tanpa nama)' },
                    { id: 'tipe', title: 'Tipe', cell: (row) => promoTypeLabel(row.promotion_type) || '—' },
                    { id: 'pakai', title: 'Pemakaian', number: true, cell: (row) => row.usage_count },
                    {
                      id: 'diskon',
                      title: 'Total Diskon',
                      number: true,
                      // The sum of this column is the main figure: rows of 5,000 and 7,500 give
                      // 12,500 at the top.
                      cell: (row) => <Amount value={row.total_discount_amount} size="baris" />,
                    },
                  ]}
                />
              )}
            </Panel>
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
