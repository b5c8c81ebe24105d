import { getFirst } from './database';

/** The number by which people name an order, empty when there is no such order. */
export async function readOrderNumber(orderId: string): Promise<string> {
  const order = await getFirst<{ nomor: string }>(
    'SELECT local_order_number AS nomor FROM orders WHERE id = ?',
    [orderId],
  );
  return order?.nomor ?? '';
}
