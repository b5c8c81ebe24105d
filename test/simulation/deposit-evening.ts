import { drawHabits } from '#test/central-server/habits';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import type { Row } from '#test/central-server/sync/records';
import type { Counter } from '#test/sale';
import { openCheckout } from './checkout';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import type { App } from './program';
import type { Stage } from './simulation';
import type { Tablet } from './tablet';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const STEPS = 50;
const OPENING_CASH = 9_000_000;
const TABLES = 4;
const NOBODY = { customerId: null, name: '', phone: '', due: '' };

/** People who come together. */
interface Party {
  name: string;
  tableId: string;
  /** Of their reservation, where they have one. */
  booking: string | null;
  dp: number;
  /** What the staff know: that they are expected, that they sit there, that they won't come or have gone. */
  state: 'expected' | 'seated' | 'gone';
  hasArrived: boolean;
  /** They order nothing more. */
  isFull: boolean;
  /** Moved by a tablet that took them for others: nobody else can say where they have sat. */
  isAstray: boolean;
  /** By a tablet that couldn't hear what they had ordered by phone. */
  isSeatedAlone: boolean;
  /** The paid bill that their deposit was taken off, or what else became of it. */
  usedFor: string | null;
}

interface Counterpart {
  tablet: Tablet;
  counter: Counter;
  /** By what people have put into it and taken out. */
  drawer: number;
  isOffline: boolean;
}

/**
 * Two tablets on an evening of guests who have booked, with a deposit or without, and of others. Beside them stands who
 * has come, ordered and paid: nothing that the app says. Tells what is wrong.
 */
export async function playDepositEvening(
  stage: Stage,
  seed: number,
): Promise<{ faults: string[]; story: string[] }> {
  const offline = [false, false];
  let reached = 0;
  const { time, random, business, tablets } = linkTablets(
    stage,
    seed,
    2,
    { tagih_hanya_dibuat: 0 },
    (fetch) => {
      const index = reached;
      reached += 1;
      return (url, request) =>
        offline[index] ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, request);
    },
  );
  business.habits = drawHabits(seed);
  const play = async () => {
    const counterparts: Counterpart[] = [];
    for (const [index, tablet] of tablets.entries()) {
      await switchOn(tablet);
      const counter = await tablet.app.openCounter(OPENING_CASH);
      const isOffline = { get: () => offline[index]!, set: (is: boolean) => void (offline[index] = is) };
      const counterpart = { tablet, counter, drawer: OPENING_CASH, isOffline: false };
      counterparts.push(Object.defineProperty(counterpart, 'isOffline', isOffline));
    }
    const evening = new Evening(business, counterparts, random, time);
    await evening.play();
    return evening;
  };
  const { faults, story } = await playOut({ time, tablets }, play);
  return { faults, story };
}

class Evening {
  readonly faults: string[] = [];
  readonly story: string[] = [];
  readonly #parties: Party[] = [];
  /** Whose dishes a bill has. */
  readonly #eaters = new Map<string, Set<Party>>();
  /** Nobody takes money for them again. */
  readonly #paid = new Set<string>();
  #tables: string[] = [];

  constructor(
    readonly business: Business,
    readonly counterparts: readonly Counterpart[],
    readonly random: (below: number) => number,
    readonly time: VirtualTime,
  ) {}

  async play(): Promise<void> {
    const { app } = this.counterparts[0]!.tablet;
    const tables = await app.query<{ id: string }>(
      'SELECT id FROM dining_tables WHERE is_active = 1 ORDER BY id',
    );
    this.#tables = tables.slice(0, TABLES).map(({ id }) => id);
    for (let step = 0; step < STEPS && this.faults.length === 0; step += 1) {
      const counterpart = this.counterparts[this.random(2)]!;
      if (this.random(12) === 0) counterpart.isOffline = !counterpart.isOffline;
      await this.#act(counterpart);
      await this.time.wait(this.random(2 * MINUTE_MS));
      if (this.random(3) === 0) await this.#meet();
    }
    for (const counterpart of this.counterparts) counterpart.isOffline = false;
    for (let round = 0; round < 4; round += 1) await this.#meet();
    await this.#judge();
  }

  get #areInTouch(): boolean {
    return !this.counterparts.some(({ isOffline }) => isOffline);
  }

  async #meet(): Promise<void> {
    for (const { tablet, isOffline } of this.counterparts) {
      if (!isOffline) await tablet.app.syncNow(true);
      await this.time.wait(MINUTE_MS);
    }
  }

  /** Whatever has nobody to do it with is left for something else. */
  async #act(counterpart: Counterpart): Promise<void> {
    const acts = [
      () => this.#book(counterpart),
      () => this.#comeIn(),
      () => this.#comeIn(),
      () => this.#seat(counterpart),
      () => this.#seat(counterpart),
      () => this.#seat(counterpart),
      () => this.#seat(counterpart),
      () => this.#serve(counterpart),
      () => this.#serve(counterpart),
      () => this.#orderByPhone(counterpart),
      () => this.#move(counterpart),
      () => this.#join(counterpart),
      () => this.#pay(counterpart),
      () => this.#pay(counterpart),
      () => this.#pay(counterpart),
      () => this.#buy(counterpart),
      () => this.#undo(counterpart),
      () => this.#giveUp(counterpart),
    ];
    let told = '';
    while (!told) {
      const act = acts[this.random(acts.length)]!;
      told = await act().catch((error: unknown) => `refused: ${String(error)}`);
    }
    const where = this.counterparts.indexOf(counterpart) + 1;
    this.story.push(`K${where}${counterpart.isOffline ? ' alone' : ''} ${told}`);
  }

  async #book(counterpart: Counterpart): Promise<string> {
    const { tablet, counter } = counterpart;
    const tableId = this.#one(this.#tables)!;
    const dp = this.random(3) ? 1000 * (1 + this.random(40)) + this.#parties.length : 0;
    const party = this.#newParty(tableId);
    const { name } = party;
    const booking = await tablet.app.reserveTable(counter, {
      tableId,
      customerName: name,
      depositAmount: dp,
      depositMethod: dp ? 'cash' : null,
    });
    counterpart.drawer += dp;
    this.#parties.push({ ...party, booking, dp });
    return `${name} books ${tableId} with ${dp} (${booking})`;
  }

  /** Who has booked, or others. Now and then those before them have eaten, and still sit over their bill. */
  async #comeIn(): Promise<string> {
    const isFree = (table: string) => !this.#present.some((one) => one.tableId === table && !one.isFull);
    for (const party of this.#present) {
      const hasEaten = [...this.#eaters.values()].some((all) => all.has(party));
      party.isFull ||= hasEaten && this.random(8) === 0;
    }
    const expected = this.#parties.find(
      (one) => one.state === 'expected' && !one.hasArrived && isFree(one.tableId),
    );
    if (expected && this.random(5)) {
      expected.hasArrived = true;
      return `${expected.name} arrive`;
    }
    const tableId = this.#one(this.#tables.filter(isFree));
    if (!tableId) return '';
    this.#parties.push({ ...this.#newParty(tableId), state: 'seated', hasArrived: true });
    return `${this.#parties.at(-1)!.name} walk in to ${tableId}`;
  }

  #newParty(tableId: string): Party {
    const name = `Tamu ${this.#parties.length}`;
    const nobody = { booking: null, dp: 0, hasArrived: false, isFull: false, usedFor: null };
    return { ...nobody, isAstray: false, isSeatedAlone: false, name, tableId, state: 'expected' };
  }

  get #present(): Party[] {
    return this.#parties.filter(({ hasArrived, state }) => hasArrived && state !== 'gone');
  }

  async #seat({ tablet: { app }, counter, isOffline }: Counterpart): Promise<string> {
    const party = this.#one(this.#present.filter(({ booking, state }) => booking && state === 'expected'));
    if (!party) return '';
    const { tableId, booking, name } = party;
    // The tablet still shows them where they sat before.
    if (await this.#isServedElsewhere(app, party)) return '';
    const bills = await app.billsOfNobodyAt(tableId, counter.outlet.id);
    const orderId = bills.find(({ id }) => this.#eaters.get(id)?.has(party))?.id;
    await app.setReservationStatus(booking!, 'seated', counter.owner, { tableId, orderId });
    party.state = 'seated';
    party.isAstray = false;
    party.isSeatedAlone = isOffline;
    return `seats ${name}, whose bill is ${orderId ?? 'still to come'}`;
  }

  /** Also by phone, of which the tablet hears as it seats them. */
  async #isServedElsewhere(app: App, party: Party): Promise<boolean> {
    const known = await app.query<Row>('SELECT id, table_id, status FROM orders');
    const isKnown = new Set(known.map(({ id }) => id));
    const orders = [
      ...known,
      ...this.business.sync.records.rows('orders').filter(({ id }) => !isKnown.has(id)),
    ];
    return orders.some(
      ({ id, table_id, status }) =>
        status === 'open' && table_id !== party.tableId && this.#eaters.get(textOf(id))?.has(party),
    );
  }

  async #serve({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const party = this.#one(this.#present.filter(({ isFull }) => !isFull));
    if (!party) return '';
    const { payment: _, ...sale } = app.cashSale(counter, await app.cartOf(1, 1 + this.random(3)), {
      orderType: 'dine_in',
      tableId: party.tableId,
      reservationId: await this.#chosenGuests(app, counter, party),
    });
    const { orderId } = await app.saveOrderOpen({ ...sale, deliveryPartnerId: null });
    this.#eaters.set(orderId, new Set([party]));
    return `serves ${party.name}: ${orderId}`;
  }

  /** Where the plan says that somebody sits there who hasn't ordered, people say whether these are them. */
  async #chosenGuests(app: App, counter: Counter, party: Party): Promise<string | null> {
    const rooms = await app.listRoomsWithTables(counter.outlet.id);
    const table = rooms.flatMap(({ meja }) => meja).find(({ id }) => id === party.tableId)!;
    if (table.open_order || !table.reservasi_duduk) return null;
    return table.reservasi_duduk.id === party.booking ? party.booking : app.OTHER_GUESTS;
  }

  async #orderByPhone({ tablet: { app }, counter }: Counterpart): Promise<string> {
    const party = this.#one(this.#present.filter(({ isFull }) => !isFull));
    if (!party) return '';
    const order = newBill(this.business, {
      outlet_id: counter.outlet.id,
      order_type: 'dine_in',
      table_id: party.tableId,
      customer_name: party.name,
      asal_publik: 1,
    });
    const [dish] = await app.cartOf(2);
    const { records } = this.business.sync;
    addLine(this.business, order.id, records.find('menu_items', dish!.menu_item_id)!.data, 2);
    this.#eaters.set(textOf(order.id), new Set([party]));
    return `${party.name} order by phone: ${textOf(order.id)}`;
  }

  async #move(counterpart: Counterpart): Promise<string> {
    const {
      tablet: { app },
      counter,
    } = counterpart;
    const free = this.#tables.filter((table) => !this.#present.some(({ tableId }) => tableId === table));
    const [tableId, bill] = [this.#one(free), await this.#anyBill(app)];
    if (!tableId || !bill) return '';
    const [party, ...friends] = this.#eaters.get(bill)!;
    if (friends.length > 0 || !party?.hasArrived) return '';
    await app.holdOrder(bill);
    await this.#askWhose(counterpart, bill);
    await app.moveOpenOrder(bill, tableId, counter.owner);
    party.tableId = tableId;
    const moved = await app.query(
      "SELECT 1 FROM dining_reservations WHERE id = ? AND table_id = ? AND status = 'seated'",
      [party.booking, tableId],
    );
    party.isAstray = moved.length === 0;
    return `moves ${party.name} with ${bill} to ${tableId}`;
  }

  async #join(counterpart: Counterpart): Promise<string> {
    const {
      tablet: { app },
      counter,
    } = counterpart;
    const [target, source] = [await this.#anyBill(app), await this.#anyBill(app)];
    if (!target || !source || target === source) return '';
    // A tablet that hasn't heard that guests sit there can't take them along to the bill of others.
    const seated = await app.query("SELECT id FROM dining_reservations WHERE status = 'seated'");
    const isUnheard = ({ booking, state }: Party) =>
      booking && state === 'seated' && !seated.some(({ id }) => id === booking);
    if ([...this.#eaters.get(source)!].some(isUnheard)) return '';
    await app.holdOrder(target);
    await this.#askWhose(counterpart, source);
    await app.gabungBillSemua(target, [source], counter.owner);
    const all = [...this.#eaters.get(target)!, ...this.#eaters.get(source)!];
    this.#eaters.set(target, new Set(all));
    return `joins ${source} to ${target}`;
  }

  async #pay(counterpart: Counterpart): Promise<string> {
    const { tablet, counter } = counterpart;
    const { app } = tablet;
    const orderId = await this.#anyBill(app);
    if (!orderId) return '';
    await app.holdOrder(orderId);
    const isKnown = this.#areInTouch;
    // What one sends, the other hears in the next round.
    if (isKnown) for (const _ of [1, 2]) await this.#meet();
    const totals = await openCheckout(app, orderId);
    const cart = app.useCartStore.getState();
    const { outlet, owner: userId, shiftId } = counter;
    await this.#askWhose(counterpart, orderId);
    const { dp: deposit } = await app.readOrderDeposit(orderId);
    const due = Math.max(0, totals.total - deposit);
    const shown = { deposit, tip: 0, tippedId: null, debtor: NOBODY };
    await app.processPayment(
      { ...shown, cart, outletId: outlet.id, userId, shiftId, totals, toPay: due },
      { method: 'cash', received: due },
    );
    await this.#letLeave(app, orderId, userId);
    return this.#settle(counterpart, { orderId, due, deposit, isKnown });
  }

  /** Without a bill: they order at the counter and pay at once. */
  async #buy(counterpart: Counterpart): Promise<string> {
    const {
      tablet: { app },
      counter,
    } = counterpart;
    const party = this.#one(this.#present.filter(({ isFull }) => !isFull));
    if (!party) return '';
    const isKnown = this.#areInTouch;
    if (isKnown) for (const _ of [1, 2]) await this.#meet();
    const { tableId, booking } = party;
    const place = { orderType: 'dine_in', tableId, outletId: counter.outlet.id } as const;
    const chosen = await this.#chosenGuests(app, counter, party);
    const asked = await app.findPossibleGuests({ ...place, orderId: null, reservationId: chosen });
    const reservationId = asked.some(({ id }) => id === booking) ? booking : chosen;
    const { dp: deposit } = await app.resolveReservationDeposit({ ...place, reservationId });
    const sale = app.cashSale(counter, await app.cartOf(1, 1), { ...place, reservationId, dpLayar: deposit });
    const due = Math.max(0, sale.totals.total - deposit);
    const { orderId } = await app.saveOrder({ ...sale, payment: { ...sale.payment, cashTendered: due } });
    await this.#letLeave(app, orderId, counter.owner);
    this.#eaters.set(orderId, new Set([party]));
    return this.#settle(counterpart, { orderId, due, deposit, isKnown });
  }

  /** Another tablet may have noted it first. */
  async #letLeave(app: App, orderId: string, userId: string): Promise<void> {
    await app.completeReservationsOf(orderId, userId).catch(() => undefined);
  }

  #settle(
    counterpart: Counterpart,
    { orderId, due, deposit, isKnown }: { orderId: string; due: number; deposit: number; isKnown: boolean },
  ): string {
    const eaters = [...this.#eaters.get(orderId)!];
    counterpart.drawer += due;
    this.#paid.add(orderId);
    const sumOf = (parties: readonly Party[]) => parties.reduce((sum, { dp }) => sum + dp, 0);
    if (isKnown && deposit > sumOf(eaters))
      this.faults.push(`${orderId} was paid with ${deposit} that others had left`);
    const owing = eaters.filter((party) =>
      [...this.#eaters].some(([id, all]) => id !== orderId && all.has(party) && this.#isOpen(id)),
    );
    // Whoever has left a deposit behind is asked about it by name, but not over the bill of others.
    const hasLeftSome = (party: Party) =>
      party.dp > 0 &&
      !party.usedFor &&
      [...this.#paid].some((id) => id !== orderId && this.#eaters.get(id)?.has(party));
    const isClear =
      !eaters.some(({ isAstray }) => isAstray) && (eaters.length === 1 || !eaters.some(hasLeftSome));
    const before = sumOf(eaters.filter(({ state, usedFor }) => state === 'seated' && !usedFor));
    if (isKnown && isClear && owing.length === 0 && deposit !== before) {
      this.faults.push(`${orderId} was paid with a deposit of ${deposit}, and its guests had paid ${before}`);
    }
    for (const party of eaters) {
      const isTheirs = deposit > 0 && [party.dp, sumOf(eaters)].includes(deposit);
      // Whatever a tablet took it for that hadn't heard of it, a decision stands.
      if (isTheirs && !isDecided(party)) party.usedFor = orderId;
      if (!owing.includes(party)) party.state = 'gone';
    }
    return `takes ${due} for ${orderId}, less ${deposit}`;
  }

  /** Whoever is asked by name knows them. */
  async #askWhose({ tablet: { app }, counter }: Counterpart, orderId: string): Promise<void> {
    const guests = await app.findGuestsOfBill(orderId);
    const eaters = [...this.#eaters.get(orderId)!];
    const theirs = guests.find(({ id }) => eaters.some(({ booking }) => booking === id));
    if (theirs) await app.giveBillToGuests(theirs.id, orderId, counter.owner);
  }

  /** What was ordered by phone may not have reached a tablet. */
  #isOpen(orderId: string): boolean {
    const known = this.counterparts
      .map(({ tablet }) => tablet.database.selectValue('SELECT status FROM orders WHERE id = ?', [orderId]))
      .filter((status) => status !== undefined);
    return known.length === 0 || known.some((status) => status === 'open' || status === 'ready');
  }

  /** The guests have gone; their deposit is theirs again, or was given back with the rest. */
  async #undo(counterpart: Counterpart): Promise<string> {
    const { tablet, counter } = counterpart;
    const { owner, shiftId } = counter;
    const sales = await tablet.app.query<{ id: string; total: number; deposit_amount: number }>(
      "SELECT * FROM orders WHERE status = 'paid' AND refunded_at IS NULL AND shift_id = ? ORDER BY id",
      [shiftId],
    );
    const sale = this.#one(sales);
    if (!sale) return '';
    const { app } = tablet;
    const undone = { orderId: sale.id, userId: owner, reason: 'Salah pesan', activeShiftId: shiftId };
    const isVoid = this.random(2) === 0;
    const approvedBy = app.approvalBy(owner);
    await (isVoid ? app.voidOrder : app.refundOrder)({ ...undone, approvedBy });
    counterpart.drawer -= sale.total - (isVoid ? Math.min(sale.deposit_amount, sale.total) : 0);
    const parties = this.#parties.filter(({ usedFor }) => isVoid && usedFor === sale.id);
    for (const party of parties) party.usedFor = null;
    return `${isVoid ? 'voids' : 'refunds'} ${sale.id}`;
  }

  /** They have called, or one tablet doesn't know yet that they are there. */
  async #giveUp(counterpart: Counterpart): Promise<string> {
    const { tablet, counter } = counterpart;
    // Nobody gets their money twice.
    const party = this.#one(
      this.#parties.filter(
        ({ booking, state, usedFor }) => booking && state !== 'gone' && usedFor !== 'dikembalikan',
      ),
    );
    if (!party?.booking) return '';
    const { booking: reservationId, dp, name } = party;
    const { owner: userId } = counter;
    const nasib = this.random(2) ? 'dikembalikan' : 'hangus';
    if (dp > 0) {
      const decision = { reservationId, userId, approvedBy: null, nasib, alasan: 'Tidak datang' } as const;
      await tablet.app.cancelReservationDeposit(decision);
      if (nasib === 'dikembalikan') counterpart.drawer -= dp;
    } else await tablet.app.setReservationStatus(reservationId, 'cancelled', userId);
    if (party.hasArrived) party.usedFor = nasib;
    else party.state = 'gone';
    return `${name} won't come: ${nasib}`;
  }

  async #judge(): Promise<void> {
    const { records } = this.business.sync;
    const orders = records.rows('orders');
    for (const party of this.#parties.filter(({ dp }) => dp > 0)) {
      const booking = records.find('dining_reservations', party.booking)?.data;
      const carriers = orders.filter((one) => one.reservation_id === party.booking && hasDeposit(one));
      // Whoever gets the money for a bill back gets the deposit with it.
      const paid = carriers.filter(({ status }) => status === 'paid');
      const strangers = paid.filter(({ id }) => !this.#eaters.get(textOf(id))?.has(party));
      if (strangers.length > 0) this.faults.push(`strangers have paid with the deposit of ${party.name}`);
      const tooMany = paid.length - (booking?.dp_nasib ? 0 : 1);
      // One of them may have been voided after that.
      const voided = carriers.filter(({ status }) => status === 'voided').length;
      const told = await this.#noticesOf(`DP ${party.name} `);
      if (told < tooMany || told > Math.max(0, tooMany + voided)) {
        this.faults.push(`${party.name}'s deposit paid ${paid.length} bills, and ${told} notices say so`);
      }
    }
    await this.#judgeForgotten();
    for (const { tablet, counter, drawer } of this.counterparts) {
      const { app, database } = tablet;
      const expected = await app.readExpectedCash(counter.shiftId);
      if (expected !== drawer) this.faults.push(`the drawer holds ${drawer}, and should hold ${expected}`);
      for (const { id, status, deposit_amount, total } of orders) {
        const here = database.selectObject('SELECT * FROM orders WHERE id = ?', [textOf(id)]);
        const [own, there] = [here, { status, deposit_amount, total }].map(paidText);
        if (own !== there) this.faults.push(`${textOf(id)} is ${own} here, and ${there} at the server`);
      }
      await this.#judgeTables(app, counter);
    }
  }

  /** Whoever has paid the whole price, though with a deposit, gets it back. */
  async #judgeForgotten(): Promise<void> {
    const { records } = this.business.sync;
    for (const { name, dp, booking, usedFor } of this.#parties) {
      const { order_id: orderId, status } = records.find('dining_reservations', booking)?.data ?? {};
      const bill = records.find('orders', orderId)?.data;
      const isForgotten = dp > 0 && !usedFor && status === 'completed' && bill?.status === 'paid';
      const told = await this.#noticesOf(`${name} sudah membayar DP`);
      // Once their bill is voided, it is theirs again, whoever was told of it before.
      const isFree = records
        .rows('orders')
        .some((one) => (one.reservation_id === booking || one.id === orderId) && one.status === 'voided');
      if (!isFree && told !== (isForgotten ? 1 : 0))
        this.faults.push(`${told} notices say that ${name}'s deposit was forgotten`);
    }
  }

  /** Whoever has paid has left, and their table is free. */
  async #judgeTables(app: App, counter: Counter): Promise<void> {
    const rooms = await app.listRoomsWithTables(counter.outlet.id);
    for (const table of rooms.flatMap(({ meja }) => meja)) {
      const isFree =
        !table.open_order && !this.#present.some((one) => one.tableId === table.id && one.state === 'seated');
      // Served elsewhere before all tablets knew that they sit here: they are asked about when they pay.
      const isServed = this.#present.some(({ booking }) => booking === table.reservasi_duduk?.id);
      // Neither who seated them nor who moved them can know of the other.
      const isLost = this.#parties.some(
        ({ booking, isAstray, isSeatedAlone }) =>
          booking === table.reservasi_duduk?.id && isAstray && isSeatedAlone,
      );
      if (isFree && !isServed && !isLost && table.status === 'occupied') {
        this.faults.push(`nobody sits at ${table.id}, where ${table.reservasi_duduk?.customer_name} should`);
      }
    }
  }

  async #noticesOf(beginning: string): Promise<number> {
    let count = 0;
    for (const { tablet } of this.counterparts) {
      const notices = await tablet.app.listKeptNotices();
      count += notices.filter(({ pesan }) => pesan.startsWith(beginning)).length;
    }
    return count;
  }

  async #anyBill(app: App): Promise<string | undefined> {
    const bills = await app.query<{ id: string }>(
      "SELECT id FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
    );
    return this.#one(bills.map(({ id }) => id).filter((id) => this.#eaters.has(id) && !this.#paid.has(id)));
  }

  #one<Item>(items: readonly Item[]): Item | undefined {
    return items[this.random(items.length || 1)];
  }
}

const isDecided = ({ usedFor }: Party) => usedFor === 'dikembalikan' || usedFor === 'hangus';

function hasDeposit({ deposit_amount }: Row): boolean {
  return Number(deposit_amount ?? 0) > 0;
}

function paidText(order: Row | undefined): string {
  if (order?.status !== 'paid') return textOf(order?.status);
  return `paid ${Number(order.total)} less ${Number(order.deposit_amount ?? 0)}`;
}
