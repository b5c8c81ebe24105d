import { seededRandom } from '#test/random';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import type { Verdict } from '#test/central-server/sync/push';
import { heldRefusals } from '#test/central-server/sync/reconciliation';
import type { Row } from '#test/central-server/sync/records';
import { backUp, restore } from './backup';
import { MORNING, openBusiness, prepareStart, type SharedStart } from './business';
import { Cashier } from './cashier';
import { lookAtConnection } from './connection';
import { findFaults } from './checks';
import { Network } from './network';
import { actOutside, settle } from './outside';
import { compileApp, type Program } from './program';
import { Tablet, type World } from './tablet';
import { Touched } from './touched';
import { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const ROLES = ['owner', 'manager', 'cashier'] as const;
/** Most faults need only a few things to happen, and short days are told quickly. */
const ACTIONS = { fewest: 3, most: 16 };
const QUIET_ROUNDS = 6;

export interface Stage {
  program: Program;
  start: SharedStart;
  schema: World['schema'];
}

export interface Counters {
  cashier: Cashier;
  tablet: Tablet;
  network: Network;
}

export interface Report {
  seed: number;
  faults: string[];
  /** What happened, for whoever looks into a fault. */
  story: string[];
}

export async function prepareStage(): Promise<Stage> {
  const program = await compileApp();
  return { program, start: await prepareStart(program), schema: new Map() };
}

/** A day of three tablets, and what is wrong after it has become quiet. The same number gives the same day. */
export async function simulate(stage: Stage, seed: number): Promise<Report> {
  const day = new Day(stage, seed);
  try {
    const faults = await day.time.play(day.play()).then(
      () => day.faults(),
      (error: unknown) => [`the day broke off: ${String(error)}`],
    );
    return { seed, faults, story: day.story };
  } finally {
    for (const { tablet } of day.counters) tablet.close();
  }
}

export class Day {
  readonly time = new VirtualTime(MORNING);
  readonly random: (below: number) => number;
  readonly business: Business;
  readonly counters: Counters[];
  readonly story: string[] = [];
  readonly touched = new Touched();
  readonly #actions: number;

  constructor({ program, start, schema }: Stage, seed: number) {
    this.random = seededRandom(seed * 7919);
    this.#actions = ACTIONS.fewest + this.random(ACTIONS.most - ACTIONS.fewest + 1);
    const world: World = { time: this.time, random: this.random, program, schema };
    this.business = openBusiness(start, this.time, () => `p-${this.random(2 ** 31)}-${this.random(2 ** 31)}`);
    const { sync } = this.business;
    sync.moneyWins = this.random(4) > 0;
    sync.pageSize = [500, 30, 7][this.random(3)]!;
    if (this.random(4) === 0) sync.overrule = this.#refuseSome;
    this.counters = this.business.devices.map((device) => {
      const network = new Network(this.time, this.random, this.business);
      const clockError = this.#anyClockError();
      const slowness = [0, 60, 2000][this.random(3)]!;
      const tablet = new Tablet(world, network.fetch, start.image, { clockError, slowness });
      tablet.database.exec({
        sql: `INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_id', ?), ('device_code', ?),
          ('device_token', ?), ('aturan_awal_terkirim', ?)`,
        bind: [device.id, device.code, device.token, device.id],
      });
      // Most tablets have been in touch before; some begin with all that the server has.
      if (this.random(5) > 0) {
        const cursor = this.business.sync.records.now();
        tablet.database.exec({
          sql: "INSERT INTO app_settings (key, value) VALUES ('pull_transaksi_since', ?)",
          bind: [cursor],
        });
      }
      return { network, tablet, cashier: new Cashier(tablet, world, device) };
    });
  }

  async play(): Promise<void> {
    for (const [index, { tablet, cashier }] of this.counters.entries()) {
      await this.#switchOn(tablet);
      await cashier.begin(ROLES[index]!);
    }
    await Promise.all([...this.counters.map((counter) => this.#work(counter)), this.#goOnOutside()]);
    for (const { network } of this.counters) {
      network.isBad = false;
      network.isDown = false;
    }
    // Longer than any request may still be under way.
    await this.time.wait(15 * MINUTE_MS);
    if (this.random(2)) await this.#mendRefusals();
    for (let round = 0; round < QUIET_ROUNDS; round += 1) {
      const before = this.business.sync.records.changes;
      for (const { tablet, cashier } of this.counters) {
        const result = await tablet.app.syncNow(true);
        this.#tell(cashier.device.code, `sync ${JSON.stringify(result)}`);
        await cashier.countDrawer('now');
        await cashier.countDeliveries();
        await this.time.wait(MINUTE_MS);
      }
      // Whoever has nothing to send and sees nothing new would do the same again.
      if (this.business.sync.records.changes === before && this.faults().length === 0) return;
    }
  }

  faults(): string[] {
    return findFaults(this);
  }

  async #work({ cashier, tablet, network }: Counters): Promise<void> {
    const backup = this.random(4) === 0 ? backUp(tablet) : null;
    for (let done = 0; done < this.#actions; done += 1) {
      // Often before the server has heard of the last one.
      await this.time.wait(this.random(this.random(2) ? MINUTE_MS : 2000));
      if (this.random(100) === 0) await this.#rest(tablet, network);
      if (this.random(8) === 0) {
        network.isDown = !network.isDown;
        this.#tell(cashier.device.code, network.isDown ? 'no network' : 'network again');
      }
      if (this.random(15) === 0) {
        tablet.kill();
        if (this.random(4) === 0) tablet.clockError = this.#anyClockError();
        await this.#switchOn(tablet);
        this.#tell(cashier.device.code, 'restarted');
      }
      if (backup && this.random(8) === 0 && (await restore(tablet, backup))) {
        tablet.kill();
        await this.#switchOn(tablet);
        cashier.hasRestored = true;
        await cashier.countDrawer('left');
        this.#tell(cashier.device.code, 'restored its backup');
      }
      // A restart elsewhere in its own action would never let it end.
      await cashier.act().then(
        (what) => cashier.leave(this.#tell(cashier.device.code, what)),
        (error: unknown) => {
          this.#tell(cashier.device.code, `refused for ${cashier.lastBill}: ${String(error)}`);
          // Some of it may have been done.
          cashier.leave(cashier.left.keys());
        },
      );
      await cashier.countDrawer('left');
    }
    tablet.app.stopAutoSync();
  }

  /** Most clocks are right. */
  #anyClockError(): number {
    return this.random(3) === 0 ? this.random(20 * MINUTE_MS) - 10 * MINUTE_MS : 0;
  }

  /** For hours the tablet lies somewhere without a network, and its screen is off. */
  async #rest(tablet: Tablet, network: Network): Promise<void> {
    tablet.app.stopAutoSync();
    network.isDown = true;
    await this.time.wait((1 + this.random(5)) * 60 * MINUTE_MS);
    network.isDown = false;
    tablet.app.startAutoSync(() => undefined);
  }

  /** A server with a fault of its own, which hits some rows again and again. */
  readonly #refuseSome = (table: string, row: Row): Verdict | undefined =>
    `${table}${textOf(row.id)}`.charCodeAt(table.length + 7) % 8 === 0
      ? { status: 'rejected', error: 'Baris ini tidak bisa disimpan.' }
      : undefined;

  /** The server is mended. Everybody sends again what it had refused, or it asks for that, or the owner decides. */
  async #mendRefusals(): Promise<void> {
    const { sync, resetCounters } = this.business;
    delete sync.overrule;
    const way = this.random(3);
    if (way === 0) {
      for (const refusal of heldRefusals(this.business)) this.#tell('--', settle(this.business, refusal));
      return;
    }
    for (const { tablet, cashier } of this.counters) {
      const { app } = tablet;
      const { device, counter } = cashier;
      // What wasn't sent before the outlet was emptied lies apart only once the tablet has heard of that.
      if (Object.keys(resetCounters).length > 0) await app.syncNow(true);
      if (way === 1) {
        this.#tell(device.code, await lookAtConnection(cashier));
        continue;
      }
      const orders = (await app.listFailedPushOrders(counter.outlet.id)).map(({ id }) => ['orders', id]);
      const rows = (await app.listFailedPushRows()).map(({ tabel, baris_id }) => [tabel, baris_id]);
      for (const [tabel, baris_id] of [...orders, ...rows]) {
        const at = sync.records.now();
        sync.wantedAgain.push({ tabel: tabel!, baris_id: baris_id!, device: device.id, at });
      }
      this.#tell(device.code, `is asked for ${orders.length} orders and ${rows.length} rows again`);
    }
  }

  async #goOnOutside(): Promise<void> {
    for (let done = 0; done < this.#actions; done += 1) {
      await this.time.wait(this.random(MINUTE_MS));
      this.#tell('--', actOutside(this.business, this.random));
    }
  }

  async #switchOn(tablet: Tablet): Promise<void> {
    const app = await tablet.start();
    await app.useAppStore.getState().hydrateFromDb();
    app.startSyncEngine();
    app.startAutoSync(() => undefined);
    app.onCommitted(() => app.picuSinkronSegera());
  }

  /** Returns what it names. */
  #tell(who: string, what: string): string[] {
    this.story.push(`${new Date(this.time.now).toISOString().slice(11, 19)} ${who} ${what}`);
    return this.touched.note(who, what);
  }
}
