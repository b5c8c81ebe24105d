import type { Business, ServerDevice } from './business';
import type { Call, Reply, Route, Routes } from './server';

export const tabletRoutes: Routes = {
  'GET /api/v1/mobile/versi-terbaru': (_call, business) => ({ body: business.latestVersion }),

  'PUT /api/v1/mobile/sync/notif/alamat': asTablet(({ body }, business) => {
    business.pushAddresses[String(body.token)] = String(body.user_id);
    return { body: { data: { aktif: business.sendsPushMessages } } };
  }),
};

type TabletRoute = (call: Call, business: Business, device: ServerDevice) => Reply;

/** A call that only a registered tablet may make. */
export function asTablet(route: TabletRoute): Route {
  return (call, business) => {
    const token = call.headers.authorization?.replace('Bearer ', '');
    const device = business.devices.find((known) => known.token === token);
    if (device) return route(call, business, device);
    return { status: 401, body: { error: 'Perangkat ini tidak terdaftar di pusat.' } };
  };
}
