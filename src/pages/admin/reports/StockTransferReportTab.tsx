/*
 * Shows the stock moved between outlets in a period: totals, a table per outlet and the list of
 * transfers. Three queries are joined in one view, which hands their results on in the order they
 * were given. The net values of the outlets are added up to tell whether the transfers balance,
 * and that sum, together with the link to the server, decides whether a company total can be
 * shown. The period alone sets the range; no outlet is passed to the queries.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { EmptyState } from '@/components/ui/StateMessage';
import { wibDaysOf } from '@/lib/report-period';
import { formatDay } from '@/lib/time';
import { sumOf } from '@/reports/read-in-pieces';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { stockTransfersQuery, transferSummaryQuery, UNKNOWN_OUTLET } from '@/services/stock/transfer.service';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';

/** Below a cent, only the way of reckoning differs. */
const NOTHING = 0.01;

/** What went from one outlet to another, which must balance out. */
export function StockTransferReportTab({ head, period }: ReportTabProps) {
  // Spread into both queries, so the summary and the list cover the same days.
  const days = wibDaysOf(period);
  const summary = useQuery(transferSummaryQuery(...days));
  const transfers = useQuery(stockTransfersQuery(...days));
  // Not a figure of the report. It is awaited with the other two because the total and the note
  // under the table depend on it.
  const linked = useQuery(serverConnectedQuery);
  return (
    <ReportScreen head={head}>
      <QueryView query={[summary, transfers, linked]}>
        {([{ transfer_count, total_value, byOutlet }, listed, isLinked]) => {
          // Each transfer should count once for the sender and once for the receiver with opposite
          // signs, so a full set cancels out: -50000 and 50000 give 0. If only one of the two rows
          // is known, its 50000 remains.
          const net = sumOf(byOutlet, (row) => row.net);
          // Compared with a tolerance because fractions don't add up exactly: 0.1 + 0.2 - 0.3
          // leaves about 5.6e-17 in floating point, which still counts as balanced, while 0.02
          // doesn't. The absolute value is needed so that a large negative sum isn't taken for a
          // small one.
          const isBalanced = Math.abs(net) <= NOTHING;
          // Of what other outlets have sent or got, a connected tablet sees one side.
          const seesAll = isBalanced || !isLinked;
          // The total row depends on seesAll. A sum of 0 is shown in the good colour; 50000 on an
          // unlinked device is shown in the danger colour; 50000 on a linked one drops the row and
          // changes the note, as it may only mean that the other side isn't known here. The sum is
          // shown without its sign, since only its distance from zero matters. Both tables give
          // way to the empty state when no transfer is listed, even if the summary has rows.
          return (
            <>
              <ReportFigures
                main={{ label: 'Nilai Dipindah', value: total_value }}
                others={[
                  { label: 'Jumlah Transfer', value: transfer_count },
                  { label: 'Outlet Terlibat', value: byOutlet.length },
                ]}
              />
              {listed.length === 0 ? (
                <EmptyState
                  title="Belum ada transfer di periode ini."
                  message="Catat lewat Outlet & Transfer → Transfer Stok."
                />
              ) : (
                <>
                  <ReportTable
                    title="Per Outlet"
                    rows={byOutlet}
                    rowKey={(row) => row.outlet_id}
                    columns={(of) => [
                      of.text('outlet', 'Outlet', (row) => row.outlet_name),
                      of.money('masuk', 'Masuk', (row) => row.value_in, { dash: true, tone: 'text-baik' }),
                      of.money('keluar', 'Keluar', (row) => row.value_out, { dash: true, tone: 'text-awas' }),
                      of.money('bersih', 'Bersih', (row) => row.net),
                    ]}
                    sum={
                      seesAll
                        ? {
                            outlet: 'Total bersih perusahaan',
                            bersih: (
                              <Amount
                                value={Math.abs(net)}
                                size="baris"
                                className={isBalanced ? 'text-baik' : 'text-bahaya'}
                              />
                            ),
                          }
                        : undefined
                    }
                    note={
                      seesAll
                        ? 'Total bersih harus NOL. Kalau tidak nol, ada transfer yang tercatat sebelah — itu tanda data rusak, bukan untung atau rugi.'
                        : 'Tablet yang tersambung ke pusat hanya mengenal outletnya sendiri. Semua outlet ada di dashboard.'
                    }
                  />
                  <ReportTable
                    title="Daftar Transfer"
                    rows={listed}
                    rowKey={(row) => row.id}
                    columns={(of) => [
                      of.text('tanggal', 'Tanggal', (row) => formatDay(row.transfer_date)),
                      of.text('rute', 'Rute', ({ from_outlet_name, to_outlet_name }) =>
                        [from_outlet_name, to_outlet_name].map((name) => name ?? UNKNOWN_OUTLET).join(' → '),
                      ),
                      of.count('bahan', 'Bahan', (row) => row.item_count),
                      of.money('nilai', 'Nilai', (row) => row.total_value),
                    ]}
                  />
                </>
              )}
            </>
          );
        }}
      </QueryView>
    </ReportScreen>
  );
}
