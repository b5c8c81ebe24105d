/*
 * Registers tablets at an outlet and stores the PIN that an owner sets from one. Registration
 * needs a signed-in account and a known outlet, and changes nothing before both are checked. The
 * device it stores is the one that later lookups by fingerprint find.
 */
import { storePin } from './accounts';
import type { Reply, Routes } from './server';
import { accessToken, signedInAccount } from './tokens';

/** Where tablets join the business. */
export const deviceRoutes: Routes = {
  'POST /api/v1/mobile/devices/register': (call, business) => {
    const { install_fingerprint, outlet_id, device_name } = call.body;
    const outlet = business.outlets?.find(({ id }) => id === outlet_id);
    if (!signedInAccount(call, business)) return refused(401, 'masuk dulu');
    if (!outlet) return refused(404, 'outlet tidak dikenal');
    const fingerprint = String(install_fingerprint);
    // An installation that registers again keeps its id and code, and with them its order numbers;
    // name, outlet and token are replaced.
    const known = business.devices.find((device) => device.fingerprint === fingerprint);
    // Goes on from the devices already there: beside the one of a new business, the next is
    // perangkat-2 with code K2.
    const number = business.devices.length + 1;
    const device = known ?? {
      id: `perangkat-${number}`,
      code: `K${number}`,
      token: '',
      name: '',
      fingerprint,
    };
    if (!known) business.devices.push(device);
    device.name = String(device_name);
    device.outletId = outlet.id;
    device.token = accessToken(business.id, { oid: outlet.id, sub: device.id });
    return {
      body: {
        data: {
          device_id: device.id,
          device_code: device.code,
          device_token: device.token,
          outlet_id: outlet.id,
          kosong_ke: business.resetCounters[outlet.id] ?? 0,
          existing: Boolean(known),
        },
      },
    };
  },

  'GET /api/v1/auth/google/config': () => ({ body: { data: { aktif: true, client_id: 'klien-google' } } }),

  'POST /api/v1/auth/pin-tablet': ({ body }, business) => {
    // The ticket names its account, as in tiket-ibu for the account ibu.
    const owner = business.accounts.find(({ id }) => body.tiket === `tiket-${id}`);
    if (!owner) return refused(401, 'tiket sudah tidak berlaku');
    storePin(business, owner, String(body.pin));
    return { body: { data: null } };
  },
};

function refused(status: number, error: string): Reply {
  return { status, body: { error } };
}
