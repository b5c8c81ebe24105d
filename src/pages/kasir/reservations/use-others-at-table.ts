import { useQuery } from '@tanstack/react-query';
import { useQuestion } from '@/components/use-question';
import { clockAfterMinutes, formatClockText } from '@/lib/floor/clock';
import { doStaysMeet } from '@/lib/floor/reservation-times';
import { listTableBookings, tableBookingsQuery, type TableBooking } from '@/services/floor/table-bookings';

/** Who else has a table while the guests of this reservation would sit there. */
export function useOthersAtTable(
  outletId: string,
  usualMinutes: number,
  { id, date, arrival, minutes }: { id: string | undefined; date: string; arrival: string; minutes: number },
) {
  const { ask, question } = useQuestion();
  const { data: bookings = [] } = useQuery(tableBookingsQuery(outletId, date));
  const minutesOf = ({ lama_makan_menit: own }: TableBooking) => own || usualMinutes;
  const othersAt = (tableId: string, among: readonly TableBooking[] = bookings) =>
    among.filter(
      (other) =>
        other.id !== id &&
        other.table_id === tableId &&
        doStaysMeet(
          { reservation_date: date, arrival_time: arrival, minutes },
          { ...other, minutes: minutesOf(other) },
        ),
    );
  return {
    question,
    /** Behind the table's name in a list, in place of its size: a phone has no room for both. */
    hintFor: (tableId: string) => {
      const [first] = othersAt(tableId);
      return first ? ` · dipesan ${formatClockText(first.arrival_time)}` : '';
    },
    /** Two parties may share a table, but only knowingly. */
    assertAgreed: async (tableId: string, table: string) => {
      const others = othersAt(tableId, await listTableBookings(outletId, date));
      if (others.length === 0) return;
      const who = others.map((other) => {
        const end = clockAfterMinutes(other.arrival_time, minutesOf(other));
        return `${other.customer_name}, ${formatClockText(other.arrival_time)} sampai ${end}`;
      });
      const isAgreed = await ask({
        title: `Meja ${table} sudah dipesan`,
        message: `${who.join('; ')}. Tetap simpan reservasi ini di meja yang sama?`,
        confirmLabel: 'Tetap simpan',
        cancelLabel: 'Ganti meja',
      });
      if (!isAgreed) throw new Error('Pilih meja atau jam lain.');
    },
  };
}
