/*
 * Shows the sales that were voided, cancelled or refunded: their total, their split by status and
 * the reasons given. The totals come ready from the report and are not added up here. The lists by
 * status and by reason are drawn independently of each other, so one can be empty while the other
 * has rows.
 */
import { SharesPanel } from '@/components/charts/SharesPanel';
import { Amount } from '@/components/ui/Amount';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { ReportFigures } from '@/pages/admin/reports/ReportFigures';
import { ReportTable } from '@/pages/admin/reports/ReportTable';
import { useTabReport } from '@/pages/admin/reports/use-tab-report';
import { parseReturnsReport } from '@/reports/central-answers';
import { localReturnsReport, type LossStatus, type ReturnsReport } from '@/reports/losses';
import { Analysis, type AnalysisProps } from './Analysis';

/**
 * Typed by LossStatus, so a status added to that type has to be given a label here before the code
 * compiles.
 */
const STATUSES: Readonly<Record<LossStatus, string>> = {
  voided: 'Void',
  cancelled: 'Dibatalkan',
  refunded: 'Refund',
};

/** What was called off or given back, and why. */
export function ReturTab({ outletId, period }: AnalysisProps) {
  // Whether the report is read by lokal or mapped by peta, it has the shape of ReturnsReport, and
  // the panels need not know which it was.
  const report = useTabReport<ReturnsReport>(
    { outletId, period },
    {
      jalur: 'losses',
      bentuk: 'ReturTab',
      lokal: () => localReturnsReport({ outletId, ...period }),
      peta: parseReturnsReport,
    },
  );
  // Emptiness is not left to Analysis, so the totals stay on screen even when nothing was called
  // off. The missing statuses are then reported by a message across both columns, and the reasons
  // panel is left out if it has no rows. The shares go by number of transactions, not by their
  // worth: 3 voids and 1 refund split three to one, whatever the amounts. The worth stands in the
  // table beside the count.
  return (
    <Analysis
      report={report}
      outletId={outletId}
      figures={({ totalNominal, totalCount }) => (
        <ReportFigures
          main={{ label: 'Total Nominal', value: totalNominal }}
          others={[{ label: 'Total Transaksi Loss', value: totalCount.toLocaleString('id-ID') }]}
        />
      )}
    >
      {({ byStatus, byReason }) => (
        <>
          {byStatus.length === 0 ? (
            <div className="lebar:col-span-2">
              <EmptyState message="Tidak ada void/refund/cancel pada periode ini" />
            </div>
          ) : (
            <div className="flex min-w-0 flex-col gap-4">
              <SharesPanel
                title="Distribusi per Status"
                parts={byStatus.map(({ status, cnt }) => ({ name: statusLabel(status), value: cnt }))}
                worth={(value) => `${value.toLocaleString('id-ID')} transaksi`}
              />
              <ReportTable
                label="Status"
                rows={byStatus}
                rowKey={({ status }) => status}
                columns={(of) => [
                  of.text('status', 'Status', (row) => statusLabel(row.status)),
                  of.count('jumlah', 'Jml', (row) => row.cnt),
                  of.money('nominal', 'Nominal', (row) => row.nominal),
                ]}
              />
            </div>
          )}
          {byReason.length > 0 && (
            <Panel title="Alasan Void / Refund" flush>
              {byReason.map(({ reason, cnt, nominal }, place) => (
                // A reason may stand twice: of bills and of refunds.
                <ListRow
                  whole
                  key={place}
                  title={reason}
                  detail={`${cnt}×`}
                  amount={<Amount value={nominal} />}
                />
              ))}
            </Panel>
          )}
        </>
      )}
    </Analysis>
  );
}

/** The server may know more than this tablet. */
function statusLabel(status: string): string {
  // The type of the table promises a label for each status, but the text comes from data, so the
  // lookup may find nothing. The raw status is then shown instead of an empty cell; the shares and
  // the table both name their rows through here.
  return STATUSES[status as LossStatus] ?? status;
}
