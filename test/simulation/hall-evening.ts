import { drawHabits } from '#test/central-server/habits';
import type { Counter } from '#test/sale';
import { chooseByPhone } from '#test/central-server/arena/games';
import type { Game } from '#test/central-server/arena/hall';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Business } from '#test/central-server/business';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import type { ArenaSession } from '@/lib/arena/records';
import { arenaRentalCost } from '@/lib/arena/session-clock';
import { freeUnits } from '@/lib/arena/unit-state';
import { textOf } from '@/lib/parse-object';
import { openCheckout, payAtCheckout, saveCart } from './checkout';
import { exactRent } from './exact-rent';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import type { App } from './program';
import type { Stage } from './simulation';
import type { Fetch, Tablet } from './tablet';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const STEPS = 70;
/** The sum of what was played and eaten is what was paid. */
const PLAIN = { tax_rate: 0, service_charge_rate: 0, price_mode: 'include', rounding_mode: 'off' };
const TRIES = 20;

interface Counterpart {
  tablet: Tablet;
  counter: Counter;
}

/**
 * An evening of twenty tables and two tablets, whose commands to the games get lost now and then, on the way there
 * or back. Every bill is counted out anew. Tells what is wrong.
 */
export async function playHall(stage: Stage, seed: number): Promise<{ faults: string[]; story: string[] }> {
  let draw = (_below: number): number => 1;
  const loseSome =
    (fetch: Fetch): Fetch =>
    async (url, request) => {
      if (!url.includes('/sync/arena/meja') || draw(6) > 0) return fetch(url, request);
      if (draw(2)) await fetch(url, request);
      throw new TypeError('Failed to fetch');
    };
  const { time, random, business, tablets } = linkTablets(stage, seed, 2, PLAIN, loseSome);
  business.habits = drawHabits(seed);
  draw = random;
  const evening = new Evening(business, time, random);
  const play = async () => {
    // From the afternoon's tariff into the evening's.
    await time.wait((7 + random(3)) * 60 * MINUTE_MS);
    const counterparts: Counterpart[] = [];
    for (const tablet of tablets) {
      await switchOn(tablet);
      counterparts.push({ tablet, counter: await tablet.app.openCounter(9_000_000) });
    }
    await evening.play(counterparts);
  };
  await playOut({ time, tablets }, play);
  return evening;
}

class Evening {
  readonly faults: string[] = [];
  readonly story: string[] = [];
  readonly #business: Business;
  readonly #time: VirtualTime;
  readonly #random: (below: number) => number;
  /** What was ordered to eat and drink. */
  #food = 0;
  /** How many hours were bought for each game, and how long it was paused. */
  readonly #bought = new Map<string, number>();

  constructor(business: Business, time: VirtualTime, random: (below: number) => number) {
    this.#business = business;
    this.#time = time;
    this.#random = random;
    const { hall } = business;
    hall.units = Array.from({ length: 20 }, (_, index) => ({
      id: `unit-${index}`,
      name: `Meja ${index + 1}`,
    }));
    hall.rateUnit = random(3) ? 'jam' : 'detik';
    hall.minimumMinutes = [0, 30, 60][random(3)]!;
    hall.overtimePerSecond = [0, 12][random(2)]!;
  }

  async play(counterparts: readonly Counterpart[]): Promise<void> {
    const anybody = () => counterparts[this.#random(counterparts.length)]!;
    for (let step = 0; step < STEPS; step += 1) {
      await this.#time.wait(this.#random(12 * MINUTE_MS));
      await this.#tell(() => this.#act(anybody()));
    }
    for (const unit of this.#business.hall.units) delete unit.match;
    while (this.#running().length > 0) await this.#tell(() => this.#finish(anybody()));
    for (const { tablet } of counterparts) await tablet.app.sinkronSegeraDanTunggu();
    while (await this.#tell(() => this.#pay(anybody()))) await this.#time.wait(1000);
    for (const { tablet } of counterparts) await tablet.app.sinkronSegeraDanTunggu();
    await this.#compare(counterparts[0]!);
  }

  async #tell(work: () => Promise<string | null>): Promise<string | null> {
    const told = await work().catch((error: unknown) => `refused: ${String(error)}`);
    if (told) this.story.push(`${new Date(this.#time.now).toISOString().slice(11, 19)} ${told}`);
    return told;
  }

  async #act(counterpart: Counterpart): Promise<string> {
    const act = this.#random(20);
    if (act < 6) return this.#start(counterpart);
    if (act < 8) return this.#pause(counterpart);
    if (act < 10) return this.#addTime(counterpart);
    if (act < 11) return this.#move(counterpart);
    if (act < 13) return this.#order(counterpart);
    if (act < 14) return this.#orderByPhone();
    if (act < 15) return this.#joinFood(counterpart);
    if (act < 16) return this.#chooseByPhone(counterpart);
    if (act < 17) return this.#match();
    if (act < 19) return this.#finish(counterpart);
    return (await this.#pay(counterpart)) ?? 'nothing to pay';
  }

  async #start({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const answer = await this.#surely(() => app.fetchArenaMap());
    const unit = this.#one(freeUnits(answer));
    if (!unit) return 'no free table';
    const chosen = this.#random(2) ? this.#one(this.#business.hall.packages) : undefined;
    const isLate = this.#random(4) === 0;
    const start = {
      cara: chosen ? 'paket' : 'menit',
      paket_id: chosen?.id ?? '',
      tamu_nama: `Tamu ${this.story.length}`,
      tamu_hp: '081234567890',
      antrean_id: '',
      user_id: counter.owner,
      ...(isLate ? { mulai_sejak: new Date(this.#time.now - 25 * MINUTE_MS).toISOString() } : {}),
    } as const;
    const game = { unit: unit.unit, start, food: null, paysNow: false };
    const { session } = await this.#surely(() => app.startGame(game, this.#payLater), [0, 409]);
    const { id } = session;
    this.#bought.set(id, chosen?.harga ?? 0);
    return `began ${id} on ${unit.unit.nama}${chosen ? ` with ${chosen.nama}` : ''}`;
  }

  async #pause({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running());
    if (!game) return 'nobody plays';
    const isPaused = game.pausedAt !== null;
    await this.#surely(() => app.setArenaSessionPaused(game.id, !isPaused, counter.owner));
    return `${isPaused ? 'resumed' : 'paused'} ${game.id}`;
  }

  /** Whoever is told that it isn't certain presses again. */
  async #addTime({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running().filter((one) => one.package));
    if (!game) return 'no package to extend';
    const session = await this.#sessionOf(app, game.id);
    const [more] = this.#business.hall.packages;
    await this.#surely(() => app.addArenaSessionTime(session, more!.id, counter.owner));
    this.#bought.set(game.id, this.#bought.get(game.id)! + more!.harga);
    return `added ${more!.nama} to ${game.id}`;
  }

  async #move({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running());
    const unit = this.#one(freeUnits(await this.#surely(() => app.fetchArenaMap())));
    if (!game || !unit) return 'nobody moves';
    await this.#surely(() => app.moveArenaSession(game.id, unit.unit.id, counter.owner));
    return `moved ${game.id} to ${unit.unit.nama}`;
  }

  /** The cashier adds food for somebody who plays. */
  async #order({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running());
    if (!game) return 'nobody plays';
    const meja = this.#business.hall.units.find(({ id }) => id === game.unitId)!.name;
    const modeTambah = { nama: meja, kembali: '', arena: { sesiId: game.id, meja } };
    const orderId = await this.#keepFood(app, counter, { modeTambah, customerName: game.guest.name });
    return `ordered ${orderId} for ${game.id}`;
  }

  /** The guests order themselves, with the code on their table. */
  async #orderByPhone(): Promise<string> {
    const game = this.#one(this.#running());
    const dish = this.#business.sync.records
      .rows('menu_items')
      .find((one) => one.is_active && !one.is_bundle);
    if (!game || !dish) return 'nobody plays';
    const order = newBill(this.#business, {
      outlet_id: this.#business.outlets![0]!.id,
      arena_sesi_id: game.id,
      customer_name: game.guest.name,
    });
    addLine(this.#business, order.id, dish, 2);
    this.#food += 2 * Number(dish.base_price);
    return `${game.id} ordered ${textOf(order.id)}`;
  }

  /** Somebody who has eaten before plays now. */
  async #joinFood({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running());
    if (!game) return 'nobody plays';
    const orderId = await this.#keepFood(app, counter, { customerName: game.guest.name });
    const cards = await app.daftarOpenBill(counter.outlet.id, { semuaNota: true });
    const kartu = cards.find(({ orderIds }) => orderIds.includes(orderId))!;
    const choice = { kartu, cara: 'semua', asalId: null, pilihan: [] } as const;
    await app.periksaGabungKeArena(choice);
    await app.gabungKeBillArena(game.id, choice, counter.owner, 'Meja');
    return `joined ${orderId} to ${game.id}`;
  }

  async #chooseByPhone({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const unit = this.#one(freeUnits(await this.#surely(() => app.fetchArenaMap())));
    if (!unit) return 'no free table';
    const chosen = this.#business.hall.packages[0]!;
    const isPaid = this.#random(2) === 0;
    const entry = chooseByPhone(this.#business, unit.unit.id, chosen.id, isPaid ? 'qris' : 'kasir');
    const { id, order_id } = entry;
    this.#bought.set(id, chosen.harga);
    if (!isPaid) {
      await app.sinkronSegeraDanTunggu();
      await this.#payBill({ tablet: { app } as Tablet, counter }, order_id!);
      await app.sinkronSegeraDanTunggu();
    }
    // Older versions of the app want its id alone.
    const choice = { ...entry, toString: () => id };
    await this.#surely(() => app.markQrStartOccupied(choice, counter.owner));
    return `began ${id}, chosen by phone and paid ${isPaid ? 'there' : 'here'}`;
  }

  /** A tournament takes a table, or gives it back. */
  async #match(): Promise<string> {
    const { units, games } = this.#business.hall;
    const unit = this.#one(units.filter(({ id }) => !games.some((game) => game.unitId === id)));
    if (!unit) return 'no table for a match';
    const match = { turnamen: 'Piala', pemain_a: 'A', pemain_b: 'B', skor_a: 0, skor_b: 0 };
    if (unit.match) delete unit.match;
    else unit.match = match;
    return `${unit.match ? 'a match begins' : 'the match is over'} on ${unit.name}`;
  }

  /** What the tablet shows at that moment is what is billed. */
  async #finish({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const game = this.#one(this.#running());
    if (!game) return 'nobody plays';
    const session = await this.#sessionOf(app, game.id);
    const rate = this.#business.hall.tariffs[0]!.perHour;
    await this.#surely(() => app.finishGame(game.id, counter.owner, this.#payLater, game.unitId));
    const shown = arenaRentalCost(
      session,
      Date.parse(game.endedAt!),
      rate,
      this.#business.hall.minimumMinutes,
    );
    const billed = exactRent(game, this.#business.hall) - (game.package?.price ?? 0);
    // Another tariff may have begun, and a minimum that a pause interrupts runs on after it.
    const isKnown = session.cara === 'menit' && session.rincian!.bagian.length === 1 && !session.dijeda;
    if (isKnown && shown !== billed) this.faults.push(`${game.id} showed ${shown}, and ${billed} was billed`);
    return `finished ${game.id}`;
  }

  readonly #payLater = async () => null;

  async #pay(counterpart: Counterpart): Promise<string | null> {
    const { app } = counterpart.tablet;
    await app.sinkronSegeraDanTunggu();
    const bills = await app.query<{ id: string; arena_sesi_id: string }>(
      "SELECT id, arena_sesi_id FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
    );
    const running = new Set(this.#running().map(({ id }) => id));
    const bill = this.#one(bills.filter(({ arena_sesi_id: id }) => !running.has(id)));
    return bill ? this.#payBill(counterpart, bill.id) : null;
  }

  /** As from the hall: everything of the game on one bill. */
  async #payBill({ tablet: { app }, counter }: Counterpart, orderId: string): Promise<string> {
    const united = await app.satukanTagihan(orderId, counter.owner);
    await app.holdOrder(united);
    await payAtCheckout(app, counter, await openCheckout(app, united));
    return `paid ${united}`;
  }

  async #keepFood(app: App, counter: Counter, buyer: object): Promise<string> {
    const items = await app.cartOf(1 + this.#random(3), 1);
    app.useCartStore.getState().clearCart();
    app.useCartStore.setState({ items, orderType: 'takeaway', priceLevelId: counter.levelId, ...buyer });
    const orderId = await saveCart(app, counter);
    this.#food += items.reduce((sum, { unit_price, quantity }) => sum + unit_price * quantity, 0);
    return orderId;
  }

  async #compare({ tablet: { app } }: Counterpart): Promise<void> {
    const { hall, sync } = this.#business;
    const paid = sync.records.rows('orders').filter(({ status }) => status === 'paid');
    for (const game of hall.games) {
      const bought = game.package?.price ?? 0;
      if (bought !== this.#bought.get(game.id)) {
        this.faults.push(`${game.id} bought ${this.#bought.get(game.id)}, and has ${bought}`);
      }
      const lines = paid
        .filter(({ arena_sesi_id }) => arena_sesi_id === game.id)
        .flatMap(({ id }) => sync.records.under('order_items', id))
        .filter(({ data }) => data.menu_item_id === RENT_ITEM_ID && !data.cancelled);
      const rent = lines.reduce((sum, { data }) => sum + Number(data.subtotal), 0);
      const due = exactRent(game, hall);
      if (rent !== due) this.faults.push(`${game.id} paid ${rent} for its table, and owed ${due}`);
    }
    if (hall.games.length !== this.#bought.size) {
      this.faults.push(`${hall.games.length} games were begun, ${this.#bought.size} wanted`);
    }
    const rents = hall.games.reduce((sum, game) => sum + exactRent(game, hall), 0);
    const taken = paid.reduce((sum, { total }) => sum + Number(total), 0);
    if (taken !== rents + this.#food) {
      this.faults.push(`${taken} was paid, for ${rents} played and ${this.#food} eaten`);
    }
    const free = freeUnits(await this.#surely(() => app.fetchArenaMap())).length;
    if (free !== hall.units.length) this.faults.push(`${hall.units.length - free} tables aren't free`);
  }

  #running(): Game[] {
    return this.#business.hall.games.filter(({ status }) => status === 'main');
  }

  async #sessionOf(app: App, gameId: string): Promise<ArenaSession> {
    const { peta } = await this.#surely(() => app.fetchArenaMap());
    return peta.unit.find(({ sesi }) => sesi?.id === gameId)!.sesi!;
  }

  #one<Item>(items: readonly Item[]): Item | undefined {
    return items[this.#random(items.length || 1)];
  }

  /**
   * Nobody gives up for a lost connection. What was done the first time can't be done again; but whoever finds the
   * table taken looks once more whether it is by their own guest.
   */
  async #surely<Result>(command: () => Promise<Result>, unclear = [0]): Promise<Result> {
    for (let tries = 1; ; tries += 1) {
      try {
        return await command();
      } catch (error) {
        const { status = -1 } = error as { status?: number };
        if (unclear.includes(status) && tries < TRIES) continue;
        if (status === 409 && tries > 1) return undefined as Result;
        throw error;
      }
    }
  }
}
