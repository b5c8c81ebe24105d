import { getFirst } from '@/db/database';
import { IS_SERVICE_SQL } from '@/db/order-status';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';

const ARRIVAL_MS = 30_000;

/**
 * Opens the bill at the counter, with so many dishes as its guests were told. Gives why it couldn't, or null: it is
 * there, or its cashier would rather not.
 */
export type OpenCentralBill = (orderId: string, dishes?: number) => Promise<string | null>;

/**
 * Whether a bill that the central server has just made is on this tablet. One that isn't yet is fetched, which can
 * take a while.
 */
export async function awaitCentralBill(orderId: string, onFetch: () => void, dishes = 0): Promise<boolean> {
  if ((await dishesHere(orderId)) >= dishes) return true;
  onFetch();
  await sinkronSegeraDanTunggu(ARRIVAL_MS);
  return (await dishesHere(orderId)) >= 0;
}

/** How many dishes the guests' bill holds on this tablet, besides services; fewer than none while it isn't here. */
async function dishesHere(orderId: string): Promise<number> {
  const bill = await getFirst<{ dishes: number }>(
    `SELECT (SELECT COUNT(*) FROM order_items AS oi JOIN orders AS nota ON nota.id = oi.order_id
       WHERE (nota.id = o.id OR nota.tagihan_tamu_id = NULLIF(o.tagihan_tamu_id, ''))
         AND NOT ${IS_SERVICE_SQL}) AS dishes
     FROM orders AS o WHERE o.id = ?`,
    [orderId],
  );
  return bill?.dishes ?? -1;
}
