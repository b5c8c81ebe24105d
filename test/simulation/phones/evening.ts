/*
 * Plays one evening on a simulated clock and returns its faults with a story of what happened. The
 * seed chooses the charges, the habits of the business and whether a web cashier works too. Two
 * tills, the guests and that cashier then take their turns side by side, and all of them act on
 * one shared room. Afterwards the tills go online, settle what is still open and deal with refused
 * payments, and only then is the outcome judged.
 */
import { drawHabits } from '#test/central-server/habits';
import { textOf } from '@/lib/parse-object';
import type { Row } from '#test/central-server/sync/records';
import { DishBook } from '#test/simulation/dish-book';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import { PLAIN } from '#test/simulation/pairs/pair';
import type { Stage } from '#test/simulation/simulation';
import type { Tablet } from '#test/simulation/tablet';
import { decide, waitingAt } from './cards';
import { Guests } from './guests';
import { findFaults } from './judge';
import { addDish, giveDiscount, joinStrangers, refuseDish, serve } from './orders';
import type { Room } from './room';
import { settleRefused } from './settle-refused';
import { takeMoney, takePart } from './take-money';
import { Till } from './till';
import { workAtWeb } from './web-cashier';

const MINUTE_MS = 60_000;
/** Until then, some dishes cost less. */
const HAPPY_HOUR_MS = 13 * MINUTE_MS;
/** Longer than any code on a phone is good. */
const LAST_ORDERS_MS = 10 * MINUTE_MS;
/**
 * Turns for the guests, for each till and for the web cashier: 30 in an evening, or 40 with the
 * web cashier.
 */
const ACTS = 10;
const MOST_GUESTS = 3;
/** Where the server is slow, people may be told to try again a moment later. */
const LAST_ROUNDS = { fewest: 2, most: 8 };
const CHARGES = [
  PLAIN,
  { tax_rate: 10, service_charge_rate: 5, price_mode: 'exclude', rounding_mode: 'nearest', rounding_to: 100 },
  { tax_rate: 11, service_charge_rate: 0, price_mode: 'exclude', rounding_mode: 'down', rounding_to: 500 },
  { tax_rate: 10, service_charge_rate: 5, price_mode: 'include', rounding_mode: 'off' },
];

/** Guests order and pay from their phones while two cashiers work. Tells what is wrong. */
export async function playGuestEvening(
  stage: Stage,
  seed: number,
): Promise<{ faults: string[]; story: string[] }> {
  // Seed 15 sets the flag to 1, as 15 % 3 is 0, and takes the last of the four charges, as 15 % 4
  // is 3.
  const charges = { tagih_hanya_dibuat: seed % 3 === 0 ? 1 : 0, ...CHARGES[seed % CHARGES.length] };
  const tills: Till[] = [];
  let reached = 0;
  const linked = linkTablets(stage, seed, 2, charges, (fetch) => {
    // Fixed for each tablet here, while the till is looked up at each request, because the tills
    // are opened later. Until its till exists, a tablet's requests go through.
    const index = reached;
    reached += 1;
    return (url, request) =>
      tills[index]?.isOffline ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, request);
  });
  const { time, random, business, tablets } = linked;
  business.habits = drawHabits(seed);
  const { records } = business.sync;
  const story: string[] = [];
  const menu = records.rows('menu_items').filter(({ is_bundle, is_active }) => !is_bundle && is_active);
  const room: Room = {
    time,
    random,
    business,
    outletId: textOf(records.rows('outlets')[0]!.id),
    dishes: new DishBook(),
    guests: [],
    tills,
    arrived: new Set(),
    entered: new Map(),
    faults: [],
    // One or two dishes, and the same one may come twice.
    anyDishes: () => Array.from({ length: 1 + random(2) }, (): Row => menu[random(menu.length)]!),
    tell: (what) => void story.push(`${new Date(time.now).toISOString().slice(11, 19)} ${what}`),
  };
  const play = async () => {
    await time.wait(HAPPY_HOUR_MS);
    // One after another: the name comes from the number of tills so far, and the order must match
    // that of the tablets for the offline switch to cut off the right one.
    for (const tablet of tablets) tills.push(await openTill(tablet, `K${tills.length + 1}`, room));
    const hasWebCashier = seed % 5 === 0;
    await Promise.all([
      ...tills.map((till) => work(till, room)),
      live(room),
      hasWebCashier && sellAtWeb(room),
    ]);
    // Payments that guests began in their last turn follow within a minute, so they are in before
    // the tills close up.
    await time.wait(LAST_ORDERS_MS);
    await closeUp(tills, room);
    return findFaults(tills, room);
  };
  // An error becomes a fault, so the story up to that point is still returned.
  const faults = await playOut(linked, play).catch((error: unknown) => [`it broke off: ${String(error)}`]);
  return { faults, story };
}

async function openTill(tablet: Tablet, name: string, room: Room): Promise<Till> {
  await switchOn(tablet);
  const { app } = tablet;
  const counter = await app.openCounter();
  app.useAuthStore.setState({
    currentUser: await app.getFirst('SELECT * FROM users WHERE id = ?', [counter.owner]),
  });
  // User and shift are in the stores before the automatic sync starts.
  app.useActiveShiftStore.setState({
    activeShift: await app.getFirst('SELECT * FROM shifts WHERE id = ?', [counter.shiftId]),
  });
  app.followCommits();
  app.startAutoSync();
  return new Till(name, tablet, counter, room);
}

async function live(room: Room): Promise<void> {
  const { guests, random, time, tell } = room;
  for (let act = 0; act < ACTS; act += 1) {
    await time.wait(random(2 * MINUTE_MS));
    const debtor = one(
      guests.filter(({ owes }) => owes),
      room,
    );
    // One time in three nobody tries to pay. Then, or without a debtor, or where pay() returns an
    // empty text, guests order instead.
    const told = random(3) && debtor?.pay();
    tell(told || comeIn(room).order());
  }
}

async function sellAtWeb(room: Room): Promise<void> {
  for (let act = 0; act < ACTS; act += 1) {
    await room.time.wait(room.random(2 * MINUTE_MS));
    const told = await workAtWeb(room);
    if (told) room.tell(told);
  }
}

/** New ones, until all places are taken. */
function comeIn(room: Room): Guests {
  // Once the places are taken, a party that is already there comes again.
  if (room.guests.length === MOST_GUESTS) return one(room.guests, room)!;
  const guests = new Guests(room, room.guests.length, 1 + room.random(3));
  room.guests.push(guests);
  return guests;
}

async function work(till: Till, room: Room): Promise<void> {
  const { random, time } = room;
  for (let act = 0; act < ACTS; act += 1) {
    await time.wait(random(2 * MINUTE_MS));
    // Stays that way until it is drawn again or closeUp puts the till back online.
    if (random(12) === 0) till.isOffline = !till.isOffline;
    const orderId = one(await till.openBills(), room);
    const chance = random(20);
    await till.act(async () => {
      if (chance < 3) return serve(till, comeIn(room));
      // Without an open bill, every chance from 3 up ends here, 17 of 20 instead of 6. The
      // branches below can therefore count on an order.
      if (chance < 9 || !orderId) return decide(till);
      if (chance < 11) return addDish(till, orderId);
      if (chance < 14) return refuseDish(till, orderId);
      if (chance < 15) return giveDiscount(till, orderId);
      if (chance < 16) return takePart(till, orderId);
      if (chance < 17) return joinStrangers(till);
      return takeMoney(till, orderId);
    });
  }
}

/** Whoever is still there pays. Then nothing is left undecided. */
async function closeUp(tills: readonly Till[], { time }: Room): Promise<void> {
  const meet = async () => {
    // Twice round, so that the first till also hears what the second has sent after it.
    for (const { app } of [...tills, ...tills]) {
      await app.syncNow(true);
      await time.wait(5000);
    }
  };
  for (const till of tills) till.isOffline = false;
  const isOpen = async () => (await Promise.all(tills.map((till) => till.openBills()))).flat().length > 0;
  for (let round = 0; round < LAST_ROUNDS.most; round += 1) {
    // The first two rounds run even with no bill open, since payments may still wait for a
    // decision.
    if (round >= LAST_ROUNDS.fewest && !(await isOpen())) break;
    for (const till of tills) {
      await meet();
      for (const orderId of await till.openBills()) await till.act(() => takeMoney(till, orderId));
      await meet();
      // Runs as often as payments waited at the start. Each decision draws anew, so one payment
      // may come up twice and another be left for the next round.
      for (const _ of waitingAt(till)) await till.act(decide);
    }
  }
  for (const till of tills) await till.act(settleRefused);
}

function one<Item>(items: readonly Item[], { random }: Room): Item | undefined {
  return items[random(items.length || 1)];
}
