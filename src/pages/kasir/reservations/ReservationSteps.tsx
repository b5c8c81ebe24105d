import { Check } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import type { ReservationRow } from '@/services/floor/reservations';
import type { useReservationActions } from './use-reservation-actions';

/** What can be done for guests who are expected. */
export function ReservationSteps({
  reservation,
  mayManage,
  isLate,
  tableId,
  actions: { busy, edit, change, seat },
}: {
  reservation: ReservationRow;
  mayManage: boolean;
  isLate: boolean;
  tableId: string | null;
  actions: ReturnType<typeof useReservationActions>;
}) {
  const name = reservation.customer_name;
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2 *:flex-1 empty:hidden">
        {mayManage && (
          <Button size="sedang" onClick={() => edit(reservation)}>
            Edit
          </Button>
        )}
        {(mayManage || isLate) && (
          <Button
            size="sedang"
            disabled={busy}
            onClick={() => void change(reservation, 'no_show', `Tandai ${name} sebagai No Show?`)}
          >
            No Show
          </Button>
        )}
        {mayManage && (
          <Button
            size="sedang"
            className="text-bahaya"
            disabled={busy}
            onClick={() => void change(reservation, 'cancelled', `Batalkan reservasi ${name}?`)}
          >
            Batal
          </Button>
        )}
      </div>
      <Button
        kind="aksi"
        icon={<Check aria-hidden />}
        disabled={busy}
        onClick={() => seat(reservation, tableId)}
      >
        Seat
      </Button>
    </div>
  );
}
