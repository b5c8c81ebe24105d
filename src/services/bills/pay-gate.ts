import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { subtractQty } from '@/lib/money/quantity';
import { barangBelumDibuat, type UnmadeLine } from '@/services/kitchen/kitchen-queue';
import { remainingPortions } from '@/services/kitchen/queue-groups';
import { billsMadeItemsOnly, orderBillSummaries } from '@/services/order/bill/amounts-due';
import { notaUntukDisatukan } from './bill-orders';
import type { CheckedCart } from './central-check';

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

/** Whoever has taken dishes off the opened bill gives the reason for that before the payment: nobody makes them any more. */
export function withoutTakenOff(gate: PayGate, { items, savedBill }: CheckedCart): PayGate {
  if (gate.jenis !== 'belum' || !savedBill) return gate;
  const opened = new Map(savedBill.items.map(({ line_id, quantity }) => [line_id, quantity]));
  const now = new Map(items.map(({ line_id, quantity }) => [line_id, quantity]));
  const lines = gate.lines.flatMap((line) => {
    const takenOff = subtractQty(opened.get(line.id) ?? 0, now.get(line.id) ?? 0);
    if (takenOff <= 0) return [line];
    const quantity = subtractQty(line.quantity, takenOff);
    const left = { ...line, quantity, subtotal: (line.subtotal / line.quantity) * quantity };
    return remainingPortions(left) > 0 ? [left] : [];
  });
  return lines.length > 0 ? { jenis: 'belum', lines } : { jenis: 'lolos' };
}
