/*
 * Simulates reservations at a cashier's tablet, from booking or pre-ordering to seating, fetching,
 * not turning up or calling off. Each turn draws one happening at random, and the later stages
 * pick from the confirmed reservations in the tablet's database, so they find something only after
 * earlier turns have made one. Where a reservation becomes an order, its id is kept in
 * cashier.lastBill. Each happening returns a sentence on what it did, also when there was nothing
 * to do.
 */
import type { Cashier } from './cashier';
import { anyDishes } from './dishes';

/**
 * Spread into the decision for both calls that cancel with a deposit; a plain status change
 * carries no reason.
 */
const WHY = { alasan: 'Tamu tidak jadi datang' };

/** Guests who call before they come, who come, or who don't. */
export function handleReservations(cashier: Cashier): Promise<string> {
  // An entry's share of the list is its chance: bookTable stands twice and so comes up in two of
  // eight draws, which keeps reservations coming for the others.
  const happenings = [
    bookTable,
    bookTable,
    seatGuests,
    orderAhead,
    fetchOrder,
    giveUp,
    callOffReservation,
    findDeposit,
  ];
  return happenings[cashier.world.random(happenings.length)]!(cashier);
}

async function bookTable(cashier: Cashier): Promise<string> {
  const { tablet, world, counter } = cashier;
  const tables = await tablet.app.query<{ id: string }>(
    'SELECT id FROM dining_tables WHERE is_active = 1 ORDER BY id LIMIT 5',
  );
  // Hours run from 8 to 19, and padding makes them two digits: 8 and '30' become 08:30. When no
  // active table is found, the booking is made with a null tableId.
  const id = await tablet.app.reserveTable(counter, {
    tableId: cashier.one(tables)?.id ?? null,
    customerName: `Tamu ${world.random(100)}`,
    arrivalTime: `${8 + world.random(12)}:${world.random(2) ? '00' : '30'}`.padStart(5, '0'),
    depositAmount: world.random(2) ? 5000 : 0,
    depositMethod: world.random(2) ? 'cash' : 'qris',
  });
  return `reserved a table (${id})`;
}

/** Often they order at once. */
async function seatGuests(cashier: Cashier): Promise<string> {
  const { tablet, world, counter } = cashier;
  const { app } = tablet;
  const guests = await anyReservation(cashier, 'meja');
  if (!guests) return 'no guests to seat';
  // The status is set before any order exists, so guests without a table, and one in four of the
  // rest, remain seated with no bill.
  await app.setReservationStatus(guests.id, 'seated', counter.seller);
  if (!guests.table_id || world.random(4) === 0) return `seated ${guests.id}`;
  const { payment: _, ...bill } = app.cashSale(counter, await anyDishes(cashier), {
    reservationId: guests.id,
    tableId: guests.table_id,
    orderType: 'dine_in',
  });
  const { orderId } = await app.saveOrderOpen({ ...bill, deliveryPartnerId: null });
  cashier.lastBill = orderId;
  return `seated ${guests.id} and kept ${orderId}`;
}

async function orderAhead(cashier: Cashier): Promise<string> {
  const { tablet, world, counter } = cashier;
  // Discounts are cleared from each line, on copies, before the dishes go into the pre-order.
  const dishes = (await anyDishes(cashier)).map((line) => ({ ...line, discount: null }));
  const id = await tablet.app.preOrder(counter, {
    items: dishes,
    dp: world.random(3) ? 3000 : 0,
    metodeDp: world.random(2) ? 'cash' : 'transfer',
  });
  return `took the pre-order ${id}`;
}

async function fetchOrder(cashier: Cashier): Promise<string> {
  const { tablet, counter } = cashier;
  const ordered = await anyReservation(cashier, 'pesanan');
  if (!ordered) return 'nothing to fetch';
  const { seller: userId, shiftId } = counter;
  // The app turns the pre-order into an order and returns its id, so no cart is built here as it
  // is when guests are seated.
  const { orderId } = await tablet.app.processDpPreOrder({ reservationId: ordered.id, userId, shiftId });
  cashier.lastBill = orderId;
  return `kept ${orderId} for pre-order ${ordered.id}`;
}

async function giveUp(cashier: Cashier): Promise<string> {
  // Only table bookings can end as a no-show here; pre-orders are left to callOffReservation.
  const guests = await anyReservation(cashier, 'meja');
  if (!guests) return 'nobody is late';
  await cashier.tablet.app.setReservationStatus(guests.id, 'no_show', cashier.counter.seller);
  return `gave up waiting for ${guests.id}`;
}

async function callOffReservation(cashier: Cashier): Promise<string> {
  const { tablet, world, counter } = cashier;
  const kind = world.random(2) ? 'meja' : 'pesanan';
  const found = await anyReservation(cashier, kind);
  if (!found) return 'no reservation to call off';
  const { seller: userId, owner } = counter;
  const { id: reservationId, deposit_amount: deposit } = found;
  const nasib = world.random(3) ? 'dikembalikan' : 'hangus';
  const approvedBy = tablet.app.approvalBy(owner);
  const decision = { reservationId, userId, approvedBy, nasib, ...WHY } as const;
  // A pre-order takes the first way whatever its deposit. A table with 5000 down goes through the
  // deposit's cancellation, and one with 0 merely changes its status, so nasib then reaches only
  // the returned sentence.
  if (kind === 'pesanan') await tablet.app.cancelDpPreOrder(decision);
  else if (deposit > 0) await tablet.app.cancelReservationDeposit(decision);
  else await tablet.app.setReservationStatus(reservationId, 'cancelled', userId);
  return `called off ${reservationId}, its deposit ${nasib}`;
}

/** Of a table that was booked online. */
async function findDeposit(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const hold = cashier.one(app.useReservasiOnlineStore.getState().menunggu);
  if (!hold) return 'no deposit to look for';
  const isFound = cashier.world.random(3) > 0;
  const isHeard = await (isFound ? app.terimaDpReservasi(hold) : app.tolakDpReservasi(hold, ''));
  return `${isFound ? 'found' : 'missed'} the deposit of ${hold.id}${isHeard ? '' : ', and told nobody'}`;
}

interface Reserved {
  id: string;
  table_id: string | null;
  deposit_amount: number;
}

/**
 * Seated, missed or cancelled reservations no longer match, so none is handled twice. Sorting by
 * id gives the draw a fixed order to choose from, and callers must expect undefined when nothing
 * is confirmed.
 */
async function anyReservation(cashier: Cashier, kind: 'meja' | 'pesanan'): Promise<Reserved | undefined> {
  const reserved = await cashier.tablet.app.query<Reserved>(
    "SELECT id, table_id, deposit_amount FROM dining_reservations WHERE status = 'confirmed' AND jenis = ? ORDER BY id",
    [kind],
  );
  return cashier.one(reserved);
}
