import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { barangBelumDibuat, type UnmadeLine } from '@/services/kitchen/kitchen-queue';
import { billsMadeItemsOnly, orderBillSummaries } from '@/services/order/bill/amounts-due';
import { notaUntukDisatukan } from './bill-orders';

/** What has to be settled before a saved bill can be paid. */
export type PayGate =
  /** Paid or called off elsewhere, or without a dish that is left. */
  | { jenis: 'selesai' }
  | { jenis: 'satukan'; kode: string | null; orders: { id: string; number: string; total: number }[] }
  | { jenis: 'belum'; lines: UnmadeLine[] }
  | { jenis: 'lolos' };

export const payGateQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['gerbang-bayar', orderId],
    queryFn: () => readPayGate(orderId),
    // What is shown decides about money: nothing remembered.
    gcTime: 0,
  });

/** A bill is paid as one order, on which nothing waits for the kitchen any more. */
export async function readPayGate(orderId: string): Promise<PayGate> {
  const bill = await getFirst<{ outlet_id: string; tagihan_kode: string | null }>(
    `SELECT outlet_id, tagihan_kode FROM orders WHERE id = ? AND ${UNPAID_STATUS_SQL}
       AND EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND cancelled = 0)`,
    [orderId],
  );
  if (!bill) return { jenis: 'selesai' };
  const orders = await notaUntukDisatukan(orderId);
  if (orders.length > 1) {
    const madeOnly = await billsMadeItemsOnly(bill.outlet_id);
    const summaries = await orderBillSummaries(
      orders.map(({ id }) => id),
      madeOnly,
    );
    return {
      jenis: 'satukan',
      kode: bill.tagihan_kode ? `T-${bill.tagihan_kode}` : null,
      orders: orders.map(({ id, local_order_number: number }) => ({
        id,
        number,
        total: summaries.get(id)?.total ?? 0,
      })),
    };
  }
  const lines = await barangBelumDibuat([orderId]);
  return lines.length > 0 ? { jenis: 'belum', lines } : { jenis: 'lolos' };
}
