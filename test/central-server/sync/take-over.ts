import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { refuseEmptied } from './push';

export const takeOverRoutes: Routes = {
  /** From now on this tablet may change the bill, and no other. */
  'POST /api/v1/mobile/sync/orders/:order/ambil-alih': asTablet((call, business, device) => {
    const refusal = refuseEmptied(call, business, device);
    if (refusal) return refusal;
    const { records } = business.sync;
    if (!records.find('orders', call.params.order)) {
      return { status: 404, body: { error: 'Nota tidak ditemukan.' } };
    }
    records.change('orders', call.params.order, { owner_device_id: device.id });
    return { body: { data: null } };
  }),
};
