/*
 * Plays one story in which two or three tablets change the same bills, and reports what went
 * wrong. The seed picks the pair of acts, the network, the arrangement and the special dish, and a
 * seeded random source decides the rest, so adding or moving a draw changes what a seed plays.
 * First the tablets are switched on and agree on the open bills over a quiet network. Then the
 * acts run side by side over a bad one, everything settles again, and the judges compare databases
 * and paper with the shared book.
 */
import { drawHabits } from '#test/central-server/habits';
import { IS_OVER } from '#test/central-server/sync/orders';
import { openBillOf } from '#test/simulation/checkout';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import type { Stage } from '#test/simulation/simulation';
import type { Fetch, Tablet } from '#test/simulation/tablet';
import type { VirtualTime } from '#test/simulation/virtual-time';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import { ACTS, freeTables, GAME_ACTS, type Act, type ActName } from './acts';
import { Book } from './book';
import { giveAndTakeBack } from './gifts';
import type { Bills, Hand } from './hand';
import { ARRANGEMENTS, arrangementOf, Kitchen, outletOf } from './kitchen';
import { enterAgain } from './entered-again';
import { findFaults } from './judge';
import { LatePaper } from './late-paper';
import { BY_WEIGHT, dishesFor, TASTES } from './menu';
import { findPaperFaults } from './paper';
import { readTold } from './told';
import { findCarryFaults, findPlaceFaults } from './told-places';
import { weighAnew } from './weighed-anew';

/** Where a bill's amounts add up. */
export const PLAIN = { tax_rate: 0, service_charge_rate: 0, price_mode: 'include', rounding_mode: 'off' };
const QUIET_ROUNDS = 6;
const MINUTE_MS = 60_000;
/** Most tablets know what time it is. */
const CLOCK_ERRORS = [0, 0, 0, 0, 5, -5, 24 * 60, -24 * 60];
/** Some tablets have no network at first. */
const AWAY_MS = 60_000;
/**
 * The network 'away' is left out, as only trios add it. The length of this list also sets how
 * often play moves on to the next taste.
 */
export const NETWORKS = ['good', 'slow', 'lossy'] as const;

/**
 * A story went well if faults is empty. The first line of story is the name.
 */
export interface PairReport {
  name: string;
  faults: string[];
  story: string[];
}

const isOfGame = (what: ActName) => (GAME_ACTS as readonly ActName[]).includes(what);
const EVERYTHING = Object.keys(ACTS) as ActName[];
/**
 * These are the acts drawn as extras. Those of a game are left out because startGame runs only if
 * one of the chosen pair needs it, and without it gameId stays null.
 */
const EVERYDAY_ACTS = EVERYTHING.filter(
  (what) => !isOfGame(what) && !['takes an amount off', 'takes a voucher'].includes(what),
);
/**
 * Ordered pairs, each act with itself included: 20 acts would give 400 pairs.
 */
export const PAIRS: readonly (readonly [ActName, ActName])[] = EVERYTHING.flatMap((first) =>
  EVERYTHING.map((second) => [first, second] as const),
);

/** One tablet does something to a bill, the other something else at nearly the same moment. */
export function playPair(stage: Stage, seed: number): Promise<PairReport> {
  return play(stage, seed, {});
}

/** A third tablet does something to it, too. In half of them, all go on changing it. */
export function playTrio(stage: Stage, seed: number): Promise<PairReport> {
  // Seeds 0 to 2 give no chain, 3 to 5 give one, 6 to 8 none again, and so on.
  return play(stage, seed, { isTrio: true, isChain: Math.floor(seed / 3) % 2 === 1 });
}

/** And a little later both do something more. */
export function playChain(stage: Stage, seed: number): Promise<PairReport> {
  return play(stage, seed, { isChain: true });
}

interface Kind {
  isChain?: boolean;
  isTrio?: boolean;
}

async function play(
  stage: Stage,
  seed: number,
  { isChain = false, isTrio = false }: Kind,
): Promise<PairReport> {
  // The seed is read like a number with several digits: the remainder picks the pair, and the
  // quotient the network and then the taste. Were there 400 pairs, seed 805 would take pair 5, and
  // in a duo the quotient 2 would mean 'lossy' and the taste 'plain'.
  const [first, second] = PAIRS[seed % PAIRS.length]!;
  const networks = isTrio ? ([...NETWORKS, 'away'] as const) : NETWORKS;
  const condition = networks[Math.floor(seed / PAIRS.length) % networks.length]!;
  const arrangement = arrangementOf(seed, PAIRS.length);
  const sellers = isTrio ? 3 : 2;
  // An arrangement with isInKitchen adds one tablet, the last. It is switched on and kept in step,
  // but gets no counter and no hand.
  const count = sellers + Number('isInKitchen' in ARRANGEMENTS[arrangement]);
  // While every draw is 0, no request is delayed or lost, whatever the condition. The network
  // calls this through a closure, so assigning another function later takes effect at once.
  let draw = (_below: number): number => 0;
  const { time, random, business, tablets } = linkTablets(
    stage,
    seed + 1,
    count,
    { ...PLAIN, ...outletOf(arrangement, count) },
    (fetch, clock) => reachOver(condition, fetch, clock, (below) => draw(below)),
  );
  business.habits = drawHabits(seed + 1);
  const minutesOff = CLOCK_ERRORS[random(CLOCK_ERRORS.length)]!;
  tablets[random(tablets.length)]!.clockError = minutesOff * MINUTE_MS;
  const book = new Book(isChain || isTrio);
  const story: string[] = [];
  const told = (what: string) => story.push(`${new Date(time.now).toISOString().slice(11, 23)} ${what}`);
  const taste = TASTES[Math.floor(seed / PAIRS.length / NETWORKS.length) % TASTES.length]!;
  const name = `${first}, then the other ${second} (${condition}, one dish ${taste}, a clock ${minutesOff} minutes off, ${arrangement})`;
  const kitchen = new Kitchen(arrangement, tablets, time, told);

  const latePaper = new LatePaper(kitchen, time, random);

  story.push(name);
  const playAll = async (): Promise<string[]> => {
    const hands: Hand[] = [];
    const all = tablets.map((tablet) => ({ tablet }));
    // All hands share this one object, as they share the book, so what one of them writes there
    // the others see.
    const bills: Bills = { budi: '', ani: '' };
    const plugIn = (tablet: Tablet) => kitchen.plugIn(tablet);
    for (const [index, tablet] of tablets.entries()) {
      await switchOn(tablet, plugIn);
      if (index === sellers) continue;
      const counter = await tablet.app.openCounter(9_000_000);
      const menu = await dishesFor(tablet.app, taste);
      // The dishes are prepared in each tablet's own database, but the book is common to all and
      // needs them only once.
      if (index === 0) for (const line of menu) book.know(line);
      // dishesFor has put the dish on the scales only in the tablet's database, so the business
      // gets the same change.
      if (taste === 'by weight') business.sync.records.change('menu_items', menu[1]!.menu_item_id, BY_WEIGHT);
      hands.push({
        tablet,
        counter,
        business,
        bills,
        book,
        gameId: null,
        extraDish: menu[3 + index]!.menu_item_id,
        phoneDish: menu[6]!.menu_item_id,
        random,
      });
    }
    // They have been in touch with the server before.
    if (minutesOff) await settle(time, all);
    const opener = hands[random(hands.length)]!;
    if (isOfGame(first) || isOfGame(second)) await startGame(opener, hands);
    const [, ...free] = await freeTables(opener.tablet.app);
    const openBill = async (guest: keyof Bills, hand: Hand, tableId: string | null) => {
      const menu = await dishesFor(hand.tablet.app, taste);
      const items = guest === 'budi' ? menu.slice(0, 2) : menu.slice(2, 3);
      await openBillOf(guest, hand, items, tableId ? { orderType: 'dine_in', tableId } : {});
    };
    // Four layouts, equally likely: both guests at tables, only Ani at one, and twice neither of
    // them.
    const [budisTable = null, anisTable = null] = [free, [null, free[0]], [], []][random(4)]!;
    await openBill('budi', opener, budisTable);
    await openBill('ani', isTrio ? hands[random(hands.length)]! : opener, anisTable);
    await latePaper.endEarly(opener.tablet);
    // Everybody must know both bills before the network turns bad, or an act could find no bill to
    // work on.
    await settle(time, all);
    if (taste === 'by weight') await weighAnew(hands, () => settle(time, all), told);
    draw = random;
    for (const tablet of tablets) tablet.app.startAutoSync();
    // What comes back is a check, to be called only after all has settled.
    const whatCameBack = random(2) === 0 ? await giveAndTakeBack(hands, time, told) : () => [];
    // Half of the delays are under a second, so that the two acts often overlap. The others go up
    // to ten seconds.
    const delay = random(10) < 5 ? random(1000) : random(10_000);
    // Opening before the wait means acting on what the screen showed then, though another tablet
    // may have changed the bill since. Opening after it means a fresh look.
    const openedBefore = random(2) === 0;
    const act = async (hand: Hand, what: ActName, wait: number) => {
      const { open, finish }: Act = ACTS[what];
      const who = `K${hands.indexOf(hand) + 1}`;
      try {
        if (openedBefore) await open?.(hand);
        await time.wait(wait);
        if (!openedBefore) await open?.(hand);
        told(`${who} ${what} …`);
        await finish(hand);
        told(`${who} ${what}`);
        await latePaper.endEarly(hand.tablet);
      } catch (error) {
        // A refusal is no fault in itself. It goes into the story, and the hand goes on with its
        // next act.
        told(`${who} ${what}: refused, ${String(error)}`);
      }
    };
    const anyAct = () => EVERYDAY_ACTS[random(EVERYDAY_ACTS.length)]!;
    const plans = [[first], [second], ...(isTrio ? [[anyAct()]] : [])];
    // In a chain everybody gets a second act. In a trio without one, only the first hand does.
    for (const plan of isChain ? plans : isTrio ? plans.slice(0, 1) : []) plan.push(anyAct());
    const inTurn = async (hand: Hand, [what, next]: readonly ActName[], wait: number) => {
      await act(hand, what!, wait);
      if (next) await act(hand, next, random(20_000));
    };
    // The first hand begins after 5 seconds, the second after its delay on top: with a delay of
    // 700 they act at 5000 and 5700 ms. In a trio the third's wait is drawn anew for each plan,
    // even where it is not used.
    await Promise.all([
      latePaper.passes(tablets.slice(sellers)),
      ...plans.map((plan, index) =>
        inTurn(hands[index]!, plan, 5000 + [0, delay, isTrio ? random(10_000) : 0][index]!),
      ),
    ]);
    // Longer than a tablet can be away, which is less than a minute from its first request with
    // real draws.
    await time.wait(90_000);
    // Makes the network quiet again, so that settling can't fail by chance.
    draw = () => 0;
    await settle(time, all);
    if (random(2) === 0 && (await enterAgain(hands, told))) await settle(time, all);
    const acts = plans.flat().map((what): Act => ACTS[what]);
    const found = [
      ...whatCameBack(),
      ...(await findFaults(hands, book, acts, told)),
      ...(await findEndlessSending(time, all)),
    ];
    // Paper still owed has to come out before the paper is judged, or its dishes would count as
    // never told to the kitchen.
    for (const tablet of kitchen.printing) await kitchen.printOwed(tablet);
    found.push(
      ...findPaperFaults(kitchen, book, await readTold(hands, book)),
      ...findPlaceFaults(kitchen, hands[0]!),
      ...findCarryFaults(kitchen, hands[0]!),
    );
    tellBills(hands, told);
    return found;
  };
  // An error becomes a fault, so the report still carries the story up to that point.
  const faults = await playOut({ time, tablets }, playAll).catch((error: unknown) => [
    `it broke off: ${String(error)}`,
  ]);
  return { name, faults, story };
}

export async function startGame(
  { tablet: { app }, counter, business, book }: Hand,
  hands: readonly Hand[],
): Promise<void> {
  const [unit] = business.hall.units;
  const [chosen] = business.hall.packages;
  const { id } = await app.startArenaSession({
    unit_id: unit!.id,
    cara: 'paket',
    paket_id: chosen!.id,
    tamu_nama: 'Budi',
    tamu_hp: '',
    antrean_id: '',
    user_id: counter.owner,
  });
  for (const hand of hands) hand.gameId = id;
  // Rent is booked as portions at a price of 1, so a package of 50,000 counts as 50,000 of them.
  book.know({ menu_item_id: RENT_ITEM_ID, name: 'Sewa', unit_price: 1, quantity: 1, discount: null });
  book.add('ordered', RENT_ITEM_ID, chosen!.harga);
}

/** A server may refuse a bill that is over each time it comes. */
async function findEndlessSending(
  time: VirtualTime,
  all: readonly Pick<Hand, 'tablet'>[],
): Promise<string[]> {
  const countRefused = () =>
    all.map(({ tablet }) =>
      tablet.database.selectValue(`SELECT COUNT(*) FROM sync_log WHERE error_message LIKE '%${IS_OVER}'`),
    );
  // All has settled by now, so one more round should bring no new refusal. A tablet whose count
  // grows is sending the same thing again.
  const before = countRefused();
  await settle(time, all, 1);
  return countRefused().flatMap((refused, index) =>
    refused === before[index] ? [] : [`K${index + 1} sends a bill for ever that is over`],
  );
}

/** Until nobody has anything more to tell. */
export async function settle(
  time: VirtualTime,
  hands: readonly Pick<Hand, 'tablet'>[],
  rounds = QUIET_ROUNDS,
): Promise<void> {
  // A fixed number of rounds, not a test for silence: what a later tablet sends reaches an earlier
  // one only in the next round.
  for (let round = 0; round < rounds; round += 1) {
    for (const { tablet } of hands) {
      // A sync that is skipped because another is running has told nothing, so it is tried again
      // until one has run.
      while ((await tablet.app.syncNow(true)).dilewati === 'sedang-berjalan') await time.wait(1000);
    }
    await time.wait(1000);
  }
}

export function reachOver(
  condition: (typeof NETWORKS)[number] | 'away',
  fetch: Fetch,
  time: VirtualTime,
  draw: (below: number) => number,
): Fetch {
  if (condition === 'good') return fetch;
  let backAt = 0;
  // A draw of 90,000 puts the return 30 seconds ahead, and one of 40,000 puts it 20 seconds back,
  // so that tablet is never away. A 0 stays 0, so during the quiet start nothing is fixed and the
  // next request draws again.
  const beginOf = (drawn: number) => drawn && time.now + drawn - AWAY_MS;
  return async (url, request) => {
    if (condition === 'away') {
      backAt ||= beginOf(draw(2 * AWAY_MS));
      // In the end all have one.
      if (time.now < backAt && draw(AWAY_MS) > 0) throw new TypeError('Failed to fetch');
    }
    if (condition === 'slow') await time.wait(draw(3000));
    const isLost = condition === 'lossy' && draw(5) === 1;
    // Half of the losses happen before the server hears anything. In the other half it has done
    // its work and only the answer is lost, so the tablet can't tell and may send the same again.
    if (isLost && draw(2) === 0) throw new TypeError('Failed to fetch');
    const response = await fetch(url, request);
    if (isLost) throw new TypeError('Failed to fetch');
    if (condition === 'slow') await time.wait(draw(1500));
    return response;
  };
}

/** What stands on each tablet in the end. */
function tellBills(hands: readonly Hand[], told: (what: string) => unknown): void {
  for (const [index, { tablet }] of hands.entries()) {
    const rows = [
      ...tablet.database.selectObjects(
        `SELECT substr(orders.id, 1, 4) AS bill, orders.status, total, orders.discount_amount AS discount, void_reason,
           orders.updated_at, name, quantity, cancelled, cancel_reason
         FROM orders LEFT JOIN order_items ON order_id = orders.id ORDER BY orders.id, order_items.id`,
      ),
      ...tablet.database.selectObjects(
        'SELECT substr(order_id, 1, 4) AS bill, order_item_id, type, amount, synced_at FROM order_discounts',
      ),
    ];
    for (const row of rows) told(`K${index + 1} has ${JSON.stringify(row)}`);
  }
}
