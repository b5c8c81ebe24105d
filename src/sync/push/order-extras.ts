import { query, runBatch } from '@/db/background';
import { isiBagianTarikan } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';
import { roundRupiah } from '@/lib/money/order-totals';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import type { PushRecord } from './units';

type Row = PushRecord['data'];

const MOST_RELEASED = 200;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The manual discounts that were taken off the order here, for the server to delete. */
export async function attachReleasedDiscounts(orders: Row[]): Promise<void> {
  if (orders.length === 0) return;
  const released = await query<{ order_id: string; discount_id: string }>(
    `SELECT order_id, discount_id FROM potongan_dilepas WHERE order_id IN (SELECT value FROM json_each(?))
     ORDER BY order_id, discount_id`,
    idsOf(orders),
  );
  await runBatch(
    released
      .filter(({ discount_id }) => !UUID.test(discount_id))
      .map(({ order_id, discount_id }) => ({
        statement: 'DELETE FROM potongan_dilepas WHERE order_id = ? AND discount_id = ?',
        values: [order_id, discount_id],
      })),
  );
  const byOrder = groupBy(
    released.filter(({ discount_id }) => UUID.test(discount_id)),
    ({ order_id }) => order_id,
  );
  for (const order of orders) {
    const ids = byOrder.get(String(order.id))?.map(({ discount_id }) => discount_id);
    if (ids) order.potongan_dilepas = ids.slice(0, MOST_RELEASED);
  }
}

/** The parts of a divided payment travel with their order, without the proof pictures. */
export async function lampirkanPembayaran(orders: Row[]): Promise<void> {
  for (const order of orders) delete order.pembayaran;
  const divided = orders.filter(({ payment_method }) => payment_method === SPLIT_METHOD);
  if (divided.length === 0) return;
  // Those of a pulled order may be missing, where the app died right after it had come in.
  await isiBagianTarikan(divided.map(({ id }) => String(id)));
  const parts = await query<Tables['order_payments']>(
    `SELECT id, order_id, urutan, metode, payment_method_id, jumlah, diterima, kembalian, bagian_ke, bagian_dari
     FROM order_payments WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY order_id, urutan`,
    idsOf(divided),
  );
  const byOrder = groupBy(parts, (part) => part.order_id);
  for (const order of divided) {
    const own = byOrder.get(String(order.id));
    if (!own) continue;
    order.pembayaran = own.map(({ order_id: _order, ...part }) => ({
      ...part,
      jumlah: roundRupiah(part.jumlah),
      diterima: roundRupiah(part.diterima),
      kembalian: roundRupiah(part.kembalian),
    }));
  }
}

/** Released discounts count only beside the whole order: without its lines, the server can't tell what is left. */
export async function withdrawUncertainReleases(records: readonly PushRecord[]): Promise<void> {
  const orders = records.filter(({ table, data }) => table === 'orders' && data.potongan_dilepas);
  if (orders.length === 0) return;
  const stored = await query<{ order_id: string; jumlah: number }>(
    `SELECT order_id, COUNT(*) AS jumlah FROM order_items
     WHERE order_id IN (SELECT value FROM json_each(?)) GROUP BY order_id`,
    idsOf(orders.map(({ data }) => data)),
  );
  const counts = new Map(stored.map(({ order_id, jumlah }) => [order_id, jumlah]));
  for (const { data } of orders) {
    const sent = records.filter(
      ({ table, data: row }) => table === 'order_items' && row.order_id === data.id,
    );
    const isWhole = sent.length > 0 && counts.get(String(data.id)) === sent.length;
    if (!isWhole || data.jumlah_barang !== sent.length) delete data.potongan_dilepas;
  }
}

function idsOf(orders: readonly Row[]): [string] {
  return [JSON.stringify(orders.map(({ id }) => id))];
}
