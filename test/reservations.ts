import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { todayWib } from '@/lib/time';
import { createTableReservation, type TableReservationInput } from '@/services/floor/reservations';
import { createDpPreOrder, type DpPreOrderInput } from '@/services/floor/pre-orders';
import { cartOf, type Counter } from './sale';

/** Guests who come at noon, with a deposit of 50,000 in cash. */
export function reserveTable(
  { outlet, seller }: Counter,
  changes: Partial<TableReservationInput> = {},
): Promise<string> {
  return createTableReservation({
    outletId: outlet.id,
    createdBy: seller,
    customerName: 'Dewi',
    reservationDate: todayWib(),
    arrivalTime: '12:00',
    depositAmount: 50_000,
    depositMethod: 'cash',
    ...changes,
  });
}

/** Two dishes to be fetched today, with a deposit of 10,000 in cash. */
export async function preOrder(
  { outlet, seller, levelId }: Counter,
  changes: Partial<DpPreOrderInput> = {},
): Promise<string> {
  return createDpPreOrder({
    outletId: outlet.id,
    userId: seller,
    customerName: ' Budi ',
    customerPhone: '',
    customerId: null,
    tanggalAmbil: todayWib(),
    jamAmbil: '10:00',
    notes: '',
    items: changes.items ?? (await cartOf(1, 2)),
    priceLevelId: levelId,
    dp: 10_000,
    metodeDp: 'cash',
    ...changes,
  });
}

export async function reservationOf(id: string): Promise<Tables['dining_reservations']> {
  return (
    await query<Tables['dining_reservations']>('SELECT * FROM dining_reservations WHERE id = ?', [id])
  )[0]!;
}
