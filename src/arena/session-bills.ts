import { bacaSerentak, query } from '@/db/database';
import { ordersToJoin, readUnpaidOrders } from '@/services/bills/bill-orders';
import { ensureOrderOwnership } from '@/services/bills/take-over';
import { billsMadeItemsOnly, orderBillSummaries } from '@/services/order/bill/amounts-due';

/** An unpaid order of a game: its rent, or what its players eat and drink. */
export interface SessionBill {
  id: string;
  total: number;
  isRent: boolean;
  /** An earlier shift left it, or its price was promised: it is paid by itself. */
  isApart: boolean;
}

/** The rent first. */
export function readSessionBills(sessionId: string): Promise<SessionBill[]> {
  return bacaSerentak(async (read) => {
    const orders = await readUnpaidOrders(read, 'o.arena_sesi_id = ?', [sessionId]);
    const [first] = orders;
    if (!first) return [];
    const ids = orders.map(({ id }) => id);
    const joined = ordersToJoin(orders);
    const totals = await orderBillSummaries(ids, await billsMadeItemsOnly(first.outlet_id!, read), read);
    return orders.map((order) => ({
      id: order.id,
      total: totals.get(order.id)!.total,
      isRent: order.isRent === 1,
      isApart: !joined.includes(order),
    }));
  });
}

/** The bill on which more food for the players goes; none yet, or none that this tablet may change. */
export async function findCafeBillOfSession(sessionId: string): Promise<string | null> {
  const orders = await readUnpaidOrders(query, 'o.arena_sesi_id = ?', [sessionId]);
  const usable = orders.filter(({ isRent, harga_terkunci }) => isRent === 0 && harga_terkunci !== 1);
  for (const { id } of usable.toReversed()) if ((await ensureOrderOwnership(id)).ok) return id;
  return null;
}
