/*
 * Makes a tablet that has been working on its own part of a server business. A draw picks the way
 * in, by pairing code or by signing in with a password, and another says whether sold examples are
 * kept. Both ways switch the app's store to online mode once the server has accepted the tablet,
 * and answer false if it does not. Only after success are the cashier's device and outlet brought
 * in line.
 */
import type { Business } from '#test/central-server/business';
import type { Cashier } from './cashier';

const CODE = 'K7Q2M9';

/**
 * The owner types the dashboard's code, or signs in there, and says whether examples that were sold stay. Returns
 * whether that has made the tablet one of the business's.
 */
export async function joinBusiness(cashier: Cashier, business: Business, outletId: string): Promise<boolean> {
  const { tablet, device, counter, world } = cashier;
  const { app } = tablet;
  const join = world.random(2) ? joinByCode : joinByPassword;
  if (!(await join(cashier, business, outletId, world.random(2) === 0))) return false;
  // Joining appends the new device, so the last one is this tablet's; no other device may be
  // registered in between.
  device.id = business.devices.at(-1)!.id;
  counter.outlet = await app.outletHere();
  return true;
}

type Join = (cashier: Cashier, business: Business, outletId: string, keepsSold: boolean) => Promise<boolean>;

const joinByCode: Join = async ({ tablet: { app } }, business, outletId, keepsSold) => {
  business.preselectedOutlet = outletId;
  // The server has to know the code before the tablet offers it.
  business.tabletCodes.push(CODE);
  const joined = await app.connectWithPairingCode(CODE, 'Kasir baru', () => undefined, { keepsSold });
  if (!joined.ok) return false;
  await app.useAppStore.getState().setMode('online');
  await app.finishConnecting(joined.pengguna.id, undefined, {
    onProgress: () => undefined,
    navigate: () => undefined,
    isLeft: () => false,
  });
  return true;
};

const joinByPassword: Join = async ({ tablet: { app }, counter }, business, outletId, keepsSold) => {
  const { email, password } = business.accounts[0]!;
  const session = { userId: () => counter.owner, alihkanSesi: async () => undefined };
  const consent = { signedInId: counter.owner, keepsSold };
  try {
    const signIn = await app.signInToDashboard(email, password, session);
    // Only signing in and registering may fail quietly; an error in the steps after them reaches
    // the caller.
    await app.registerTablet(signIn, { outletId, tabletName: 'Kasir baru', consent });
  } catch {
    return false;
  }
  const { setMode, hydrateFromDb } = app.useAppStore.getState();
  await hydrateFromDb();
  await setMode('online');
  await app.syncNow(true);
  return true;
};
