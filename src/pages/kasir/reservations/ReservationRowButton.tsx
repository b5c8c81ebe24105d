import type { ReactNode } from 'react';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { StateTag } from '@/components/ui/StateTag';
import { formatClockText } from '@/lib/floor/clock';
import { isOverReservation } from '@/lib/floor/reservation';
import { isPastArrivalGrace } from '@/lib/floor/reservation-times';
import type { FloorStatusCode } from '@/lib/floor/table-status';
import { formatRupiah } from '@/lib/money/money';
import { formatDay } from '@/lib/time';
import { ReservationCountdownLabel } from '@/pages/kasir/floor/ReservationCountdownLabel';
import { TableBadge } from '@/pages/kasir/floor/TableBadge';
import type { ListedReservation } from '@/services/floor/reservations';
import { isSeated, reservationStateText } from './reservation-texts';

/** A reservation in a list by the hour: when, who, and at which table. */
export function ReservationRowButton({
  reservation,
  tableNumber,
  showsDay,
  isOpen,
  onOpen,
  children,
}: {
  reservation: ListedReservation;
  tableNumber: string | null;
  showsDay?: boolean;
  isOpen: boolean;
  onOpen: () => void;
  /** What opens below it, where nothing stands beside the list. */
  children?: ReactNode;
}) {
  const { status, party_size, deposit_amount: deposit, arrival_time, reservation_date } = reservation;
  const isOver = isOverReservation(status) || status === 'seated';
  const details = [
    status !== 'confirmed' && reservationStateText(reservation),
    party_size && `${party_size} orang`,
    deposit && `Deposit ${formatRupiah(deposit)}`,
  ];
  return (
    <div
      ref={children ? bringIntoView : null}
      className={`border-b border-garis last:border-0 ${isOpen ? 'bg-pilih-muda' : ''}`}
    >
      <button
        type="button"
        aria-current={isOpen || undefined}
        onClick={onOpen}
        className={`flex min-h-16 w-full items-center gap-3 px-4 py-2 text-left ${isOpen ? '' : 'active:bg-baki'}`}
      >
        <span className="w-20 shrink-0 text-kecil tegak:w-24">
          <b className={`block text-judul font-tebal ${isOver ? 'text-tinta-2' : ''}`}>
            {formatClockText(arrival_time)}
          </b>
          {showsDay ? formatDay(reservation_date) : <ReservationCountdownLabel reservation={reservation} />}
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex flex-wrap items-center gap-2">
            <span className={`font-tebal wrap-anywhere ${isOver ? 'text-tinta-2' : ''}`}>
              {reservation.customer_name}
            </span>
            {reservation.sumber === 'online' && <StateTag state="info">Online</StateTag>}
            {reservation.bentrok_online && <StateTag state="bahaya">Bentrok</StateTag>}
          </span>
          <span className="block text-label text-tinta-2">{details.filter(Boolean).join(' · ')}</span>
        </span>
        <TableBadge number={tableNumber} code={reservationTableCode(reservation)} />
      </button>
      {children}
    </div>
  );
}

/** How the table looks for which the guests are expected. */
export function reservationTableCode(reservation: ListedReservation): FloorStatusCode {
  if (isSeated(reservation)) return 'terisi';
  if (reservation.status !== 'confirmed') return 'kosong';
  return isPastArrivalGrace(reservation) ? 'telat' : 'dipesan';
}
