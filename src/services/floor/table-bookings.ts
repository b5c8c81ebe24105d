import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { BILL_STATE_SQL } from '@/services/order/ground/guest-bill';

export type TableBooking = Pick<
  Tables['dining_reservations'],
  'id' | 'table_id' | 'customer_name' | 'reservation_date' | 'arrival_time' | 'lama_makan_menit'
>;

export const tableBookingsQuery = (outletId: string, date: string) =>
  queryOptions({
    queryKey: ['meja-dipesan', outletId, date],
    queryFn: () => listTableBookings(outletId, date),
  });

/** Whose tables are booked on that day and on those beside it: some guests stay beyond midnight. */
export function listTableBookings(outletId: string, date: string): Promise<TableBooking[]> {
  return query(
    `SELECT id, table_id, customer_name, reservation_date, arrival_time, lama_makan_menit
     FROM dining_reservations AS pesan WHERE outlet_id = ? AND jenis IN ('meja', '') AND table_id <> ''
       AND (status = 'confirmed' OR status = 'seated' AND ${BILL_STATE_SQL} IN ('none', 'open'))
       AND reservation_date BETWEEN DATE(?, '-1 day') AND DATE(?, '+1 day')
     ORDER BY reservation_date, arrival_time, id`,
    [outletId, date, date],
  );
}
