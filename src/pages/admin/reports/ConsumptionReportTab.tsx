/*
 * Shows per material how much was used and how much was wasted in the period, with the money value
 * of both, and saves the same rows as CSV. One query feeds it all: the summary figures are added
 * up from its rows, the table lists them, and csvOf turns them into the file. Whatever changes a
 * row therefore changes the screen and the export together. While there are no rows, the export
 * button is disabled.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { EmptyState } from '@/components/ui/StateMessage';
import { toCsv } from '@/lib/csv';
import { wibDaysOf } from '@/lib/report-period';
import { consumptionQuery } from '@/reports/local-reports.queries';
import type { MaterialUsageRow } from '@/reports/materials';
import { sumOf } from '@/reports/read-in-pieces';
import { useAuthStore } from '@/stores/auth.store';
import { quantityText } from './cells';
import { ExportButton } from './ExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';

/** What sales have used up of each material, and what was thrown away. */
export function ConsumptionReportTab({ head, period }: ReportTabProps) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // The period is the only input of the query; the outlet isn't passed on, unlike in the tabs that
  // go through useTabReport.
  const materials = useQuery(consumptionQuery(period));
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          kinds={['csv']}
          disabled={!materials.data?.length}
          save={async () => {
            // Loaded on the press, so that opening the tab doesn't fetch the code that writes
            // files. The assertion on materials.data below holds because the button is disabled
            // until there is at least one row; loosen that condition and csvOf could be handed
            // undefined.
            const { saveCsvToDocuments } = await import('@/reports/save-workbook');
            const name = `report_konsumsi_${wibDaysOf(period).join('_')}.csv`;
            return saveCsvToDocuments(csvOf(materials.data!), name, userId);
          }}
        />
      }
    >
      <QueryView
        query={materials}
        empty={
          <EmptyState
            title="Belum ada pemakaian bahan di periode ini."
            message="Pemakaian tercatat otomatis dari resep saat produk terjual — pastikan resep produk sudah diisi."
          />
        }
      >
        {(rows) => (
          <>
            <ReportFigures
              main={{ label: 'Nilai Terpakai', value: sumOf(rows, (row) => row.total_cost) }}
              others={[
                {
                  label: 'Nilai Terbuang',
                  value: <Amount value={sumOf(rows, (row) => row.waste_cost)} size="judul" />,
                },
                { label: 'Jenis Bahan', value: rows.length },
              ]}
            />
            <ReportTable
              label="Konsumsi"
              rows={rows}
              rowKey={(row) => row.material_id}
              columns={(of) => [
                of.text('bahan', 'Bahan', (row) => row.material_name),
                of.quantity('terpakai', 'Terpakai', (row) => quantityText(row.qty_used, row.unit)),
                of.money('nilai', 'Nilai', (row) => row.total_cost),
                of.quantity('terbuang', 'Terbuang', (row) =>
                  row.qty_wasted > 0 ? (
                    <span className="text-bahaya">{quantityText(row.qty_wasted, row.unit)}</span>
                  ) : (
                    '—'
                  ),
                ),
              ]}
              note="Pemakaian sudah dikurangi pengembalian stok dari order yang di-void atau di-refund, jadi angkanya mencerminkan bahan yang benar-benar habis."
            />
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}

/**
 * Costs are rounded row by row, quantities are written as they are with their unit in a column of
 * its own. The figures on the screen add up the unrounded costs, so the file's sum can differ a
 * little: two rows of 100.4 are written as 100 and 100, which make 200, while the screen's total
 * is given 200.8.
 */
function csvOf(rows: readonly MaterialUsageRow[]): string {
  // The list of names at the end repeats the keys of the objects in the same order; a new column
  // has to go into both.
  return toCsv(
    rows.map((row) => ({
      bahan: row.material_name,
      satuan: row.unit,
      qty_terpakai: row.qty_used,
      nilai_terpakai: Math.round(row.total_cost),
      qty_terbuang: row.qty_wasted,
      nilai_terbuang: Math.round(row.waste_cost),
    })),
    ['bahan', 'satuan', 'qty_terpakai', 'nilai_terpakai', 'qty_terbuang', 'nilai_terbuang'],
  );
}
