import { query } from '@/db/database';
import { paymentRowsCte } from '@/db/pembayaran-nota';
import { marks } from '@/db/statements';
import { guestPaymentProofText } from '@/lib/order/guest-payment-proof';
import type { OrderRow } from '@/services/order/ground/order-row';

/** What came by QRIS for these orders, part by part, and since then for what was left on account. */
export function readQrisMoney(orderIds: readonly string[]): Promise<{ orderId: string; amount: number }[]> {
  return query(
    `${paymentRowsCte(`id IN (${marks(orderIds)})`)}
     SELECT order_id AS orderId, nilai - dp AS amount FROM bn_bayar WHERE metode = 'qris'
     UNION ALL
     SELECT bon.order_id, bayar.amount FROM receivables AS bon
     JOIN receivable_payments AS bayar ON bayar.receivable_id = bon.id AND bayar.method = 'qris'
     WHERE bon.order_id IN (${marks(orderIds)})`,
    [...orderIds, ...orderIds],
  );
}

/** Each amount, without what another guest's payment has settled by itself. */
export async function takenByQris(orders: readonly OrderRow[]): Promise<number[]> {
  const paid = orders.filter(
    ({ status, payment_proof_image: proof }) => status === 'paid' && !guestPaymentProofText(proof),
  );
  return (await readQrisMoney(paid.map(({ id }) => id))).map(({ amount }) => amount);
}
