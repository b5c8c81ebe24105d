import type { Business } from '#test/central-server/business';
import type { Cashier } from './cashier';

const CODE = 'K7Q2M9';

/** The owner types the dashboard's code. Returns whether that has made the tablet one of the business's. */
export async function joinBusiness(
  { tablet, device, counter }: Cashier,
  business: Business,
  outletId: string,
): Promise<boolean> {
  const { app } = tablet;
  business.preselectedOutlet = outletId;
  business.tabletCodes.push(CODE);
  const joined = await app.connectWithPairingCode(CODE, 'Kasir baru', () => undefined);
  if (!joined.ok) return false;
  device.id = business.devices.at(-1)!.id;
  await app.useAppStore.getState().setMode('online');
  await app.finishConnecting(joined.pengguna.id, undefined, {
    onProgress: () => undefined,
    navigate: () => undefined,
    isLeft: () => false,
  });
  counter.outlet = await app.outletHere();
  return true;
}
