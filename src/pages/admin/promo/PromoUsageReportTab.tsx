/*
 * Shows how often promotions were used in a chosen span of days and how much discount they gave.
 * The chosen days live in one state object, and each render turns them into two ISO instants for
 * the query. Its answer goes through QueryView into a table whose last row adds up the discounts.
 * A changed day field alters the range, and so leads to a query with new bounds.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { DayRangeFields, lastDays } from '@/components/ui/DayRangeFields';
import { Filters } from '@/components/ui/Filters';
import { Panel } from '@/components/ui/Panel';
import { formatDay } from '@/lib/time';
import { promoUsageQuery } from '@/services/customers/promo.queries';
import type { PromoUsage } from '@/services/customers/promo.service';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { promoTypeLabel } from './promo-types';

/** By the device's own calendar, like the other lists of what was sold. */
export function PromoUsageReportTab({ head }: { head: TabHead }) {
  // The range starts as the current month so far: the first seven characters of the last day are
  // its year and month, so a day ending in "-17" gives a start ending in "-01". The function form
  // runs only on the first render, so later renders keep what was picked.
  const [range, setRange] = useState(() => {
    const { to } = lastDays(0);
    return { from: `${to.slice(0, 7)}-01`, to };
  });
  // A date with a time but no offset is read as local time, while a bare date would be read as
  // UTC. At seven hours ahead of UTC, midnight becomes 17:00Z of the day before.
  const from = new Date(`${range.from}T00:00:00`).toISOString();
  // The last millisecond of the day, so that the closing day counts in full.
  const to = new Date(`${range.to}T23:59:59.999`).toISOString();
  const usage = useQuery(promoUsageQuery(from, to));
  return (
    <TabScreen head={head}>
      <Filters summary={`${formatDay(range.from)} s/d ${formatDay(range.to)}`}>
        <DayRangeFields range={range} onChange={(changes) => setRange({ ...range, ...changes })} />
      </Filters>
      <Panel title="Laporan Penggunaan Promo">
        <QueryView query={usage} rows={3} empty="Tidak ada penggunaan promo pada rentang ini.">
          {(rows) => (
            <DataTable<PromoUsage>
              label="Laporan Penggunaan Promo"
              rows={rows}
              rowKey={({ promotion_id }) => promotion_id ?? ''}
              columns={[
                { id: 'promo', title: 'Promo', cell: (row) => row.promotion_name ?? '— (manual)' },
                {
                  id: 'tipe',
                  title: 'Tipe',
                  // A row without a type is called "manual" here, just as a row without a
                  // promotion name is in the column before.
                  cell: (row) => (row.promotion_type ? promoTypeLabel(row.promotion_type) : 'manual'),
                },
                { id: 'dipakai', title: 'Dipakai', number: true, cell: (row) => row.usage_count },
                {
                  id: 'total',
                  title: 'Total Diskon',
                  number: true,
                  // The TOTAL row adds up this same field over the rows on show.
                  cell: (row) => <Amount value={row.total_discount_amount} />,
                },
              ]}
              sum={{
                promo: 'TOTAL',
                total: <Amount value={rows.reduce((sum, row) => sum + row.total_discount_amount, 0)} />,
              }}
            />
          )}
        </QueryView>
      </Panel>
    </TabScreen>
  );
}
