/*
 * Tells a tablet how a bill stands in the central records: its status and total, whether and where
 * it was settled, how long a guest's phone payment holds, and its lines, cancelled ones included.
 */
import { paidByPhoneUntil } from '#test/central-server/guest-phones';
import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { isSettled } from './settled';

export const billCheckRoutes: Routes = {
  /** Before a tablet takes money for a bill, it asks what has become of it. */
  'GET /api/v1/mobile/sync/orders/:order/periksa': asTablet(({ params }, business, device) => {
    const { records } = business.sync;
    const stored = records.find('orders', params.order);
    if (!stored) return { status: 404, body: { error: 'Nota tidak ditemukan.' } };
    const { data: order, sender } = stored;
    // Stays empty when the bill has no sender or the sending device is not in the list; a settled
    // bill then counts as paid at "kasir_web".
    const payer = sender && business.devices.find(({ id }) => id === sender.device);
    // pembayaran is false until the bill is settled, so the tablet can test it before reading its
    // fields.
    return {
      body: {
        data: {
          order_id: order.id,
          status: order.status,
          total: order.total,
          bayar_hp_sampai: paidByPhoneUntil(business, order.id),
          pembayaran: isSettled(order) && {
            jenis: payer ? 'perangkat' : 'kasir_web',
            perangkat_ini: payer?.id === device.id,
            perangkat_nama: payer?.name,
            pada: stored.changedAt,
          },
          barang: records.under('order_items', order.id).map(({ data: line }) => ({
            id: line.id,
            nama: line.name,
            varian: line.variant_name,
            jumlah: line.quantity,
            subtotal: line.subtotal,
            batal: line.cancelled === 1,
          })),
        },
      },
    };
  }),
};
