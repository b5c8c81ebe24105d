import { OPEN_STATUSES } from '@/lib/order/order-values';
import { query, type BatchStatement, type Query } from './database';
import { marks } from './statements';

export const statusList = (statuses: readonly string[]) =>
  `(${statuses.map((status) => `'${status}'`).join(', ')})`;

export const UNPAID_STATUS_SQL = `status IN ${statusList(OPEN_STATUSES)}`;
/** Called off before or after it was paid. */
export const UNDONE_STATUS_SQL = `status IN ('cancelled', 'voided', 'void')`;
/** Paid, also when that was undone later. */
export const SETTLED_STATUS_SQL = `status IN ('paid', 'void', 'voided', 'refunded')`;
/** The goods of a sale have come back. */
export const IS_UNDONE_SALE_SQL = `(status IN ('void', 'voided', 'refunded') OR COALESCE(refunded_at, '') <> '')`;

/** An unpaid order `o` without a dish, an amount or guests who may still order on it is nobody's bill. */
export const IS_BILL_SQL = `(o.total > 0 OR o.deposit_amount > 0
  OR COALESCE(o.tagihan_tamu_id, '') <> '' OR COALESCE(o.arena_sesi_id, '') <> ''
  OR EXISTS (SELECT 1 FROM order_items WHERE order_id = o.id AND cancelled = 0)
  OR EXISTS (SELECT 1 FROM dining_reservations WHERE order_id = o.id AND status = 'seated'))`;

export const DEVICE_ID_SQL = "COALESCE((SELECT value FROM app_settings WHERE key = 'device_id'), '')";
/** No other device has gone on with the order. */
export const HELD_HERE_SQL = `COALESCE(owner_device_id, '') IN ('', ${DEVICE_ID_SQL})`;
/**
 * Which tablet puts right what several have done to an order at once. One that the server disputes is only known as it
 * is where it stands.
 */
export const SETTLES_ORDER_SQL = `(is_dirty = 1 OR ${HELD_HERE_SQL})`;

/** Whether the line `oi` is work rather than a dish: a wash, or a table's rent. */
export const IS_SERVICE_SQL = `EXISTS (SELECT 1 FROM menu_items AS jasa WHERE jasa.id = oi.menu_item_id AND jasa.jenis_item = 'jasa')`;

/** Whether the line `oi` is a game's rent, which the server sells as something that no menu offers. */
export const IS_RENT_LINE_SQL = `EXISTS (SELECT 1 FROM item_variants AS varian JOIN menu_items AS menu ON menu.id = oi.menu_item_id
  WHERE varian.id = oi.variant_id AND varian.is_active = 0 AND menu.is_active = 0)`;
/** Whether the order `o` is a game's rent rather than what its players eat and drink. */
export const IS_RENT_BILL_SQL = `(COALESCE(o.arena_sesi_id, '') <> ''
  AND EXISTS (SELECT 1 FROM order_items AS oi WHERE oi.order_id = o.id AND ${IS_RENT_LINE_SQL}))`;

/** Where those play who the order `o` is for. */
export const GAME_TABLE_SQL = `CASE WHEN o.arena_sesi_id <> '' THEN NULLIF(o.arena_meja, '') END`;
/** Where the order `o` is brought: the id of a dining table, or the name of a game's, which has none here. */
export const SERVED_AT_SQL = `COALESCE('arena:' || ${GAME_TABLE_SQL}, o.table_id, '')`;

/** How many portions of the line `oi` the kitchen has made. A service needs no making. */
export const MADE_PORTIONS_SQL = `CASE
  WHEN oi.cancelled = 1 THEN 0
  WHEN oi.status IN ('ready', 'served') OR ${IS_SERVICE_SQL} THEN oi.quantity
  ELSE MAX(0, MIN(oi.quantity, oi.jumlah_dibuat)) END`;

export const DELIVERED_PORTIONS_SQL = `CASE
  WHEN oi.cancelled = 1 THEN 0
  WHEN oi.status = 'served' THEN oi.quantity
  ELSE MAX(0, MIN(oi.quantity, oi.jumlah_diantar)) END`;

export const REFUNDED_QTY_SQL = `COALESCE((SELECT SUM(retur.quantity) FROM refund_items AS retur WHERE retur.order_item_id = oi.id), 0)`;

/** How the line `oi` is to be made: its options, with commas, and what a bundle holds, one dish a line. */
export const CHOSEN_OPTIONS_SQL = `(SELECT GROUP_CONCAT(DISTINCT option_name) FROM order_item_modifiers
  WHERE order_item_id = oi.id)`;
export const BUNDLE_CONTENTS_SQL = `(SELECT GROUP_CONCAT(isi.name || ' ×' || REPLACE(printf('%g', isi.quantity), '.', ','), char(10))
  FROM order_item_components AS isi WHERE isi.order_item_id = oi.id)`;

/** Whether the line `oi` still waits for the kitchen. The plus keeps SQLite from looking through all dishes ever sold. */
export const NOT_YET_MADE_SQL = `(+oi.cancelled = 0
  AND oi.status NOT IN ('ready', 'served')
  AND oi.jumlah_dibuat < oi.quantity - ${REFUNDED_QTY_SQL}
  AND NOT ${IS_SERVICE_SQL})`;

/** When the line `oi` of the order `o` was first sent to the kitchen, by the central server's clock. */
export const DISPATCHED_SQL = `COALESCE(oi.created_at, o.created_at)`;

/** Whether the guests of the order `o` had ordered something before the line `oi`. */
export const IS_ADDITION_SQL = `(EXISTS (SELECT 1 FROM order_items AS lain WHERE lain.order_id = o.id
    AND datetime(COALESCE(lain.created_at, o.created_at)) < datetime(${DISPATCHED_SQL}))
  OR EXISTS (SELECT 1 FROM orders AS nota WHERE nota.tagihan_tamu_id = NULLIF(o.tagihan_tamu_id, '') AND nota.id <> o.id
    AND datetime(COALESCE((SELECT MIN(created_at) FROM order_items WHERE order_id = nota.id), nota.created_at))
      < datetime(${DISPATCHED_SQL})))`;

export async function madePortionsByLine(
  orderIds: readonly string[],
  read: Query = query,
): Promise<Map<string, number>> {
  const rows = await read<{ id: string; porsi: number }>(
    `SELECT oi.id, ${MADE_PORTIONS_SQL} AS porsi FROM order_items AS oi
     WHERE oi.order_id IN (${marks(orderIds)}) AND oi.cancelled = 0`,
    orderIds,
  );
  return new Map(rows.map(({ id, porsi }) => [id, porsi]));
}

/** The table's oldest unpaid order, without the one that is leaving, becomes its current one. */
export function refreshTableStatusStatement(tableId: string, leavingOrderId: string | null): BatchStatement {
  const current = `SELECT id FROM orders WHERE table_id = ? AND ${UNPAID_STATUS_SQL} AND id IS NOT ?
    ORDER BY created_at, id LIMIT 1`;
  return {
    statement: `UPDATE dining_tables SET current_order_id = (${current}),
      status = CASE WHEN EXISTS (${current}) THEN 'occupied' ELSE 'available' END WHERE id = ?`,
    values: [tableId, leavingOrderId, tableId, leavingOrderId, tableId],
  };
}
