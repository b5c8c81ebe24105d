import { query } from '@/db/background';
import type { Tables } from '@/db/rows';
import { IS_RENT_BILL_SQL } from '@/db/order-status';
import { marks } from '@/db/statements';
import { isMadeOfOthers } from '@/lib/order/bill-notes';
import { OPEN_STATUSES, type OrderStatus } from '@/lib/order/order-values';

const LOOK_BACK_MS = 2 * 60 * 60_000;
const BILLED_BY_SERVER_SQL = `${IS_RENT_BILL_SQL}
  OR EXISTS (SELECT 1 FROM app_settings
      WHERE key IN ('cuci_outlet_aktif', 'cuci_outlet_selesaikan') AND value = '1')
    AND EXISTS (SELECT 1 FROM order_items WHERE order_id = o.id)
    AND NOT EXISTS (SELECT 1 FROM order_items AS oi LEFT JOIN menu_items AS menu ON menu.id = oi.menu_item_id
      WHERE oi.order_id = o.id AND COALESCE(menu.jenis_item, '') <> 'jasa')`;

export type IncomingOrder = Pick<
  Tables['orders'],
  'id' | 'local_order_number' | 'customer_name' | 'tagihan_kode' | 'status' | 'total' | 'notes'
> & {
  meja: string | null;
  /** Nobody has ordered anything yet: the server bills a game when it ends, and a vehicle when it comes in. */
  isBilledByServer: number;
};

/** What staff is to be told of. */
export interface AnnouncementRules {
  orders: boolean;
  sales: boolean;
}

export async function readAnnouncementRules(outletId: string, isOwner: boolean): Promise<AnnouncementRules> {
  const [outlet] = await query<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [outletId]);
  return {
    orders: (outlet?.notif_pesanan_masuk ?? 1) === 1,
    sales: isOwner && outlet?.notif_transaksi_owner === 1,
  };
}

/**
 * The young orders that other devices and the server have taken, oldest first. A bill of this tablet that another
 * one goes on with isn't new here, but its payment is. One that was made out of others is no news at all.
 */
export async function listIncomingOrders(
  outletId: string,
  { orders, sales }: AnnouncementRules,
): Promise<IncomingOrder[]> {
  const statuses: OrderStatus[] = [...(orders ? OPEN_STATUSES : []), ...(sales ? (['paid'] as const) : [])];
  const since = new Date(Date.now() - LOOK_BACK_MS).toISOString();
  const found = await query<IncomingOrder>(
    `SELECT o.id, o.local_order_number, o.customer_name, o.tagihan_kode, o.status, o.total, o.notes,
       dining_tables.table_number AS meja,
       o.status <> 'paid' AND COALESCE(${BILLED_BY_SERVER_SQL}, 0) AS isBilledByServer
     FROM orders AS o LEFT JOIN dining_tables ON dining_tables.id = o.table_id
     WHERE o.outlet_id = ? AND o.created_at >= ? AND o.status IN (${marks(statuses)})
       AND CASE WHEN COALESCE(o.owner_device_id, '') = '' THEN o.asal_pusat = 1
         ELSE o.owner_device_id <> COALESCE((SELECT value FROM app_settings WHERE key = 'device_id'), '') END
       AND (o.status = 'paid' OR o.local_order_number NOT LIKE
         COALESCE((SELECT value FROM app_settings WHERE key = 'device_code'), '') || '-%')
     ORDER BY o.created_at`,
    [outletId, since, ...statuses],
  );
  return found.filter(({ notes }) => !isMadeOfOthers(notes));
}

export async function readOrderStatuses(
  orderIds: readonly string[],
): Promise<Map<string, OrderStatus | null>> {
  const rows = await query<Pick<Tables['orders'], 'id' | 'status'>>(
    `SELECT id, status FROM orders WHERE id IN (${marks(orderIds)})`,
    orderIds,
  );
  return new Map(rows.map(({ id, status }) => [id, status]));
}
