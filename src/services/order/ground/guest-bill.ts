import { statusList, UNPAID_STATUS_SQL } from '@/db/order-status';
import { UNPAID_STATUSES } from '@/lib/order/order-values';

/** What became of the order of booked guests: they have none yet, or it was called off, is unpaid, or was paid. */
export type GuestBillState = 'none' | 'undone' | 'open' | 'paid';

export const IS_PAID_SQL = `status NOT IN ${statusList([...UNPAID_STATUSES, 'cancelled', 'voided', 'void'])}`;

/**
 * The unpaid bill of the guests `pesan`; null where they have none. All tablets choose alike: the one that the
 * reservation names, which may not have arrived here, else the oldest.
 */
export const OPEN_BILL_SQL = `COALESCE(
  (SELECT pesan.order_id WHERE pesan.order_id <> ''
     AND NOT EXISTS (SELECT 1 FROM orders AS nota WHERE nota.id = pesan.order_id AND NOT nota.${UNPAID_STATUS_SQL})),
  (SELECT nota.id FROM orders AS nota WHERE nota.reservation_id = pesan.id AND nota.${UNPAID_STATUS_SQL}
   ORDER BY nota.created_at, nota.id LIMIT 1))`;

/** The `GuestBillState` of the guests `pesan`. Once they are seated anew, their reservation names no bill any more. */
export const BILL_STATE_SQL = `CASE
  WHEN ${OPEN_BILL_SQL} IS NOT NULL THEN 'open'
  WHEN EXISTS (SELECT 1 FROM orders AS nota
    WHERE (nota.reservation_id = pesan.id OR nota.id = pesan.order_id) AND nota.${IS_PAID_SQL}) THEN 'paid'
  WHEN pesan.order_id <> '' THEN 'undone'
  ELSE 'none' END`;

/** Whether the guests `pesan` have sat down, and not ordered yet. */
export const HAVE_NOT_ORDERED_SQL = `(pesan.jenis <> 'pesanan' AND pesan.status = 'seated' AND ${BILL_STATE_SQL} = 'none')`;

/** Whether the guests `pesan` have sat down, and no bill of theirs is here: it may still be on its way. */
export const SITS_WITHOUT_BILL_SQL = `(pesan.status = 'seated' AND ${BILL_STATE_SQL} IN ('none', 'open')
  AND NOT EXISTS (SELECT 1 FROM orders WHERE id = ${OPEN_BILL_SQL}))`;

/** Whether the order `nota` is known to be that of booked guests. */
export const IS_BOOKED_SQL = `(COALESCE(nota.reservation_id, '') <> ''
  OR EXISTS (SELECT 1 FROM dining_reservations WHERE order_id = nota.id))`;
