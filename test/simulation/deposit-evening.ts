/*
 * Plays one seeded evening of guests and deposits on two linked tablets and returns the faults
 * found, with a story of the steps. playDepositEvening switches the tablets on and signs in their
 * waiters; Evening then draws act after act, each for one waiter. Its parties and bills are a
 * memory kept beside the app's own data, against which #settle checks a payment and judgeEvening
 * the whole. The `offline` flags are shared by Evening, which flips them, and by the network
 * wrapper and waiters, which read them. Waiters must be added before play, which queries through
 * the first one's app.
 */
import { drawHabits } from '#test/central-server/habits';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import { openCheckout } from './checkout';
import { judgeEvening } from './evenings/judge';
import { isDecided, newParty, type EveningBill, type Party } from './evenings/party';
import { Waiter } from './evenings/waiter';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import type { Stage } from './simulation';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
const STEPS = 50;
const OPENING_CASH = 9_000_000;
const TABLES = 4;
const NOBODY = { customerId: null, name: '', phone: '', due: '' };

/**
 * Two tablets on an evening of guests who have booked, with a deposit or without, and of others. Beside them stands who
 * has come, ordered and paid: nothing that the app says. Tells what is wrong.
 */
export async function playDepositEvening(
  stage: Stage,
  seed: number,
): Promise<{ faults: string[]; story: string[] }> {
  // One flag for each tablet. The array is changed in place and must not be replaced, since the
  // network wrapper, the waiters and Evening all hold this same one.
  const offline = [false, false];
  let reached = 0;
  const { time, random, business, tablets } = linkTablets(
    stage,
    seed,
    2,
    { tagih_hanya_dibuat: 0 },
    (fetch) => {
      // Wrappers take their index in the order they are made. That has to match the order of
      // `tablets`, or a waiter would be thought offline while the other tablet's requests fail.
      const index = reached;
      reached += 1;
      // The flag is read at each request, so a flip takes effect from the next one on. The
      // rejection is a TypeError, as with a browser's fetch that gets no connection.
      return (url, request) =>
        offline[index] ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, request);
    },
  );
  business.habits = drawHabits(seed);
  const play = async () => {
    const evening = new Evening(business, random, time, offline);
    for (const [index, tablet] of tablets.entries()) {
      await switchOn(tablet);
      // The waiter below is built from this counter, so the tablet has to be on and its counter
      // open first.
      const counter = await tablet.app.openCounter(OPENING_CASH);
      await evening.addWaiter(new Waiter(tablet, counter, evening, () => offline[index]!));
    }
    await evening.play();
    return evening;
  };
  const { faults, story } = await playOut({ time, tablets }, play);
  return { faults, story };
}

/** What people do, and what they know of it. */
export class Evening {
  readonly faults: string[] = [];
  readonly story: string[] = [];
  readonly waiters: Waiter[] = [];
  readonly parties: Party[] = [];
  readonly bills = new Map<string, EveningBill>();
  #tables: string[] = [];

  constructor(
    readonly business: Business,
    readonly random: (below: number) => number,
    readonly time: VirtualTime,
    readonly offline: boolean[],
  ) {}

  async addWaiter(waiter: Waiter): Promise<void> {
    await waiter.signIn();
    this.waiters.push(waiter);
  }

  async play(): Promise<void> {
    const tables = await this.waiters[0]!.app.query<{ id: string }>(
      'SELECT id FROM dining_tables WHERE is_active = 1 ORDER BY id',
    );
    this.#tables = tables.slice(0, TABLES).map(({ id }) => id);
    // Stops after the first step with a fault, so that the story ends close to what caused it.
    for (let step = 0; step < STEPS && this.faults.length === 0; step += 1) {
      const at = this.random(2);
      // The same 1 in 12 draw cuts a tablet off and brings it back, so it stays offline for 12
      // steps on average, counting those in which it is picked.
      if (this.random(12) === 0) this.offline[at] = !this.offline[at];
      await this.#act(this.waiters[at]!);
      await this.time.wait(this.random(2 * MINUTE_MS));
      if (this.random(3) === 0) await this.#meet();
    }
    // Everybody is back online for four rounds before the judging, so that tablets which were
    // apart can exchange what they did. Judging earlier would take mere delay for a fault.
    this.offline.fill(false);
    for (let round = 0; round < 4; round += 1) await this.#meet();
    this.faults.push(...(await judgeEvening(this)));
  }

  /** Whoever sat there has left, as somebody has noted now. */
  noteGone(name: string): void {
    // Goes by name rather than by party, because guests who come again are a new Party under their
    // old name.
    for (const party of this.parties) if (party.name === name) party.seatedAt = null;
  }

  billsOf(party: Party): EveningBill[] {
    return [...this.bills.values()].filter(({ eaters }) => eaters.has(party));
  }

  get #areInTouch(): boolean {
    return !this.offline.includes(true);
  }

  async #meet(): Promise<void> {
    // A tablet that is offline skips its sync, but its minute passes all the same.
    for (const { tablet, isOffline } of this.waiters) {
      if (!isOffline()) await tablet.app.syncNow(true);
      await this.time.wait(MINUTE_MS);
    }
  }

  /** Whatever has nobody to do it with is left for something else. */
  async #act(waiter: Waiter): Promise<void> {
    // Repeated entries are weights: seating comes up in 4 of 23 draws, paying in 3, calling off in
    // 1. An act returns an empty string if it can't be done now.
    const acts = [
      () => this.#book(waiter),
      () => this.#comeIn(),
      () => this.#comeIn(),
      () => this.#comeAgain(waiter),
      () => this.#seat(waiter),
      () => this.#seat(waiter),
      () => this.#seat(waiter),
      () => this.#seat(waiter),
      () => this.#changeTables(waiter),
      () => this.#serve(waiter),
      () => this.#serve(waiter),
      () => this.#serve(waiter),
      () => this.#orderByPhone(waiter),
      () => this.#move(waiter),
      () => this.#join(waiter),
      () => this.#pay(waiter),
      () => this.#pay(waiter),
      () => this.#pay(waiter),
      () => this.#buy(waiter),
      () => this.#callOff(waiter),
      () => this.#leave(),
      () => this.#undo(waiter),
      () => this.#giveUp(waiter),
    ];
    let told = '';
    // Draws until an act has something to tell. This ends because #book can be done at any time.
    // An error counts as told too: a refusal by the app goes into the story, not into the faults.
    while (!told) {
      const act = acts[this.random(acts.length)]!;
      told = await act().catch((error: unknown) => `refused: ${String(error)}`);
    }
    // splice empties the waiter's list while copying it, so a fault isn't reported again at the
    // next act.
    this.faults.push(...waiter.faults.splice(0));
    this.story.push(`K${this.waiters.indexOf(waiter) + 1}${waiter.isOffline() ? ' alone' : ''} ${told}`);
  }

  #book(waiter: Waiter): Promise<string> {
    // The number of parties only grows, so a new name is never one already given; #comeIn numbers
    // its guests likewise.
    return this.#bookFor(waiter, `Tamu ${this.parties.length}`);
  }

  /** The same people, for later that evening. */
  async #comeAgain(waiter: Waiter): Promise<string> {
    const party = this.#one(this.parties.filter(({ state }) => state === 'gone'));
    // Nobody books again while another party of that name is still expected or here.
    const isExpected = this.parties.some(({ name, state }) => name === party?.name && state !== 'gone');
    return party && !isExpected ? this.#bookFor(waiter, party.name) : '';
  }

  async #bookFor(waiter: Waiter, customerName: string): Promise<string> {
    const tableId = this.#one(this.#tables)!;
    // Two in three leave a deposit. The count of parties is added to make amounts differ: as the
    // twelfth party, a draw of 4 gives 1000 * 5 + 11 = 5011. At most one party joins in a step, so
    // the count stays far below 1000 and no two deposits are equal. #settle relies on this to tell
    // whose deposit was taken.
    const dp = this.random(3) ? 1000 * (1 + this.random(40)) + this.parties.length : 0;
    const booking = await waiter.app.reserveTable(waiter.counter, {
      tableId,
      customerName,
      depositAmount: dp,
      depositMethod: dp ? 'cash' : null,
    });
    // What should be in the till. It changes after the app has accepted the booking, so a refusal
    // leaves it as it was.
    waiter.drawer += dp;
    this.parties.push(newParty(customerName, tableId, { booking, dp }));
    return `${customerName} books ${tableId} with ${dp} (${booking})`;
  }

  /** Who has booked, or others. Now and then those before them have eaten, and still sit over their bill. */
  async #comeIn(): Promise<string> {
    for (const party of this.#present) {
      // Once full, a party stays so. Its table then counts as free for newcomers, though the party
      // still sits there and can pay.
      party.isFull ||= this.billsOf(party).length > 0 && this.random(8) === 0;
    }
    const expected = this.parties.find((one) => one.state === 'expected' && this.#isFree(one.tableId));
    // Expected guests whose table is free come in 4 of 5 cases, the earliest booking first.
    // Otherwise strangers walk in, and may take that very table.
    if (expected && this.random(5)) {
      expected.state = 'here';
      return `${expected.name} arrive`;
    }
    const tableId = this.#one(this.#tables.filter((id) => this.#isFree(id)));
    if (!tableId) return '';
    const party = newParty(`Tamu ${this.parties.length}`, tableId, { state: 'here' });
    this.parties.push(party);
    return `${party.name} walk in to ${tableId}`;
  }

  #isFree(table: string): boolean {
    return !this.#present.some((one) => one.tableId === table && !one.isFull);
  }

  get #present(): Party[] {
    return this.parties.filter(({ state }) => state === 'here');
  }

  get #hungry(): Party | undefined {
    // Each read draws anew, so callers keep the result in a variable; a second read could give
    // another party.
    return this.#one(this.#present.filter(({ isFull }) => !isFull));
  }

  /** Also where another tablet has just done it. */
  async #seat(waiter: Waiter): Promise<string> {
    const waiting = await waiter.expected();
    const party = this.#one(this.#present.filter(({ booking }) => booking && waiting.has(booking)));
    return party ? `seats ${party.name} ${await this.#show(waiter, party)}` : '';
  }

  /** Where others sit, they take another table. */
  async #show(waiter: Waiter, party: Party, taken: readonly string[] = []): Promise<string> {
    const { tableId } = party;
    const seat = await waiter.seat(party, tableId);
    if (seat) {
      // seatedAt is set only while guests sit without a bill. Once there is one, the bill tells
      // where they are.
      party.seatedAt = seat.hasBill ? null : seat.tableId;
      party.seats = [...party.seats, seat.tableId];
      party.seatedBy = new Set([...party.seatedBy, waiter]);
      // They were given a table without a bill although they have an open one elsewhere, so the
      // two no longer belong together.
      party.isAstray = !seat.hasBill && this.#isOwing(party);
      party.hasSlipped = false;
      return `at ${seat.tableId}, where they ${seat.hasBill ? 'have a' : 'await their'} bill`;
    }
    // The list of tables tried grows with each call, which ends the recursion when no empty one is
    // left. Guests with an open bill don't look further, as that bill belongs to their table.
    const tried = [...taken, tableId];
    const free = this.#one(this.#tables.filter((id) => this.#isEmpty(id) && !tried.includes(id)));
    if (!free || this.#isOwing(party)) return 'in vain';
    party.tableId = free;
    return this.#show(waiter, party, tried);
  }

  #isEmpty(table: string): boolean {
    // Stricter than #isFree: guests who have finished eating still occupy their table here.
    return !this.#present.some(({ tableId }) => tableId === table);
  }

  /** Before they order; whether anybody notes it is another matter. */
  async #changeTables(waiter: Waiter): Promise<string> {
    const party = this.#one(
      this.#present.filter((one) => one.seatedAt && !this.billsOf(one).some(({ state }) => state === 'open')),
    );
    const free = this.#one(this.#tables.filter((id) => this.#isEmpty(id)));
    if (!party || !free) return '';
    // They sit at the new table whether or not the waiter notes it. If nobody does, hasSlipped
    // remembers that the app still has them at the old one.
    party.tableId = free;
    if (this.random(2) && (await waiter.maySeatElsewhere(party))) {
      return `notes that ${party.name} have moved ${await this.#show(waiter, party)}`;
    }
    party.hasSlipped = true;
    return `${party.name} move to ${free}`;
  }

  async #serve(waiter: Waiter): Promise<string> {
    const party = this.#hungry;
    if (!party) return '';
    const own = await this.#anyBill(waiter, party);
    // Now and then they get another bill.
    if (own && this.random(5)) {
      // With a bill of their own they get more on it in 4 of 5 cases; otherwise a second bill is
      // begun, and both stay open.
      await waiter.addTo(own, 1 + this.random(3));
      return `serves ${party.name} more: ${own}`;
    }
    const isUnheard = await this.#begin(waiter, party);
    const orderId = await waiter.keep();
    this.#serveAt(orderId, party, isUnheard);
    return `serves ${party.name} at ${party.tableId}: ${orderId}`;
  }

  /** Some change tables amid their order. */
  async #begin(waiter: Waiter, party: Party): Promise<boolean> {
    // Asked before the order begins, so that it tells what this tablet knew at the start. The bill
    // keeps the answer.
    const isUnheard = !(await waiter.hasHeardOf(party));
    // Another tablet may have noted that they have changed tables.
    party.hasSlipped ||= isUnheard && party.seats.length > 0;
    await waiter.begin(party);
    // True as well for guests without any bill. Only then may they change tables amid the order,
    // since an open bill would stay behind at the old table.
    const isFirst = this.billsOf(party).every(({ state }) => state !== 'open');
    // One in six moves, provided that a table is empty. The next draw decides whether they do so
    // before their dishes are entered or after.
    const free = this.random(6) ? undefined : this.#one(this.#tables.filter((id) => this.#isEmpty(id)));
    const isBefore = this.random(2) === 0;
    if (isFirst && free && isBefore) await this.#follow(waiter, party, free);
    await waiter.order(1 + this.random(3));
    if (isFirst && free && !isBefore) await this.#follow(waiter, party, free);
    const hadOthers = this.billsOf(party).some(({ state }) => state === 'undone');
    // A move slips by if this tablet hadn't heard of them, or if they had a bill before that was
    // called off.
    party.hasSlipped ||= isFirst && free !== undefined && (isUnheard || hadOthers);
    // Whoever has moved unseen says who they are.
    if (party.hasSlipped || this.random(3) === 0) waiter.write(party.name);
    return isUnheard;
  }

  async #follow(waiter: Waiter, party: Party, tableId: string): Promise<void> {
    // Has to be set first: the waiter is given only the party, not the new table.
    party.tableId = tableId;
    await waiter.follow(party);
  }

  #serveAt(orderId: string, party: Party, isUnheard: boolean): void {
    // A bill starts with one party; #join adds others later. From now on the bill stands for their
    // seat, so seatedAt is cleared.
    this.bills.set(orderId, { eaters: new Set([party]), state: 'open', isUnheard });
    party.seatedAt = null;
  }

  async #orderByPhone({ counter, app }: Waiter): Promise<string> {
    const party = this.#hungry;
    if (!party) return '';
    // Written straight into the central records, past the tablets. A tablet can show this bill
    // only after a sync, which is why it is noted as unheard.
    const order = newBill(this.business, {
      outlet_id: counter.outlet.id,
      order_type: 'dine_in',
      table_id: party.tableId,
      customer_name: party.name,
      asal_publik: 1,
    });
    // The tablet's cart serves only to pick a dish; its line is made from the central row of that
    // dish, which must exist.
    const [dish] = await app.cartOf(2);
    const { records } = this.business.sync;
    addLine(this.business, order.id, records.find('menu_items', dish!.menu_item_id)!.data, 2);
    this.#serveAt(textOf(order.id), party, true);
    return `${party.name} order by phone: ${textOf(order.id)}`;
  }

  async #move(waiter: Waiter): Promise<string> {
    const tableId = this.#one(this.#tables.filter((id) => this.#isEmpty(id)));
    const id = await this.#anyBill(waiter);
    if (!tableId || !id) return '';
    // Only a bill with a single party that is still here is moved, so that one tableId can follow
    // it.
    const [party, ...friends] = this.bills.get(id)!.eaters;
    if (friends.length > 0 || party?.state !== 'here') return '';
    const { app, counter } = waiter;
    await app.holdOrder(id);
    await waiter.askWhose(id);
    await app.moveOpenOrder(id, tableId, counter.owner);
    party.tableId = tableId;
    // A tablet that hasn't heard of the guests moves the bill without knowing of their seat. Once
    // astray, they stay marked, whatever later moves find.
    party.isAstray ||= !(await waiter.hasHeardOf(party));
    return `moves ${party.name} with ${id} to ${tableId}`;
  }

  async #join(waiter: Waiter): Promise<string> {
    // Two separate draws, which may well give the same bill; then nothing is joined.
    const [target, source] = [await this.#anyBill(waiter), await this.#anyBill(waiter)];
    if (!target || !source || target === source) return '';
    const [into, from] = [this.bills.get(target)!, this.bills.get(source)!];
    // A tablet that hasn't heard that guests sit there can't take them along to the bill of others.
    for (const party of from.eaters) if (!(await waiter.hasHeardOf(party))) return '';
    const { app, counter } = waiter;
    await app.holdOrder(target);
    await waiter.askWhose(source);
    await app.gabungBillSemua(target, [source], counter.owner);
    // Follows only after the app has joined the bills. With the source deleted, billsOf finds
    // these guests on the target alone, and its payment settles for all of them.
    for (const party of from.eaters) into.eaters.add(party);
    this.bills.delete(source);
    return `joins ${source} to ${target}`;
  }

  async #pay(waiter: Waiter): Promise<string> {
    const orderId = await this.#anyBill(waiter);
    if (!orderId) return '';
    const { app, counter } = waiter;
    await app.holdOrder(orderId);
    // Comes before the totals and the deposit are read, so that they include what the other tablet
    // has sent. With a tablet offline nothing is exchanged, and #settle then skips its exact
    // check.
    const isKnown = await this.#hearAll();
    const totals = await openCheckout(app, orderId);
    const cart = app.useCartStore.getState();
    await waiter.askWhose(orderId);
    const { dp: deposit } = await app.readOrderDeposit(orderId);
    // Never below zero: a total of 30000 with a deposit of 40011 leaves 0 to pay.
    const due = Math.max(0, totals.total - deposit);
    await this.#charge(waiter, { cart, totals, deposit, due });
    await this.#letLeave(waiter, orderId, counter.owner);
    return this.#settle(waiter, { orderId, due, deposit, isKnown });
  }

  /** What one sends, the other hears in the next round. */
  async #hearAll(): Promise<boolean> {
    const isKnown = this.#areInTouch;
    // The first tablet syncs before the second, so what the second sends reaches it only in the
    // next round. Hence two.
    if (isKnown) for (const _ of [1, 2]) await this.#meet();
    return isKnown;
  }

  /** Without a bill: they order at the counter and pay at once. */
  async #buy(waiter: Waiter): Promise<string> {
    const party = this.#hungry;
    if (!party) return '';
    const isKnown = await this.#hearAll();
    const isUnheard = await this.#begin(waiter, party);
    const { app, counter } = waiter;
    await waiter.askWhoseCart();
    const cart = app.useCartStore.getState();
    const totals = app.readCartTotals()!;
    // There is no order yet to read a deposit from, so it is looked up from the cart instead.
    const { dp: deposit } = await app.resolveReservationDeposit({ ...cart, outletId: counter.outlet.id });
    const due = Math.max(0, totals.total - deposit);
    const orderId = await this.#charge(waiter, { cart, totals, deposit, due });
    await this.#letLeave(waiter, orderId, counter.owner);
    // The order's id is known only once it is paid. The bill has to be noted before #settle, which
    // looks it up.
    this.#serveAt(orderId, party, isUnheard);
    return this.#settle(waiter, { orderId, due, deposit, isKnown });
  }

  async #charge(
    { app, counter }: Waiter,
    {
      due,
      ...shown
    }: Pick<Parameters<Waiter['app']['processPayment']>[0], 'cart' | 'totals' | 'deposit'> & {
      due: number;
    },
  ): Promise<string> {
    const { outlet, owner: userId, shiftId } = counter;
    const paid = await app.processPayment(
      { ...shown, outletId: outlet.id, userId, shiftId, tip: 0, tippedId: null, debtor: NOBODY, toPay: due },
      { method: 'cash', received: due },
    );
    // The cart is shared by all acts on this tablet, so it is emptied before the next one begins.
    app.useCartStore.getState().clearCart();
    return paid.orderId;
  }

  /** Another tablet may have noted it first. */
  async #letLeave({ app }: Waiter, orderId: string, userId: string): Promise<void> {
    await app.completeReservationsOf(orderId, userId).catch(() => undefined);
  }

  #settle(
    waiter: Waiter,
    { orderId, due, deposit, isKnown }: { orderId: string; due: number; deposit: number; isKnown: boolean },
  ): string {
    const bill = this.bills.get(orderId)!;
    const eaters = [...bill.eaters];
    waiter.drawer += due;
    // Must come before `owing` is worked out, or this very bill would count as open and keep its
    // guests from leaving.
    bill.state = 'paid';
    const sumOf = (parties: readonly Party[]) => parties.reduce((sum, { dp }) => sum + dp, 0);
    // Whoever comes again may still have a deposit from before.
    const known = this.parties.filter(({ name }) => eaters.some((one) => one.name === name));
    // The upper limit, which holds even with a tablet offline: no more than all parties of these
    // names ever paid. For a guest who left 5011, a deposit of 5011 or 0 passes here, and 9000 is
    // a fault.
    if (deposit > sumOf(known)) {
      this.faults.push(`${orderId} was paid with ${deposit} that others had left`);
    }
    const owing = eaters.filter((party) => this.billsOf(party).some(({ state }) => state === 'open'));
    // Deposits still unused, of parties that some tablet has noted as arrived. A booking nobody
    // has noted adds nothing, since the app can't know that its guests are here.
    const before = sumOf(eaters.filter((party) => !party.usedFor && this.#isNoted(party)));
    const isClear = eaters.length === 1 && known.length === 1 && owing.length === 0;
    // The exact check needs a plain case: tablets in touch, one party, no other booking under its
    // name and no other open bill. With 5011 unused and noted, a deposit of 0 is a fault here,
    // although it passes the limit above.
    if (isKnown && isClear && deposit !== before) {
      this.faults.push(`${orderId} was paid with a deposit of ${deposit}, and its guests had paid ${before}`);
    }
    for (const party of known) {
      // Recognised by amount. For a joined bill of guests who left 5011 and 7012, a deposit of
      // 12023 marks both parties as used, while 5011 marks only the first.
      const isTheirs = deposit > 0 && [party.dp, sumOf(eaters), sumOf(known)].includes(deposit);
      // Whatever a tablet took it for that hadn't heard of it, a decision stands.
      if (isTheirs && !isDecided(party)) party.usedFor = orderId;
    }
    for (const party of eaters.filter((one) => !owing.includes(one))) {
      party.state = 'gone';
      party.seatedAt = null;
    }
    return `takes ${due} for ${orderId}, less ${deposit}, from ${eaters.map(({ name }) => name).join()}`;
  }

  /** Somebody has said that they have come. */
  #isNoted({ booking }: Party): boolean {
    // Asks the tablets' own databases, and one that knows is enough. A null booking matches no
    // row, so guests who walked in are never noted.
    return this.waiters.some(({ tablet }) =>
      tablet.database.selectValue(
        "SELECT 1 FROM dining_reservations WHERE id = ? AND status IN ('seated', 'completed')",
        [booking],
      ),
    );
  }

  /** What was ordered was a mistake. They order anew, or leave. */
  async #callOff(waiter: Waiter): Promise<string> {
    const id = await this.#anyBill(waiter);
    if (!id) return '';
    const bill = this.bills.get(id)!;
    const { app, counter } = waiter;
    await app.holdOrder(id);
    await app.cancelBill([id], { userId: counter.owner, approvedBy: null, reason: 'Salah pesan' });
    bill.state = 'undone';
    // The bill is marked undone first, so it no longer holds its guests. In half the cases those
    // without another open bill leave; the rest stay and can order again.
    const leaving = this.random(2) ? [...bill.eaters].filter((one) => !this.#isOwing(one)) : [];
    for (const party of leaving) party.state = 'gone';
    return `calls ${id} off${leaving.length > 0 ? ', and its guests leave' : ''}`;
  }

  #isOwing(party: Party): boolean {
    return this.billsOf(party).some(({ state }) => state === 'open');
  }

  /** Without an order, and nobody sees it. */
  async #leave(): Promise<string> {
    const party = this.#one(this.#present.filter((one) => one.booking && this.billsOf(one).length === 0));
    if (!party || this.random(2)) return '';
    // Only the evening's memory changes. The app isn't told, so a tablet may go on showing them as
    // seated or expected.
    party.state = 'gone';
    return `${party.name} leave without an order`;
  }

  /** The guests have gone; their deposit is theirs again, or was given back with the rest. */
  async #undo(waiter: Waiter): Promise<string> {
    const { app, counter } = waiter;
    const { owner, shiftId } = counter;
    // Only sales of this waiter's own shift that were neither voided nor refunded, so the money
    // comes out of the drawer that took it.
    const sales = await app.query<{ id: string; total: number; deposit_amount: number }>(
      "SELECT * FROM orders WHERE status = 'paid' AND refunded_at IS NULL AND shift_id = ? ORDER BY id",
      [shiftId],
    );
    const sale = this.#one(sales);
    if (!sale) return '';
    const undone = { orderId: sale.id, userId: owner, reason: 'Salah pesan', activeShiftId: shiftId };
    const isVoid = this.random(2) === 0;
    const approvedBy = app.approvalBy(owner);
    await (isVoid ? app.voidOrder : app.refundOrder)({ ...undone, approvedBy });
    // A void gives back what was paid at the till, a refund the whole total. For 30000 with a
    // deposit of 5011, a void takes out 24989 and a refund 30000. The cap keeps a void from adding
    // money when the deposit exceeds the total.
    waiter.drawer -= sale.total - (isVoid ? Math.min(sale.deposit_amount, sale.total) : 0);
    // Only a void frees the deposit for another bill. After a refund it stays used, as it went
    // back with the rest.
    const parties = this.parties.filter(({ usedFor }) => isVoid && usedFor === sale.id);
    for (const party of parties) party.usedFor = null;
    return `${isVoid ? 'voids' : 'refunds'} ${sale.id}`;
  }

  /** They have called, or one tablet doesn't know yet that they are there. */
  async #giveUp(waiter: Waiter): Promise<string> {
    const { app, counter } = waiter;
    // Nobody gets their money twice.
    const party = this.#one(
      this.parties.filter(
        ({ booking, state, usedFor }) => booking && state !== 'gone' && usedFor !== 'dikembalikan',
      ),
    );
    if (!party?.booking) return '';
    const { booking: reservationId, dp, name } = party;
    const { owner: userId } = counter;
    const nasib = this.random(2) ? 'dikembalikan' : 'hangus';
    if (dp > 0) {
      const decision = { reservationId, userId, approvedBy: null, nasib, alasan: 'Tidak datang' } as const;
      await app.cancelReservationDeposit(decision);
      // The other outcome leaves the deposit in the drawer, so nothing is subtracted.
      if (nasib === 'dikembalikan') waiter.drawer -= dp;
    } else await app.setReservationStatus(reservationId, 'cancelled', userId);
    party.seatedAt = null;
    // Guests who are here stay and may still eat and pay, so the decision is kept in usedFor,
    // which #settle respects. Those who hadn't come are simply gone.
    if (party.state === 'here') party.usedFor = nasib;
    else party.state = 'gone';
    return `${name} won't come: ${nasib}`;
  }

  /** Of those that the tablet knows. */
  async #anyBill({ app }: Waiter, party?: Party): Promise<string | undefined> {
    // A bill must be open both on this tablet and in the evening's memory. One that the other
    // tablet has closed is left out, even if this one hasn't heard yet. The fixed order lets a
    // seed repeat its choices.
    const bills = await app.query<{ id: string }>(
      "SELECT id FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
    );
    return this.#one(
      bills.flatMap(({ id }) => {
        const bill = this.bills.get(id);
        return bill?.state === 'open' && (!party || bill.eaters.has(party)) ? [id] : [];
      }),
    );
  }

  #one<Item>(items: readonly Item[]): Item | undefined {
    // Draws even from an empty list, with 1 as the bound, and then gives undefined.
    return items[this.random(items.length || 1)];
  }
}
