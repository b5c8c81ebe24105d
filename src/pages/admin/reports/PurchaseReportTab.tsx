/*
 * Shows what was bought in a period, first added up per supplier and then as a list of single
 * purchases. One report from useTabReport holds both lists and the two money totals, so the tab
 * itself adds up nothing but the number of purchases. The supplier list decides what is drawn:
 * when it is empty, a hint on where to record purchases replaces both tables. Unlike a tab with an
 * export, it hands the screen no action.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { EmptyState } from '@/components/ui/StateMessage';
import { wibDaysOf } from '@/lib/report-period';
import { formatDay } from '@/lib/time';
import { parsePurchaseReport } from '@/reports/central-answers';
import { localPurchaseReport, type PurchaseReport } from '@/reports/purchases';
import { sumOf } from '@/reports/read-in-pieces';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';
import { useTabReport } from './use-tab-report';

/** What was bought from whom, and what is still to be paid. */
export function PurchaseReportTab({ head, period, outletId }: ReportTabProps) {
  // The type argument ties the two ways to the figures together: the local calculation and the
  // parser both have to give a PurchaseReport, so the drawing below need not know which one was
  // used.
  const report = useTabReport<PurchaseReport>(
    { period, outletId },
    {
      jalur: 'purchases',
      bentuk: 'PurchaseTab',
      // wibDaysOf turns the period into separate arguments, which are spread into the call; its
      // result must keep the order that localPurchaseReport expects.
      lokal: () => localPurchaseReport(...wibDaysOf(period)),
      peta: parsePurchaseReport,
    },
  );
  // The number of purchases is the sum of po_count over the suppliers, so suppliers with 2 and 3
  // give 5. In the second table the supplier and invoice are joined after empty parts are dropped:
  // with both present a dot stands between them, and with one missing the other stands alone
  // without a stray separator. The outstanding column asks for a dash option and a warning tone,
  // which the plain value column does not.
  return (
    <ReportScreen head={head}>
      <QueryView query={report}>
        {({ data: { bySupplier, entries, total_amount, total_outstanding } }) => (
          <>
            <ReportFigures
              main={{ label: 'Total Pembelian', value: total_amount }}
              others={[
                { label: 'Belum Dibayar', value: <Amount value={total_outstanding} size="judul" /> },
                { label: 'Jumlah PO', value: sumOf(bySupplier, (row) => row.po_count) },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            {bySupplier.length === 0 ? (
              <EmptyState
                title="Belum ada pembelian di periode ini."
                message="Catat lewat Inventori Bahan Baku → Pembelian."
              />
            ) : (
              <>
                <ReportTable
                  label="Per supplier"
                  rows={bySupplier}
                  rowKey={(row) => row.supplier_id ?? ''}
                  columns={(of) => [
                    of.text('supplier', 'Supplier', (row) => row.supplier_name),
                    of.count('po', 'PO', (row) => row.po_count),
                    of.money('sisa', 'Sisa Hutang', (row) => row.outstanding, {
                      dash: true,
                      tone: 'text-awas',
                    }),
                    of.money('nilai', 'Nilai', (row) => row.total_amount),
                  ]}
                />
                <ReportTable
                  title="Daftar PO"
                  rows={entries}
                  rowKey={(row) => row.id}
                  columns={(of) => [
                    of.text('tanggal', 'Tanggal', (row) => formatDay(row.purchase_date)),
                    of.text('faktur', 'Supplier / Faktur', (row) =>
                      [row.supplier_name, row.invoice_number].filter(Boolean).join(' · '),
                    ),
                    of.count('item', 'Item', (row) => row.item_count),
                    of.money('nilai', 'Nilai', (row) => row.total_amount),
                  ]}
                />
              </>
            )}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
