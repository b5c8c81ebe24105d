import { auditStatement } from '@/db/audit';
import type { BatchStatement, Query } from '@/db/database';
import { IS_BILL_SQL, refreshTableStatusStatement, UNPAID_STATUS_SQL } from '@/db/order-status';
import { updateRow } from '@/db/statements';
import type { OrderType } from '@/lib/order/order-values';
import { guestsMoveStatement } from '@/services/order/ground/deposit';
import type { OrderRow } from '@/services/order/ground/order-row';

/** Where the guests of a bill are. */
export interface BillPlace {
  orderType: OrderType;
  tableId: string | null;
}

export interface PlaceFacts {
  /** The numbers of the bill's table and of the wanted one. */
  tables: ReadonlyMap<string, string>;
  /** Another unpaid bill is at the wanted table. */
  isTaken: boolean;
}

export async function readPlace(
  read: Query,
  orderId: string,
  tableId: string | null | undefined,
): Promise<PlaceFacts> {
  const [tables, taken] = await Promise.all([
    read<{ id: string; table_number: string }>(
      `SELECT id, table_number FROM dining_tables
       WHERE id = ? OR id = (SELECT table_id FROM orders WHERE id = ?)`,
      [tableId ?? null, orderId],
    ),
    read(
      `SELECT 1 FROM orders AS o WHERE o.table_id = ? AND o.id <> ? AND o.${UNPAID_STATUS_SQL} AND ${IS_BILL_SQL} LIMIT 1`,
      [tableId ?? null, orderId],
    ),
  ]);
  return {
    tables: new Map(tables.map(({ id, table_number }) => [id, table_number])),
    isTaken: taken.length > 0,
  };
}

interface MovedBill {
  place: BillPlace;
  statements: BatchStatement[];
}

/** Moves an unpaid bill to where the cart has it; nothing where it is there already. */
export function moveBill(
  facts: PlaceFacts,
  order: OrderRow,
  wanted: BillPlace | null,
  userId: string,
): MovedBill {
  // The place of a game is the session's.
  return wanted && !order.arena_sesi_id ? leadBill(facts, order, wanted, userId) : stays(order);
}

/** The same where its guests are led to another table, also those who play besides. */
export function leadBill(
  { tables, isTaken }: PlaceFacts,
  order: OrderRow,
  wanted: BillPlace,
  userId: string,
): MovedBill {
  const { id, order_type, table_id } = order;
  const { orderType } = wanted;
  const tableId = orderType === 'dine_in' ? (wanted.tableId ?? table_id) : null;
  if (order_type === orderType && table_id === tableId) return stays(order);
  const hasMoved = tableId !== table_id;
  if (tableId && hasMoved && isTaken) {
    throw new Error(`Meja ${tables.get(tableId)} baru saja terisi pesanan lain. Pilih meja lain.`);
  }
  const numberOf = (table: string | null) => tables.get(table ?? '') ?? null;
  return {
    place: { orderType, tableId },
    statements: [
      updateRow('orders', id, { order_type: orderType, table_id: tableId }),
      ...(table_id && hasMoved ? [refreshTableStatusStatement(table_id, null)] : []),
      ...(tableId ? [refreshTableStatusStatement(tableId, null)] : []),
      ...(tableId && hasMoved ? [guestsMoveStatement(id, tableId)] : []),
      auditStatement({
        category: 'order',
        action: 'order_move_table',
        userId,
        targetType: 'order',
        targetId: id,
        detail: {
          dari: numberOf(table_id),
          ke: numberOf(tableId),
          mode_dari: order_type,
          mode_ke: orderType,
        },
      }),
    ],
  };
}

function stays({ order_type: orderType, table_id: tableId }: OrderRow): MovedBill {
  return { place: { orderType, tableId }, statements: [] };
}
