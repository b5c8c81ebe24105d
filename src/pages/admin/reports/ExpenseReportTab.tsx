/*
 * Shows the expenses of an outlet for a period: totals, a chart per day, shares per category and
 * the list of records, with a CSV export of that list. useTabReport yields the report together
 * with its source, which may be the central one or this device; both arrive in the same shape, so
 * the drawing code doesn't tell them apart. The source matters in two places, the banner on the
 * screen and a column of the file. The list may be cut short, and then a notice appears on the
 * screen and with the finished export, while the totals are taken from the report and never added
 * up from the list.
 */
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { toCsv } from '@/lib/csv';
import { formatRupiah } from '@/lib/money/money';
import { wibDaysOf } from '@/lib/report-period';
import { placeOfToday } from '@/lib/sales-chart';
import { formatDay, formatDayOfYear } from '@/lib/time';
import { parseExpenseReport } from '@/reports/central-answers';
import { buildLocalExpenseReport, type ExpenseReport } from '@/reports/expenses';
import { exportSourceOf } from '@/reports/report-source';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';
import { useTabReport } from './use-tab-report';

const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));
/**
 * Shared by the notice above the list and the message after an export, so both say the same. The
 * number is only text here: what decides whether it shows is the report's own terpotong flag, so a
 * change of the limit has to be carried over by hand.
 */
const CUT = 'Daftar dibatasi 1.000 catatan terbaru.';

/** What running the business has cost. */
export function ExpenseReportTab({ head, period, outletId }: ReportTabProps) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // The same days go to the local report and into the file name, so the name matches what was
  // asked for.
  const days = wibDaysOf(period);
  // Two ways lead to one ExpenseReport: lokal builds it on the device, peta turns the central
  // answer into it. A field added to the type has to be filled by both, or it is missing depending
  // on the source.
  const report = useTabReport<ExpenseReport>(
    { period, outletId },
    {
      jalur: 'expenses',
      bentuk: 'ExpenseTab',
      // Takes the days spread out as separate arguments, whereas the kitchen and price level tabs
      // hand over the period itself.
      lokal: () => buildLocalExpenseReport(outletId, ...days),
      peta: parseExpenseReport,
    },
  );
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          kinds={['csv']}
          disabled={!report.data?.data.daftar.length}
          note={report.data?.data.terpotong ? CUT : undefined}
          save={async () => {
            // Fetched only when someone exports, which keeps the file-writing code out of the
            // tab's first load.
            const { saveCsvToDocuments } = await import('@/reports/save-workbook');
            // The assertion relies on the button being disabled until the report has come and its
            // list has a row. Data and source are taken from the same result, so the file can't
            // name another source than the one its rows came from.
            const { data, sumber } = exportSourceOf(report.data)!;
            return saveCsvToDocuments(csvOf(data, sumber), `report_biaya_${days.join('_')}.csv`, userId);
          }}
        />
      }
    >
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Total Biaya', value: data.total }}
              others={[
                { label: 'Dari Kas Laci', value: <Amount value={data.dari_kas} size="judul" /> },
                { label: 'Jumlah Catatan', value: data.jumlah.toLocaleString('id-ID') },
              ]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            {data.terpotong && (
              <p className="text-label text-tinta-2">{CUT} Total dan ringkasan tetap mencakup semuanya.</p>
            )}
            {data.daftar.length === 0 ? (
              <EmptyState
                title="Belum ada biaya tercatat di periode ini."
                message="Tanpa data biaya, angka laba di tab Neraca akan terlihat lebih besar dari kenyataan."
              />
            ) : (
              <Expenses report={data} />
            )}
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}

/**
 * Drawn only when the list has at least one record. The chart also needs days in harian and is
 * left out without them, while the category panel and the table stand regardless. Expenses without
 * a category get a dash for a name and an empty key, so kategori may hold one such group at most.
 */
function Expenses({ report }: { report: ExpenseReport }) {
  const { harian, kategori, daftar, total } = report;
  return (
    <>
      <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-2">
        {harian.length > 0 && (
          <ChartPanel
            title="Biaya per Hari"
            tall={false}
            summary={harian.map((day) => `${formatDay(day.date)}: ${formatRupiah(day.total)}`)}
          >
            <AmountChart
              points={harian.map((day) => ({ label: formatDayOfYear(day.date), value: day.total }))}
              strong={placeOfToday(harian.map((day) => day.date))}
            />
          </ChartPanel>
        )}
        <Panel title="Per Kategori" className="flex flex-col gap-3">
          {kategori.map((category) => {
            // Whole percent of the total, used both as the text and as the width of the bar:
            // 25,000 of 80,000 is 31.25 and becomes 31. Each share is rounded by itself, so they
            // needn't add up to 100; three equal categories show 33 each, 99 together. The check
            // on the total avoids a division by zero, which would give NaN as a width.
            const share = total > 0 ? Math.round((category.total / total) * 100) : 0;
            return (
              <div key={category.category_id ?? ''} className="text-label">
                <p className="flex justify-between gap-3">
                  {category.category_name ?? '—'}
                  <span>
                    <Amount value={category.total} size="baris" /> ({share}%)
                  </span>
                </p>
                <div aria-hidden className="mt-1 h-2 rounded-tanda bg-baki">
                  <div className="h-full rounded-tanda bg-golongan-2" style={{ width: `${share}%` }} />
                </div>
              </div>
            );
          })}
        </Panel>
      </div>
      <ReportTable
        label="Biaya"
        rows={daftar}
        rowKey={({ id }) => id}
        columns={(of) => [
          of.text('tanggal', 'Tanggal', (row) => formatDay(row.expense_date)),
          of.text('keterangan', 'Keterangan', (row) => row.description),
          of.text('kategori', 'Kategori', (row) => row.category_name ?? '—'),
          of.money('nominal', 'Nominal', (row) => row.amount),
        ]}
      />
    </>
  );
}

/**
 * Writes just the listed records, so a list that was cut gives a file that is cut too; that is why
 * the button gets CUT as its note. Dates and amounts go out as the report holds them, not
 * formatted as on the screen, and a missing category is left blank instead of getting a dash.
 */
function csvOf({ daftar }: ExpenseReport, source: 'pusat' | 'lokal'): string {
  // Repeated on every row, so that the origin stays with the figures when rows are copied
  // elsewhere.
  const sumber_data = source === 'pusat' ? 'pusat, semua perangkat outlet' : 'data di tablet ini';
  return toCsv(
    daftar.map((row) => ({
      tanggal: row.expense_date,
      kategori: row.category_name ?? '',
      keterangan: row.description,
      sumber_dana: row.payment_source,
      nominal: row.amount,
      sumber_data,
    })),
    ['tanggal', 'kategori', 'keterangan', 'sumber_dana', 'nominal', 'sumber_data'],
  );
}
