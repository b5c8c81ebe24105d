import { beforeEach, describe, expect, test } from 'vitest';
import { execute, getFirst, query } from '@/db/database';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { approvalBy } from '#test/accounts';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { refusalAfter } from '#test/written';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { moveOpenOrder, sesuaikanMejaNota } from '@/services/floor/tables.service';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { refundOrder } from '@/services/order/undo/refund-order';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { resumeOrderToCart } from './resume-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from './keep-bill';
import { updateOpenOrder } from './update-bill';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

const REFUND_ON_THE_WEB = "UPDATE orders SET refunded_at = '2026-05-01T05:00:00.000Z'";

const TAKEN_OVER = `INSERT OR REPLACE INTO app_settings (key, value) VALUES ('device_id', 'ini');
  UPDATE orders SET owner_device_id = 'lain'`;

/** Each change, what a sync brings between its checks and its commit, and what the cashier is told. */
const LATE: Record<string, [run: () => Promise<() => Promise<unknown>>, arrives: string, told: string]> = {
  'saving a bill that was called off': [
    savingBill,
    "UPDATE orders SET status = 'cancelled'",
    'Hanya order yang belum lunas yang bisa diubah.',
  ],
  'saving a bill of which a line was cancelled': [
    savingBill,
    "UPDATE order_items SET cancelled = 1, cancel_reason = 'Habis'",
    'dibatalkan: Habis',
  ],
  'taking money for a bill that was paid': [
    payingBill,
    "UPDATE orders SET status = 'paid', payment_method = 'qris'",
    'Order sudah selesai (status: paid).',
  ],
  'taking money for a bill that the guest paid from the balance': [
    payingBill,
    'UPDATE orders SET deposit_amount = 5000, dp_saldo = 5000',
    'DP nota ini berubah',
  ],
  'taking money into a drawer that was closed': [
    () => ofAnotherShift(payingBill()),
    "UPDATE shifts SET status = 'closed'",
    'Shift sudah ditutup. Buka shift baru sebelum menerima pembayaran.',
  ],
  'taking the rest of a bill whose deposit was given back': [
    async () => {
      const pay = await payingBill(5000);
      await execute(`INSERT INTO dining_reservations (id, customer_name, reservation_date, arrival_time, deposit_amount)
          VALUES ('ratna', 'Ratna', '2026-05-01', '18:00', 5000);
        UPDATE orders SET reservation_id = 'ratna', deposit_amount = 5000`);
      return pay;
    },
    "UPDATE dining_reservations SET dp_nasib = 'kembali'",
    'DP nota ini berubah',
  ],
  'calling off a bill that was paid': [
    () => billed((orderId) => cancelOrder(undoing(orderId))),
    "UPDATE orders SET status = 'paid'",
    'status sekarang: paid',
  ],
  'saving a bill that another tablet has taken over': [savingBill, TAKEN_OVER, 'dipegang perangkat lain'],
  'taking money for a bill that another tablet has taken over': [
    payingBill,
    TAKEN_OVER,
    'dipegang perangkat lain',
  ],
  'calling off a bill that another tablet has taken over': [
    () => billed((orderId) => cancelOrder(undoing(orderId))),
    TAKEN_OVER,
    'dipegang perangkat lain',
  ],
  'dividing a bill that another tablet has taken over': [
    () => billed(dividing),
    TAKEN_OVER,
    'dipegang perangkat lain',
  ],
  'moving a bill that another tablet has taken over': [
    () => billed((orderId) => sesuaikanMejaNota(orderId, 'canvasser', null, counter.owner)),
    TAKEN_OVER,
    'dipegang perangkat lain',
  ],
  'seating the guests of a bill that another tablet has taken over': [
    async () => {
      const [table] = await query<{ id: string }>('SELECT id FROM dining_tables');
      return billed((orderId) => moveOpenOrder(orderId, table!.id, counter.owner));
    },
    TAKEN_OVER,
    'dipegang perangkat lain',
  ],
  'voiding a sale that was refunded': [
    () => sold((orderId) => voidOrder(undoing(orderId))),
    REFUND_ON_THE_WEB,
    'sudah di-refund',
  ],
  'voiding a sale of a drawer that was closed': [
    () => sold((orderId) => voidOrder(undoing(orderId))),
    "UPDATE shifts SET status = 'closed'",
    'Pakai Refund.',
  ],
  'voiding a sale whose money was taken out of the drawer': [
    () => sold((orderId) => voidOrder(undoing(orderId))),
    'UPDATE shifts SET opening_cash = -1',
    'Void tunai melebihi uang',
  ],
  'refunding a sale that was refunded': [
    () => sold((orderId) => refundOrder(undoing(orderId))),
    REFUND_ON_THE_WEB,
    'jangan dikembalikan lagi',
  ],
  'giving back cash from a drawer that was closed': [
    () => ofAnotherShift(sold((orderId) => refundOrder(undoing(orderId)))),
    "UPDATE shifts SET status = 'closed'",
    'Shift sudah ditutup. Buka shift baru sebelum melakukan refund.',
  ],
  'giving back a transfer under a shift that was closed': [
    () => ofAnotherShift(sold((orderId) => refundOrder({ ...undoing(orderId), refundMethod: 'transfer' }))),
    "UPDATE shifts SET status = 'closed'",
    'Shift sudah ditutup. Buka shift baru sebelum melakukan refund.',
  ],
  'returning goods that came back elsewhere': [
    () => sold(returningAll),
    `INSERT INTO refunds (id, order_id, outlet_id, refund_at, method, amount, created_at, jenis)
       SELECT 'lain', id, outlet_id, created_at, 'cash', total, created_at, 'sebagian' FROM orders;
     INSERT INTO refund_items (id, refund_id, order_item_id, quantity) SELECT 'lain', 'lain', id, quantity FROM order_items`,
    'yang bisa diretur tinggal 0',
  ],
};

describe('what another device did meanwhile is told, and nothing is written over it', () => {
  test.each(Object.entries(LATE))('%s', async (_, [prepare, arrives, told]) => {
    expect(await refusalAfter(arrives, await prepare())).toContain(told);
  });
});

test('a change that touches nothing of the order holds nobody up', async () => {
  const pay = await payingBill();
  landBeforeNextChange("UPDATE order_items SET status = 'ready'");
  await pay();
  expect(await getFirst('SELECT status FROM orders')).toEqual({ status: 'paid' });
});

describe('a double tap', () => {
  test.each([
    ['paying a bill', payingBill, 'Order sudah selesai (status: paid).'],
    ['voiding', () => sold((orderId) => voidOrder(undoing(orderId))), 'status sekarang: voided'],
    ['refunding', () => sold((orderId) => refundOrder(undoing(orderId))), 'sudah pernah di-refund'],
  ])('on %s does it once', async (_, prepare, told) => {
    const change = await prepare();
    // Either may be through its PIN's check first.
    const taps = await Promise.allSettled([change(), change()]);
    const [done, refused] = taps.toSorted((a, b) => a.status.localeCompare(b.status));
    expect(done!.status).toBe('fulfilled');
    expect(refused).toMatchObject({ status: 'rejected', reason: { message: expect.stringContaining(told) } });
  });

  test('on returning goods gives the same answer twice, and the money once', async () => {
    const change = await sold(returningAll);
    const [first, second] = (await Promise.all([change(), change()])) as { amount: number }[];
    expect(second!.amount).toBe(first!.amount);
    expect(await query('SELECT amount FROM cash_mutations')).toEqual([{ amount: first!.amount }]);
  });
});

function undoing(orderId: string) {
  const { owner, shiftId } = counter;
  return {
    orderId,
    userId: owner,
    approvedBy: approvalBy(owner),
    reason: 'Tamu batal',
    activeShiftId: shiftId,
  };
}

async function billed<T>(change: (orderId: string) => Promise<T>): Promise<() => Promise<T>> {
  const { payment: _, ...sale } = cashSale(counter, await cartOf(2));
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  return () => change(orderId);
}

async function sold<T>(change: (orderId: string) => Promise<T>): Promise<() => Promise<T>> {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(2)));
  return () => change(orderId);
}

/** The shift that the order belongs to isn't the one whose drawer is open now. */
async function ofAnotherShift<T>(prepared: Promise<T>): Promise<T> {
  const change = await prepared;
  await execute('UPDATE orders SET shift_id = NULL');
  return change;
}

async function returningAll(orderId: string) {
  const items = await query<{ order_item_id: string; quantity: number }>(
    'SELECT id AS order_item_id, 2 AS quantity FROM order_items',
  );
  return refundOrderItems({ ...undoing(orderId), refundId: 'retur', items });
}

async function dividing(orderId: string) {
  const [line] = await bacaBarisPisah(orderId);
  return pisahNotaTerbuka(orderId, [{ id: line!.id, jumlah: 1 }], counter.owner);
}

async function savingBill() {
  return billed(async (orderId) => {
    const { items } = await resumeOrderToCart(orderId);
    const totals = calculateOrderTotals(items, counter.outlet);
    await updateOpenOrder(orderId, items, totals, null, { userId: counter.owner, potonganDimuat: [] });
  });
}

async function payingBill(deposit = 0) {
  const { owner: userId, shiftId } = counter;
  const items = await cartOf(2);
  const { payment, totals } = cashSale(counter, items);
  return billed(async (orderId) => {
    const cart = items.map((line) => ({ ...line }));
    const [row] = await query<{ id: string; quantity: number }>('SELECT id, quantity FROM order_items');
    cart[0] = { ...cart[0]!, line_id: row!.id, jumlah_tersimpan: row!.quantity };
    await promoteOpenOrderToPaid({
      orderId,
      userId,
      shiftId,
      payment: { ...payment, cashTendered: totals.total - deposit },
      totals,
      items: cart,
      orderDiscount: null,
      potonganDimuat: [],
      dpLayar: deposit,
    });
  });
}
