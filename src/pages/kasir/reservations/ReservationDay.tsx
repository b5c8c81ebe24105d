import { useQuery } from '@tanstack/react-query';
import { Fragment, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { Panel } from '@/components/ui/Panel';
import { useNowTicker } from '@/components/use-now-ticker';
import { useViewport } from '@/components/use-viewport';
import { formatClockText, wibClockText } from '@/lib/floor/clock';
import { isPastArrivalGrace, reservationArrivalWindow } from '@/lib/floor/reservation-times';
import type { FloorStatusCode } from '@/lib/floor/table-status';
import { ReservationCountdownLabel } from '@/pages/kasir/floor/ReservationCountdownLabel';
import { TableSign } from '@/pages/kasir/floor/TableSign';
import type { ListedReservation } from '@/services/floor/reservations';
import { choosableTablesQuery, type ChoosableTable } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { reservationStateText } from './reservation-texts';
import { ReservationDetails } from './ReservationDetails';
import { ReservationRowButton, reservationTableCode } from './ReservationRowButton';
import { ReservationSteps } from './ReservationSteps';
import { useDayReservations } from './use-day-reservations';
import type { useReservationActions } from './use-reservation-actions';

/** The reservations of a day by the hour. A line parts who should be here from who is still to come. */
export function ReservationDay({
  date,
  isToday,
  mayManage,
  actions,
}: {
  date: string;
  isToday: boolean;
  mayManage: boolean;
  actions: ReturnType<typeof useReservationActions>;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: rooms } = useQuery(choosableTablesQuery(outletId));
  const now = useNowTicker();
  const [openId, setOpenId] = useState<string | null>();
  const reservations = useDayReservations(date);
  // Beside the list there is room for whoever has been expected longest, within it only for the late. They stay until
  // somebody else is tapped.
  const { isLargeTablet, isPhone } = useViewport();
  const [openedAt] = useState(Date.now);
  const urgent = reservations.data?.find(({ status }) => status === 'confirmed');
  const opensItself = isLargeTablet || (isPhone && urgent && isPastArrivalGrace(urgent, openedAt));
  if (openId === undefined && urgent && opensItself) setOpenId(urgent.id);
  const open = reservations.data?.find(({ id }) => id === openId);
  const places = new Map(
    rooms?.flatMap(({ name, meja }) => meja.map((table) => [table.id, { room: name, ...table }] as const)),
  );
  const tableOf = ({ table_id }: ListedReservation) => (table_id ? places.get(table_id) : undefined);
  const stepsOf = (reservation: ListedReservation) => {
    const { bill } = reservation;
    // Somebody else may have been meant.
    if (bill === 'none' || bill === 'undone') {
      return (
        <Button className="w-full" disabled={actions.busy} onClick={() => actions.seat(reservation, null)}>
          {bill === 'none' ? 'Seat di meja lain' : 'Seat'}
        </Button>
      );
    }
    return (
      reservation.status === 'confirmed' && (
        <ReservationSteps
          reservation={reservation}
          mayManage={mayManage}
          isLate={isPastArrivalGrace(reservation, now)}
          // Its table may have been removed since.
          tableId={rooms ? (tableOf(reservation)?.id ?? null) : reservation.table_id}
          actions={actions}
        />
      )
    );
  };
  return (
    <>
      <QueryView
        query={reservations}
        empty={isToday ? 'Belum ada reservasi hari ini.' : 'Belum ada reservasi pada tanggal ini.'}
      >
        {(rows) => {
          const next = rows.findIndex((row) => (reservationArrivalWindow(row)?.tiba ?? 0) > now);
          return (
            <Panel flush>
              {rows.map((row, index) => (
                <Fragment key={row.id}>
                  {isToday && index === next && index > 0 && <NowLine clock={wibClockText(now)} />}
                  <ReservationRowButton
                    reservation={row}
                    tableNumber={tableOf(row)?.table_number ?? null}
                    isOpen={row.id === openId}
                    onOpen={() => setOpenId(row.id)}
                  >
                    {isPhone && row.id === openId && (
                      <div className="flex flex-col gap-3 px-4 pb-3">
                        <ReservationDetails isBelowRow reservation={row} place={placeText(tableOf(row))} />
                        {stepsOf(row)}
                      </div>
                    )}
                  </ReservationRowButton>
                </Fragment>
              ))}
            </Panel>
          );
        }}
      </QueryView>
      {open && !isPhone && (
        <DetailPanel
          title={open.customer_name}
          subtitle={reservationStateText(open)}
          amount={
            <span className="flex items-baseline gap-3">
              <b className="text-uang font-tebal">{formatClockText(open.arrival_time)}</b>
              <ReservationCountdownLabel reservation={open} />
            </span>
          }
          onClose={() => setOpenId(null)}
          footer={stepsOf(open)}
        >
          <BookedTable table={tableOf(open)} code={reservationTableCode(open)} />
          <ReservationDetails reservation={open} place={placeText(tableOf(open))} />
        </DetailPanel>
      )}
    </>
  );
}

function BookedTable({ table, code }: { table: ChoosableTable | undefined; code: FloorStatusCode }) {
  if (!table) return null;
  const { table_number: number, capacity, bentuk } = table;
  return <TableSign number={number} seats={capacity} isRound={bentuk === 'bulat'} kode={code} />;
}

const placeText = (table: { room: string; table_number: string } | undefined) =>
  table ? `${table.room}, Meja ${table.table_number}` : 'Belum ada meja';

function NowLine({ clock }: { clock: string }) {
  return (
    <div className="flex h-8 items-center gap-2 pr-4 pl-2" aria-hidden>
      <span className="rounded-bulat bg-pilih px-2 text-kecil font-tebal text-pada-pilih">
        Sekarang {clock}
      </span>
      <span className="h-0.5 flex-1 bg-pilih" />
    </div>
  );
}
