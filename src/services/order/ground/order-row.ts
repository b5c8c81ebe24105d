import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';

export type OrderRow = Tables['orders'];

export function belumLunas(status: string | null): boolean {
  return status === 'open' || status === 'ready';
}

/** Whether a cart may still be stored: as a new sale under this id, or as the saved bill that it edits. */
export async function isStillToStore(saleId: string, billId: string | null): Promise<boolean> {
  const [order] = await query<OrderRow>('SELECT status FROM orders WHERE id = ?', [billId ?? saleId]);
  return billId ? belumLunas(order?.status ?? null) : !order;
}

export async function getOrderOrFail(orderId: string, read: Query = query): Promise<OrderRow> {
  const [order] = await read<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
  if (!order) throw new Error('Order tidak ditemukan.');
  return order;
}
