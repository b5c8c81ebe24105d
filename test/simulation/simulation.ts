import { seededRandom } from '#test/random';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { drawHabits } from '#test/central-server/habits';
import type { Verdict } from '#test/central-server/sync/push';
import { refuseUnknownDishes } from '#test/central-server/sync/unknown-dishes';
import { decide } from '#test/central-server/sync/proposals';
import { heldRefusals } from '#test/central-server/sync/reconciliation';
import type { Row } from '#test/central-server/sync/records';
import { backUp, restore, type Backup } from './backup';
import { MORNING, openBusiness, prepareStart, type SharedStart } from './business';
import { lookAtConnection } from './connection';
import { findFaults } from './checks';
import { anyClockError, openCounters, type Counters } from './counters';
import { openHall } from './hall';
import { DishBook } from './dish-book';
import { joinBusiness } from './join-business';
import { setUpShop } from './new-shop';
import type { Network } from './network';
import { actOutside, settle } from './outside';
import { compileApp, type Program } from './program';
import { uuid, type Tablet, type World } from './tablet';
import { Touched } from './touched';
import type { Version } from './versions';
import { VirtualTime } from './virtual-time';
import { addYearsAlone } from './years-alone';

const MINUTE_MS = 60_000;
const ROLES = ['owner', 'manager', 'cashier', 'manager'] as const;
/** Most faults need only a few things to happen, and short days are told quickly. Others need all that a long day has. */
const ACTIONS = { fewest: 3, most: 16 };
const LONG_DAY = { everyNth: 8, actions: 120 };
const QUIET_ROUNDS = 10;
/** In minutes. */
const LONGEST_SYNC = 600;
/** Nobody sells for years here: what a new tablet brings along goes in many portions all the same, with news between them. */
const AS_AFTER_YEARS = { orders: 5, rows: 20, newsAfterMs: 10_000, urgentMs: 2000 };

export interface Stage {
  program: Program;
  start: SharedStart;
  schema: World['schema'];
  /** Some tablets still have it. */
  older?: Version;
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

/** A day of three tablets or four, and what is wrong after it has become quiet. The same number gives the same day. */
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
  readonly dishes = new DishBook();
  readonly #actions: number;
  readonly #world: World;

  constructor(stage: Stage, seed: number) {
    const { program, start, schema } = stage;
    this.random = seededRandom(seed * 7919);
    this.#actions = ACTIONS.fewest + this.random(ACTIONS.most - ACTIONS.fewest + 1);
    if (this.random(LONG_DAY.everyNth) === 0) this.#actions = LONG_DAY.actions;
    this.#world = { time: this.time, random: this.random, program, schema };
    this.business = openBusiness(start, drawHabits(seed), this.time, () =>
      uuid(new Uint8Array(16).map(() => this.random(256))),
    );
    const { sync } = this.business;
    if (this.random(4) === 0) sync.overrule = this.#refuseSome;
    this.counters = openCounters(stage, seed, this.business, this.#world, this.dishes);
    if (this.counters.some(({ joins }) => joins)) sync.overrule ??= refuseUnknownDishes(this.business);
    // The tablets hear of it.
    openHall(this.business);
  }

  async play(): Promise<void> {
    for (const [index, { tablet, cashier }] of this.counters.entries()) {
      await this.#switchOn(tablet);
      await cashier.begin(ROLES[index]!);
    }
    await Promise.all([...this.counters.map((counter) => this.#work(counter)), this.#goOnOutside()]);
    for (const { network, tablet } of this.counters) {
      network.isBad = false;
      network.isDown = false;
      network.cutPower = undefined;
      tablet.killSoon(Infinity);
    }
    // Longer than any request may still be under way.
    await this.time.wait(15 * MINUTE_MS);
    for (const counter of this.counters) await this.#wakeUp(counter);
    // Where whole batches are refused, the last bad row of a day waits for the next good one.
    if (this.random(2) || this.business.habits.refusesWholeBatches) await this.#mendRefusals();
    const isWelcome = this.counters.some(({ joins }) => joins) && this.random(2) > 0;
    for (let round = 0; round < QUIET_ROUNDS; round += 1) {
      if (isWelcome) this.#welcome();
      const before = this.business.sync.records.changes;
      for (const { tablet, cashier } of this.counters) {
        let result = await tablet.app.syncNow(true);
        // On the slowest networks, whoever fetches everything anew needs hours for it.
        for (let minute = 0; minute < LONGEST_SYNC && result.dilewati === 'sedang-berjalan'; minute += 1) {
          await this.time.wait(MINUTE_MS);
          result = await tablet.app.syncNow(true);
        }
        this.#tell(cashier.device.code, `sync ${JSON.stringify(result)}`);
        await cashier.countDrawer('now');
        await cashier.countSales();
        await cashier.lookAtFloor();
        await this.time.wait(MINUTE_MS);
      }
      // Whoever has nothing to send and sees nothing new would do the same again.
      if (this.business.sync.records.changes === before && this.faults().length === 0) return;
    }
  }

  faults(): string[] {
    return findFaults(this);
  }

  async #work(counter: Counters): Promise<void> {
    const { cashier, tablet, network } = counter;
    if (counter.joins) await this.#openShop(counter, counter.joins);
    const backup = this.random(4) === 0 ? backUp(tablet) : null;
    network.cutPower = (steps) => (steps > 0 ? tablet.killSoon(steps) : tablet.kill());
    for (let done = 0; done < this.#actions; done += 1) {
      // Often before the server has heard of the last one.
      await this.time.wait(this.random(this.random(2) ? MINUTE_MS : 2000));
      if (this.random(100) === 0) await this.#rest(tablet, network);
      if (this.random(8) === 0) {
        network.isDown = !network.isDown;
        this.#tell(cashier.device.code, network.isDown ? 'no network' : 'network again');
      }
      if (this.random(25) === 0) tablet.kill();
      await this.#wakeUp(counter);
      if (backup && this.random(8) === 0) await this.#restore(counter, backup);
      // A restart elsewhere in its own action would never let it end.
      await this.#act(counter, () => cashier.act());
    }
    tablet.app.stopAutoSync();
  }

  /** After the battery has died, people start the tablet again. */
  async #wakeUp({ cashier, tablet }: Counters): Promise<void> {
    while (tablet.isDark) {
      await this.time.wait(this.random(MINUTE_MS));
      if (this.random(4) === 0) tablet.clockError = anyClockError(this.#world);
      await Promise.race([this.#switchOn(tablet), tablet.darkness]);
      this.#tell(cashier.device.code, 'restarted');
    }
  }

  /** As often as the battery dies over it. */
  async #recount(counter: Counters): Promise<void> {
    const { cashier, tablet } = counter;
    do {
      await this.#wakeUp(counter);
      await Promise.race([cashier.countDrawer('left'), tablet.darkness]);
    } while (tablet.isDark);
  }

  async #restore(counter: Counters, backup: Backup): Promise<void> {
    const { cashier, tablet } = counter;
    if ((await Promise.race([restore(tablet, backup), tablet.darkness])) === false) return;
    tablet.kill();
    cashier.hasRestored = true;
    // Whoever goes on with these doesn't know what was done with them since.
    this.touched.note(`${cashier.device.code} before`, [...cashier.left.keys()].join(' '));
    await this.#recount(counter);
    this.#tell(cashier.device.code, 'restored its backup');
  }

  /** People set up a shop and sell, and then it becomes one of the business's. */
  async #openShop(counter: Counters, outletId: string): Promise<void> {
    const { cashier } = counter;
    const { code } = cashier.device;
    for (let done = 0; done < this.#actions; done += 1) {
      await this.time.wait(this.random(MINUTE_MS));
      await this.#act(counter, () => (this.random(2) ? cashier.act() : setUpShop(cashier)));
    }
    await this.#wakeUp(counter);
    addYearsAlone(counter.tablet.database);
    while (!(await joinBusiness(cashier, this.business, outletId))) {
      this.#tell(code, 'could not join the business');
      await this.time.wait(MINUTE_MS);
    }
    this.#tell(code, 'has joined the business');
    await cashier.countDrawer('left');
  }

  async #act(counter: Counters, act: () => Promise<string>): Promise<void> {
    const { cashier, tablet } = counter;
    const { code } = cashier.device;
    const acting = act().then(
      (what) => cashier.leave(this.#tell(code, what)),
      (error: unknown) => {
        this.#tell(code, `refused for ${cashier.lastBill}: ${String(error)}`);
        // Some of it may have been done.
        cashier.leave(cashier.left.keys());
      },
    );
    const counting = acting.then(() => cashier.countDrawer('left'));
    await Promise.race([counting, tablet.darkness]);
    if (!tablet.isDark) return;
    this.#tell(code, `went dark with ${cashier.lastBill} ${cashier.unsentBills().join(' ')}`);
    cashier.leave(cashier.left.keys());
    await this.#recount(counter);
  }

  /** For hours the tablet lies somewhere without a network, and its screen is off. */
  async #rest(tablet: Tablet, network: Network): Promise<void> {
    tablet.app.stopAutoSync();
    network.isDown = true;
    await this.time.wait((1 + this.random(5)) * 60 * MINUTE_MS);
    network.isDown = false;
    tablet.app.startAutoSync();
  }

  /** A server with a fault of its own, which hits some rows again and again. */
  readonly #refuseSome = (table: string, row: Row): Verdict | undefined =>
    `${table}${textOf(row.id)}`.charCodeAt(table.length + 7) % 8 === 0
      ? { status: 'rejected', error: 'Baris ini tidak bisa disimpan.' }
      : undefined;

  /** The owner lets in all that the new shop has brought along, and sold long ago. */
  #welcome(): void {
    const proposals = [...this.business.sync.proposals.keys()];
    for (const key of proposals) decide(this.business, key, true);
    if (proposals.length > 0) this.#tell('--', 'the owner approves everything');
  }

  /** The server is mended. Everybody sends again what it had refused, or it asks for that, or the owner decides. */
  async #mendRefusals(): Promise<void> {
    const { sync, resetCounters } = this.business;
    // One that only takes what it knows has no fault.
    if (sync.overrule === this.#refuseSome) delete sync.overrule;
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
      const { records } = this.business.sync;
      const before = records.now();
      for (const id of this.#tell('--', actOutside(this.business, this.random))) {
        const lines = records.under('order_items', id).map(({ data }) => data);
        this.dishes.see(lines.filter(({ created_at }) => textOf(created_at) > before));
      }
    }
  }

  async #switchOn(tablet: Tablet): Promise<void> {
    const app = await tablet.start();
    await app.useAppStore.getState().hydrateFromDb();
    const owner = await app.getFirst<{ id: string }>("SELECT id FROM users WHERE role = 'owner'");
    await app.retryPendingPostings(owner!.id);
    if (this.counters.some(({ joins }) => joins)) Object.assign(app.sendingPace ?? {}, AS_AFTER_YEARS);
    app.startSyncEngine();
    app.startAutoSync();
    app.onCommitted((change) => {
      if (change.kind === 'paid') void app.enqueueArenaCoupons(change.orderId);
    });
    app.onUnsentChange(app.picuSinkronSegera);
  }

  /** Returns what it names. */
  #tell(who: string, what: string): string[] {
    this.story.push(`${new Date(this.time.now).toISOString().slice(11, 19)} ${who} ${what}`);
    return this.touched.note(who, what);
  }
}
