import { useState, type ReactNode } from 'react';
import type { useQuestion } from '@/components/use-question';
import { showToast } from '@/components/ui/Toast';
import type { ReservationRow } from '@/services/floor/reservations';
import { readTableNumber } from '@/services/floor/tables.service';
import { currentUserId } from '@/stores/auth.store';
import { findSeat, type Seat } from './find-seat';
import { SeatDialog } from './SeatDialog';

type Ask = ReturnType<typeof useQuestion>['ask'];

interface Choice {
  guests: ReservationRow;
  /** Where others turned out to sit. */
  taken: readonly string[];
  isMade: boolean;
  choose: (tableId: string | null) => void;
}

/**
 * Seats booked guests at their table. Where others sit there, or none was booked, it asks for one; null when the
 * question is closed.
 */
export function useSeatGuests(ask: Ask): {
  seat: (guests: ReservationRow, tableId: string | null) => Promise<Seat | null>;
  dialog: ReactNode;
} {
  const [choice, setChoice] = useState<Choice | null>(null);
  const chooseTable = (guests: ReservationRow, taken: readonly string[]) =>
    new Promise<string | null>((resolve) => {
      const choose = (tableId: string | null) => {
        setChoice((shown) => shown && { ...shown, isMade: true });
        resolve(tableId);
      };
      setChoice({ guests, taken, isMade: false, choose });
    });
  const seatWhereFree = async (
    guests: ReservationRow,
    bookedId: string | null,
    taken: readonly string[] = [],
  ): Promise<Seat | null> => {
    const tableId = bookedId ?? (await chooseTable(guests, taken));
    if (!tableId) return null;
    const seat = await findSeat(guests, tableId, ask);
    if (!seat) return seatWhereFree(guests, null, [...taken, tableId]);
    const { setReservationStatus } = await import('@/services/floor/reservations');
    await setReservationStatus(guests.id, 'seated', currentUserId(), seat);
    if (seat.tableId !== tableId) {
      showToast(`${guests.customer_name} sudah dilayani di Meja ${await readTableNumber(seat.tableId)}.`);
    }
    return seat;
  };
  return {
    seat: (guests, tableId) => seatWhereFree(guests, tableId).finally(() => setChoice(null)),
    dialog: choice && (
      <SeatDialog
        key={choice.taken.length}
        reservation={choice.guests}
        taken={choice.taken}
        busy={choice.isMade}
        onCancel={() => choice.choose(null)}
        onSeat={choice.choose}
      />
    ),
  };
}
