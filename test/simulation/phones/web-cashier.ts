/*
 * Acts as a cashier working directly on the central server's records, without a tablet or its app.
 * One call picks a bill that nobody else is paying, then either adds a dish to it or settles it in
 * full with cash. The dish book and the guests' sums are updated along with the records.
 */
import { textOf } from '@/lib/parse-object';
import { paidByPhoneUntil } from '#test/central-server/guest-phones';
import { addLine } from '#test/central-server/sync/new-bill';
import type { Row } from '#test/central-server/sync/records';
import { guestsNamed, type Room } from './room';

/** Somebody at the central server's own till takes orders and money. It knows who has paid by phone, or is about to. */
export async function workAtWeb(room: Room): Promise<string> {
  const { business, random, dishes } = room;
  const { records } = business.sync;
  const bills = records.rows('orders').filter((order) => mayBePaid(room, order));
  // With no bills, random still gets 1 rather than 0, and the lookup yields undefined, which ends
  // the turn with an empty sentence.
  const bill = bills[random(bills.length || 1)];
  if (!bill) return '';
  if (random(3) === 0) {
    const [dish] = room.anyDishes();
    addLine(business, bill.id, dish!, 1);
    dishes.see(records.under('order_items', bill.id).map(({ data }) => data));
    return `the web cashier adds ${textOf(dish!.name)} to ${textOf(bill.id)}`;
  }
  const { total } = bill;
  // Cancelled dishes stay among the records, so they are left out of what gets paid.
  const lines = records.under('order_items', bill.id).filter(({ data }) => !data.cancelled);
  await dishes.pay(
    lines.map(({ data }) => ({ id: textOf(data.id), quantity: Number(data.quantity) })),
    async () => {
      const paid = { status: 'paid', payment_method: 'cash', cash_tendered: total, change_amount: 0 };
      records.store('orders', { ...bill, ...paid, updated_at: records.now() });
    },
  );
  guestsNamed(room, bill.customer_name).given += Number(total);
  return `the web cashier takes ${textOf(total)} for ${textOf(bill.id)}`;
}

/**
 * Guests are looked up for closed orders too, so every order's customer name must belong to
 * someone in the room. A phone payment naming the bill blocks it only while its hasil is null.
 */
function mayBePaid(room: Room, { id, status, customer_name: name }: Row): boolean {
  const { guestPayments } = room.business;
  const isOpen = status === 'open' || status === 'ready';
  const isPaid = guestPayments.some(({ nota, hasil }) => hasil === null && nota.includes(textOf(id)));
  const hasDeposit = guestsNamed(room, name).deposits.some(({ orderId }) => orderId === id);
  return isOpen && !isPaid && !hasDeposit && paidByPhoneUntil(room.business, id) === null;
}
