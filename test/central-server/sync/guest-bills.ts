/*
 * Gives an order a guest bill with a code, a secret and a path, and replaces the secret on
 * request; all of it is kept on the order's own row.
 */
import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import type { Records, Row } from './records';

/** Bills that guests add to from their phones. */
export const guestBillRoutes: Routes = {
  /** The same bill however often it is asked for. */
  'POST /api/v1/mobile/sync/orders/:order/tagihan-tamu': asTablet((call, business) => {
    const { records } = business.sync;
    const order = records.find('orders', call.params.order)?.data;
    if (!order) return { status: 404, body: { error: 'Bill ini belum sampai di pusat.' } };
    const { tagihan_tamu_id, tagihan_kode, tagihan_rahasia, tagihan_jalur } = guestBillOf(records, order.id);
    return {
      body: { tagihan_tamu_id, tagihan_kode: `T-${String(tagihan_kode)}`, tagihan_rahasia, tagihan_jalur },
    };
  }),

  'POST /api/v1/mobile/sync/tagihan-tamu/:bill/rahasia': asTablet((call, business) => {
    const { records } = business.sync;
    // Several orders can carry the same guest bill. The new secret is made once and written to
    // each, so they keep sharing one.
    const orders = records.rows('orders').filter((row) => row.tagihan_tamu_id === call.params.bill);
    if (orders.length === 0) return { status: 404, body: { error: 'Tagihan tidak ditemukan.' } };
    const rahasia = newSecret(records.newId());
    for (const { id } of orders) records.change('orders', id, { tagihan_rahasia: rahasia });
    return { body: { rahasia } };
  }),
};

/** The order with its guests' own bill, which it gets on the first occasion. */
export function guestBillOf(records: Records, orderId: unknown): Row {
  // Only an order without a guest bill gets one, which is why asking again changes nothing. The
  // order must exist, so callers check that first.
  if (!records.find('orders', orderId)!.data.tagihan_tamu_id) {
    // Counts the orders that have a guest bill already: with 7 of them the next code is 107 and
    // its path /t/107.
    const code = String(100 + records.rows('orders').filter((row) => row.tagihan_tamu_id).length);
    records.change('orders', orderId, {
      tagihan_tamu_id: records.newId(),
      tagihan_kode: code,
      tagihan_rahasia: newSecret(records.newId()),
      tagihan_jalur: `/t/${code}`,
    });
  }
  // Looked up again so that the fields just written are in the result.
  return records.find('orders', orderId)!.data;
}

const newSecret = (id: string) => id.slice(0, 6).toUpperCase();
