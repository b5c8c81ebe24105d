import { getFirst } from '@/db/database';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';

const ARRIVAL_MS = 30_000;

/** Opens the bill at the counter. Gives why it couldn't, or null: it is there, or its cashier would rather not. */
export type OpenCentralBill = (orderId: string) => Promise<string | null>;

/**
 * Whether a bill that the central server has just made is on this tablet. One that isn't yet is fetched, which can
 * take a while.
 */
export async function awaitCentralBill(orderId: string, onFetch: () => void): Promise<boolean> {
  if (await isHere(orderId)) return true;
  onFetch();
  await sinkronSegeraDanTunggu(ARRIVAL_MS);
  return isHere(orderId);
}

async function isHere(orderId: string): Promise<boolean> {
  return (await getFirst('SELECT id FROM orders WHERE id = ?', [orderId])) !== null;
}
