/*
 * Lists the production batches of an outlet over a range of days, with their count and total cost,
 * and opens one in a detail panel. The outlet and the range form a single period that feeds the
 * queries for rows, totals and sync statuses. Rows and totals are awaited together by `QueryView`,
 * while statuses and the connection fill in when they arrive. The page keeps the id of the opened
 * batch and finds its row in the current result.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { AddButton } from '@/components/ui/AddButton';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Figures } from '@/components/ui/Figures';
import { Filters } from '@/components/ui/Filters';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { useRecentDays } from '@/components/use-recent-days';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyUnit } from '@/lib/money/quantity';
import { backRouteForScreen } from '@/lib/shell/menu-model';
import { formatDay } from '@/lib/time';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import {
  productionsQuery,
  productionStatusesQuery,
  productionSummaryQuery,
  type BatchStatus,
  type ProductionBatchRow,
} from '@/services/stock/production-history';
import { rowHint } from '@/pages/admin/row-hint';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useMenuModel } from '@/stores/menu-model';
import { BatchDetailPanel } from './BatchDetailPanel';
import { BatchStatusChip } from './BatchStatusChip';
import { ProductionBatchForm } from './ProductionBatchForm';

/**
 * The length handed to `useRecentDays`; the user can pick another range with the day fields.
 */
const DAYS_SHOWN = 30;

/** What the kitchen makes for later: sauces, doughs, portions. */
export function ProductionPage() {
  const { menu, siap } = useMenuModel();
  // With no outlet selected the id is an empty string, so the queries and the form still receive a
  // string.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { range, changeRange } = useRecentDays(DAYS_SHOWN);
  // One tuple for the three queries below, so that rows, totals and statuses cannot drift apart in
  // outlet or days. `as const` gives it a fixed length, which is what lets it be spread into their
  // parameters.
  const period = [outletId, range.from, range.to] as const;
  const batches = useQuery(productionsQuery(...period));
  const summary = useQuery(productionSummaryQuery(...period));
  // Kept out of `QueryView` on purpose of display: a slow or failed status query leaves the list
  // readable, and each row gets an undefined status until the map is there.
  const { data: statuses } = useQuery(productionStatusesQuery(...period));
  // Counts as not connected until the query has answered, and the chips, the form and the detail
  // panel all start from that.
  const { data: connected = false } = useQuery(serverConnectedQuery);
  // An id and not the row itself, so a refetch after a change shows fresh data in the panel.
  // Tapping the open row again sets this back to null.
  const [openedId, setOpenedId] = useState<string | null>(null);
  // Undefined when the id is not among the rows, for example after the range has moved past the
  // batch. The panel then disappears, though the id is kept and the panel returns if the row does.
  // The panel is keyed by the batch id, so its local state starts anew when another batch is
  // opened.
  const opened = batches.data?.find(({ id }) => id === openedId);
  return (
    <Screen
      subtitle="Olah bahan mentah jadi bahan setengah jadi. Stok input berkurang, stok hasil bertambah, HPP dihitung otomatis."
      back={menu && siap ? backRouteForScreen('lain', menu) : undefined}
      wide
      beside={rowHint('Ketuk satu batch untuk melihat isinya.', batches.data, {
        isOpened: Boolean(opened),
        isFiltered: true,
      })}
      footer={
        <AddButton
          label="Batch Baru"
          form={(close) => (
            <ProductionBatchForm outletId={outletId} userId={userId} connected={connected} onClose={close} />
          )}
        />
      }
    >
      <Filters summary={`${formatDay(range.from)} s/d ${formatDay(range.to)}`}>
        <DayRangeFields range={range} onChange={changeRange} />
      </Filters>
      <QueryView query={[batches, summary]}>
        {([rows, totals]) => (
          <>
            <Figures
              figures={[
                { label: 'Jumlah batch', value: totals.batch_count },
                { label: 'Nilai bahan diolah', value: formatRupiah(totals.total_cost) },
              ]}
            />
            {rows.length === 0 ? (
              <EmptyState message="Belum ada batch produksi di periode ini." />
            ) : (
              <Panel flush>
                <LongList
                  label="Batch produksi"
                  rows={rows}
                  rowKey={({ id }) => id}
                  row={(batch) => (
                    <BatchRow
                      batch={batch}
                      status={statuses?.get(batch.id)}
                      connected={connected}
                      selected={batch.id === openedId}
                      onOpen={() => setOpenedId(batch.id === openedId ? null : batch.id)}
                    />
                  )}
                />
              </Panel>
            )}
          </>
        )}
      </QueryView>
      {opened && (
        <BatchDetailPanel
          key={opened.id}
          batch={opened}
          connected={connected}
          userId={userId}
          onClose={() => setOpenedId(null)}
        />
      )}
    </Screen>
  );
}

/**
 * One line of the list. The output name and unit can be null, so both have a fallback: the name
 * reads as a deleted material and the unit as `unit`.
 */
function BatchRow({
  batch,
  status,
  connected,
  selected,
  onOpen,
}: {
  batch: ProductionBatchRow;
  status?: BatchStatus;
  connected: boolean;
  selected: boolean;
  onOpen: () => void;
}) {
  // A cancelled batch stays in the list. Its amount is struck through and greyed instead of
  // hidden, so the row can still be opened.
  const isCancelled = batch.voided_at !== null;
  return (
    <ListRow
      title={batch.output_material_name ?? '(bahan terhapus)'}
      tag={<BatchStatusChip status={status} connected={connected} />}
      detail={`${formatDay(batch.production_date)} · hasil ${formatQtyUnit(batch.output_qty, batch.output_unit)}`}
      amount={
        <span className={`shrink-0 text-right ${isCancelled ? 'text-tinta-2' : ''}`}>
          <Amount value={batch.total_cost} struck={isCancelled} />
          <span className="block text-label text-tinta-2">
            {formatRupiah(batch.cost_per_unit)}/{batch.output_unit ?? 'unit'}
          </span>
        </span>
      }
      selected={selected}
      onClick={onOpen}
    />
  );
}
