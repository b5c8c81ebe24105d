import { getFirst, query } from '@/db/database';
import { isFirstOfFamily } from '@/lib/derived-id';
import { isPrintedByMaker } from '@/lib/order/printed-dish';
import { isOnline } from '@/platform/lifecycle';
import { isServerOutOfReach } from '@/services/central/ask-server';
import { isServerSilent } from '@/services/central/hear-news';
import { syncTersambung } from '@/services/central/server-connection';
import { listKitchenPrinters } from './kitchen-plan';
import { readKotPrintRole } from './printer-role';

/** Until there is a connection, or until a tablet is named to print what this one orders. */
export type PaperDelay = 'sambungan' | 'pencetak';

const DAY_MS = 24 * 60 * 60_000;

/**
 * Why the kitchen gets no paper now of what is ordered on this tablet. Null where it does, or where none is awaited: in
 * this outlet nobody prints for the kitchen. It asks nobody: whoever saves an order doesn't wait for that.
 */
export async function findPaperDelay(): Promise<PaperDelay | null> {
  if ((await listKitchenPrinters()).length > 0 || !(await syncTersambung())) return null;
  const { pemegangTablet, perangkatIni } = await readKotPrintRole();
  if (pemegangTablet && pemegangTablet !== perangkatIni) {
    return isOnline() && !isServerOutOfReach() && !isServerSilent() ? null : 'sambungan';
  }
  return (await hasPrinterElsewhere(perangkatIni)) ? 'pencetak' : null;
}

/** Whether the server has all of the order, and with it whoever prints it. */
export async function isSent(orderId: string): Promise<boolean> {
  return (await getFirst('SELECT 1 FROM orders WHERE id = ? AND is_dirty = 0', [orderId])) !== null;
}

/** Dishes tell by their ids that the tablet which has ordered them prints them. */
async function hasPrinterElsewhere(deviceId: string): Promise<boolean> {
  const since = new Date(Date.now() - DAY_MS).toISOString();
  const dishes = await query<{ id: string }>(
    `SELECT oi.id FROM orders CROSS JOIN order_items AS oi ON oi.order_id = orders.id
     WHERE orders.created_at >= ? AND COALESCE(owner_device_id, '') NOT IN ('', ?)
     ORDER BY orders.created_at DESC LIMIT 100`,
    [since, deviceId],
  );
  return dishes.some(({ id }) => isFirstOfFamily(id) && isPrintedByMaker(id));
}
