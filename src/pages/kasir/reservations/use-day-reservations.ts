import { useQuery } from '@tanstack/react-query';
import { useBusinessDate } from '@/components/use-business-date';
import { tableReservationsQuery, todayReservationsQuery } from '@/services/floor/reservations';
import { useAppStore } from '@/stores/app.store';

/** Who has booked a table for a day. */
export function useDayReservations(date: string) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const isToday = date === useBusinessDate();
  const todays = useQuery({ ...todayReservationsQuery(outletId, date), enabled: isToday });
  const others = useQuery({
    ...tableReservationsQuery({ outletId, from: date, to: date }),
    enabled: !isToday,
    select: ({ rows }) => rows,
  });
  return isToday ? todays : others;
}
