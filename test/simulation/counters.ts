import type { Business, ServerDevice } from '#test/central-server/business';
import { BRANCH_ID } from './branch';
import { deviceOf, openBranch } from './business';
import { Cashier } from './cashier';
import type { DishBook } from './dish-book';
import { Network } from './network';
import type { Stage } from './simulation';
import { Tablet, type World } from './tablet';
import { versionOf, type Version } from './versions';

export interface Counters {
  cashier: Cashier;
  tablet: Tablet;
  network: Network;
  /** Where the server doesn't know the tablet yet: the outlet that it will stand in. */
  joins?: string;
}

/** One day out of so many is like each of these. */
const DAYS = 15;
const WITH_FOURTH = ['branch', 'branch', 'joins', 'joins branch'] as const;

/** Three tablets of one outlet, and now and then a fourth, of which the others' day knows nothing. */
export function openCounters(
  stage: Stage,
  seed: number,
  business: Business,
  world: World,
  dishes: DishBook,
): Counters[] {
  const { start } = stage;
  const fourth = WITH_FOURTH[seed % DAYS];
  const device = deviceOf(business.devices.length + 1);
  if (fourth === 'branch' || fourth === 'joins branch') openBranch(start, business);
  if (fourth === 'branch') business.devices.push({ ...device, outletId: BRANCH_ID });
  const open = ({ image, ...app }: Partial<Version>, of: ServerDevice): Counters => {
    const network = new Network(world.time, world.random, business);
    const clockError = anyClockError(world);
    const slowness = [0, 60, 2000][world.random(3)]!;
    const tablet = new Tablet({ ...world, ...app }, network.fetch, image, { clockError, slowness });
    return { network, tablet, cashier: new Cashier(tablet, world, of, dishes) };
  };
  const counters = business.devices.map((of, index) => {
    const isInBranch = of.outletId === BRANCH_ID;
    const counter = open(isInBranch ? { image: start.branch.image } : versionOf(stage, seed, index), of);
    register(counter, business, world);
    return counter;
  });
  if (fourth?.startsWith('joins')) {
    const { id: joins } = business.outlets!.at(-1)!;
    counters.push({ ...open({ image: start.newShop }, device), joins });
  }
  return counters;
}

/** Most clocks are right, the others wrong by up to an hour. */
export function anyClockError({ random }: World): number {
  return random(3) === 0 ? random(120 * 60_000) - 60 * 60_000 : 0;
}

function register({ tablet, cashier }: Counters, { sync, devices }: Business, { random }: World): void {
  const { id, code, token } = devices.find((device) => device.id === cashier.device.id)!;
  tablet.database.exec({
    sql: `INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_id', ?), ('device_code', ?),
      ('device_token', ?), ('aturan_awal_terkirim', ?)`,
    bind: [id, code, token, id],
  });
  // Most tablets have been in touch before; some begin with all that the server has.
  if (random(5) > 0) {
    const cursor = sync.records.now();
    tablet.database.exec({
      sql: "INSERT INTO app_settings (key, value) VALUES ('pull_transaksi_since', ?)",
      bind: [cursor],
    });
  }
}
