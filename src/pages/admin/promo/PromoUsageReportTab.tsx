import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Filters } from '@/components/ui/Filters';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { useBusinessDate } from '@/components/use-business-date';
import { formatDay, wibDayBounds } from '@/lib/time';
import { promoUsageQuery } from '@/services/customers/promo.queries';
import type { PromoUsage } from '@/services/customers/promo.service';
import { promoTypeLabel } from './promo-types';

export function PromoUsageReportTab() {
  const today = useBusinessDate();
  const [range, setRange] = useState({ from: `${today.slice(0, 7)}-01`, to: today });
  const [from, to] = wibDayBounds(range.from, range.to);
  const { data: rows } = useQuery(promoUsageQuery(from, to));
  const total = rows?.reduce((sum, row) => sum + row.total_discount_amount, 0) ?? 0;
  return (
    <>
      <Filters summary={`${formatDay(range.from)} s/d ${formatDay(range.to)}`}>
        <DayRangeFields range={range} onChange={(changes) => setRange({ ...range, ...changes })} />
      </Filters>
      <Panel title="Laporan Penggunaan Promo">
        {rows?.length === 0 && <EmptyState message="Tidak ada penggunaan promo pada rentang ini." />}
        {rows && rows.length > 0 && (
          <DataTable<PromoUsage>
            label="Laporan Penggunaan Promo"
            rows={rows}
            rowKey={({ promotion_id }) => promotion_id ?? ''}
            columns={[
              { id: 'promo', title: 'Promo', cell: (row) => row.promotion_name ?? '— (manual)' },
              {
                id: 'tipe',
                title: 'Tipe',
                cell: (row) => (row.promotion_type ? promoTypeLabel(row.promotion_type) : 'manual'),
              },
              { id: 'dipakai', title: 'Dipakai', number: true, cell: (row) => row.usage_count },
              {
                id: 'total',
                title: 'Total Diskon',
                number: true,
                cell: (row) => <Amount value={row.total_discount_amount} />,
              },
            ]}
            sum={{ promo: 'TOTAL', total: <Amount value={total} /> }}
          />
        )}
      </Panel>
    </>
  );
}
