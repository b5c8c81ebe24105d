import type { Route, Routes } from './server';

export const tabletRoutes: Routes = {
  'GET /api/v1/mobile/versi-terbaru': (_call, business) => ({ body: business.latestVersion }),

  'PUT /api/v1/mobile/sync/notif/alamat': asTablet(({ body }, business) => {
    business.pushAddresses[String(body.token)] = String(body.user_id);
    return { body: { data: { aktif: business.sendsPushMessages } } };
  }),
};

/** A call that only a registered tablet may make. */
export function asTablet(route: Route): Route {
  return (call, business) => {
    const token = call.headers.authorization?.replace('Bearer ', '') ?? '';
    const known = business.deviceTokens.includes(token);
    return known ? route(call, business) : { status: 401, body: { message: 'token_perangkat' } };
  };
}
