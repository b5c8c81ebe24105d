/*
 * Shows the tips of an outlet for a period, in total and per waiter, with cash and non-cash apart.
 * The report hook is given a local calculation and a parser for the central answer, both yielding
 * the same shape, so the view needn't know which one delivered. The figures and the source banner
 * stay in place when there are no rows; only the table is replaced by an empty state.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { EmptyState } from '@/components/ui/StateMessage';
import { parseTipsReport } from '@/reports/central-answers';
import { localTipsReport, type TipsReport } from '@/reports/tips';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';
import { useTabReport } from './use-tab-report';

/** What guests have given to each waiter. */
export function WaiterTipReportTab({ head, period, outletId }: ReportTabProps) {
  const report = useTabReport<TipsReport>(
    { period, outletId },
    {
      jalur: 'tips',
      bentuk: 'WaiterTipTab',
      lokal: () => localTipsReport({ outletId, ...period }),
      peta: parseTipsReport,
    },
  );
  // Tips without a waiter can form a row of their own: it has no waiter_id, shows a dash unless a
  // name is given, and uses an empty string as its key. The waiter count leaves it out, so rows
  // for 'w1', 'w2' and null give 2 waiters but 3 table rows. The empty key is unique only as long
  // as there is at most one such row, so the rows must stay grouped by waiter.
  return (
    <ReportScreen head={head}>
      <QueryView query={report}>
        {({ data: { rows, total_tips, total_cash_tips } }) => (
          <>
            <ReportFigures
              main={{ label: 'Total Tip', value: total_tips }}
              others={[
                { label: 'Tip Tunai', value: <Amount value={total_cash_tips} size="judul" /> },
                { label: 'Pelayan', value: rows.filter(({ waiter_id }) => waiter_id).length },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            {rows.length === 0 ? (
              <EmptyState
                title="Belum ada tip di periode ini."
                message="Tip diisi kasir di layar pembayaran, lalu dipilih untuk pelayan mana."
              />
            ) : (
              <ReportTable
                label="Tip"
                rows={rows}
                rowKey={(row) => row.waiter_id ?? ''}
                columns={(of) => [
                  of.text('pelayan', 'Pelayan', (row) => row.waiter_name ?? '—'),
                  of.count('order', 'Order', (row) => row.order_count),
                  of.money('tunai', 'Tip Tunai', (row) => row.tips_cash),
                  of.money('nontunai', 'Tip Non-tunai', (row) => row.tips_non_cash, { dash: true }),
                  of.money('total', 'Total Tip', (row) => row.tips_total),
                ]}
                note="Tip tidak dihitung sebagai pendapatan usaha, jadi tidak muncul di laporan penjualan maupun laba rugi. Tip tunai sudah termasuk di Expected Cash saat tutup shift — saat dibayarkan ke pelayan, catat lewat Mutasi Kas (Cash Out) supaya isi laci tetap cocok."
              />
            )}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
