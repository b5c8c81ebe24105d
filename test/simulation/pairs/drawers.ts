import type { Matter, Person } from './matters';
import { forceClose } from './matters';

/** What comes back, and what a drawer holds when two people see to it. */
export const DRAWERS: Readonly<Record<string, Matter>> = {
  'a drawer is closed by force, and sells': {
    begin: async ({ counter }) => counter.shiftId,
    acts: [sell, forceClose],
    look: `SELECT closing_cash_expected - opening_cash = COALESCE((SELECT SUM(total) FROM orders WHERE shift_id = shifts.id), 0)
      FROM shifts WHERE id = ?`,
    right: [1],
    isTold: true,
  },
  'a sale is refunded on both': {
    begin: sell,
    acts: [refund, refund],
    look: 'SELECT COUNT(*) FROM refunds WHERE order_id = ?',
    right: [1],
    isForOne: true,
    isToldOnOne: true,
  },
  'a sale is refunded, and one dish of it': {
    begin: sell,
    acts: [refund, refundDish],
    look: `SELECT (SELECT SUM(amount) FROM refunds WHERE order_id = orders.id) <= total FROM orders WHERE id = ?`,
    right: [1],
    isToldOnOne: true,
  },
  'a sale is voided, and refunded': {
    begin: sell,
    acts: [voidSale, refund],
    look: `SELECT (status = 'voided') + EXISTS (SELECT 1 FROM refunds WHERE order_id = orders.id) FROM orders WHERE id = ?`,
    right: [1],
    isToldOnOne: true,
  },
};

async function sell({ app, counter }: Pick<Person, 'app' | 'counter'>): Promise<string> {
  return (await app.saveOrder(app.cashSale(counter, await app.cartOf(2)))).orderId;
}

function undoing({ app, counter: { owner: userId, shiftId: activeShiftId }, about: orderId }: Person) {
  return { orderId, userId, approvedBy: app.approvalBy(userId), reason: 'Basi', activeShiftId };
}

async function refund(person: Person) {
  await person.app.refundOrder(undoing(person));
}

async function voidSale(person: Person) {
  await person.app.voidOrder(undoing(person));
}

async function refundDish(person: Person) {
  const { app, about } = person;
  const line = await app.getFirst<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [about]);
  const items = [{ order_item_id: line!.id, quantity: 1 }];
  await app.refundOrderItems({ ...undoing(person), refundId: app.newId(), items });
}
