import { drawHabits } from '#test/central-server/habits';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import { ACTS, type Act, type ActName } from '#test/simulation/pairs/acts';
import { Book } from '#test/simulation/pairs/book';
import type { Bills, Hand } from '#test/simulation/pairs/hand';
import { findFaults } from '#test/simulation/pairs/judge';
import { ARRANGEMENTS, arrangementOf, Kitchen, outletOf } from '#test/simulation/pairs/kitchen';
import { dishesFor } from '#test/simulation/pairs/menu';
import { NETWORKS, PLAIN, reachOver, settle, type PairReport } from '#test/simulation/pairs/pair';
import { findPaperFaults } from '#test/simulation/pairs/paper';
import { readTold } from '#test/simulation/pairs/told';
import type { Stage } from '#test/simulation/simulation';
import { BILLS, openBill, type BillKind } from './bills';
import { Answers } from './answers';
import { SlowCashier, WAYS } from './cashier';
import { Phone } from './phone';

const MINUTE_MS = 60_000;
/** Until then, some dishes cost less. */
const HAPPY_HOUR_MS = 13 * MINUTE_MS;
const KINDS = Object.keys(BILLS) as BillKind[];

const BY_PHONE = 'sees the guest pay by phone';
/** What others do meanwhile. */
const MEANWHILE = [
  BY_PHONE,
  'opens the bill',
  'adds a dish',
  'sees guests add by phone',
  'sees guests order beside it by phone',
  'refuses one portion',
  'refuses a dish',
  'takes an amount off',
  'takes off a portion',
  'marks a portion as made',
  'leads the guests to another table',
  'pays',
  'lets a guest pay one portion',
  'divides the bill',
  'joins it to another',
  'calls the order off',
] as const satisfies readonly (ActName | typeof BY_PHONE)[];

const SCENES = KINDS.flatMap((kind) => MEANWHILE.flatMap((what) => WAYS.map((way) => ({ kind, what, way }))));
/** A few neighbours have something of everything. No number of scenes is a multiple of it. */
const FAR_APART = 389;

const PAID_BY_MEMBER_SQL = `SELECT COALESCE(SUM(total - COALESCE(deposit_amount, 0)), 0) FROM orders
  WHERE status = 'paid' AND payment_method = 'saldo'`;

/** One guest pays at a checkout where people take their time, while others go on with the same bill. */
export async function playCheckout(stage: Stage, seed: number): Promise<PairReport> {
  const { way, what, kind } = SCENES[(seed * FAR_APART) % SCENES.length]!;
  const arrangement = arrangementOf(seed, WAYS.length);
  const count = 2 + Number('isInKitchen' in ARRANGEMENTS[arrangement]);
  let draw = (_below: number): number => 0;
  const condition = NETWORKS[Math.floor(seed / 7) % NETWORKS.length]!;
  const isBusy = seed % 3 === 0;
  const { time, random, business, tablets } = linkTablets(
    stage,
    seed + 1,
    count,
    { ...PLAIN, ...outletOf(arrangement, count), bon_wajib_pemilik: 1 },
    (fetch, clock) => reachOver(condition, fetch, clock, (below) => draw(below)),
  );
  business.habits = drawHabits(seed + 1);
  const story: string[] = [];
  const told = (text: string) => void story.push(`${new Date(time.now).toISOString().slice(11, 23)} ${text}`);
  const name = `${kind} paid by ${way}, and the other ${what} (${condition}, ${arrangement})`;
  story.push(name);
  const kitchen = new Kitchen(arrangement, tablets, time, told);
  const book = new Book(isBusy);
  const play = async (): Promise<string[]> => {
    const bills: Bills = { budi: '', ani: '' };
    const hands: Hand[] = [];
    await time.wait(HAPPY_HOUR_MS);
    for (const [index, tablet] of tablets.entries()) {
      await switchOn(tablet, (started) => kitchen.plugIn(started));
      if (index === 2) continue;
      const role = index === 0 && kind !== 'one of an earlier shift' && seed % 2 === 0 ? 'cashier' : 'owner';
      const counter = await tablet.app.openCounter(9_000_000, role);
      const menu = await dishesFor(tablet.app, 'plain');
      if (index === 0) for (const line of menu) book.know(line);
      const [extraDish, phoneDish] = [menu[3 + index]!.menu_item_id, menu[6]!.menu_item_id];
      const { app } = tablet;
      const [user] = await app.query('SELECT * FROM users WHERE id = ?', [counter.seller]);
      const [shift] = await app.query('SELECT * FROM shifts WHERE id = ?', [counter.shiftId]);
      app.useAuthStore.setState({ currentUser: user as never });
      app.useActiveShiftStore.setState({ activeShift: shift as never });
      hands.push({ tablet, counter, business, bills, book, gameId: null, extraDish, phoneDish, random });
    }
    const [cashier, other] = hands as [Hand, Hand];
    await openBill(kind, cashier, hands);
    const all = tablets.map((tablet) => ({ tablet }));
    await settle(time, all);
    draw = random;
    for (const tablet of tablets) tablet.app.startAutoSync();
    const phone = new Phone(other, time);
    const member = business.members[0]!;
    const { saldo: paidIn } = member;
    const hears = condition === 'good';
    const answers = new Answers(cashier, time, (text) => told(`K1 ${text}`));
    const slow = new SlowCashier(answers, way, phone, hears);
    if (what === BY_PHONE) phone.connect();
    const act = async (what: (typeof MEANWHILE)[number]) => {
      await time.wait(random(45_000));
      const { open, finish }: Act = what === BY_PHONE ? { finish: () => phone.pay() } : ACTS[what];
      try {
        await open?.(other);
        told(`K2 ${what} …`);
        await time.wait(random(10_000));
        await finish(other);
        told(`K2 ${what}`);
      } catch (error) {
        told(`K2 ${what}: refused, ${String(error)}`);
      }
    };
    const meanwhile = async () => {
      await act(what);
      if (isBusy) await act(MEANWHILE[1 + random(MEANWHILE.length - 1)]!);
    };
    await Promise.all([slow.serve(bills.budi), meanwhile()]);
    // Whoever was told that the bill is over has ordered nothing more.
    const { database } = cashier.tablet;
    const hasAdded = database.selectValue('SELECT 1 FROM order_items WHERE menu_item_id = ?', [
      cashier.extraDish,
    ]);
    if (hasAdded) book.add('ordered', cashier.extraDish, 1);
    if (!slow.hasTaken) await phone.tapCard();
    await time.wait(90_000);
    draw = () => 0;
    await settle(time, all);
    if (!slow.hasTaken) phone.settle();
    const found = await findFaults(hands, book, [ACTS['opens the bill'], ACTS.pays], told);
    const paidByMember = Number(database.selectValue(PAID_BY_MEMBER_SQL));
    if (paidIn - member.saldo !== paidByMember) {
      found.push(`the member has paid ${paidIn - member.saldo}, and ${paidByMember} are stored`);
    }
    for (const tablet of kitchen.printing) await kitchen.printOwed(tablet);
    return [
      ...answers.faults,
      ...answers.wallet.faults,
      ...found,
      ...findPaperFaults(kitchen, book, await readTold(hands, book)),
    ];
  };
  const faults = await playOut({ time, tablets }, play).catch((error: unknown) => [
    `it broke off: ${error instanceof Error ? error.stack : String(error)}`,
  ]);
  return { name, faults, story };
}
