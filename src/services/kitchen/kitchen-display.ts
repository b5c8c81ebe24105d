import { queryOptions } from '@tanstack/react-query';
import { bacaSerentak } from '@/db/database';
import {
  BUNDLE_CONTENTS_SQL,
  CHOSEN_OPTIONS_SQL,
  DELIVERED_PORTIONS_SQL,
  DISPATCHED_SQL,
  GAME_TABLE_SQL,
  IS_ADDITION_SQL,
  MADE_PORTIONS_SQL,
  REFUNDED_QTY_SQL,
  UNPAID_STATUS_SQL,
} from '@/db/order-status';
import type { KitchenCard, KitchenCardItem } from '@/lib/kitchen/kitchen-cards';
import { dishName } from '@/lib/order/dish-name';
import { toOwnTime } from '@/lib/server-clock';
import { IS_DIVIDED_SQL, withoutDoubled } from './doubled-dishes';
import { IS_PAID_SINCE_SQL, paidSince } from './paid-orders';

/**
 * A dish without a station shows at each of them: it was there before there were stations. So does one whose
 * station is closed, or another outlet's, and one that this tablet's menu doesn't have: nobody here would make it.
 * The plus keeps SQLite from looking through all dishes ever sold.
 */
const KITCHEN_ORDERS_SQL = `SELECT o.id AS order_id, o.local_order_number, o.order_type, o.status AS order_status,
    meja.table_number, ${GAME_TABLE_SQL} AS arena_meja,
    ${DISPATCHED_SQL} AS dikirim, ${MADE_PORTIONS_SQL} AS dibuat, ${DELIVERED_PORTIONS_SQL} AS diantar,
    ${IS_ADDITION_SQL} AS tambahan, oi.id, oi.name, oi.variant_name, oi.quantity - ${REFUNDED_QTY_SQL} AS qty, oi.satuan, oi.notes,
    oi.status, ${IS_DIVIDED_SQL} AS terbagi,
    ${CHOSEN_OPTIONS_SQL} AS modifiers, ${BUNDLE_CONTENTS_SQL} AS komponen
  FROM orders AS o
  JOIN order_items AS oi ON oi.order_id = o.id
  LEFT JOIN menu_items AS menu ON menu.id = oi.menu_item_id
  LEFT JOIN dining_tables AS meja ON meja.id = o.table_id
  WHERE o.outlet_id = ?1
    AND (o.${UNPAID_STATUS_SQL} OR ${IS_PAID_SINCE_SQL})
    AND oi.status <> 'served' AND +oi.cancelled = 0
    AND oi.quantity - ${REFUNDED_QTY_SQL} > 0 AND COALESCE(menu.jenis_item, '') <> 'jasa'
    AND (?3 IS NULL OR menu.kitchen_id = ?3 OR NOT EXISTS (SELECT 1 FROM kitchens AS stasiun
      WHERE stasiun.id = menu.kitchen_id AND stasiun.is_active = 1
        AND (stasiun.outlet_id = o.outlet_id OR stasiun.outlet_id IS NULL)))
  ORDER BY datetime(dikirim), o.created_at, oi.rowid`;

type Row = Omit<KitchenCard, 'kunci' | 'items' | 'id' | 'created_at' | 'tambahan'> &
  Omit<KitchenCardItem, 'qty_total'> & {
    order_id: string;
    variant_name: string | null;
    dikirim: string;
    tambahan: number;
    terbagi: number;
  };

export const kitchenOrdersQuery = (outletId: string, stationId: string | null) =>
  queryOptions({
    queryKey: ['kds-orders', outletId, stationId],
    queryFn: () => loadKitchenOrders(outletId, stationId),
    enabled: outletId !== '',
  });

/** What the kitchen has to make and to hand out, the oldest first; with a station only what concerns it. */
export async function loadKitchenOrders(outletId: string, stationId: string | null): Promise<KitchenCard[]> {
  const values = [outletId, paidSince(), stationId];
  const rows = await bacaSerentak(async (read) =>
    withoutDoubled(await read<Row>(KITCHEN_ORDERS_SQL, values), read),
  );
  const cards = new Map<string, KitchenCard>();
  for (const row of rows) {
    const kunci = `${row.order_id}|${row.dikirim}`;
    const { id, qty, satuan, notes, modifiers, komponen, status, dibuat, diantar } = row;
    const item = {
      id,
      name: dishName(row),
      qty,
      satuan,
      notes,
      modifiers,
      komponen,
      status,
      qty_total: qty,
      dibuat,
      diantar,
    };
    const card = cards.get(kunci);
    if (card) card.items.push(item);
    else cards.set(kunci, newCard(kunci, row, item));
  }
  return [...cards.values()];
}

function newCard(kunci: string, row: Row, item: KitchenCardItem): KitchenCard {
  const { local_order_number, order_type, order_status, table_number, arena_meja } = row;
  return {
    kunci,
    tambahan: row.tambahan === 1,
    id: row.order_id,
    local_order_number,
    order_type,
    order_status,
    table_number,
    arena_meja,
    created_at: toOwnTime(row.dikirim),
    items: [item],
  };
}
