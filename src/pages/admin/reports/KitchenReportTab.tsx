/*
 * Shows how many minutes dishes take until they are ready, against a limit that the user can type.
 * The typed text is turned into a usable whole number first, and that number goes into the report
 * request, the labels and the colouring, so all of them speak of the same limit. Summary figures
 * are shown even when there are no dishes to list. Items never marked ready are told separately
 * below, as they take no part in the averages.
 */
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { NumberField } from '@/components/ui/NumberField';
import { EmptyState } from '@/components/ui/StateMessage';
import { parseKitchenReport } from '@/reports/central-answers';
import { kitchenPerformanceReport, SLOW_MINUTES, type KitchenReport } from '@/reports/kitchen';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';
import { useTabReport } from './use-tab-report';

/** How long guests wait for each dish. */
export function KitchenReportTab({ head, period, outletId }: ReportTabProps) {
  // Kept as text, so the field can be empty or half typed without the limit jumping into what the
  // user sees there.
  const [typed, setTyped] = useState(String(SLOW_MINUTES));
  // Always ends as a number of 1 or more. A typed 12.7 gives 12; an empty field gives 0 and text
  // that is no number gives NaN, and both fall back to 1; -5 is lifted to 1 by Math.max.
  const limit = Math.max(1, Math.floor(Number(typed)) || 1);
  // The limit travels twice, as text in saringan and as a number to lokal. Both must carry the
  // same value, because slow_count comes ready-made with the report and the label beside it names
  // this limit.
  const report = useTabReport<KitchenReport>(
    { period, outletId },
    {
      jalur: 'kitchen',
      bentuk: 'KitchenTab',
      saringan: { ambang: String(limit) },
      lokal: () => kitchenPerformanceReport({ outletId, ...period }, limit),
      peta: parseKitchenReport,
    },
  );
  // Groups digits the Indonesian way, with a comma for decimals: 7.5 becomes "7,5 mnt".
  const minutes = (value: number) => `${value.toLocaleString('id-ID')} mnt`;
  return (
    <ReportScreen head={head}>
      <div className="tegak:w-64">
        <NumberField whole label="Batas wajar (menit)" value={typed} onChange={setTyped} />
      </div>
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Rata-rata Siap', value: minutes(data.avg_minutes) }}
              others={[
                { label: 'Item Disajikan', value: data.total_items.toLocaleString('id-ID') },
                { label: `Lewat ${limit} mnt`, value: data.slow_count.toLocaleString('id-ID') },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            {data.items.length === 0 ? (
              <EmptyState
                title="Belum ada data waktu penyiapan."
                message="Waktu tercatat saat item ditandai siap di Dapur Display. Order sebelum fitur ini aktif tidak punya catatan waktu dan sengaja tidak dihitung."
              />
            ) : (
              <ReportTable
                label="Waktu penyiapan"
                rows={data.items}
                // A renamed dish has a row for each of its names.
                rowKey={(row) => `${row.menu_item_id} ${row.name}`}
                columns={(of) => [
                  of.text('menu', 'Menu', (row) => row.name),
                  of.count('disajikan', 'Disajikan', (row) => row.served_count),
                  {
                    id: 'rata',
                    title: 'Rata-rata',
                    number: true,
                    // Strictly above the limit: with a limit of 15 an average of 15 stays plain
                    // and 15.1 is marked. A plain average doesn't rule out late items, as a few
                    // slow ones can hide among many quick ones; those are counted in the last
                    // column.
                    cell: (row) => (
                      <span className={row.avg_minutes > limit ? 'font-tebal text-awas' : ''}>
                        {minutes(row.avg_minutes)}
                      </span>
                    ),
                  },
                  of.quantity('terlama', 'Terlama', (row) => minutes(row.max_minutes)),
                  of.quantity('lewat', 'Lewat Batas', (row) =>
                    row.slow_count > 0 ? <b className="font-tebal text-bahaya">{row.slow_count}</b> : '—',
                  ),
                ]}
              />
            )}
            {data.unfinished_count > 0 && (
              <p className="text-label text-tinta-2">
                {data.unfinished_count.toLocaleString('id-ID')} item belum pernah ditandai siap, jadi tidak
                ikut dihitung. Menghitungnya sebagai nol akan membuat dapur terlihat lebih cepat dari
                kenyataan.
              </p>
            )}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
