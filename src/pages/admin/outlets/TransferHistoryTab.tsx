/*
 * Shows the stock transfers of a range of days with their totals, a breakdown per outlet and a
 * panel for the one that is opened. The same range goes into the list query and the summary query,
 * so both describe the same days. The opened transfer is remembered by id and looked up in the
 * loaded list, and its items are asked for only when its panel is mounted. Way draws the direction
 * for the rows and for the panel's title alike.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { DataTable } from '@/components/ui/DataTable';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { Figures } from '@/components/ui/Figures';
import { Filters } from '@/components/ui/Filters';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { useRecentDays } from '@/components/use-recent-days';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyUnit } from '@/lib/money/quantity';
import { formatDay } from '@/lib/time';
import { rowHint } from '@/pages/admin/row-hint';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import {
  stockTransfersQuery,
  transferItemsQuery,
  transferSummaryQuery,
  UNKNOWN_OUTLET,
  type StockTransferRow,
  type StockTransferSummary,
} from '@/services/stock/transfer.service';

const DAYS_SHOWN = 31;

/**
 * A side on which nothing moved shows a dash, so the amounts that matter stand out: 0 gives '—',
 * 5000 goes through formatRupiah. Only for values that can't be negative, as those would become a
 * dash too; the net column formats its own.
 */
const orDash = (value: number) => (value > 0 ? formatRupiah(value) : '—');

export function TransferHistoryTab({ head }: { head: TabHead }) {
  const { range, changeRange } = useRecentDays(DAYS_SHOWN);
  const transfers = useQuery(stockTransfersQuery(range.from, range.to));
  const summary = useQuery(transferSummaryQuery(range.from, range.to));
  // Holding the id and not the row means that the panel shows the fresh row after a refetch.
  const [openedId, setOpenedId] = useState<string | null>(null);
  // Undefined while the list is loading or when the range no longer contains the id. The panel
  // then disappears without openedId being reset, and returns if a later range contains that
  // transfer again.
  const opened = transfers.data?.find(({ id }) => id === openedId);
  // Tapping the opened row a second time sets the id back to null, so each row opens and closes
  // its own panel. The key on TransferDetail makes React mount a new panel for another transfer
  // and not carry over the state of the one before.
  return (
    <TabScreen
      head={head}
      beside={rowHint('Ketuk satu transfer untuk melihat isinya.', transfers.data, {
        isOpened: Boolean(opened),
        isFiltered: true,
      })}
    >
      <Filters summary={`${formatDay(range.from)} – ${formatDay(range.to)}`}>
        <DayRangeFields range={range} onChange={changeRange} />
      </Filters>
      <QueryView query={[transfers, summary]} empty="Belum ada transfer di rentang ini.">
        {([rows, totals]) => (
          <>
            <Summary summary={totals} />
            <Panel flush>
              <LongList
                label="Transfer"
                rows={rows}
                rowKey={({ id }) => id}
                row={(transfer) => (
                  <ListRow
                    selected={transfer.id === openedId}
                    onClick={() => setOpenedId(transfer.id === openedId ? null : transfer.id)}
                    title={<Way transfer={transfer} />}
                    detail={[
                      formatDay(transfer.transfer_date),
                      `${transfer.item_count} bahan`,
                      ...(transfer.notes ? [transfer.notes] : []),
                    ].join(' · ')}
                    amount={<Amount value={transfer.total_value} />}
                  />
                )}
              />
            </Panel>
          </>
        )}
      </QueryView>
      {opened && <TransferDetail key={opened.id} transfer={opened} onClose={() => setOpenedId(null)} />}
    </TabScreen>
  );
}

/**
 * Works only with figures the summary query has already added up, not with the rows of the list.
 * Without outlets in byOutlet the table and its explanation are left out, while the two overall
 * figures stay.
 */
function Summary({ summary }: { summary: StockTransferSummary }) {
  return (
    <>
      <Figures
        figures={[
          { label: 'Jumlah Transfer', value: summary.transfer_count },
          { label: 'Nilai Dipindah', value: formatRupiah(summary.total_value) },
        ]}
      />
      {summary.byOutlet.length > 0 && (
        <Panel flush title="Per Outlet">
          <DataTable
            label="Per Outlet"
            rows={summary.byOutlet}
            rowKey={({ outlet_id }) => outlet_id}
            columns={[
              { id: 'outlet', title: 'Outlet', cell: (row) => row.outlet_name },
              { id: 'masuk', title: 'Masuk', number: true, cell: (row) => orDash(row.value_in) },
              { id: 'keluar', title: 'Keluar', number: true, cell: (row) => orDash(row.value_out) },
              {
                id: 'bersih',
                title: 'Bersih',
                number: true,
                // The sign is written apart from the amount, so it comes before anything
                // formatRupiah puts in front. A net of -5000 gives the minus sign and then
                // formatRupiah(5000); zero gets no sign.
                cell: ({ net }) => `${net < 0 ? '−' : ''}${formatRupiah(Math.abs(net))}`,
              },
            ]}
          />
          <p className="px-4 py-3 text-label text-tinta-2">
            Jumlah kolom Bersih seluruh outlet selalu nol — barang cuma pindah tempat, bukan bertambah atau
            berkurang bagi perusahaan.
          </p>
        </Panel>
      )}
    </>
  );
}

/**
 * Title, amount, date and notes come from the row that the list has already loaded, so they can be
 * shown while the items are still on their way.
 */
function TransferDetail({ transfer, onClose }: { transfer: StockTransferRow; onClose: () => void }) {
  // The list rows carry only a count of materials, so names and quantities need this query of
  // their own for each transfer.
  const items = useQuery(transferItemsQuery(transfer.id));
  return (
    <DetailPanel
      title={<Way transfer={transfer} />}
      amount={<Amount value={transfer.total_value} size="judul" />}
      onClose={onClose}
    >
      <dl className="flex flex-col gap-1">
        <LabelValueRow label="Tanggal" value={formatDay(transfer.transfer_date)} />
        {transfer.notes && <LabelValueRow label="Catatan" value={transfer.notes} />}
      </dl>
      <QueryView query={items} rows={3}>
        {(rows) => (
          <ul>
            {rows.map((item) => (
              <li
                key={item.id}
                className="flex min-h-14 items-center justify-between gap-4 border-b border-garis py-2"
              >
                <span className="min-w-0">
                  <span className="block font-tegas wrap-anywhere">{item.material_name}</span>
                  <span className="text-label text-tinta-2">{formatQtyUnit(item.quantity, item.unit)}</span>
                </span>
                <Amount value={item.subtotal} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </DetailPanel>
  );
}

/** Where it is tight, the beginning of both names says more than the whole of one; a phone has two lines. */
function Way({ transfer: { from_outlet_name: from, to_outlet_name: to } }: { transfer: StockTransferRow }) {
  // A missing name is replaced on its own side only, so the direction stays readable. The names
  // wrap by default; the tegak classes put them on one line and cut them short.
  return (
    <span className="flex flex-wrap gap-x-1.5 tegak:flex-nowrap">
      <span className="tegak:truncate">{from ?? UNKNOWN_OUTLET}</span>→
      <span className="tegak:truncate">{to ?? UNKNOWN_OUTLET}</span>
    </span>
  );
}
