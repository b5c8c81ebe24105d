/*
 * Lists the reservations of an outlet page by page and opens one beside the list to be edited or
 * moved to another status. The day range, status, search text and page number live in local state
 * and together form the query, so changing one of them asks for another list. The opened
 * reservation is kept as an id only and looked up in the rows that came back. Creating, editing
 * and changing the status all go through one shared set of actions, whose dialog is drawn once at
 * the end of the screen.
 */
import { useQuery } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useDeferredValue, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { Filters } from '@/components/ui/Filters';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { Screen } from '@/components/ui/Screen';
import { SelectField } from '@/components/ui/SelectField';
import { SearchField } from '@/components/ui/TextField';
import { formatDay, wibDate } from '@/lib/time';
import { useBusinessDate } from '@/components/use-business-date';
import { formatClockText } from '@/lib/floor/clock';
import type { ReservationStatus } from '@/lib/floor/reservation';
import {
  RESERVATION_STATUS_LABELS,
  reservationStateText,
} from '@/pages/kasir/reservations/reservation-texts';
import { ReservationDetails } from '@/pages/kasir/reservations/ReservationDetails';
import { ReservationRowButton } from '@/pages/kasir/reservations/ReservationRowButton';
import { useReservationActions } from '@/pages/kasir/reservations/use-reservation-actions';
import { tableReservationsQuery, type ReservationRow } from '@/services/floor/reservations';
import { choosableTablesQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';

const PAGE_SIZE = 50;
/**
 * Seven days in milliseconds, 604,800,000.
 */
const WEEK_MS = 7 * 24 * 60 * 60_000;
/**
 * The empty value stands for no status filter. The satisfies clause checks each value against the
 * known statuses, while as const keeps the literal types that the select field hands back.
 */
const STATUSES = [
  { value: '', label: 'Semua' },
  { value: 'confirmed', label: 'Confirmed' },
  { value: 'seated', label: 'Seated' },
  { value: 'no_show', label: 'No Show' },
  { value: 'cancelled', label: 'Cancelled' },
  { value: 'completed', label: 'Completed' },
] as const satisfies readonly { value: ReservationStatus | ''; label: string }[];

/** Every reservation of any day, to be searched and put right. */
export function AdminReservationsPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const today = useBusinessDate();
  const actions = useReservationActions();
  // The function runs on the first render only, so the range starts as today up to a week ahead
  // and then belongs to the user. A change of business day while the screen is open does not move
  // it.
  const [range, setRange] = useState(() => ({ from: today, to: wibDate(new Date(Date.now() + WEEK_MS)) }));
  const [status, setStatus] = useState<ReservationStatus | ''>('');
  const [search, setSearch] = useState('');
  const [page, setPage] = useState(0);
  // Only the id is kept, never the row, so the panel cannot show a stale copy after the list is
  // fetched again.
  const [openId, setOpenId] = useState<string | null>(null);
  // The field itself shows the search state at once, while the query follows the deferred value,
  // so typing stays fluid when the list is slow to draw. Trimming makes a search of spaces alone
  // equal to no search.
  const sought = useDeferredValue(search).trim();
  // The empty choice becomes null here, since the query takes null for any status and not the
  // empty text of the select field.
  const filter = { outletId, ...range, status: status || null, search: sought };
  // Pages count from 0: page 0 skips nothing and page 2 skips 100 rows.
  const reservations = useQuery(
    tableReservationsQuery({ ...filter, limit: PAGE_SIZE, offset: page * PAGE_SIZE }),
  );
  const { data: rooms } = useQuery(choosableTablesQuery(outletId));
  // Table id to table number, flattened over all rooms. Until the rooms arrive the argument is
  // undefined, which gives an empty Map, so the list can be drawn without waiting for them.
  const numbers = new Map(rooms?.flatMap(({ meja }) => meja.map((table) => [table.id, table.table_number])));
  // Null stands for both a reservation without a table and a table id that is not among the loaded
  // ones.
  const tableOf = ({ table_id }: ReservationRow) => (table_id ? (numbers.get(table_id) ?? null) : null);
  // Searches the current page only. When a filter, a page change or a new fetch takes the row
  // away, the panel goes too, but the id stays, so the panel returns if the row does.
  const open = reservations.data?.rows.find(({ id }) => id === openId);
  // Rounded up: 50 reservations make 1 page, 51 make 2, and none or not yet loaded make 0. The
  // page buttons appear only above 1.
  const pages = Math.ceil((reservations.data?.total ?? 0) / PAGE_SIZE);
  /** Whatever narrows the list begins it anew. */
  const narrow = (change: () => void) => {
    // React batches both updates of one event into a single render. Without the reset, someone on
    // the fourth page who narrows the list to 20 rows would still ask from row 150 and see
    // nothing.
    change();
    setPage(0);
  };
  return (
    <Screen
      wide
      beside={<EmptyState message="Ketuk satu reservasi untuk melihat rinciannya." />}
      title="Reservasi (Admin)"
      footer={<AddButton label="Baru" isQuiet onClick={actions.create} />}
    >
      <Filters
        search={
          <SearchField
            label="Cari"
            placeholder="Nama / HP"
            value={search}
            onChange={(text) => narrow(() => setSearch(text))}
          />
        }
        active={status ? 1 : 0}
        onClear={() => narrow(() => setStatus(''))}
      >
        <DayRangeFields
          range={range}
          onChange={(change) => narrow(() => setRange((before) => ({ ...before, ...change })))}
        />
        <SelectField
          label="Status"
          value={status}
          options={STATUSES}
          onChange={(next) => narrow(() => setStatus(next))}
        />
      </Filters>
      <QueryView query={reservations}>
        {({ rows, total }) => (
          <>
            <p className="text-label text-tinta-2">{total} reservasi ditemukan</p>
            {rows.length === 0 ? (
              <p>Tidak ada reservasi untuk filter ini.</p>
            ) : (
              <Panel flush>
                {rows.map((row) => (
                  <ReservationRowButton
                    key={row.id}
                    showsDay
                    reservation={row}
                    tableNumber={tableOf(row)}
                    isOpen={row.id === openId}
                    onOpen={() => setOpenId(row.id)}
                  />
                ))}
              </Panel>
            )}
          </>
        )}
      </QueryView>
      {pages > 1 && (
        <nav aria-label="Halaman" className="flex items-center justify-center gap-4">
          <Button size="sedang" disabled={page === 0} onClick={() => setPage(page - 1)}>
            ‹ Sebelum
          </Button>
          <span>
            {page + 1} / {pages}
          </span>
          <Button size="sedang" disabled={page + 1 >= pages} onClick={() => setPage(page + 1)}>
            Sesudah ›
          </Button>
        </nav>
      )}
      {open && (
        <DetailPanel
          title={open.customer_name}
          subtitle={reservationStateText(open)}
          amount={
            <b className="text-judul font-tebal">
              {formatDay(open.reservation_date)}, {formatClockText(open.arrival_time)}
            </b>
          }
          onClose={() => setOpenId(null)}
          footer={<Steps reservation={open} actions={actions} />}
        >
          <ReservationDetails
            reservation={open}
            place={tableOf(open) ? `Meja ${tableOf(open)}` : 'Belum ada meja'}
          />
        </DetailPanel>
      )}
      {actions.dialog}
    </Screen>
  );
}

/**
 * Offers the steps that fit the present status: a confirmed reservation can be seated, cancelled
 * or marked as a no-show, and a seated one can be completed. The other statuses leave only the
 * edit button, which is there for every status and is the one button that busy does not disable.
 */
function Steps({
  reservation,
  actions: { busy, edit, change },
}: {
  reservation: ReservationRow;
  actions: ReturnType<typeof useReservationActions>;
}) {
  // Takes a status and returns the click handler for it, so to('seated') in the markup changes
  // nothing until the click. The question names the customer and the new status. The promise is
  // dropped with void because a click handler has no use for it.
  const to = (status: ReservationStatus) => () =>
    void change(
      reservation,
      status,
      `Ubah status "${reservation.customer_name}" menjadi ${RESERVATION_STATUS_LABELS[status]}?`,
    );
  const isConfirmed = reservation.status === 'confirmed';
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2 *:flex-1">
        <Button size="sedang" onClick={() => edit(reservation)}>
          Edit
        </Button>
        {isConfirmed && (
          <>
            <Button size="sedang" disabled={busy} onClick={to('no_show')}>
              No Show
            </Button>
            <Button size="sedang" className="text-bahaya" disabled={busy} onClick={to('cancelled')}>
              Batal
            </Button>
          </>
        )}
      </div>
      {isConfirmed && (
        <Button kind="aksi" icon={<Check aria-hidden />} disabled={busy} onClick={to('seated')}>
          Seat
        </Button>
      )}
      {reservation.status === 'seated' && (
        <Button kind="aksi" disabled={busy} onClick={to('completed')}>
          Selesaikan
        </Button>
      )}
    </div>
  );
}
