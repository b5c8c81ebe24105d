/*
 * Shows the material thrown away in a period, first summed per material and then entry by entry.
 * One query by period supplies the totals, the grouped rows and the entries, and no outlet is
 * passed to it. The table and the history test their own lists, so each can be empty without the
 * other. A closing line tells the user when the history may be longer than what is shown.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { toOwnTime } from '@/lib/server-clock';
import { formatDateTime } from '@/lib/time';
import { wasteQuery } from '@/reports/local-reports.queries';
import { quantityText } from './cells';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';

/**
 * The notice appears from this many entries on: 199 show none, 200 do. Exactly 200 also counts,
 * because the length alone can't tell a full list from a cut one. Nothing here shortens the list,
 * and the number is written out again in the notice's text, so a new limit has to be set there and
 * in the query's result as well.
 */
const MOST_ENTRIES = 200;

/** What was thrown away, and by whom. */
export function WasteReportTab({ head, period }: ReportTabProps) {
  const waste = useQuery(wasteQuery(period));
  // In the history, the time of an entry goes through toOwnTime before it is formatted. The user
  // and the notes may be missing, so empty parts are filtered out before joining; otherwise a
  // separator would stand with nothing beside it.
  return (
    <ReportScreen head={head}>
      <QueryView query={waste}>
        {({ byMaterial, entries, total_cost, total_events }) => (
          <>
            <ReportFigures
              main={{ label: 'Nilai Terbuang', value: total_cost }}
              others={[
                { label: 'Kejadian', value: total_events },
                { label: 'Jenis Bahan', value: byMaterial.length },
              ]}
            />
            {byMaterial.length === 0 ? (
              <EmptyState
                title="Tidak ada bahan terbuang di periode ini."
                message="Catat lewat Inventori → pilih bahan → Mutasi Stok → alasan “Kerusakan / Expired”."
              />
            ) : (
              <ReportTable
                label="Bahan terbuang"
                rows={byMaterial}
                rowKey={(row) => row.material_id}
                columns={(of) => [
                  of.text('bahan', 'Bahan', (row) => row.material_name),
                  of.quantity('jumlah', 'Jumlah', (row) => quantityText(row.qty_wasted, row.unit)),
                  of.count('kejadian', 'Kejadian', (row) => row.event_count),
                  of.money('nilai', 'Nilai', (row) => row.cost_wasted, { tone: 'text-bahaya' }),
                ]}
                note="Nilai rupiah memakai harga bahan saat ini karena mutasi stok tidak menyimpan harga historis — kalau harga bahan berubah, nilai kerugian periode lama ikut bergerak. Jumlah fisiknya tetap akurat."
              />
            )}
            {entries.length > 0 && (
              <Panel title="Riwayat Pembuangan" flush>
                {entries.map((entry) => (
                  <ListRow
                    whole
                    key={entry.id}
                    title={`${entry.material_name} ${quantityText(entry.quantity, entry.unit)}`}
                    detail={[formatDateTime(toOwnTime(entry.created_at)), entry.user_name, entry.notes]
                      .filter(Boolean)
                      .join(' · ')}
                    amount={<Amount value={entry.cost} size="baris" className="text-bahaya" />}
                  />
                ))}
              </Panel>
            )}
            {entries.length >= MOST_ENTRIES && (
              <p className="text-label text-tinta-2">
                Menampilkan 200 catatan terbaru. Persempit rentang tanggal untuk melihat sisanya.
              </p>
            )}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
