/*
 * Draws amounts per day twice from one array: as a bar chart with a text summary, and as a table
 * with the number of transactions. Chart, summary and table keep the order in which the caller
 * hands over the days; nothing is sorted or filled in here. With no days the chart is left out and
 * the panel says so.
 */
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { Panel } from '@/components/ui/Panel';
import { formatRupiah } from '@/lib/money/money';
import { placeOfToday } from '@/lib/sales-chart';
import { formatDay, formatDayOfYear } from '@/lib/time';

/**
 * Made once at module level: a component created during a render would be a new type each time,
 * and React would mount the chart afresh.
 */
const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));

/**
 * The date serves as the key of the table's rows, so a day may occur only once in the list.
 */
interface Day {
  date: string;
  transaction_count: number;
  amount: number;
}

/** What came together each day: bars, and the same as a table. */
export function DayAmounts({ title, column, days }: { title: string; column: string; days: readonly Day[] }) {
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 lebar:grid-cols-2">
      {days.length > 0 && (
        <ChartPanel
          title={title}
          summary={days.map(({ date, amount }) => `${formatDay(date)}: ${formatRupiah(amount)}`)}
        >
          <AmountChart
            points={days.map(({ date, amount: value }) => ({ label: formatDayOfYear(date), value }))}
            strong={placeOfToday(days.map(({ date }) => date))}
          />
        </ChartPanel>
      )}
      <Panel flush>
        {days.length === 0 ? (
          <p className="px-4 py-3 text-tinta-2">Tidak ada data</p>
        ) : (
          <DataTable
            label={title}
            rows={days}
            rowKey={({ date }) => date}
            columns={[
              { id: 'tanggal', title: 'Tanggal', cell: ({ date }) => formatDay(date) },
              {
                id: 'transaksi',
                title: 'Transaksi',
                number: true,
                // Indonesian grouping puts a dot between thousands: 1234 becomes 1.234.
                cell: ({ transaction_count: count }) => count.toLocaleString('id-ID'),
              },
              {
                id: 'jumlah',
                title: column,
                number: true,
                cell: ({ amount }) => <Amount value={amount} size="baris" />,
              },
            ]}
          />
        )}
      </Panel>
    </div>
  );
}
