import { useState, type ReactNode } from 'react';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { useQuestion } from '@/components/use-question';
import type { ReservationStatus } from '@/lib/floor/reservation';
import type { ReservationRow } from '@/services/floor/reservations';
import { useAuthStore } from '@/stores/auth.store';
import { CancelReservationDialog, reservationAsCancelSubject } from './CancelReservationDialog';
import { ReservationFormDialog } from './ReservationFormDialog';
import { useSeatGuests } from './use-seat-guests';

type Opened = { view: 'form'; reservation?: ReservationRow } | { view: 'batal'; reservation: ReservationRow };

/** What can be done with a reservation from a list, with the questions and forms that it needs. */
export function useReservationActions(): {
  busy: boolean;
  create: () => void;
  edit: (reservation: ReservationRow) => void;
  /** Without a table, which one is asked first. */
  seat: (reservation: ReservationRow, tableId: string | null) => void;
  /** After the question; a deposit is decided on first. */
  change: (reservation: ReservationRow, status: ReservationStatus, question: string) => Promise<void>;
  dialog: ReactNode;
} {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { act, busy } = useAct();
  const { ask, question } = useQuestion();
  const [opened, setOpened] = useState<Opened | null>(null);
  const close = () => setOpened(null);
  const store = (id: string, status: ReservationStatus) =>
    act(async () => {
      const { setReservationStatus } = await import('@/services/floor/reservations');
      await setReservationStatus(id, status, userId);
    });
  const seating = useSeatGuests(ask);
  const seat = (reservation: ReservationRow, tableId: string | null) =>
    act(() => seating.seat(reservation, tableId));
  return {
    busy,
    create: () => setOpened({ view: 'form' }),
    edit: (reservation) => setOpened({ view: 'form', reservation }),
    seat,
    change: async (reservation, status, message) => {
      if (status === 'cancelled' && reservation.deposit_amount)
        return setOpened({ view: 'batal', reservation });
      // Which table it is, is question enough.
      if (status === 'seated' && !reservation.table_id) return seat(reservation, null);
      if (!(await ask({ title: reservation.customer_name, message, confirmLabel: 'Ya' }))) return;
      if (status === 'seated') seat(reservation, reservation.table_id);
      else store(reservation.id, status);
    },
    dialog: (
      <>
        {seating.dialog}
        {question}
        {opened?.view === 'form' && (
          <ReservationFormDialog initial={opened.reservation} onCancel={close} onSaved={close} />
        )}
        {opened?.view === 'batal' && (
          <CancelReservationDialog
            meja
            pesanan={reservationAsCancelSubject(opened.reservation)}
            onCancel={close}
            onDone={() => {
              close();
              showToast('Reservasi dibatalkan.');
            }}
          />
        )}
      </>
    ),
  };
}
