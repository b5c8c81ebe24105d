/*
 * Checks the expected cash of a drawer against a sum kept independently beside it. Random days on
 * two open shifts mix sales, debts, expenses and refunds, compare after each step, and end by
 * counting and closing both drawers. A second test lets a sale run into the closing of its own
 * shift at shifting moments. In the random days a sum may change only after the awaited call has
 * gone through, because refused steps are swallowed and must leave both sides equal.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { Approval } from '@/lib/people/approval';
import { todayWib } from '@/lib/time';
import { recordCashMutation } from '@/services/cash/cash-movement.service';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { countDrawer } from '@/services/cash/drawer-count';
import { recordDrawerPurchase } from '@/services/cash/drawer-purchase';
import { seedDefaultExpenseCategories } from '@/services/cash/expense-categories';
import { cancelExpense, recordExpense } from '@/services/cash/expense.service';
import { recordReceivablePayment } from '@/services/cash/receivables';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { seededRandom } from '#test/random';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { closeShift } from './close-shift';
import { openShift } from './open-shift';

let counter: Counter;
let categoryId: string;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter(500_000, 'cashier');
  await run('UPDATE outlets SET payment_credit = 1, bon_wajib_pemilik = 0');
  await seedDefaultExpenseCategories(counter.outlet.id);
  categoryId = (await getFirst<{ id: string }>('SELECT id FROM expense_categories'))!.id;
});

/** Two drawers at once, and all that can happen to them; the sum beside them knows only what was handed over. */
test.each([11, 12, 13, 14, 15, 16])(
  'day %i: each drawer holds what went in less what came out',
  async (seed) => {
    // The same seed gives the same draws, so a day that fails can be played again by its number.
    const random = seededRandom(seed * 7919);
    const pick = <T>(list: readonly T[]) => list[random(list.length)]!;
    const { owner, outlet } = counter;
    const approvedBy = owner as Approval;
    // These objects are changed in place, and expenses point to them, so a drawer must not be
    // replaced by a copy during the day.
    const drawers = [{ ...counter, cash: 500_000 }];
    const open = async (seller: string, cash: number) => {
      const shiftId = await openShift({
        userId: seller,
        outletId: outlet.id,
        name: 'Malam',
        openingCash: cash,
        terimaWarisan: true,
      });
      drawers.push({ ...counter, seller, shiftId, cash });
    };
    // Opened while the first is still open, so that money booked to the wrong shift has somewhere
    // to show.
    await open(owner, 250_000);
    const expenses: { id: string; drawer: (typeof drawers)[number]; amount: number }[] = [];
    const sales: { id: string; paid: number }[] = [];

    const happen = async (drawer: (typeof drawers)[number]): Promise<void> => {
      const { seller: userId, shiftId } = drawer;
      // From 500 to 450,000 in steps of 500, large enough against the opening cash for some
      // withdrawals to be refused.
      const amount = (1 + random(900)) * 500;
      const on = { outletId: outlet.id, shiftId, userId };
      // Cash sales take two of the nine draws, which keeps money and refundable orders coming in.
      switch (random(9)) {
        case 0:
        case 1: {
          const sale = cashSale(drawer, await cartOf(1 + random(3), 1), { tipAmount: null });
          const { orderId } = await saveOrder(sale);
          // Reached only when saveOrder succeeded; a refused sale throws past it and leaves the
          // sum alone.
          drawer.cash += sale.totals.total;
          sales.push({ id: orderId, paid: sale.totals.total });
          return;
        }
        case 2: {
          const items = await cartOf(2);
          const sale = cashSale(drawer, items);
          const debtor = {
            customerId: null,
            customerName: 'Bu Sri',
            customerPhone: '',
            dueDate: null,
            notes: '',
          };
          const payment = {
            method: 'credit' as const,
            cashTendered: null,
            changeAmount: null,
            proofImage: null,
          };
          // Nothing enters the drawer here, so the sum stays. What remains is a debt that a later
          // step can collect, possibly into the other drawer.
          await saveOrder({ ...sale, payment, receivable: debtor });
          return;
        }
        case 3: {
          const debt = await getFirst<Tables['receivables']>(
            "SELECT * FROM receivables WHERE status = 'open'",
          );
          if (!debt) return;
          // Keeps the payment within the debt: with 30,000 owed and 20,000 of it paid, a draw of
          // 45,000 becomes 10,000.
          const part = Math.min(amount, debt.amount - debt.paid_amount);
          const method = pick(['cash', 'qris'] as const);
          await recordReceivablePayment({
            receivableId: debt.id,
            shiftId,
            userId,
            amount: part,
            method,
            notes: null,
          });
          // A payment by qris lowers the debt, but no drawer.
          if (method === 'cash') drawer.cash += part;
          return;
        }
        case 4: {
          const type = pick(['cash_in', 'cash_out'] as const);
          await recordCashMutation({ shiftId, userId, type, amount, description: 'receh', approvedBy });
          drawer.cash += type === 'cash_in' ? amount : -amount;
          return;
        }
        case 5: {
          const paymentSource = pick(['cash', 'bank'] as const);
          const about = {
            categoryId,
            description: 'gas',
            expenseDate: todayWib(),
            isRecurring: false,
            notes: null,
          };
          // The owner must come after the spread of on, which brings the drawer's seller as
          // userId.
          const id = await recordExpense({ ...on, ...about, userId: owner, amount, paymentSource });
          if (paymentSource === 'cash') drawer.cash -= amount;
          // An expense paid from the bank is kept with 0, so cancelling it later gives nothing
          // back to the drawer.
          expenses.push({ id, drawer, amount: paymentSource === 'cash' ? amount : 0 });
          return;
        }
        case 6: {
          const id = await recordDrawerPurchase({
            ...on,
            categoryId,
            description: 'es batu',
            amount,
            approvedBy,
          });
          drawer.cash -= amount;
          expenses.push({ id, drawer, amount });
          return;
        }
        case 7: {
          // Taken off the list before the attempt, so an expense is cancelled at most once, even
          // if the cancellation is refused.
          const expense = expenses.pop();
          if (!expense) return;
          await cancelExpense(expense.id, owner);
          // The money returns to the drawer that paid, not to the one drawn for this step.
          expense.drawer.cash += expense.amount;
          return;
        }
        default: {
          const sale = sales.pop();
          if (!sale) return;
          const request = { orderId: sale.id, userId: owner, reason: 'salah pesanan', approvedBy };
          await refundOrder({ ...request, activeShiftId: shiftId });
          // A refund is the other way round: it comes out of the drawer whose shift gives it, even
          // if the other one took the sale.
          drawer.cash -= sale.paid;
        }
      }
    };

    let refused = 0;
    for (let step = 0; step < 40; step += 1) {
      // What is refused, for lack of cash above all, must leave everything as it was.
      await happen(pick(drawers)).catch(() => {
        refused += 1;
      });
      // Both drawers are compared, not only the one that was used, so a booking on the wrong shift
      // is noticed at the step that made it.
      for (const { shiftId, cash } of drawers)
        expect(await readExpectedCash(shiftId), `step ${step}`).toBe(cash);
    }
    // Since refusals are swallowed, a day of nothing else would pass unnoticed. This bound means
    // that at least 16 of the 40 steps were not refused.
    expect(refused).toBeLessThan(25);

    for (const { shiftId, seller, cash } of drawers) {
      // A purchase isn't held against the drawer, which may then owe somebody his own money.
      const actual = Math.max(0, cash) + random(3) * 1000;
      // Count and closing use the same amount, as the closing demands. With a sum of -4,000 and
      // 1,000 on top, 1,000 is counted and the difference is 5,000.
      await countDrawer({ shiftId, amount: actual, userId: seller });
      // All the cash stays in the drawer, so no receiver has to be named.
      const closed = await closeShift({
        shiftId,
        closingCashActual: actual,
        userId: owner,
        kasDitinggal: actual,
      });
      expect(closed).toMatchObject({ expected: cash, difference: actual - cash });
    }
    expect(await query("SELECT 1 FROM shifts WHERE status = 'open'")).toEqual([]);
  },
);

test('a sale that meets the closing of its drawer is either in the figures or refused', async () => {
  const items = await cartOf(1);
  // Each round starts the sale one microtask turn later, from 0 to 11, so that it meets the
  // closing at different points.
  for (let delay = 0; delay < 12; delay += 1) {
    // The same shift is opened again, with the sales of earlier rounds still in it. The expected
    // cash can therefore grow from round to round and isn't compared with a fixed number.
    await run("UPDATE shifts SET status = 'open', closed_at = NULL, closing_cash_expected = NULL");
    const sale = (async () => {
      for (let wait = 0; wait < delay; wait += 1) await Promise.resolve();
      await saveOrder(cashSale(counter, items));
    })().catch(() => undefined);
    const close = closeShift({ shiftId: counter.shiftId, closingCashActual: 500_000, userId: counter.owner });
    const [{ expected }] = await Promise.all([close, sale]);
    // A sale let in after the closing had taken its figures would make the cash read now higher
    // than the one it returned.
    expect(expected, `after ${delay}`).toBe(await readExpectedCash(counter.shiftId));
  }
});
