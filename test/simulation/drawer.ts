import type { Cashier } from './cashier';

/** Money that moves without a bill. */
export function handleMoney(cashier: Cashier): Promise<string> {
  const happenings = [takeInstalment, takeInstalment, moveCash, spend, changeShift];
  return happenings[cashier.world.random(happenings.length)]!(cashier);
}

async function moveCash({ tablet, world, counter }: Cashier): Promise<string> {
  const { seller: userId, shiftId } = counter;
  const amount = 1000 * (1 + world.random(50));
  const movement = { shiftId, type: 'cash_in', amount, userId, description: 'Uang kembalian' } as const;
  return `cash in ${await tablet.app.recordCashMutation(movement)}`;
}

async function spend({ tablet, world, counter }: Cashier): Promise<string> {
  const { owner: userId, shiftId, outlet } = counter;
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

async function takeInstalment({ tablet, world, counter }: Cashier): Promise<string> {
  const { app } = tablet;
  const debts = await app.query<{ id: string; owed: number }>(
    "SELECT id, amount - paid_amount AS owed FROM receivables WHERE status = 'open' ORDER BY id",
  );
  const debt = debts[world.random(debts.length || 1)];
  if (!debt) return 'nobody owes anything';
  const amount = Math.min(debt.owed, 10_000);
  const { seller: userId, shiftId } = counter;
  const payment = { receivableId: debt.id, shiftId, amount, method: 'cash', userId, notes: null } as const;
  await app.recordReceivablePayment(payment);
  return `instalment of ${amount} for ${debt.id}`;
}

async function changeShift(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const { owner: userId, shiftId } = cashier.counter;
  await app.closeShift({
    shiftId,
    closingCashActual: await app.readExpectedCash(shiftId),
    userId,
    forceCloseWithOpenOrders: true,
    alasanWaris: 'Ganti shift',
  });
  return `closed ${shiftId}, ${await openDrawer(cashier)}`;
}

export async function openDrawer({ tablet, counter }: Cashier): Promise<string> {
  const { seller: userId, owner, outlet } = counter;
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
