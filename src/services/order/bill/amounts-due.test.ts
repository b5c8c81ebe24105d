/*
 * Checks against a fresh sample database what guests still owe on open bills, how many lines wait
 * for the kitchen, and which bill a table points to. A test stores a sale through the services,
 * then puts kitchen counts, outlet settings or deposits straight into the tables by SQL, and
 * compares the summaries and lists with calculateOrderTotals. Many of those updates have no WHERE
 * and hit every row, so the tests depend on the database and the shared counter being renewed
 * before each one.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { readOutlet } from '@/db/current-outlet';
import { getFirst, query, run } from '@/db/database';
import { madePortionsByLine, refreshTableStatusStatement } from '@/db/order-status';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import {
  billItemRows,
  billTotalsOfNow,
  madeOnlyBill,
  orderBillSummary,
} from '@/services/order/bill/amounts-due';
import { listOpenOrders } from '@/services/order/lists/open-orders';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from './keep-bill';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

// Each row gives an SQL change, the portions then taken as made out of five, and the lines still
// waiting, at most 1 because the cart has a single line. A count of 7 is capped at 5 and -1 is
// raised to 0, while 'ready' and 'served' give all five without a count being set. A cancelled
// line has no entry in the map, hence undefined and not 0.
test.each([
  ["status = 'pending', jumlah_dibuat = 3", 3, 1],
  ['jumlah_dibuat = 7', 5, 0],
  ['jumlah_dibuat = -1', 0, 1],
  ["status = 'ready'", 5, 0],
  ["status = 'served'", 5, 0],
  ['cancelled = 1', undefined, 0],
])('of five portions with %s', async (change, made, waiting) => {
  const bill = await openBill(await cartOf(5));
  await run(`UPDATE order_items SET ${change}`);
  expect([...(await madePortionsByLine([bill])).values()]).toEqual(made === undefined ? [] : [made]);
  expect((await orderBillSummary(bill, false)).belum).toBe(waiting);
});

test('neither a service nor what came back is waited for', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(5)));
  const { id } = (await getFirst<{ id: string }>('SELECT id FROM order_items'))!;
  const waiting = async () => (await orderBillSummary(orderId, true)).belum;
  await run('UPDATE order_items SET jumlah_dibuat = 3');
  expect(await waiting()).toBe(1);
  await refundOrderItems({
    orderId,
    refundId: 'retur',
    items: [{ order_item_id: id, quantity: 2 }],
    userId: counter.owner,
    approvedBy: approvalBy(counter.owner),
    reason: 'Tidak jadi',
    activeShiftId: counter.shiftId,
  });
  // Of the five portions three are made and two came back, so 5 - 2 = 3 leaves nothing to wait
  // for.
  expect(await waiting()).toBe(0);
  // With the count back at 0, the three portions that were kept are missing again, which shows
  // that the refund lowers the number wanted and doesn't close the line for good.
  await run('UPDATE order_items SET jumlah_dibuat = 0');
  expect(await waiting()).toBe(1);
  await run("UPDATE menu_items SET jenis_item = 'jasa'");
  expect(await waiting()).toBe(0);
});

describe('a bill of what is made', () => {
  test('takes a line by its made portions, with their share of its discount', async () => {
    const [fries, tea] = await cartOf(5, 1);
    const bill = await openBill([{ ...fries!, discount: discount(10_001) }, tea!]);
    await run('UPDATE order_items SET jumlah_dibuat = 3 WHERE quantity = 5');
    // The share of the discount is rounded down: 10,001 * 3 / 5 = 6000.6 becomes 6000. The odd
    // amount is there so that another way of rounding would show.
    const made = { ...fries!, quantity: 3, discount: { amount: 6000 } };
    const { total } = calculateOrderTotals([made], counter.outlet);
    const { total: totalSemua } = (await getFirst<{ total: number }>('SELECT total FROM orders'))!;
    // The deposit is zero, so both totals are full amounts. jumlahMenu counts the fries alone, the
    // one line with something made, while belum is 2: the fries lack two portions and the tea its
    // only one.
    const summary = { total, totalSemua, jumlahMenu: 1, jumlahSemua: 2, belum: 2 };
    expect(await orderBillSummary(bill, true)).toEqual(summary);
    expect((await madeOnlyBill(bill))!.totals.total).toBe(total);
    const listed = { total, total_semua: totalSemua, belum: 2 };
    expect(await listOpenOrders(counter.outlet.id)).toMatchObject([listed]);
    // A row's value is its share of the net line, rounded once at the end, and so doesn't use the
    // 6000 from above. The tea has no made portion and drops out of the rows.
    const value = Math.round(((fries!.unit_price * 5 - 10_001) * 3) / 5);
    expect((await billItemRows([bill], true)).map(({ jumlah, nilai }) => [jumlah, nilai])).toEqual([
      [3, value],
    ]);
  });

  test('keeps to its own lines and discount among others', async () => {
    const [fries, tea] = await cartOf(5, 4);
    const orderDiscount = discount(1000);
    await openBill([fries!], { orderDiscount });
    await openBill([{ ...tea!, discount: discount(2000) }]);
    await run('UPDATE order_items SET jumlah_dibuat = 2');
    // Two portions of each line are made. The fries have no discount of their own and the order's
    // 1000 is taken in full, while the tea keeps 2000 * 2 / 4 = 1000 of its line discount.
    const part = { quantity: 2, discount: null };
    const totals = [
      calculateOrderTotals([{ ...fries!, ...part }], counter.outlet, [orderDiscount]),
      calculateOrderTotals([{ ...tea!, ...part, discount: { amount: 1000 } }], counter.outlet),
    ];
    expect((await listOpenOrders(counter.outlet.id)).map((order) => order.total)).toEqual(
      totals.map(({ total }) => total),
    );
  });

  test('is nothing before anything is made, and the whole where all is billed', async () => {
    const bill = await openBill(await cartOf(2, 1));
    const { total } = (await getFirst<{ total: number }>('SELECT total FROM orders'))!;
    const shown = async () => (await listOpenOrders(counter.outlet.id))[0]!.total;
    expect(await shown()).toBe(0);
    // A bill with nothing made is still limited, to zero amounts; null would mean that the
    // ordinary bill holds, as it does below once the outlet bills everything.
    expect((await madeOnlyBill(bill))!.totals.total).toBe(0);
    await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
    expect([await shown(), await madeOnlyBill(bill)]).toEqual([total, null]);
  });
});

test.each([
  ['service_charge_rate = 20', 0],
  ["price_mode = 'include', tax_rate = 25", 0],
  ["rounding_mode = 'up', rounding_to = 5000", 0],
  ['service_charge_rate = 20', 10_000],
])('an open bill follows the outlet where %s, less the %i that were paid', async (change, deposit) => {
  const items = await cartOf(2, 1);
  const bill = await openBill(items, { orderDiscount: discount(1000) });
  await run(`UPDATE outlets SET tagih_hanya_dibuat = 0, ${change}`);
  await run('UPDATE orders SET deposit_amount = ?', [deposit]);
  // The outlet has to be read again here, since counter.outlet was read before the update and
  // still has the old charges.
  const { total } = calculateOrderTotals(items, (await readOutlet(counter.outlet.id))!, [discount(1000)]);
  expect((await orderBillSummary(bill, false)).total).toBe(total - deposit);
  expect(await listOpenOrders(counter.outlet.id)).toMatchObject([{ total: total - deposit }]);
  // These totals are those of the whole bill, so the deposit isn't taken off, unlike in the
  // summary and the list above.
  expect(await billTotalsOfNow(bill)).toMatchObject({ total });
});

test('a bill whose locked tariff has not arrived yet is listed as it was stored, and stops no other', async () => {
  const bill = await openBill(await cartOf(5, 1));
  await openBill(await cartOf(1));
  await run('UPDATE order_items SET jumlah_dibuat = 1');
  // The bill now claims locked prices while no tariff is stored for it, so its total can't be
  // worked out anew and the stored one is listed.
  await run('UPDATE orders SET harga_terkunci = 1 WHERE id = ?', [bill]);
  const { total } = (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [bill]))!;
  const listed = await listOpenOrders(counter.outlet.id);
  expect(listed.map((order) => order.total)).toEqual([total, expect.any(Number)]);
  // Listing falls back on the stored total, but limiting the bill to its made portions needs the
  // tariff and must fail loudly instead of giving a wrong amount.
  await expect(madeOnlyBill(bill)).rejects.toThrow('belum lengkap');
});

test('a table goes to its oldest unpaid bill, and is free after the last', async () => {
  const { id: tableId } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
  const bills = [];
  for (const minute of [1, 2, 3]) {
    const id = await openBill(await cartOf(1), { orderType: 'dine_in', tableId });
    // Fixed times a minute apart make the age of the bills certain, as they could otherwise be
    // saved within the same instant.
    await run('UPDATE orders SET created_at = ? WHERE id = ?', [`2026-01-01T05:0${minute}:00.000Z`, id]);
    bills.push(id);
  }
  const afterLeaving = async (orderId: string) => {
    await run("UPDATE orders SET status = 'cancelled' WHERE id = ?", [orderId]);
    const { statement, values } = refreshTableStatusStatement(tableId, orderId);
    await run(statement, values);
    return query('SELECT status, current_order_id AS nota FROM dining_tables WHERE id = ?', [tableId]);
  };
  // The newest bill leaves first: with two left, the table must point to the oldest and not to the
  // one saved last.
  expect(await afterLeaving(bills[2]!)).toEqual([{ status: 'occupied', nota: bills[0] }]);
  expect(await afterLeaving(bills[0]!)).toEqual([{ status: 'occupied', nota: bills[1] }]);
  expect(await afterLeaving(bills[1]!)).toEqual([{ status: 'available', nota: null }]);
});

/**
 * Stores a sale without its payment, so that it stays an unpaid bill, and returns its order id.
 * The changes go over the defaults of cashSale.
 */
async function openBill(items: CartLine[], changes: Partial<SaveOrderInput> = {}): Promise<string> {
  const { payment: _, ...bill } = cashSale(counter, items, changes);
  return (await saveOrderOpen({ ...bill, deliveryPartnerId: null })).orderId;
}

/**
 * A manual discount of a fixed amount, so value and amount are equal, tied to no promotion,
 * voucher or approver.
 */
function discount(amount: number): AppliedDiscount {
  const ids = { promotion_id: null, voucher_id: null, approved_by: null };
  return { source: 'manual', value_type: 'nominal', value: amount, amount, label: '', ...ids };
}
