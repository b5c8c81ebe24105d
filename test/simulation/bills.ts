import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { BillContent } from '@/services/order/price/price-bill';
import type { Cashier } from './cashier';
import type { Portions } from './dish-book';
import { anyDishes, discountOf, priced } from './dishes';
import { paymentOf } from './sales';

const UNPAID = "status IN ('open', 'ready')";
const CHANGED = { alasan: 'Tamu berubah pikiran' };

export async function keepBill(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const tableId = cashier.world.random(2) ? await anyTable(cashier) : null;
  const given = { items: await anyDishes(cashier), orderDiscount: anyDiscount(cashier) };
  const { items, orderDiscount } = await priced(cashier, given);
  const { payment: _, ...bill } = app.cashSale(cashier.counter, items, {
    tableId,
    orderType: tableId ? 'dine_in' : 'takeaway',
    orderDiscount,
  });
  const { orderId } = await app.saveOrderOpen({ ...bill, deliveryPartnerId: null });
  cashier.lastBill = orderId;
  return `kept ${orderId}`;
}

/** Guests come for what they have ordered and paid for in part. */
export async function serveReservation(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const reserved = await app.query<{ id: string }>(
    "SELECT id FROM dining_reservations WHERE status = 'confirmed' ORDER BY id",
  );
  const reservation = cashier.one(reserved);
  if (!reservation) return 'nobody has reserved';
  const changes = { reservationId: reservation.id };
  const { payment: _, ...bill } = app.cashSale(cashier.counter, await anyDishes(cashier), changes);
  const { orderId } = await app.saveOrderOpen({
    ...bill,
    deliveryPartnerId: null,
    kunciPesanan: { ...cashier.counter.outlet, tax_type: 'pb1' },
  });
  cashier.lastBill = orderId;
  return `kept ${orderId} for reservation ${reservation.id}`;
}

export async function changeBill(cashier: Cashier): Promise<string> {
  const bill = await changedBill(cashier);
  if (!bill) return 'no bill to change';
  const { orderId, items, totals, orderDiscount, fewer, ...changes } = bill;
  await cashier.dishes.callOff(fewer, () =>
    cashier.tablet.app.updateOpenOrder(orderId, items, totals, orderDiscount, changes),
  );
  return `changed ${orderId}${withLines(fewer)}`;
}

export async function payBill(cashier: Cashier): Promise<string> {
  const bill = await changedBill(cashier);
  return bill ? pay(cashier, bill) : 'no bill to pay';
}

/** Takes one dish off the bill and lets only that be paid. */
export async function payPart(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const orderId = await anyBill(cashier);
  const choices = orderId ? await someOf(cashier, orderId) : [];
  if (choices.length === 0) return 'no bill to pay in parts';
  const { bayarId } = await app.bayarSebagian(orderId!, choices, cashier.counter.owner);
  return `${await pay(cashier, await asItIs(cashier, bayarId))} of ${orderId}`;
}

export async function divideBill(cashier: Cashier): Promise<string> {
  const orderId = await anyBill(cashier);
  const choices = orderId ? await someOf(cashier, orderId) : [];
  if (choices.length === 0) return 'nothing to divide';
  const { baruId } = await cashier.tablet.app.pisahNotaTerbuka(orderId!, choices, cashier.counter.owner);
  return `divided ${baruId} from ${orderId}`;
}

export async function mergeBills(cashier: Cashier): Promise<string> {
  const [target, source] = [await anyBill(cashier), await anyBill(cashier)];
  if (!target || !source || target === source) return 'no bills to merge';
  await cashier.tablet.app.gabungBillSemua(target, [source], cashier.counter.owner);
  return `merged ${source} into ${target}`;
}

export async function moveBill(cashier: Cashier): Promise<string> {
  const [orderId, tableId] = [await anyBill(cashier), await anyTable(cashier)];
  if (!orderId || !tableId) return 'no bill to move';
  await cashier.tablet.app.moveOpenOrder(orderId, tableId, cashier.counter.owner);
  return `moved ${orderId} to ${tableId}`;
}

export async function callOff(cashier: Cashier): Promise<string> {
  const orderId = await anyBill(cashier);
  if (!orderId) return 'nothing to call off';
  const lines = await linesOf(cashier, orderId);
  await cashier.dishes.callOff(lines, () => cashier.tablet.app.cancelOrder(cashier.undoing(orderId)));
  return `cancelled ${orderId}${withLines(lines)}`;
}

/** The kitchen works on dishes of every tablet, whoever holds their bill. */
export async function cook(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const line = cashier.one(await orderedDishes(cashier));
  if (!line) return 'nothing to cook';
  const isServed = cashier.world.random(2) === 0;
  await app.markItemsMade(line.id, 1, isServed);
  return `${isServed ? 'served' : 'cooked'} one of ${line.id} for ${line.order_id}`;
}

export async function rejectDish(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const line = cashier.one(await orderedDishes(cashier));
  // Of what is made already, nobody could say how much is refused.
  if (!line || line.jumlah_dibuat > 0) return 'nothing to reject';
  await app.holdOrder(line.order_id);
  const { userId, approvedBy } = cashier.undoing(line.order_id);
  await cashier.dishes.callOff([line], () => app.tolakBarang(line.id, 'Menu habis', { userId, approvedBy }));
  return `rejected ${line.id} of ${line.order_id}`;
}

/** The server may bring them back on another bill, before it hears that they were called off. */
const withLines = (lines: readonly Portions[]) => lines.map(({ id }) => ` without ${id}`).join('');

interface OrderedDish extends Portions {
  order_id: string;
  jumlah_dibuat: number;
}

function orderedDishes({ tablet }: Cashier): Promise<OrderedDish[]> {
  return tablet.app.query(
    `SELECT id, order_id, quantity, jumlah_dibuat FROM order_items WHERE status = 'pending' AND cancelled = 0
       AND order_id IN (SELECT id FROM orders WHERE ${UNPAID}) ORDER BY id`,
  );
}

type ChangedBill = NonNullable<Awaited<ReturnType<typeof changedBill>>>;

/** Some dishes go, others come, and of some there are more or fewer. */
async function changedBill(cashier: Cashier) {
  const orderId = await anyBill(cashier);
  if (!orderId) return null;
  const bill = await asItIs(cashier, orderId);
  const { random } = cashier.world;
  const kept = bill.items
    .filter(() => random(6) > 0)
    .map((line) => (random(3) > 0 ? line : { ...line, quantity: 1 + random(4) }));
  const items = random(2) && kept.length > 0 ? kept : [...kept, ...(await anyDishes(cashier))];
  const orderDiscount = anyDiscount(cashier) ?? bill.orderDiscount;
  const changed = await priced(cashier, { ...bill, items, orderDiscount, saved: bill });
  const fewer = bill.items.map(({ line_id: id, quantity }) => {
    const left = changed.items.find(({ line_id }) => line_id === id)?.quantity ?? 0;
    return { id, quantity: Math.max(0, quantity - left) };
  });
  return {
    ...bill,
    ...changed,
    totals: bill.totalsOf(changed),
    fewer: fewer.filter(({ quantity }) => quantity > 0),
  };
}

/** Now and then the guests get something off the whole bill. */
function anyDiscount({ world: { random } }: Cashier): AppliedDiscount | null {
  if (random(5) > 0) return null;
  return { ...discountOf(0), ...(random(2) ? { value_type: 'percent', value: 10 } : { value: 2500 }) };
}

async function asItIs({ tablet, counter }: Cashier, orderId: string) {
  const { app } = tablet;
  const bill = await app.resumeOrderToCart(orderId);
  const { items, orderDiscount, hadiahDitarik, priceLevelId, potonganDimuat, tarifTersimpan } = bill;
  const totalsOf = (content: BillContent) =>
    app.calculateOrderTotals(
      content.items,
      tarifTersimpan ?? counter.outlet,
      content.orderDiscount ? [content.orderDiscount] : [],
    );
  const changes = { userId: counter.owner, pembatalan: CHANGED, potonganDimuat };
  const content = { items, orderDiscount, hadiahDitarik, priceLevelId };
  const fewer: Portions[] = [];
  return { orderId, ...content, ...changes, totalsOf, totals: totalsOf(bill), fewer };
}

async function pay(cashier: Cashier, { fewer, ...bill }: ChangedBill): Promise<string> {
  const { total } = bill.totals;
  const { shiftId } = cashier.counter;
  const paid = paymentOf(cashier, total);
  const lines = bill.items.map(({ line_id: id, quantity }) => ({ id, quantity }));
  await cashier.dishes.callOff(fewer, () =>
    cashier.dishes.pay(lines, () => cashier.tablet.app.promoteOpenOrderToPaid({ ...bill, shiftId, ...paid })),
  );
  cashier.tookMoney(bill.orderId, total, paid);
  return `paid ${bill.orderId}${withLines(fewer)}`;
}

/** Often the one just touched. Another tablet's is taken over for that. */
async function anyBill(cashier: Cashier): Promise<string | undefined> {
  const { app } = cashier.tablet;
  const bills = await app.query<{ id: string }>(`SELECT id FROM orders WHERE ${UNPAID} ORDER BY id`);
  const last = cashier.world.random(3) > 0 ? bills.find(({ id }) => id === cashier.lastBill) : undefined;
  const bill = last ?? cashier.one(bills);
  if (bill) await app.holdOrder(bill.id);
  cashier.lastBill = bill?.id;
  return bill?.id;
}

async function someOf(cashier: Cashier, orderId: string): Promise<{ id: string; jumlah: number }[]> {
  const line = cashier.one(await linesOf(cashier, orderId));
  return line ? [{ id: line.id, jumlah: 1 }] : [];
}

function linesOf({ tablet }: Cashier, orderId: string): Promise<Portions[]> {
  return tablet.app.query(
    'SELECT id, quantity FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY id',
    [orderId],
  );
}

async function anyTable(cashier: Cashier): Promise<string | null> {
  const tables = await cashier.tablet.app.query<{ id: string }>(
    'SELECT id FROM dining_tables WHERE is_active = 1 ORDER BY id LIMIT 5',
  );
  return cashier.one(tables)?.id ?? null;
}
