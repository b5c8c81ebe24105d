import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { DataTable, type Column } from '@/components/ui/DataTable';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Panel } from '@/components/ui/Panel';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { useBusinessDate } from '@/components/use-business-date';
import { useGrowingList } from '@/components/use-growing-list';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { formatQty } from '@/lib/money/quantity';
import { materialUsageQuery, type MaterialUsage } from '@/services/stock/stock-history';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { CsvButton } from './CsvButton';

const PERIODS = [
  { id: '0', label: 'Hari Ini' },
  { id: '6', label: '7 Hari' },
  { id: '29', label: '30 Hari' },
  { id: 'custom', label: 'Custom' },
] as const;

const NOTHING: MaterialUsage[] = [];
const orDash = (quantity: number) => (quantity > 0 ? formatQty(quantity) : '—');

const COLUMNS: readonly Column<MaterialUsage>[] = [
  { id: 'nama', title: 'Nama Bahan', cell: (row) => row.material_name },
  { id: 'satuan', title: 'Satuan', cell: (row) => row.unit },
  { id: 'terpakai', title: 'Terpakai', number: true, cell: (row) => orDash(row.total_out) },
  { id: 'masuk', title: 'Masuk', number: true, cell: (row) => orDash(row.total_in) },
  {
    id: 'net',
    title: 'Net',
    number: true,
    cell: ({ net_change: net }) => (
      <span className={`font-tebal ${net < 0 ? 'text-bahaya' : ''}`}>{formatQty(net)}</span>
    ),
  },
];

/** How much of each material a period took. */
export function UsageTab({ head }: { head: TabHead }) {
  const today = useBusinessDate();
  const [period, setPeriod] = useState<(typeof PERIODS)[number]['id']>('0');
  const [custom, setCustom] = useState({ from: '', to: '' });
  const from = period === 'custom' ? custom.from || today : addDaysToDate(today, -Number(period));
  const to = (period === 'custom' && custom.to) || today;
  const usage = useQuery(materialUsageQuery(from, to));
  const { visible, end } = useGrowingList(usage.data ?? NOTHING, `${from} ${to}`);
  return (
    <TabScreen head={head} aside={<CsvButton rows={usage.data} name={`pemakaian_${from}_${to}.csv`} />}>
      <SegmentedChoice label="Periode" options={PERIODS} value={period} onChange={setPeriod} />
      {period === 'custom' && (
        <div className="grid grid-cols-2 gap-3">
          <DayRangeFields range={{ from, to }} onChange={(days) => setCustom({ ...custom, ...days })} />
        </div>
      )}
      <QueryView query={usage} empty="Tidak ada data pemakaian pada periode ini">
        {(rows) => (
          <>
            <p className="text-label text-tinta-2">{rows.length} bahan baku</p>
            <Panel flush>
              <div className="relative">
                <DataTable<MaterialUsage>
                  label="Pemakaian"
                  rows={visible}
                  rowKey={(row) => row.material_id}
                  columns={COLUMNS}
                />
                {end}
              </div>
            </Panel>
          </>
        )}
      </QueryView>
    </TabScreen>
  );
}
