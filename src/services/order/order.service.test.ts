import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import { calculateOrderTotals } from '@/lib/order-totals';
import { getShiftSummary } from '@/services/cash/shift-summary.service';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import {
  PerluPembatalanBarang,
  cancelOrder,
  promoteOpenOrderToPaid,
  refundOrder,
  refundOrderItems,
  resumeOrderToCart,
  saveOrder,
  saveOrderOpen,
  updateOpenOrder,
  voidOrder,
} from './order.service';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

describe('a sale paid at once', () => {
  test('stores the order, its lines and its place in the day', async () => {
    const items = await cartOf(2, 1);
    const first = await saveOrder(cashSale(counter, items));
    const second = await saveOrder(cashSale(counter, await cartOf(1)));
    expect([first, second].map(({ localOrderNumber }) => localOrderNumber.slice(-4))).toEqual([
      '0001',
      '0002',
    ]);

    const order = await readOrder(first.orderId);
    const { total } = calculateOrderTotals(items, counter.outlet);
    expect(order).toMatchObject({ status: 'paid', total, shift_id: counter.shiftId, is_dirty: 1 });
    expect(order.struk_kode).toMatch(/^[a-z0-9]{12}$/);
    expect(await quantities(first.orderId)).toEqual([2, 1]);
    expect(await count('inventory_postings', "status = 'done'")).toBe(2);
  });

  test.each([
    ['too little cash', { cashTendered: 1 }, 'Uang tunai yang diterima belum cukup.'],
    [
      'no proof',
      { method: 'qris', cashTendered: null, changeAmount: null },
      'Bukti pembayaran non-tunai wajib',
    ],
    ['member balance', { method: 'saldo' }, 'Bayar dengan saldo member hanya untuk nota'],
  ])('is refused with %s, and nothing is written', async (_, change, message) => {
    const sale = cashSale(counter, await cartOf(1));
    await expect(saveOrder({ ...sale, payment: { ...sale.payment, ...change } })).rejects.toThrow(message);
    expect(await count('orders')).toBe(0);
  });

  test('is refused at another price than the menu has', async () => {
    const [line] = await cartOf(1);
    const cheap = { ...line!, base_unit_price: 1, unit_price: 1 };
    await expect(saveOrder(cashSale(counter, [cheap]))).rejects.toThrow('tidak sesuai data master');
  });

  test('on account becomes a debt of whom the cashier names', async () => {
    const payment = { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null };
    await run('UPDATE outlets SET payment_credit = 1');
    const receivable = {
      customerId: null,
      customerName: ' Bu  Sri ',
      customerPhone: '',
      dueDate: null,
      notes: '',
    };
    const sale = cashSale(counter, await cartOf(1), { payment, receivable });
    await saveOrder(sale);
    const debt = await getFirst<Tables['receivables']>('SELECT * FROM receivables');
    expect(debt).toMatchObject({ customer_name: 'Bu Sri', amount: sale.totals.total, status: 'open' });
  });
});

describe('a bill kept for later', () => {
  test('is changed and paid: a raise becomes a line of its own, a reduction needs a reason', async () => {
    const bill = await openBill(await cartOf(2, 3));
    const cart = await resumeOrderToCart(bill);
    const [first, second] = cart.items;
    const raised = [{ ...first!, quantity: 3 }, second!];
    const save = (items: typeof raised, pembatalan?: { alasan: string }) =>
      updateOpenOrder(bill, items, calculateOrderTotals(items, counter.outlet), null, {
        userId: counter.owner,
        potonganDimuat: [],
        pembatalan,
      });
    await save(raised);
    expect(await quantities(bill)).toEqual([2, 3, 1]);

    const { items } = await resumeOrderToCart(bill);
    const reduced = [items[0]!, { ...items[1]!, quantity: 1 }, items[2]!];
    await expect(save(reduced)).rejects.toBeInstanceOf(PerluPembatalanBarang);
    await save(reduced, { alasan: 'Tamu batal' });
    expect(await quantities(bill)).toEqual([2, 1, 1]);
    expect(
      await count('order_items', "cancelled = 1 AND quantity = 2 AND cancel_reason = 'Tamu batal'"),
    ).toBe(1);

    await pay(bill);
    expect((await readOrder(bill)).status).toBe('paid');
  });

  test('is paid once, however often the button is tapped', async () => {
    const bill = await openBill(await cartOf(1));
    const results = await Promise.allSettled([pay(bill), pay(bill)]);
    expect(results.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await count('inventory_postings')).toBe(1);
  });

  test('changed elsewhere since it was opened is not overwritten', async () => {
    const bill = await openBill(await cartOf(2));
    const { items } = await resumeOrderToCart(bill);
    await run("UPDATE order_items SET cancelled = 1, cancel_reason = 'Habis' WHERE order_id = ?", [bill]);
    const totals = calculateOrderTotals(items, counter.outlet);
    const options = { userId: counter.owner, potonganDimuat: [] };
    await expect(updateOpenOrder(bill, items, totals, null, options)).rejects.toThrow('dibatalkan: Habis');
  });

  test('can be called off until it is paid', async () => {
    const bill = await openBill(await cartOf(1));
    const request = { orderId: bill, userId: counter.owner, reason: 'Tamu batal', approvedBy: null };
    await cancelOrder(request);
    expect((await readOrder(bill)).status).toBe('cancelled');
    await expect(cancelOrder(request)).rejects.toThrow('status sekarang: cancelled');
    await expect(pay(bill)).rejects.toThrow('sudah selesai (status: cancelled)');
  });
});

describe('undoing a paid order', () => {
  const action = (orderId: string) => ({
    orderId,
    userId: counter.owner,
    approvedBy: counter.owner,
    reason: 'Tamu batal',
    activeShiftId: counter.shiftId,
  });

  test('a void leaves the drawer as if the sale had never been', async () => {
    const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
    await voidOrder(action(orderId));
    expect((await getShiftSummary(counter.shiftId)).expected_cash).toBe(100_000);
    await expect(refundOrder(action(orderId))).rejects.toThrow('status sekarang: voided');
  });

  test('partial refunds add up to the total, and a repeated one pays once', async () => {
    const sale = cashSale(counter, await cartOf(2, 1));
    const { orderId } = await saveOrder(sale);
    const lines = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
    const [two, one] = lines.map(({ id }) => id);
    const first = { ...action(orderId), refundId: 'r1', items: [{ order_item_id: two!, quantity: 1 }] };
    const { amount } = await refundOrderItems(first);
    expect(await refundOrderItems(first)).toMatchObject({ amount });
    const rest = await refundOrderItems({
      ...action(orderId),
      refundId: 'r2',
      items: [
        { order_item_id: two!, quantity: 1 },
        { order_item_id: one!, quantity: 1 },
      ],
    });
    expect(amount + rest.amount).toBe(sale.totals.total);
    expect((await getShiftSummary(counter.shiftId)).expected_cash).toBe(100_000);
    await expect(refundOrder(action(orderId))).rejects.toThrow('sudah diretur sebagian');
  });
});

async function openBill(items: Awaited<ReturnType<typeof cartOf>>): Promise<string> {
  const { payment: _, ...sale } = cashSale(counter, items);
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  return orderId;
}

async function pay(orderId: string): Promise<void> {
  const { items } = await resumeOrderToCart(orderId);
  const { payment, totals } = cashSale(counter, items);
  const { owner: userId, shiftId } = counter;
  await promoteOpenOrderToPaid({
    orderId,
    userId,
    shiftId,
    payment,
    totals,
    items,
    orderDiscount: null,
    potonganDimuat: [],
  });
}

async function readOrder(id: string): Promise<Tables['orders']> {
  return (await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))!;
}

async function quantities(orderId: string): Promise<number[]> {
  const rows = await query<{ quantity: number }>(
    'SELECT quantity FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY rowid',
    [orderId],
  );
  return rows.map(({ quantity }) => quantity);
}

async function count(table: string, where = '1'): Promise<number> {
  return (await getFirst<{ n: number }>(`SELECT COUNT(*) AS n FROM ${table} WHERE ${where}`))!.n;
}
