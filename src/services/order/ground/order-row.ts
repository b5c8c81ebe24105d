import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';

export type OrderRow = Tables['orders'];

export function belumLunas(status: string | null): boolean {
  return status === 'open' || status === 'ready';
}

export async function getOrderOrFail(orderId: string, read: Query = query): Promise<OrderRow> {
  const [order] = await read<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
  if (!order) throw new Error('Order tidak ditemukan.');
  return order;
}
