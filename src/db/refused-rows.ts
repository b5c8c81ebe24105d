import { SETTLED_STATUS_SQL } from './order-status';

/** After so many refusals by the server a row is no longer sent, until somebody queues it again. */
export const BATAS_TOLAK = 3;

/** Whether an order has come that far. The first half leads to the few that were ever refused, not through all that wait. */
export const IS_GIVEN_UP_ORDER = `push_gagal > 0 AND push_gagal >= ${BATAS_TOLAK}`;

/** Whether the row of this table has come that far. An order counts its refusals itself. */
export const isGivenUp = (table: string, row = table, key = 'id') => `EXISTS (SELECT 1 FROM tolakan_baris
  WHERE tabel = '${table}' AND baris_id = ${row}.${key} AND gagal >= ${BATAS_TOLAK})`;

/** The same for a row that notes when it was changed: whoever has changed it since may have mended it. */
export const isGivenUpAsItStands = (table: string, row = table) => `EXISTS (SELECT 1 FROM tolakan_baris
  WHERE tabel = '${table}' AND baris_id = ${row}.id AND gagal >= ${BATAS_TOLAK}
    AND terakhir >= COALESCE(${row}.updated_at, ''))`;

/**
 * Whether the row names an order that has come that far. It waits with its order: the server might know another
 * payment of the same bill, and would take the refund, the debt or the points for that one.
 */
export const isOfGivenUpOrder = (row: string) => `EXISTS (SELECT 1 FROM orders
  WHERE id = ${row}.order_id AND is_dirty = 1 AND push_gagal >= ${BATAS_TOLAK})`;

/**
 * Whether the server still holds a settled order for an unpaid bill, as far as it has answered: it has never taken the
 * payment that was made here, and what it tells of one is about another.
 */
export const isUnheardPayment = (order: string) => `(${order}.is_dirty = 1 AND ${order}.${SETTLED_STATUS_SQL}
  AND EXISTS (SELECT 1 FROM nota_pusat WHERE nota_pusat.order_id = ${order}.id))`;

/** Whether the refund gave back money that was taken here. */
export const isOfOwnPayment = (refund: string) => `NOT (${refund}.is_dirty IS 0
  AND EXISTS (SELECT 1 FROM orders AS nota WHERE nota.id = ${refund}.order_id AND ${isUnheardPayment('nota')}))`;

/** By order: a payment that the owner has decided on. */
export const DECIDED_PAYMENT_KEY = 'pembayaran_diputuskan:';

/** Whether the owner has let another payment count than the one that was taken here. */
export const isReplacedPayment = (order: string) => `EXISTS (SELECT 1 FROM app_settings
  WHERE key = '${DECIDED_PAYMENT_KEY}' || ${order}.id AND value ->> 'code' IS NOT ${order}.struk_kode)`;
