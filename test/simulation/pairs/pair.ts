import { textOf } from '@/lib/parse-object';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import type { Stage } from '#test/simulation/simulation';
import type { Fetch } from '#test/simulation/tablet';
import type { VirtualTime } from '#test/simulation/virtual-time';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import { ACTS, GAME_ACTS, type Act, type ActName } from './acts';
import { Book } from './book';
import type { Bills, Hand } from './hand';
import { dishesFor, TASTES } from './menu';

/** Where a bill's amounts add up. */
export const PLAIN = { tax_rate: 0, service_charge_rate: 0, price_mode: 'include', rounding_mode: 'off' };
const QUIET_ROUNDS = 6;
/** Some tablets have no network at first. */
const AWAY_MS = 60_000;
export const NETWORKS = ['good', 'slow', 'lossy'] as const;

export interface PairReport {
  name: string;
  faults: string[];
  story: string[];
}

const isOfGame = (what: ActName) => (GAME_ACTS as readonly ActName[]).includes(what);
const EVERYTHING = Object.keys(ACTS) as ActName[];
const EVERYDAY_ACTS = EVERYTHING.filter(
  (what) => !isOfGame(what) && !['takes an amount off', 'takes a voucher'].includes(what),
);
export const PAIRS: readonly (readonly [ActName, ActName])[] = EVERYTHING.flatMap((first) =>
  EVERYTHING.map((second) => [first, second] as const),
);

/** One tablet does something to a bill, the other something else at nearly the same moment. */
export function playPair(stage: Stage, seed: number): Promise<PairReport> {
  return play(stage, seed, {});
}

/** A third tablet does something to it, too. In half of them, all go on changing it. */
export function playTrio(stage: Stage, seed: number): Promise<PairReport> {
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
  const [first, second] = PAIRS[seed % PAIRS.length]!;
  const networks = isTrio ? ([...NETWORKS, 'away'] as const) : NETWORKS;
  const condition = networks[Math.floor(seed / PAIRS.length) % networks.length]!;
  let draw = (_below: number): number => 0;
  const { time, random, business, tablets } = linkTablets(
    stage,
    seed + 1,
    isTrio ? 3 : 2,
    PLAIN,
    (fetch, clock) => reachOver(condition, fetch, clock, (below) => draw(below)),
  );
  const book = new Book(isChain || isTrio);
  const story: string[] = [];
  const told = (what: string) => story.push(`${new Date(time.now).toISOString().slice(11, 23)} ${what}`);
  const taste = TASTES[Math.floor(seed / PAIRS.length / NETWORKS.length) % TASTES.length]!;
  const name = `${first}, then the other ${second} (${condition}, one dish ${taste})`;

  const playAll = async (): Promise<string[]> => {
    const hands: Hand[] = [];
    const bills: Bills = { budi: '', ani: '' };
    for (const [index, tablet] of tablets.entries()) {
      await switchOn(tablet);
      const counter = await tablet.app.openCounter(9_000_000);
      const menu = await dishesFor(tablet.app, taste);
      if (index === 0) for (const line of menu) book.know(line);
      hands.push({
        tablet,
        counter,
        business,
        bills,
        book,
        gameId: null,
        extraDish: menu[3 + index]!.menu_item_id,
        random,
      });
    }
    const opener = hands[random(hands.length)]!;
    if (isOfGame(first) || isOfGame(second)) await startGame(opener, hands);
    await openBill('budi', opener, taste);
    await openBill('ani', isTrio ? hands[random(hands.length)]! : opener, taste);
    await settle(time, hands);
    draw = random;
    for (const { tablet } of hands) tablet.app.startAutoSync();
    const delay = random(10) < 5 ? random(1000) : random(10_000);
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
      } catch (error) {
        told(`${who} ${what}: refused, ${String(error)}`);
      }
    };
    const anyAct = () => EVERYDAY_ACTS[random(EVERYDAY_ACTS.length)]!;
    const plans = [[first], [second], ...(isTrio ? [[anyAct()]] : [])];
    for (const plan of isChain ? plans : isTrio ? plans.slice(0, 1) : []) plan.push(anyAct());
    const inTurn = async (hand: Hand, [what, next]: readonly ActName[], wait: number) => {
      await act(hand, what!, wait);
      if (next) await act(hand, next, random(20_000));
    };
    await Promise.all(
      plans.map((plan, index) =>
        inTurn(hands[index]!, plan, 5000 + [0, delay, isTrio ? random(10_000) : 0][index]!),
      ),
    );
    await time.wait(90_000);
    draw = () => 0;
    await settle(time, hands);
    const hasPayment = plans.flat().some((what) => 'isPayment' in ACTS[what]);
    const found = await findFaults(hands, book, hasPayment, told);
    tellBills(hands, told);
    return found;
  };
  const faults = await playOut({ time, tablets }, playAll).catch((error: unknown) => [
    `it broke off: ${String(error)}`,
  ]);
  return { name, faults, story };
}

async function openBill(
  guest: keyof Bills,
  { tablet: { app }, counter, book, bills, gameId }: Hand,
  taste: (typeof TASTES)[number],
): Promise<void> {
  const menu = await dishesFor(app, taste);
  const [customerName, items] = guest === 'budi' ? ['Budi', menu.slice(0, 2)] : ['Ani', menu.slice(2, 3)];
  app.useCartStore.getState().clearCart();
  const arena = guest === 'budi' && gameId ? { sesiId: gameId, meja: 'Meja 1' } : undefined;
  const modeTambah = arena ? { nama: arena.meja, kembali: '', arena } : null;
  const buyer = { customerName, orderType: 'takeaway', priceLevelId: counter.levelId } as const;
  app.useCartStore.setState({ items, ...buyer, modeTambah });
  const { orderId } = await app.saveBillFromCart({
    cart: app.useCartStore.getState(),
    outlet: app.useAppStore.getState().outlet!,
    user: { id: counter.owner, role: 'owner' },
    shiftId: counter.shiftId,
  });
  for (const { menu_item_id, quantity } of items) book.add('ordered', menu_item_id, quantity);
  bills[guest] = orderId;
  app.useCartStore.getState().clearCart();
}

async function startGame(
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
  book.know({ menu_item_id: RENT_ITEM_ID, name: 'Sewa', unit_price: 1, quantity: 1, discount: null });
  book.add('ordered', RENT_ITEM_ID, chosen!.harga);
}

/** Until nobody has anything more to tell. */
export async function settle(time: VirtualTime, hands: readonly Pick<Hand, 'tablet'>[]): Promise<void> {
  for (let round = 0; round < QUIET_ROUNDS; round += 1) {
    for (const { tablet } of hands) await tablet.app.syncNow(true);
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
  const beginOf = (drawn: number) => drawn && time.now + drawn - AWAY_MS;
  return async (url, request) => {
    if (condition === 'away') {
      backAt ||= beginOf(draw(2 * AWAY_MS));
      // In the end all have one.
      if (time.now < backAt && draw(AWAY_MS) > 0) throw new TypeError('Failed to fetch');
    }
    if (condition === 'slow') await time.wait(draw(3000));
    const isLost = condition === 'lossy' && draw(5) === 1;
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

async function findFaults(
  hands: readonly Hand[],
  book: Book,
  hasPayment: boolean,
  told: (what: string) => unknown,
): Promise<string[]> {
  const notices: string[] = [];
  for (const { tablet, counter } of hands) {
    for (const { judul, pesan } of await tablet.app.listKeptNotices()) notices.push(`${judul}: ${pesan}`);
    for (const { nomor, alasan } of await tablet.app.listFailedPushOrders(counter.outlet.id)) {
      notices.push(`${nomor}: ${alasan}`);
    }
  }
  for (const notice of notices) told(`notice: ${notice}`);
  const faults: string[] = book.isDiscountLost ? ['the guests paid without what was taken off'] : [];
  for (const [index, { tablet }] of hands.entries()) {
    const { database } = tablet;
    const rows = database.selectObjects(
      `SELECT menu_item_id AS dish, orders.status = 'paid' AS isPaid,
         SUM(CASE menu_item_id WHEN '${RENT_ITEM_ID}' THEN order_items.subtotal ELSE quantity END) AS portions,
         SUM(CASE WHEN order_items.status IN ('ready', 'served') THEN quantity ELSE jumlah_dibuat END) AS made
       FROM order_items JOIN orders ON orders.id = order_id
       WHERE order_items.cancelled = 0 AND orders.status IN ('open', 'ready', 'paid') GROUP BY 1, 2`,
    );
    const countOf = (dishId: string, isPaid: number, what = 'portions') =>
      rows.reduce(
        (sum, row) => (row.dish === dishId && row.isPaid === isPaid ? sum + Number(row[what]) : sum),
        0,
      );
    for (const [id, { name, paid, made, ordered, calledOff }] of book.dishes) {
      const due = book.dueOf(id);
      const [open, settled] = [countOf(id, 0), countOf(id, 1)];
      if (open !== due) faults.push(`K${index + 1}: ${open} ${name} are due, and ${due} should be`);
      if (settled < Math.min(paid, ordered)) {
        faults.push(`K${index + 1}: ${settled} ${name} are on paid bills, and ${paid} were paid`);
      }
      const overpaid = book.overpaidOf(id);
      if (overpaid > 0) faults.push(`${overpaid} ${name} were paid though called off or paid elsewhere`);
      const cooked = countOf(id, 0, 'made') + countOf(id, 1, 'made');
      if (cooked < Math.min(made, ordered - calledOff))
        faults.push(`K${index + 1}: ${name} would be made twice`);
    }
    const open = database.selectValue("SELECT SUM(total) FROM orders WHERE status IN ('open', 'ready')");
    if (!book.due.includes(Number(open ?? 0))) {
      faults.push(`K${index + 1}: ${Number(open ?? 0)} is due, and ${book.due.join(' or ')} should be`);
    }
    const place = database.selectValue(
      "SELECT table_id FROM orders WHERE status IN ('open', 'ready') AND id = ? AND table_id IS NOT ?",
      [hands[0]!.bills.budi, book.tableId],
    );
    if (book.tableId && place !== undefined) faults.push(`K${index + 1}: Budi sits at ${textOf(place)}`);
    const unsent = Number(database.selectValue('SELECT COUNT(*) FROM orders WHERE is_dirty = 1'));
    if (unsent > 0 && notices.length === 0) faults.push(`K${index + 1}: ${unsent} are unsent`);
  }
  if (notices.length > 0 && !hasPayment)
    return [`nobody took money, and still: ${notices.join(' / ')}`, ...faults];
  const isUnsure = book.isLongStory && (book.discounts.length > 0 || book.isCalledOffTwice);
  if (notices.length > 0 && faults.length === 0 && !isUnsure)
    return [`nothing was wrong, and still: ${notices.join(' / ')}`];
  return notices.length > 0 ? [] : faults;
}
