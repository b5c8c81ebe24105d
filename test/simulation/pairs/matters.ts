/*
 * Describes, as data, what two tablets may both do to one record and what the database must say
 * afterwards. The begin of a matter makes or picks the record and returns its id, which reaches
 * both acts as about and fills the placeholder in look. The columns that look reads are then held
 * against right. The helpers below are such begins and acts, or build acts. They are function
 * declarations, so the table can use them before they appear.
 */
import type { Counter } from '#test/sale';
import type { App } from '#test/simulation/program';

/** Somebody at one of two tablets, and what the matter is about. */
export interface Person {
  app: App;
  counter: Counter;
  /** The drawer of the other tablet. */
  otherShiftId: string;
  about: string;
}

export interface Matter {
  /** What both tablets know when the pair begins. Gives the id that it is about. */
  begin: (person: Omit<Person, 'about' | 'otherShiftId'>) => Promise<string>;
  /**
   * One act for each tablet. The same function may stand here twice, so it must not keep anything
   * between calls.
   */
  acts: readonly [(person: Person) => Promise<unknown>, (person: Person) => Promise<unknown>];
  /** What must be so once everybody has heard of everything, in this order of columns. */
  right: readonly unknown[] | 'the same on both';
  /**
   * SQL with a single placeholder, for the id from begin. A query with no use for the id still has
   * to take it, as the one for the expense does by comparing it with an empty text.
   */
  look: string;
  /** Two taps within one upload both hear yes: then somebody is told. */
  isTold?: true;
  /** The server has refused one of them: only that tablet knows of both. */
  isToldOnOne?: true;
  /** Where no row shows it: only one of them should hear yes. */
  isForOne?: true;
}

/**
 * Also the sum of the purchase that buy makes: 300 units at 60,000 / 300 = 200 each. It has to
 * stand above the table, which reads it while the module loads.
 */
const DEBT = 60_000;
const BIRTHDAY_DISCOUNT = 10_000;

/**
 * Comparisons in SQLite give 1 or 0, so a 1 in right may mean that a condition holds and not that
 * one row was counted. If a debt were paid twice in full, the sum of its payments would be double
 * the amount, and the comparison 0.
 */
export const MATTERS: Readonly<Record<string, Matter>> = {
  'a debt is paid on both': {
    begin: sellOnCredit,
    acts: [payDebt(1), payDebt(1)],
    look: `SELECT (SELECT SUM(amount) FROM receivable_payments WHERE receivable_id = bon.id) = amount, status
      FROM receivables AS bon WHERE id = ?`,
    right: [1, 'settled'],
    isTold: true,
  },
  'a debt is paid in two halves': {
    begin: sellOnCredit,
    acts: [payDebt(0.5), payDebt(0.5)],
    look: 'SELECT paid_amount = amount, status FROM receivables WHERE id = ?',
    right: [1, 'settled'],
  },
  'a sale on account is refunded, and paid': {
    begin: sellOnCredit,
    acts: [refundDebt, payDebt(1)],
    look: `SELECT NOT EXISTS (SELECT 1 FROM receivable_payments JOIN receivables ON receivables.id = receivable_id
      JOIN orders ON orders.id = order_id WHERE receivable_id = ? AND orders.refunded_at <> '')`,
    right: [1],
    isTold: true,
  },
  'a supplier is paid on both': {
    // Both acts pay the whole 60,000, so a sum of 120,000 would show that both payments were kept.
    begin: ({ app, counter }) => buy(app, counter),
    acts: [paySupplier, paySupplier],
    look: 'SELECT SUM(amount) FROM supplier_payments WHERE purchase_order_id = ?',
    right: [DEBT],
    isTold: true,
  },
  'an expense is taken back on both': {
    begin: spend,
    acts: [takeBack, takeBack],
    look: `SELECT COUNT(*) FROM cash_mutations WHERE type = 'cash_in' AND ? <> ''`,
    right: [1],
  },
  'somebody clocks in on both': {
    begin: async ({ counter }) => counter.owner,
    acts: [clockIn, clockIn],
    look: 'SELECT COUNT(*) FROM attendances WHERE clock_out IS NULL AND user_id = ?',
    right: [1],
  },
  'a pre-order is served on both': {
    // The join gives a row for each dish, hence the DISTINCT. Were everything served twice in two
    // orders, the columns would read 2 and 6 instead of 1 and 3.
    begin: ({ app, counter }) => app.preOrder(counter),
    acts: [serve, serve],
    look: `SELECT COUNT(DISTINCT orders.id), SUM(order_items.quantity) FROM order_items
      JOIN orders ON orders.id = order_id WHERE orders.status = 'open' AND cancelled = 0 AND reservation_id = ?`,
    right: [1, 3],
  },
  'a dish gets a special price on both': {
    // The acts set different prices, and look leaves open which of them stays: it asks only for a
    // single row.
    begin: async ({ app }) => (await app.cartOf(1))[0]!.menu_item_id,
    acts: [price(12_000), price(11_000)],
    look: 'SELECT COUNT(*) FROM price_level_prices WHERE item_id = ?',
    right: [1],
  },
  'a deposit is given back on both': {
    // Without the mark 'dikembalikan' on the reservation, look gives no row at all. Repayments are
    // counted whatever reservation they belong to, so no other deposit may be given back in the
    // same database.
    begin: ({ app, counter }) => app.reserveTable(counter),
    acts: [giveDepositBack, giveDepositBack],
    look: `SELECT (SELECT COUNT(*) FROM cash_mutations WHERE jenis = 'dp_kembali')
      FROM dining_reservations WHERE id = ? AND dp_nasib = 'dikembalikan'`,
    right: [1],
    isTold: true,
  },
  'a transferred deposit is given back on both': {
    // The status reads 'cancelled' whether one tablet or both heard yes, so isForOne has to tell
    // these apart.
    begin: ({ app, counter }) => app.reserveTable(counter, { depositMethod: 'transfer' }),
    acts: [giveDepositBack, giveDepositBack],
    look: 'SELECT status FROM dining_reservations WHERE id = ?',
    right: ['cancelled'],
    isTold: true,
    isForOne: true,
  },
  'a deposit is given back, and its guests are seated': {
    // Either act may win. Cancelled with a repayment compares 1 = 1, seated without one 0 = 0, and
    // both give 1. Guests who are seated though their deposit went back give 0 = 1, which is 0.
    begin: ({ app, counter }) => app.reserveTable(counter),
    acts: [giveDepositBack, seat],
    look: `SELECT (status = 'cancelled') = EXISTS (SELECT 1 FROM cash_mutations WHERE jenis = 'dp_kembali')
      FROM dining_reservations WHERE id = ?`,
    right: [1],
  },
  'a voucher for one use is used on both': {
    begin: async () => 'sekali',
    acts: [sellWithVoucher, sellWithVoucher],
    look: 'SELECT COUNT(*) FROM voucher_usages WHERE voucher_id = ?',
    right: [1],
    isTold: true,
  },
  'a birthday discount is given on both': {
    begin: async () => 'anggota-1',
    acts: [sellOnBirthday, sellOnBirthday],
    look: 'SELECT COUNT(*) FROM orders WHERE loyalty_discount_amount > 0 AND loyalty_member_id = ?',
    right: [1],
    isTold: true,
  },
  'a drawer is closed by force, and gets cash': {
    // putCashIn fills the actor's own drawer and forceClose closes the other tablet's, so both
    // concern this shift if begin gets the counter of the tablet that does the first act. With the
    // cash counted, both sides are 72,000. Without it both are 0, as COALESCE turns an empty sum
    // into 0 instead of NULL.
    begin: async ({ counter }) => counter.shiftId,
    acts: [putCashIn, forceClose],
    look: `SELECT closing_cash_expected - opening_cash = COALESCE(
        (SELECT SUM(amount) FROM cash_mutations WHERE shift_id = shifts.id), 0) FROM shifts WHERE id = ?`,
    right: [1],
    isTold: true,
  },
};

async function sellOnCredit({ app, counter }: { app: App; counter: Counter }): Promise<string> {
  const payment = { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null } as const;
  const customer = { customerId: null, customerName: 'Bu Sri', customerPhone: '' };
  const receivable = { ...customer, dueDate: null, notes: '' };
  await app.saveOrder(app.cashSale(counter, await app.cartOf(2), { payment, receivable }));
  // There is no WHERE, so this finds the right debt only while it is the sole one in the database.
  return (await app.getFirst<{ id: string }>('SELECT id FROM receivables'))!.id;
}

/**
 * Builds an act that pays a share of the full amount, not of what is left. Two halves of 30,000
 * settle a debt of 60,000, while payDebt(1) asks for all of it however much has been paid.
 */
function payDebt(share: number) {
  return async ({ app, counter: { shiftId, owner: userId }, about: receivableId }: Person) => {
    const debt = await app.getFirst<{ amount: number }>('SELECT amount FROM receivables WHERE id = ?', [
      receivableId,
    ]);
    const amount = share * debt!.amount;
    await app.recordReceivablePayment({ receivableId, shiftId, userId, amount, method: 'cash', notes: null });
  };
}

/**
 * What about holds is the id of the receivable, but a refund needs the order. That is looked up by
 * its payment method, which counts on a single sale on credit.
 */
async function refundDebt({ app, counter: { owner: userId, shiftId: activeShiftId } }: Person) {
  const order = await app.getFirst<{ id: string }>("SELECT id FROM orders WHERE payment_method = 'credit'");
  const approvedBy = app.approvalBy(userId);
  await app.refundOrder({ orderId: order!.id, userId, approvedBy, reason: 'Basi', activeShiftId });
}

function buy(app: App, { owner: createdBy }: Counter): Promise<string> {
  const items = [{ materialId: 'kopi', quantity: 300, unitCost: DEBT / 300 }];
  return app.createPurchaseOrder({
    supplierId: 'pemasok',
    purchaseDate: app.todayWib(),
    items,
    createdBy,
  });
}

async function paySupplier({ app, counter: { shiftId, owner: userId }, about: purchaseOrderId }: Person) {
  const payment = { amount: DEBT, method: 'cash', notes: null } as const;
  await app.recordSupplierPayment({ ...payment, purchaseOrderId, shiftId, userId });
}

function spend({ app, counter }: { app: App; counter: Counter }): Promise<string> {
  return app.recordExpense({
    outletId: counter.outlet.id,
    categoryId: null,
    shiftId: counter.shiftId,
    description: 'Gas',
    amount: 20_000,
    expenseDate: app.todayWib(),
    paymentSource: 'cash',
    isRecurring: false,
    notes: null,
    userId: counter.owner,
  });
}

async function takeBack({ app, counter, about }: Person) {
  await app.cancelExpense(about, counter.owner);
}

/**
 * Goes by the tablet's own counter and not by about. The count for one user covers both acts only
 * if both counters have the same owner.
 */
async function clockIn({ app, counter }: Person) {
  await app.clockIn(counter.outlet.id, counter.owner);
}

async function serve({ app, counter: { shiftId, owner: userId }, about: reservationId }: Person) {
  await app.processDpPreOrder({ reservationId, userId, shiftId });
}

function price(amount: number) {
  return ({ app, counter, about }: Person) => app.setPriceLevelItemPrice(counter.levelId!, about, amount);
}

async function giveDepositBack({ app, counter: { owner: userId }, about: reservationId }: Person) {
  const approvedBy = app.approvalBy(userId);
  await app.cancelReservationDeposit({
    reservationId,
    userId,
    approvedBy,
    nasib: 'dikembalikan',
    alasan: 'Hujan',
  });
}

async function seat({ app, counter, about }: Person) {
  await app.setReservationStatus(about, 'seated', counter.owner);
}

async function sellWithVoucher({ app, counter, about: voucher_id }: Person) {
  const voucher = { source: 'voucher', voucher_id, promotion_id: null, approved_by: null } as const;
  const value = { value_type: 'nominal', value: 1000, amount: 1000, label: 'Voucher' } as const;
  await app.saveOrder(
    app.cashSale(counter, await app.cartOf(2), { orderDiscount: { ...voucher, ...value } }),
  );
}

export async function sellOnBirthday({
  app,
  counter,
  about: loyaltyMemberId,
}: Pick<Person, 'app' | 'counter' | 'about'>) {
  const { totals, ...sale } = app.cashSale(counter, await app.cartOf(2));
  // The discount lowers the total, the cash handed over and the base for points alike: a cart of
  // 50,000 becomes 40,000 in all three. The cart must cost at least as much as the discount, or
  // the total falls below zero.
  const total = totals.total - BIRTHDAY_DISCOUNT;
  await app.saveOrder({
    ...sale,
    payment: { ...sale.payment, cashTendered: total, changeAmount: 0 },
    totals: { ...totals, total, loyaltyDiscountAmount: BIRTHDAY_DISCOUNT },
    loyaltyMemberId,
    loyaltyDiscountAmount: BIRTHDAY_DISCOUNT,
    loyalty: { pointsBase: total, isBirthdayClaim: true },
  });
}

async function putCashIn({ app, counter: { shiftId, owner: userId } }: Person) {
  await app.recordCashMutation({ shiftId, userId, type: 'cash_in', amount: 72_000, kind: 'tambah' });
}

/**
 * Closes the drawer of the other tablet, not the actor's own. The counted cash is what this tablet
 * expects there at that moment, so cash that it has not heard of yet is missing from the count.
 */
export async function forceClose({ app, counter: { owner: userId }, otherShiftId: shiftId }: Person) {
  await app.closeShift({
    shiftId,
    closingCashActual: await app.readExpectedCash(shiftId),
    userId,
    forceCloseWithOpenOrders: true,
    alasanWaris: 'Laci ditutup paksa oleh atasan',
    approvedBy: app.approvalBy(userId),
  });
}
