import { drawHabits } from '#test/central-server/habits';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import { ACTS, type Act } from '#test/simulation/pairs/acts';
import { Book } from '#test/simulation/pairs/book';
import type { Bills, Hand } from '#test/simulation/pairs/hand';
import { findFaults } from '#test/simulation/pairs/judge';
import { ARRANGEMENTS, arrangementOf, Kitchen, outletOf } from '#test/simulation/pairs/kitchen';
import { dishesFor } from '#test/simulation/pairs/menu';
import { NETWORKS, PLAIN, reachOver, settle, type PairReport } from '#test/simulation/pairs/pair';
import { findPaperFaults } from '#test/simulation/pairs/paper';
import { readTold } from '#test/simulation/pairs/told';
import type { Stage } from '#test/simulation/simulation';
import { billNamed, openBill } from './bills';
import { Answers } from './answers';
import { SlowCashier, WAYS } from './cashier';
import { Phone } from './phone';
import { BY_PHONE, sceneOf, type Meanwhile } from './scenes';
import { leaveServer, prepareVisit, type Visit } from './visits';

const MINUTE_MS = 60_000;
/** Until then, some dishes cost less. */
const HAPPY_HOUR_MS = 13 * MINUTE_MS;
const PAID_BY_MEMBER_SQL = `SELECT COALESCE(SUM(total - COALESCE(deposit_amount, 0)), 0) FROM orders
  WHERE status = 'paid' AND payment_method = 'saldo'`;

/** A notice asks for it once more. */
const GIVEN_BACK = /Rp\s([\d.]+) sudah kembali ke saldonya/;

/** One guest pays at a checkout where people take their time, while others go on with the same bill. */
export async function playCheckout(stage: Stage, seed: number): Promise<PairReport> {
  const { way, what, kind, visit, otherWay, others, name: about } = sceneOf(seed);
  const { isAlone = false } = visit;
  const arrangement = isAlone ? 'each prints its own' : arrangementOf(seed, WAYS.length);
  const count = isAlone ? 1 : 2 + Number('isInKitchen' in ARRANGEMENTS[arrangement]);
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
  const name = `${about} (${condition}, ${arrangement})`;
  story.push(name);
  prepareVisit(visit, way, business, tablets);
  if (isAlone) leaveServer(tablets[0]!);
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
      if (index === 0) for (const [at, line] of menu.entries()) book.know(visit.dish?.(line, at) ?? line);
      const [extraDish, phoneDish] = [menu[3 + index]!.menu_item_id, menu[6]!.menu_item_id];
      const { app } = tablet;
      const [user] = await app.query('SELECT * FROM users WHERE id = ?', [counter.seller]);
      const [shift] = await app.query('SELECT * FROM shifts WHERE id = ?', [counter.shiftId]);
      app.useAuthStore.setState({ currentUser: user as never });
      app.useActiveShiftStore.setState({ activeShift: shift as never });
      hands.push({ tablet, counter, business, bills, book, gameId: null, extraDish, phoneDish, random });
    }
    const [cashier, other = cashier] = hands as [Hand, Hand?];
    await openBill(kind, visit, cashier, hands);
    const all = tablets.map((tablet) => ({ tablet }));
    await settle(time, all);
    await visit.before?.(hands, () => settle(time, all), told);
    draw = random;
    for (const tablet of tablets) tablet.app.startAutoSync();
    const phone = new Phone(other, time);
    const member = business.members[0]!;
    const { saldo: paidIn } = member;
    const hears = condition === 'good';
    const tillOf = (hand: Hand, by: typeof way) => {
      const tell = (text: string) => told(`K${hands.indexOf(hand) + 1} ${text}`);
      return new SlowCashier(new Answers(hand, time, tell, visit), by, phone, hears);
    };
    const tills = [tillOf(cashier, way), ...(otherWay ? [tillOf(other, otherWay)] : [])];
    if (what === BY_PHONE) phone.connect();
    const who = isAlone ? 'K1 beside it' : 'K2';
    const act = async (what: Meanwhile) => {
      await time.wait(random(45_000));
      const { open, finish }: Act = what === BY_PHONE ? { finish: () => phone.pay() } : ACTS[what];
      try {
        await open?.(other);
        told(`${who} ${what} …`);
        await time.wait(random(10_000));
        await finish(other);
        told(`${who} ${what}`);
      } catch (error) {
        told(`${who} ${what}: refused, ${String(error)}`);
      }
    };
    const meanwhile = async () => {
      if (otherWay) return;
      await act(what);
      if (isBusy) await act(others[random(others.length)]!);
    };
    const besides = async ({ meanwhile: more }: Pick<Visit, 'meanwhile'>) => {
      if (!more) return;
      await time.wait(random(90_000));
      await more(other).then(
        (done) => told(`K2 ${done}`),
        (error: unknown) => told(`K2 can’t do more: ${String(error)}`),
      );
    };
    const takeMoney = async (till: SlowCashier, index: number) => {
      if (index > 0) await time.wait(random(45_000));
      await till.serve(bills.budi);
    };
    await Promise.all([...tills.map(takeMoney), meanwhile(), besides(visit), besides(billNamed(kind))]);
    // Whoever was told that the bill is over has ordered nothing more.
    for (const { tablet, extraDish } of tills.map(({ answers }) => answers.hand)) {
      const added = 'SELECT 1 FROM order_items WHERE menu_item_id = ?';
      if (tablet.database.selectValue(added, [extraDish])) book.add('ordered', extraDish, 1);
    }
    const taken = new Set(tills.flatMap((till) => till.taken));
    if (taken.size === 0) await phone.tapCard();
    await time.wait(90_000);
    draw = () => 0;
    await settle(time, all);
    phone.settle(taken);
    const found = await findFaults(hands, book, [ACTS['opens the bill'], ACTS.pays], told);
    const paidByMember = hands.map(({ tablet }) => Number(tablet.database.selectValue(PAID_BY_MEMBER_SQL)));
    const { texts } = await readTold(hands, book);
    const [, owed = '0'] = GIVEN_BACK.exec(texts.join(' ')) ?? [];
    if (!paidByMember.includes(paidIn - member.saldo + Number(owed.replaceAll('.', '')))) {
      found.push(`the member has paid ${paidIn - member.saldo}, and ${paidByMember.join(' or ')} are stored`);
    }
    for (const tablet of kitchen.printing) await kitchen.printOwed(tablet);
    return [
      ...tills.flatMap(({ answers }) => [...answers.faults, ...answers.wallet.faults]),
      ...found,
      ...findPaperFaults(kitchen, book, await readTold(hands, book)),
    ];
  };
  const faults = await playOut({ time, tablets }, play).catch((error: unknown) => [
    `it broke off: ${error instanceof Error ? error.stack : String(error)}`,
  ]);
  return { name, faults, story };
}
