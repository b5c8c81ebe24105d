/*
 * Plays what happens to an unpaid bill at a till: an order is opened, grows by a dish, gets a
 * discount, loses a dish or is merged with another. Work goes through the tablet's app, while the
 * room keeps its own tally of guests' money and dishes beside it. Guests' sums change only after
 * the app call they depend on has returned, so a step that throws there isn't counted. The
 * sentence returned is what Till.act tells the room, and an empty one is not told.
 */
import { openCheckout, saveCart } from '#test/simulation/checkout';
import { discountOf } from '#test/simulation/dishes';
import type { Guests } from './guests';
import { guestsNamed } from './room';
import type { Till } from './till';

/** What guests order at the counter, and what becomes of it before somebody pays. */

export async function serve({ app, tablet, counter, room }: Till, guests: Guests): Promise<string> {
  const { random, dishes } = room;
  const customerName = guests.names[0]!;
  // A zero from random(4) brings a deposit of 1000 to 5000; random(5) giving 2 makes it 3000.
  // Without a deposit no reservation is made and the order is saved with a null reservationId.
  const deposit = random(4) ? 0 : 1000 * (1 + random(5));
  const reservationId = deposit
    ? await app.reserveTable(counter, { customerName, depositAmount: deposit })
    : null;
  guests.given += deposit;
  const items = (await app.cartOf(1, 1, 1)).slice(random(2));
  for (const line of items) line.quantity = 1 + random(2);
  // The payment is dropped from the cash sale because this order is stored open, to be paid later.
  const { payment: _, ...sale } = app.cashSale(counter, items, { customerName, reservationId });
  const { orderId } = await app.saveOrderOpen({ ...sale, deliveryPartnerId: null });
  if (reservationId) guests.deposits.push({ orderId, amount: deposit });
  dishes.see(tablet.database.selectObjects('SELECT * FROM order_items WHERE order_id = ?', [orderId]));
  return `serves ${customerName}, who have left ${deposit}: ${orderId}`;
}

export async function addDish(till: Till, orderId: string): Promise<string> {
  const { app, tablet, room } = till;
  // Holding may answer with another id than orderId, since it first unites the orders of a bill;
  // the checkout has to open the united one.
  await openCheckout(app, await till.hold(orderId));
  const line = (await app.cartOf(1, 1, 1, 1)).at(-1)!;
  app.useCartStore.setState((cart) => ({ items: [...cart.items, line] }));
  await saveCart(app, till.counter);
  // Looks up just the added dish, which relies on the saved row keeping the line_id it had in the
  // cart.
  room.dishes.see(tablet.database.selectObjects('SELECT * FROM order_items WHERE id = ?', [line.line_id]));
  return `adds ${line.name} to ${orderId}`;
}

export async function giveDiscount(till: Till, orderId: string): Promise<string> {
  const { app, room } = till;
  await openCheckout(app, await till.hold(orderId));
  const amount = 500 * (1 + room.random(10));
  app.useCartStore.setState({ orderDiscount: discountOf(amount) });
  const guests = guestsNamed(room, app.useCartStore.getState().customerName);
  await saveCart(app, till.counter);
  guests.discounts += amount;
  return `takes ${amount} off ${orderId}`;
}

/** The kitchen has run out of it. */
export async function refuseDish({ app, counter, room }: Till, orderId: string): Promise<string> {
  const { items } = await app.resumeOrderToCart(orderId);
  const { line_id: id, quantity, name } = items[room.random(items.length)]!;
  const approvedBy = app.approvalBy(counter.owner);
  // The app's refusal is handed over as a callback, so the dish book runs it together with its own
  // record of the called-off quantity.
  await room.dishes.callOff([{ id, quantity }], () =>
    app.tolakBarang(id, 'Menu habis', { userId: counter.owner, approvedBy }),
  );
  return `refuses ${quantity} ${name} of ${orderId}`;
}

/** Strangers want one bill. It matters most where both have paid by phone. */
export async function joinStrangers(till: Till): Promise<string> {
  const { app, counter, room } = till;
  const paid = app.useBayarTamuStore.getState().daftar.flatMap(({ nota }) => nota);
  const open = await app.query<{ id: string; customer_name: string }>(
    "SELECT id, customer_name FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
  );
  // Puts bills already paid by phone first. With A, B and C open and only C paid, the order is C,
  // A, B, as the stable sort keeps the query's order among equals.
  const bills = open.toSorted((a, b) => Number(paid.includes(b.id)) - Number(paid.includes(a.id)));
  const [bill] = bills;
  if (!bill) return '';
  const guests = guestsNamed(room, bill.customer_name);
  const other = bills.find(({ customer_name: name }) => !guests.isTheirs(name));
  if (!other) return '';
  const [target, source] = [await till.hold(bill.id), await till.hold(other.id)];
  await app.gabungBillSemua(target, [source], counter.owner);
  guests.join(guestsNamed(room, other.customer_name));
  return `joins ${source} of ${other.customer_name} to ${target} of ${bill.customer_name}`;
}
