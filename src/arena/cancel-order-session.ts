import { getFirst } from '@/db/database';
import { IS_RENT_BILL_SQL } from '@/db/order-status';
import { holdOrder } from '@/services/bills/take-over';
import { assertMayCancel, cancelBill, type CancelBillRequest } from '@/services/order/undo/cancel-void';
import { cancelArenaSession } from './games';
import { fetchArenaMap } from './hall';

/**
 * Calls off all orders of a bill that wasn't paid, and the game that runs on it. Gives the name of the unit that is
 * free then.
 */
export async function cancelBillAndGame(
  orderIds: readonly string[],
  request: CancelBillRequest,
): Promise<string | null> {
  const { userId, reason, approvedBy } = request;
  for (const id of orderIds) await holdOrder(id);
  // The server doesn't ask who may cancel bills here, and a game that has stopped can't go on.
  await assertMayCancel(orderIds, request);
  let unit: string | null = null;
  for (const id of orderIds) unit ??= await cancelArenaSessionOfOrder(id, reason, approvedBy ?? userId);
  await cancelBill(orderIds, request);
  return unit;
}

/**
 * Before the rent of a running game is called off, the game itself must stop: it would go on without a bill.
 * Gives the name of the unit that is free then.
 */
export async function cancelArenaSessionOfOrder(
  orderId: string,
  reason: string,
  userId: string,
): Promise<string | null> {
  const order = await getFirst<{ sesi: string; isRent: number }>(
    `SELECT arena_sesi_id AS sesi, ${IS_RENT_BILL_SQL} AS isRent FROM orders AS o
     WHERE id = ? AND arena_sesi_id <> ''`,
    [orderId],
  );
  if (!order) return null;
  const { peta } = await fetchArenaMap().catch((error: unknown) => {
    const message =
      'Bill ini milik meja Arena yang mungkin masih berjalan. Pembatalannya butuh internet supaya mejanya ikut berhenti. Coba lagi saat tersambung.';
    throw new Error(message, { cause: error });
  });
  const found = peta.unit.find(({ sesi }) => sesi?.id === order.sesi && sesi.status === 'main');
  if (!found?.sesi) return null;
  // Free time is billed once it has ended: rent on a bill of its players is that of another game, which has joined.
  const isItsRent = found.sesi.order_id === orderId || (found.sesi.cara === 'paket' && order.isRent === 1);
  if (!isItsRent) return null;
  await cancelArenaSession(order.sesi, reason, userId);
  return found.unit.nama;
}
