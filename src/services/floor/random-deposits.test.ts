import { expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { nowIso } from '@/lib/time';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { refundOrder } from '@/services/order/undo/refund-order';
import { approvalBy } from '#test/accounts';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { seededRandom } from '#test/random';
import { preOrder, reserveTable } from '#test/reservations';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { cancelDpPreOrder } from './cancel-pre-order';
import { cancelReservationDeposit, setReservationStatus } from './reservations';
import { processDpPreOrder } from './serve-pre-order';

const STEPS = 60;
const DP = 10_000;
const OPENING_CASH = 1_000_000;

test.each([1, 2, 3, 4])('random evening %d: each deposit is counted once, wherever it goes', async (seed) => {
  await openTestDatabase({ sample: true });
  await run('DELETE FROM dining_reservations');
  const evening = new Evening(await openCounter(OPENING_CASH), seededRandom(seed * 6151));
  for (let step = 0; step < STEPS; step += 1) {
    await evening.act();
    expect(await readExpectedCash(evening.counter.shiftId)).toBe(evening.drawer);
    expect(await countedTwice()).toEqual([]);
  }
  expect(evening.done).toBeGreaterThan(STEPS / 2);
});

interface Deposit {
  id: string;
  isCash: boolean;
  isPreOrder: boolean;
  /** `gone`: given back or kept. `freed`: its bill was voided. */
  state: 'held' | 'billed' | 'paid' | 'freed' | 'gone';
  orderId: string;
}

/** Guests who pay beforehand, and the cash that lies in the drawer by what they have paid and got back. */
class Evening {
  drawer = OPENING_CASH;
  done = 0;
  readonly #deposits: Deposit[] = [];

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
  ) {}

  async act(): Promise<void> {
    const deposit = this.#deposits[this.random(this.#deposits.length || 1)];
    if (!deposit || this.random(4) === 0) return this.#take();
    this.done += 1;
    const isRaced = this.random(4) === 0;
    const steps = {
      held: ['decide', 'bill'],
      billed: ['pay', 'pay', 'callOff'],
      paid: ['undo', 'decide'],
      freed: [deposit.isPreOrder ? 'decide' : 'bill'],
      gone: ['decide', 'bill'],
    } as const;
    const possible = steps[deposit.state];
    const step = possible[this.random(possible.length)]!;
    if (deposit.state === 'held' && isRaced) await this.#race(deposit, () => this[step](deposit));
    else await this[step](deposit);
  }

  async #take(): Promise<void> {
    const [isCash, isPreOrder] = [this.random(3) > 0, this.random(2) === 0];
    const method = isCash ? 'cash' : 'qris';
    const id = isPreOrder
      ? await preOrder(this.counter, { dp: DP, metodeDp: method })
      : await reserveTable(this.counter, { depositAmount: DP, depositMethod: method });
    if (isCash) this.drawer += DP;
    this.#deposits.push({ id, isCash, isPreOrder, state: 'held', orderId: '' });
  }

  /** Gives it back or keeps it, which is refused wherever it has gone already. */
  async decide(deposit: Deposit): Promise<void> {
    const { id: reservationId, isPreOrder, isCash, state } = deposit;
    const isReturned = this.random(3) > 0;
    const nasib = isReturned ? 'dikembalikan' : 'hangus';
    const { owner: userId } = this.counter;
    const input = { reservationId, userId, approvedBy: null, nasib, alasan: 'Batal datang' } as const;
    const decided = isPreOrder ? cancelDpPreOrder(input) : cancelReservationDeposit(input);
    if (state === 'paid' || state === 'gone') return expect(decided).rejects.toThrow();
    await decided;
    if (isReturned && isCash) this.drawer -= DP;
    deposit.state = 'gone';
  }

  async bill(deposit: Deposit): Promise<void> {
    const { id, isPreOrder, state } = deposit;
    const { seller: userId, shiftId } = this.counter;
    if (isPreOrder) {
      const served = processDpPreOrder({ reservationId: id, userId, shiftId });
      if (state === 'gone') return expect(served).rejects.toThrow();
      deposit.orderId = (await served).orderId;
    } else {
      if (state === 'held') await setReservationStatus(id, 'seated', userId);
      const sale = cashSale(this.counter, await cartOf(1, 2), { reservationId: id });
      const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
      // Its bill counts no deposit any more, and is paid like any other.
      if (state === 'gone') return;
      deposit.orderId = orderId;
    }
    deposit.state = 'billed';
  }

  /** Now and then another tablet has paid the deposit back, before it heard of the bill. */
  async pay(deposit: Deposit): Promise<void> {
    const { id, orderId, isPreOrder } = deposit;
    const isLost = !isPreOrder && this.random(4) === 0;
    if (isLost) await run(paidBackElsewhere(id, 'seated'));
    const { items, potonganDimuat } = await resumeOrderToCart(orderId);
    const sale = cashSale(this.counter, items);
    const due = (dp: number) => sale.totals.total - dp;
    const pay = (dp: number) =>
      promoteOpenOrderToPaid({
        ...sale,
        orderId,
        potonganDimuat,
        dpLayar: dp,
        payment: { method: 'cash', cashTendered: due(dp), changeAmount: 0, proofImage: null },
      });
    if (isLost) await expect(pay(DP)).rejects.toThrow('DP nota ini berubah');
    await pay(isLost ? 0 : DP);
    this.drawer += due(isLost ? 0 : DP);
    if (!isPreOrder && !isLost) await setReservationStatus(id, 'completed', this.counter.seller);
    deposit.state = isLost ? 'gone' : 'paid';
  }

  async callOff(deposit: Deposit): Promise<void> {
    if (deposit.isPreOrder) return this.decide(deposit);
    await cancelOrder(this.#undoing(deposit));
    deposit.state = 'freed';
  }

  /** A void leaves the deposit to the next bill; a refund gives it back with the rest. */
  async undo(deposit: Deposit): Promise<void> {
    const [order] = await query<{ total: number }>('SELECT total FROM orders WHERE id = ?', [
      deposit.orderId,
    ]);
    const isVoid = this.random(2) === 0;
    await (isVoid ? voidOrder : refundOrder)(this.#undoing(deposit));
    this.drawer -= order!.total - (isVoid ? DP : 0);
    deposit.state = isVoid ? 'freed' : 'gone';
  }

  /** Another tablet gives the deposit back in the middle of what is done here. */
  async #race(deposit: Deposit, step: () => Promise<void>): Promise<void> {
    const before = this.drawer;
    landBeforeNextChange(paidBackElsewhere(deposit.id, 'confirmed'));
    await step().catch(() => undefined);
    await run(paidBackElsewhere(deposit.id, 'confirmed'));
    this.drawer = before;
    deposit.state = 'gone';
  }

  #undoing({ orderId }: Deposit) {
    const { owner: userId, shiftId: activeShiftId } = this.counter;
    return { orderId, userId, approvedBy: approvalBy(userId), reason: 'Salah pesan', activeShiftId };
  }
}

function paidBackElsewhere(id: string, status: string): string {
  return `UPDATE dining_reservations SET status = 'cancelled', dp_nasib = 'dikembalikan', updated_at = '${nowIso()}'
    WHERE id = '${id}' AND status = '${status}'`;
}

/** Deposits that pay more than one bill, or a bill though they were given back or kept. */
function countedTwice(): Promise<unknown[]> {
  return query(`SELECT pesan.id, pesan.status, pesan.dp_nasib, COUNT(*) AS bills
    FROM dining_reservations AS pesan JOIN orders ON orders.reservation_id = pesan.id
      AND orders.deposit_amount > 0 AND orders.status = 'paid'
    GROUP BY pesan.id HAVING COUNT(*) > 1 OR pesan.dp_nasib IS NOT NULL`);
}
