import { queryOptions } from '@tanstack/react-query';
import { getFirst, query } from '@/db/database';
import {
  BUNDLE_CONTENTS_SQL,
  CHOSEN_OPTIONS_SQL,
  DISPATCHED_SQL,
  GAME_TABLE_SQL,
  IS_ADDITION_SQL,
  MADE_PORTIONS_SQL,
  NOT_YET_MADE_SQL,
  REFUNDED_QTY_SQL,
  UNPAID_STATUS_SQL,
} from '@/db/order-status';
import { marks } from '@/db/statements';
import { toOwnTime } from '@/lib/server-clock';
import { IS_PAID_SINCE_SQL, paidSince } from './paid-orders';

/** A dish that still has to be made. */
export interface QueueLine {
  item_id: string;
  order_id: string;
  name: string;
  variant_name: string | null;
  satuan: string | null;
  notes: string | null;
  modifiers: string | null;
  /** What a bundle holds, one dish a line. */
  komponen: string | null;
  /** Without what came back. */
  quantity: number;
  order_number: string;
  customer_name: string | null;
  tagihan_kode: string | null;
  order_status: string;
  created_at: string;
  table_number: string | null;
  /** Where its players are, if it is for a game. */
  arena_meja: string | null;
  dikirim: string;
  /** Portions made. */
  porsi: number;
  /** The guests had ordered something before. */
  tambahan: boolean;
}

export interface UnmadeLine {
  id: string;
  order_id: string;
  name: string;
  variant_name: string | null;
  quantity: number;
  satuan: string | null;
  subtotal: number;
  created_at: string;
  porsi: number;
}

/** Besides the bills, what guests have paid by phone: no counter has it in its hands. */
const QUEUE_SQL = `FROM orders AS o JOIN order_items AS oi ON oi.order_id = o.id
  LEFT JOIN dining_tables AS meja ON meja.id = o.table_id
  WHERE o.outlet_id = ?1 AND ${NOT_YET_MADE_SQL}
    AND (o.${UNPAID_STATUS_SQL} OR (${IS_PAID_SINCE_SQL} AND o.asal_pusat = 1 AND COALESCE(o.owner_device_id, '') = ''))`;

export const kitchenQueueQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['antrean-dibuat', outletId],
    queryFn: () => daftarAntrean(outletId),
    enabled: outletId !== '',
  });

export const kitchenQueueCountQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['antrean-dibuat', 'angka', outletId],
    queryFn: () => hitungAntrean(outletId),
    enabled: outletId !== '',
  });

/** What an outlet without a kitchen display still has to make, in the order in which it was sent. */
export async function daftarAntrean(outletId: string): Promise<QueueLine[]> {
  const rows = await query<Omit<QueueLine, 'tambahan'> & { tambahan: number }>(
    `SELECT oi.id AS item_id, o.id AS order_id, oi.name, oi.variant_name, oi.satuan, oi.notes,
       ${CHOSEN_OPTIONS_SQL} AS modifiers, ${BUNDLE_CONTENTS_SQL} AS komponen,
       oi.quantity - ${REFUNDED_QTY_SQL} AS quantity,
       o.local_order_number AS order_number,
       o.customer_name, o.tagihan_kode, o.status AS order_status, o.created_at, meja.table_number,
       ${GAME_TABLE_SQL} AS arena_meja,
       ${DISPATCHED_SQL} AS dikirim, ${MADE_PORTIONS_SQL} AS porsi, ${IS_ADDITION_SQL} AS tambahan
     ${QUEUE_SQL} ORDER BY datetime(dikirim), o.created_at, oi.rowid`,
    [outletId, paidSince()],
  );
  return rows.map((row) => ({ ...row, dikirim: toOwnTime(row.dikirim), tambahan: row.tambahan === 1 }));
}

export async function hitungAntrean(outletId: string): Promise<number> {
  return (await getFirst<{ jumlah: number }>(`SELECT COUNT(*) AS jumlah ${QUEUE_SQL}`, [
    outletId,
    paidSince(),
  ]))!.jumlah;
}

/** What of these orders isn't made yet, the oldest first. */
export async function barangBelumDibuat(orderIds: readonly string[]): Promise<UnmadeLine[]> {
  if (orderIds.length === 0) return [];
  return query(
    `SELECT oi.id, oi.order_id, oi.name, oi.variant_name, oi.quantity, oi.satuan, oi.subtotal, o.created_at,
       ${MADE_PORTIONS_SQL} AS porsi
     FROM order_items AS oi JOIN orders AS o ON o.id = oi.order_id
     WHERE oi.order_id IN (${marks(orderIds)}) AND ${NOT_YET_MADE_SQL}
     ORDER BY datetime(${DISPATCHED_SQL}), o.created_at, oi.rowid`,
    orderIds,
  );
}
