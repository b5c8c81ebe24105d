/*
 * Carries out one random money movement per call and tells in a short text what happened. The
 * movements are booked on the shift in counter.shiftId, which they all share. Changing shifts
 * closes that one and lets openDrawer store the next id there, so that later movements land in the
 * new shift. Cancelled expenses and closed shifts are also noted in cashier.ended.
 */
import type { Cashier } from './cashier';

/** Money that moves without a bill. */
export function handleMoney(cashier: Cashier): Promise<string> {
  // Listed twice, an instalment comes up in two of seven draws.
  const happenings = [
    takeInstalment,
    takeInstalment,
    moveCash,
    spend,
    takeBackExpense,
    paySupplier,
    changeShift,
  ];
  return happenings[cashier.world.random(happenings.length)]!(cashier);
}

async function moveCash({ tablet, world, counter }: Cashier): Promise<string> {
  const { seller: userId, shiftId } = counter;
  const amount = 1000 * (1 + world.random(50));
  const type = world.random(2) ? 'cash_in' : 'cash_out';
  const approvedBy = tablet.app.approvalBy(counter.owner);
  const movement = { shiftId, type, amount, userId, description: 'Uang kembalian', approvedBy } as const;
  return `${type} ${await tablet.app.recordCashMutation(movement)}`;
}

async function spend({ tablet, world, counter }: Cashier): Promise<string> {
  const { owner: userId, shiftId, outlet } = counter;
  // The date is that of a clock seven hours ahead of UTC: 18:30 UTC on the 4th is already 01:30 on
  // the 5th, and the expense is dated the 5th.
  const id = await tablet.app.recordExpense({
    outletId: outlet.id,
    categoryId: null,
    shiftId,
    description: 'Es batu',
    amount: 1000 * (1 + world.random(20)),
    expenseDate: new Date(world.time.now + 7 * 3_600_000).toISOString().slice(0, 10),
    paymentSource: 'cash',
    isRecurring: false,
    notes: null,
    userId,
  });
  return `spent ${id}`;
}

export async function takeBackExpense(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const expenses = await app.query<{ id: string }>(
    'SELECT id FROM expenses WHERE cancelled_at IS NULL AND shift_id = ? ORDER BY rowid',
    [cashier.counter.shiftId],
  );
  const expense = cashier.newest(expenses);
  if (!expense) return 'no expense to take back';
  await app.cancelExpense(expense.id, cashier.counter.owner);
  // Noted only once the cancelling has gone through; if it throws, the expense doesn't count as
  // ended.
  cashier.ended.push({ table: 'expenses', id: expense.id });
  return `took back expense ${expense.id}`;
}

export async function paySupplier(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const debt = cashier.one(await app.listPayables());
  if (!debt) return 'no supplier to pay';
  // Pays no more than is owed: 3000 of a debt of 3000, but 5000 of one of 12000.
  const amount = Math.min(debt.outstanding, 5000);
  const { owner: userId, shiftId } = cashier.counter;
  const purchaseOrderId = debt.purchase_order_id;
  await app.recordSupplierPayment({ purchaseOrderId, shiftId, amount, method: 'cash', userId, notes: null });
  return `paid ${amount} of ${purchaseOrderId}`;
}

async function takeInstalment({ tablet, world, counter }: Cashier): Promise<string> {
  const { app } = tablet;
  const debts = await app.query<{ id: string; owed: number }>(
    "SELECT id, amount - paid_amount AS owed FROM receivables WHERE status = 'open' ORDER BY id",
  );
  // With no debts, the draw is from 1 rather than 0, finds nothing at index 0, and the next line
  // ends it.
  const debt = debts[world.random(debts.length || 1)];
  if (!debt) return 'nobody owes anything';
  const amount = Math.min(debt.owed, 10_000);
  const { seller: userId, shiftId } = counter;
  const payment = { receivableId: debt.id, shiftId, amount, method: 'cash', userId, notes: null } as const;
  await app.recordReceivablePayment(payment);
  return `instalment of ${amount} for ${debt.id}`;
}

export async function changeShift(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const { owner: userId, shiftId } = cashier.counter;
  // The drawer is counted as exactly what the app expects, so the closing shows no difference, and
  // bills still open don't hold it up.
  await app.closeShift({
    shiftId,
    closingCashActual: await app.readExpectedCash(shiftId),
    userId,
    forceCloseWithOpenOrders: true,
    alasanWaris: 'Ganti shift',
  });
  cashier.ended.push({ table: 'shifts', id: shiftId });
  // shiftId was read before openDrawer overwrites counter.shiftId, so this still names the closed
  // shift.
  return `closed ${shiftId}, ${await openDrawer(cashier)}`;
}

/**
 * Goes on with a shift the seller already has open at this outlet, or else opens one with the
 * owner's approval. Either way counter.shiftId is set before it returns.
 */
export async function openDrawer({ tablet, counter }: Pick<Cashier, 'tablet' | 'counter'>): Promise<string> {
  const { seller: userId, owner, outlet } = counter;
  const open = await tablet.app.getOpenShiftOfUser(userId, outlet.id);
  if (open) {
    counter.shiftId = open.id;
    return `went on with ${open.id}`;
  }
  counter.shiftId = await tablet.app.openShift({
    userId,
    outletId: outlet.id,
    name: 'Siang',
    openingCash: 9_000_000,
    terimaWarisan: true,
    approvedBy: tablet.app.approvalBy(owner),
  });
  return `opened ${counter.shiftId}`;
}
