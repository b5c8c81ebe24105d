/*
 * Sets up a business and its tablets on one virtual clock, with every draw from one seeded
 * generator, so that a seed repeats a run. Each tablet has its own database and network but shares
 * the server's business. Call linkTablets first, then run the play through playOut, and switch
 * each tablet on inside it before using its app.
 */
import type { Business, ServerDevice } from '#test/central-server/business';
import { usualHabits } from '#test/central-server/habits';
import { deviceOf, MORNING, openBusiness } from './business';
import { Network } from './network';
import type { Stage } from './simulation';
import { Tablet, uuid, type Fetch } from './tablet';
import { versionOf } from './versions';
import { VirtualTime } from './virtual-time';
import { seededRandom } from '#test/random';

export interface LinkedTablets {
  time: VirtualTime;
  random: (below: number) => number;
  business: Business;
  tablets: Tablet[];
}

/** A business whose first tablets stand ready to be switched on, on a network that loses nothing. */
export function linkTablets(
  stage: Stage,
  seed: number,
  count: number,
  outlet: Readonly<Record<string, string | number>>,
  reach = (fetch: Fetch, _time: VirtualTime): Fetch => fetch,
): LinkedTablets {
  const time = new VirtualTime(MORNING);
  // Ids, networks and tablets all draw from this one sequence, so an extra draw anywhere shifts
  // everything that follows it.
  const random = seededRandom(seed * 7919);
  const business = openBusiness(stage.start, usualHabits(), time, () =>
    uuid(new Uint8Array(16).map(() => random(256))),
  );
  // The business never ends up with fewer devices than it came with: if it has 3 and count is 1,
  // there are still 3, but only the first gets a tablet.
  business.devices = Array.from({ length: Math.max(count, business.devices.length) }, (_, index) =>
    deviceOf(index + 1),
  );
  const { records } = business.sync;
  // The same values are written to the tablets below, so server and tablet agree before any sync.
  for (const { id } of records.rows('outlets')) records.change('outlets', id, outlet);
  const open = (device: ServerDevice, index: number) => {
    const { image, ...app } = versionOf(stage, seed, index);
    const network = new Network(time, random, business);
    // Requests still take their random time on the way, but none is lost, refused or repeated.
    network.isBad = false;
    const tablet = new Tablet({ time, random, ...app }, reach(network.fetch, time), image);
    const settings = { device_id: device.id, device_code: device.code, device_token: device.token };
    // The identity is stored before the app first starts, so it begins as a registered device.
    for (const entry of Object.entries({ ...settings, aturan_awal_terkirim: device.id })) {
      const sql = 'INSERT OR REPLACE INTO app_settings (key, value) VALUES (?, ?)';
      tablet.database.exec({ sql, bind: entry });
    }
    for (const [column, value] of Object.entries(outlet)) {
      // The column name becomes part of the statement, so the keys of outlet must be real column
      // names; only the value is bound.
      tablet.database.exec({ sql: `UPDATE outlets SET ${column} = ?`, bind: [value] });
    }
    return tablet;
  };
  return { time, random, business, tablets: business.devices.slice(0, count).map(open) };
}

/** As at the start of a day, and after a restart. */
export async function switchOn(tablet: Tablet, plugIn?: (tablet: Tablet) => void): Promise<void> {
  const app = await tablet.start();
  plugIn?.(tablet);
  await app.useAppStore.getState().hydrateFromDb();
  app.startSyncEngine();
  // With a plug-in, unsent changes do not trigger a sync from here; followCommits is called
  // instead.
  if (plugIn) app.followCommits();
  else app.onUnsentChange(app.picuSinkronSegera);
}

/** Whatever comes of it, the tablets are put away. */
export async function playOut<Result>(
  { time, tablets }: Pick<LinkedTablets, 'time' | 'tablets'>,
  play: () => Promise<Result>,
): Promise<Result> {
  try {
    return await time.play(play());
  } finally {
    for (const tablet of tablets) tablet.close();
  }
}
