/*
 * Changes the server's records from outside the tablets, one event for each call of actOutside.
 * The candidates (an open bill, a dish, a refundable sale) are drawn first, then the event; if the
 * event lacks its candidate, the call says so and changes nothing, except that a guest without a
 * bill opens a new one. All choices come from the random function passed in, so the same seed
 * tells the same story. The tablets learn of it only by syncing.
 */
import type { Business } from '#test/central-server/business';
import { payAsGuest } from '#test/central-server/guest-payments';
import { bookOnline } from '#test/central-server/online-bookings';
import { emptyOutlet } from '#test/central-server/sync/empty';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import { decide } from '#test/central-server/sync/proposals';
import { heldRefusals, settleByHand, type Refusal } from '#test/central-server/sync/reconciliation';
import type { Row } from '#test/central-server/sync/records';
import { textOf } from '@/lib/parse-object';
import { anyOutlet, workAtDashboard } from './dashboard';

/** What comes over the server while the tablets work: guests order by phone, the owner sits at the dashboard. */
export function actOutside(business: Business, random: (below: number) => number): string {
  const { records, proposals } = business.sync;
  // An empty list still costs one draw, random(1), and gives undefined. Bill and sale may
  // therefore be missing, while at least one active dish that is no bundle has to exist.
  const one = (rows: readonly Row[]) => rows[random(rows.length || 1)];
  const bill = one(records.rows('orders').filter(({ status }) => status === 'open'));
  const [proposal] = proposals.keys();
  const dish = one(records.rows('menu_items').filter(({ is_bundle, is_active }) => !is_bundle && is_active))!;
  const sale = one(records.rows('orders').filter((order) => isRefundable(order, business)));
  // About one call in 150 ends here, before any other event is considered.
  if (random(150) === 0) {
    const { id, name } = one(records.rows('outlets'))!;
    emptyOutlet(business, textOf(id));
    return `the owner empties the outlet ${textOf(name)}`;
  }
  const [held] = heldRefusals(business);
  // The draw is made only while a refusal is held, so about one call in four settles the first of
  // them.
  if (held && random(4) === 0) return settle(business, held);
  switch (random(10)) {
    case 0:
    case 1: {
      const order = bill ?? openBill(business, random);
      addLine(business, order.id, dish, 1 + random(3));
      return `a guest adds ${textOf(dish.name)} to ${textOf(order.id)}`;
    }
    case 2: {
      const order = openBill(business, random);
      addLine(business, order.id, dish, 1);
      return `a guest orders ${textOf(order.id)}`;
    }
    case 3:
    case 4: {
      if (!bill) return 'nothing to pay';
      // The guest pays the bill's whole total as it stands on the server now.
      const { id } = payAsGuest(business, {
        jenis: 'otomatis',
        nota: [textOf(bill.id)],
        nominal: Number(bill.total),
      });
      return `a guest pays ${textOf(bill.id)} by phone (${id})`;
    }
    case 5: {
      if (!proposal) return 'nothing to decide';
      // Of the draws 0, 1 and 2 only 0 refuses, so two proposals in three are approved.
      const isApproved = random(3) > 0;
      decide(business, proposal, isApproved, 'Nanti saja');
      return `the owner ${isApproved ? 'approves' : 'refuses'} ${proposal}`;
    }
    case 6:
      if (!sale) return 'nothing to refund';
      refund(business, sale);
      return `the owner refunds ${textOf(sale.id)}`;
    case 7:
      // One in three of these is a table, the others a dish ordered ahead.
      return random(3) === 0 ? book(business, random) : reserve(business, dish, random);
    default:
      return workAtDashboard(business, random);
  }
}

/** What the server refuses again and again is up to the owner. */
export function settle(business: Business, refusal: Refusal): string {
  const isTaken = settleByHand(business, refusal);
  const { table, id, device } = refusal;
  return `the owner ${isTaken ? 'takes in' : 'turns down'} ${table} ${id} of ${device.code}`;
}

function isRefundable({ id, status, refunded_at, payment_method }: Row, { sync }: Business): boolean {
  const isPaid = status === 'paid' && !refunded_at && payment_method !== 'credit';
  // Refund rows are looked up as well as refunded_at, so a sale with any refund under it is not
  // paid back again.
  return isPaid && sync.records.under('refunds', id).length === 0;
}

/** The money goes back by transfer, not out of a drawer. */
export function refund({ sync: { records } }: Business, { id, outlet_id, total }: Row): void {
  // One moment serves both the refund and the order, so their times agree.
  const now = records.now();
  records.store('refunds', {
    id: records.newId(),
    order_id: id,
    outlet_id,
    amount: total,
    method: 'transfer',
    jenis: 'penuh',
    refund_at: now,
    created_at: now,
  });
  // The status stays 'paid'; it is refunded_at that tells the order has been given back.
  records.change('orders', id, { refunded_at: now, updated_at: now });
}

/** A dish for later, some of it paid beforehand. */
function reserve({ sync: { records } }: Business, dish: Row, random: (below: number) => number): string {
  const [id, now] = [records.newId(), records.now()];
  records.store('dining_reservations', {
    id,
    outlet_id: anyOutlet(records, random),
    jenis: 'pesanan',
    sumber: 'online',
    customer_name: `Tamu ${random(100)}`,
    reservation_date: now.slice(0, 10),
    arrival_time: '12:00',
    deposit_amount: 2000,
    deposit_method: 'qris',
    status: 'confirmed',
    created_at: now,
    updated_at: now,
  });
  // Name and price are copied from the dish as it is now, and the line points to the reservation
  // stored just before.
  records.store('reservasi_barang', {
    id: records.newId(),
    reservation_id: id,
    menu_item_id: dish.id,
    item_name: dish.name,
    unit_price: dish.base_price,
    quantity: 1 + random(3),
    created_at: now,
  });
  return `a guest reserves ${textOf(dish.name)} (${id})`;
}

/** A table for tonight, whose deposit somebody has to find. */
function book(business: Business, random: (below: number) => number): string {
  const outlet_id = textOf(anyOutlet(business.sync.records, random));
  // About one booking in four sets cek_uang.
  const { id } = bookOnline(business, { outlet_id, nama: `Tamu ${random(100)}`, cek_uang: random(4) === 0 });
  return `a guest books a table online (${id})`;
}

export function openBill(business: Business, random: (below: number) => number): Row {
  // No lines are passed here; callers in this file add the first one themselves.
  return newBill(business, {
    outlet_id: anyOutlet(business.sync.records, random),
    customer_name: `Tamu ${random(100)}`,
    asal_publik: 1,
  });
}
