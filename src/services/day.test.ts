/*
 * Plays one working day at a counter against a test database and compares the result with books
 * kept by hand. Each step calls the real services and then enters in the books what should have
 * come of it, through take or directly; the app's own totals are never copied into them. The steps
 * share one shift and one stock of rice, so their order matters and a mistake in one shows up in
 * the sums at the end. In between, other tablets interfere, buttons are tapped twice and the
 * tablet dies once.
 */
import { beforeEach, expect, test } from 'vitest';
import { execute, getFirst, query, run } from '@/db/database';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import type { PaymentPart } from '@/lib/money/split-payment';
import { newId } from '@/lib/uuid';
import { approvalBy } from '#test/accounts';
import {
  imageAfterNextChange,
  landBeforeNextChange,
  openFileDatabase,
  openTestDatabase,
} from '#test/database';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { closeShift } from '@/services/shift/close-shift';
import { countDrawer } from './cash/drawer-count';
import { getShiftSummary } from './cash/shift-summary.service';
import { cancelOrder, voidOrder } from './order/undo/cancel-void';
import { promoteOpenOrderToPaid } from './order/pay/pay-bill';
import { refundOrder } from './order/undo/refund-order';
import { refundOrderItems } from './order/undo/refund-items';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder, type SaveOrderInput } from './order/pay/save-paid';
import { saveOrderOpen } from './order/bill/keep-bill';
import { updateOpenOrder } from './order/bill/update-bill';
import { retryPendingPostings } from './stock/postings';

/** The first dishes of the sample menu, with the grams of rice in a portion. */
const MENU = {
  nasi: { price: 25_000, rice: 200 },
  mie: { price: 22_000, rice: 0 },
  ayam: { price: 30_000, rice: 150 },
  teh: { price: 8000, rice: 0 },
} as const;
type Dish = keyof typeof MENU;
type Portions = Partial<Record<Dish, number>>;

const OPENING_CASH = 100_000;
const RICE = 50_000;
/**
 * Payment fields for a sale in which no notes change hands.
 */
const WITHOUT_CASH = { cashTendered: null, changeAmount: null, proofImage: 'foto' };

let counter: Counter;
let manager: string;
/** What a bookkeeper beside the counter writes down, with nothing of the app's own reckoning. */
let books: { cash: number; qris: number; debts: number; drawer: number; rice: number };

// Every test starts with a fresh sample database, an open shift and books that match it: 100,000
// in the drawer and 50,000 grams of rice.
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter(OPENING_CASH, 'cashier');
  manager = await userOf('manager');
  books = { cash: 0, qris: 0, debts: 0, drawer: OPENING_CASH, rice: RICE };
  // Recipes and sales on account have to be switched on, or the day would touch neither the stock
  // nor the debts.
  await execute(`UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled';
    UPDATE outlets SET payment_credit = 1;
    INSERT INTO inventory_materials (id, name, unit) VALUES ('beras', 'Beras', 'gram');
    INSERT INTO outlet_stocks (id, material_id, outlet_id, quantity) SELECT 'stok', 'beras', id, ${RICE} FROM outlets;`);
  const dishes = await cartOf(1, 1, 1, 1);
  // Pairs the dishes of the cart with MENU by position, so MENU has to keep the order of the
  // sample menu. Dishes without rice get no recipe.
  for (const [index, { rice }] of Object.values(MENU).entries()) {
    if (rice === 0) continue;
    const values = [newId(), dishes[index]!.menu_item_id, rice];
    await run(
      "INSERT INTO item_recipes (id, item_id, material_id, quantity) VALUES (?, ?, 'beras', ?)",
      values,
    );
  }
});

test('a whole day at the counter ends with the stock, debts, sales and cash of the books', async () => {
  // Two dishes in cash, with a tip, the button tapped twice.
  const first = { nasi: 2, teh: 1 };
  const twice = await sale(first, { orderId: newId(), tipAmount: 2000 });
  // Exactly the bill and the tip: 58,000 of goods make 67,000, and with the tip 69,000.
  twice.payment.cashTendered = bill(first) + 2000;
  // Both calls carry the same order id, and the books enter the sale once. Either call may fail,
  // so only the outcome counts.
  await Promise.allSettled([saveOrder(twice), saveOrder(twice)]);
  take('cash', first);
  // The tip lies in the drawer but is no sale, so books.cash leaves it out.
  books.drawer += 2000;

  // By QRIS, with a discount; on account; in two parts.
  const discounted = { mie: 2, ayam: 1 };
  const qris = { ...WITHOUT_CASH, method: 'qris' as const };
  const byQris = await saveOrder(await sale(discounted, { payment: qris, orderDiscount: manual(5000) }));
  take('qris', discounted, 5000);
  const credit = { ...WITHOUT_CASH, method: 'credit' as const };
  const receivable = {
    customerId: null,
    customerName: 'Bu Sri',
    customerPhone: '',
    dueDate: null,
    notes: '',
  };
  const onAccount = await saveOrder(await sale({ ayam: 2 }, { payment: credit, receivable }));
  take('debts', { ayam: 2 });
  // The bill is 86,600: 50,000 by QRIS and 36,600 in cash. The books first enter it all as cash
  // and then move the QRIS part, which never reaches the drawer.
  await saveOrder(await sale({ nasi: 3 }, { payment: inTwoParts(50_000, bill({ nasi: 3 }) - 50_000) }));
  take('cash', { nasi: 3 });
  books.cash -= 50_000;
  books.drawer -= 50_000;
  books.qris += 50_000;

  // A gift costs its rice and brings no money.
  const { id: added_by_promo } = (await getFirst<{ id: string }>('SELECT id FROM promotions'))!;
  const [paid, gift] = await cart({ mie: 1, nasi: 1 });
  const free = { ...manual(MENU.nasi.price), source: 'promo', promotion_id: added_by_promo } as const;
  await saveOrder(cashSale(counter, [paid!, { ...gift!, added_by_promo, discount: free }]));
  // The goods of 47,000 less the gift of 25,000 leave 22,000, a bill of 25,400. The 200 grams of
  // rice in the gift are taken all the same.
  take('cash', { mie: 1, nasi: 1 }, MENU.nasi.price);

  // A bill of a table grows and shrinks, and then another tablet cancels a dish while it is being paid.
  const table = await keep({ nasi: 2, teh: 3 });
  // One dish goes up from 2 to 4, the other down from 3 to 1. The update below finds the second by
  // its quantity of 1, so this has to come first.
  await change(table, ([nasi, teh]) => [
    { ...nasi!, quantity: 4 },
    { ...teh!, quantity: 1 },
  ]);
  // Lands just before the next write, after pay has already read the bill with the drink still on
  // it.
  landBeforeNextChange(`UPDATE order_items SET cancelled = 1, cancel_reason = 'Habis', is_dirty = 0
    WHERE order_id = '${table}' AND quantity = 1 AND name = 'Es Teh Manis'`);
  await expect(pay(table)).rejects.toThrow('Es Teh Manis (dibatalkan: Habis)');
  // Each call reads the bill anew, now without the cancelled drink. It is paid twice at once but
  // stands in the books once, as 4 portions of rice for 115,500.
  await Promise.allSettled([pay(table), pay(table)]);
  take('cash', { nasi: 4 });

  // Another tablet takes the money of one bill, and one is called off.
  const elsewhere = await keep({ ayam: 1 });
  // The other tablet's payment belongs to no shift here, so neither money nor rice goes into the
  // books.
  landBeforeNextChange(`UPDATE orders SET status = 'paid', payment_method = 'cash', shift_id = NULL,
    shift_id_asal = 'laci-lain', is_dirty = 0 WHERE id = '${elsewhere}'`);
  await expect(pay(elsewhere)).rejects.toThrow('Order sudah selesai (status: paid).');
  const { seller: userId } = counter;
  await cancelOrder({ orderId: await keep({ mie: 5 }), userId, reason: 'Tamu pergi', approvedBy: null });

  // The tablet dies after a sale was stored, before its stock was taken.
  const dying = imageAfterNextChange();
  // The image has to be asked for before the sale, as it is taken after the next change. Opening
  // it afterwards throws away what was written later, as a crash would.
  await saveOrder(await sale({ nasi: 1, ayam: 1 }));
  await settled();
  await openFileDatabase(await dying);
  // The sale is stored but its rice is still there, which is why take is called only after the
  // retries.
  expect(await riceLeft()).toBe(books.rice);
  expect(await retryPendingPostings(userId)).toEqual({ ok: 1, gagal: 0 });
  // A second retry finds nothing left to do, so the stock can't be taken twice.
  expect(await retryPendingPostings(userId)).toEqual({ ok: 0, gagal: 0 });
  take('cash', { nasi: 1, ayam: 1 });

  // A void, a full refund, and one dish of two brought back, tapped twice.
  const mistake = await saveOrder(await sale({ ayam: 4 }));
  // This sale was never entered in the books, so sale and void together have to leave no trace in
  // money or rice.
  await voidOrder(undoing(mistake.orderId));
  await refundOrder(undoing(byQris.orderId));
  // Of the refunded order only the one portion of chicken had rice in it. Its money went back by
  // QRIS, so the drawer stays as it was, and books.qris keeps the sale because refunds are counted
  // apart.
  books.rice += MENU.ayam.rice;
  const cold = await saveOrder(await sale({ ayam: 2 }));
  take('cash', { ayam: 2 });
  const [returned] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [
    cold.orderId,
  ]);
  const refund = {
    ...undoing(cold.orderId),
    refundId: newId(),
    items: [{ order_item_id: returned!.id, quantity: 1 }],
  };
  // Both taps carry the same refundId and both must succeed, yet only one refund may be made. Half
  // of 69,300 is 34,650.
  const [once] = await Promise.all([refundOrderItems(refund), refundOrderItems(refund)]);
  expect(once.amount).toBe(bill({ ayam: 2 }) / 2);
  books.drawer -= once.amount;
  books.rice += MENU.ayam.rice;

  expect(await riceLeft()).toBe(books.rice);
  expect(await query('SELECT order_id, amount, paid_amount FROM receivables')).toEqual([
    { order_id: onAccount.orderId, amount: books.debts, paid_amount: 0 },
  ]);
  // Opening cash of 100,000, cash sales of 377,300 and the tip of 2,000, less the refund of
  // 34,650, make 444,650 in the drawer. The cancelled bill is not among the voids, and the refund
  // tapped twice counts once.
  expect(await getShiftSummary(counter.shiftId)).toMatchObject({
    sales_cash: books.cash,
    sales_qris: books.qris,
    sales_credit: books.debts,
    sales_total: books.cash + books.qris + books.debts,
    void_count: 1,
    refund_count: 2,
    expected_cash: books.drawer,
  });
  const refunds = await query('SELECT method, amount FROM refunds ORDER BY rowid');
  expect(refunds).toEqual([
    { method: 'qris', amount: bill(discounted, 5000) },
    { method: 'cash', amount: once.amount },
  ]);

  // A note of Rp 500 is missing when the cashier counts.
  const { shiftId } = counter;
  // The drawer is counted before the shift is closed, with the same amount in both: 444,150
  // against the expected 444,650.
  const actual = books.drawer - 500;
  await countDrawer({ shiftId, amount: actual, userId });
  expect(await closeShift({ shiftId, userId, closingCashActual: actual })).toEqual({
    shiftId,
    expected: books.drawer,
    actual,
    difference: -500,
  });
});

/** 5 % service, then 10 % tax on both, to the nearest hundred; in whole numbers only. */
function bill(portions: Portions, discount = 0): number {
  const goods = Object.entries(portions).reduce(
    (sum, [dish, count]) => sum + MENU[dish as Dish].price * count,
    0,
  );
  // 1.05 times 1.1 is 1.155, here 1155 thousandths; adding 50,000 before the division rounds
  // halves up. For 58,000 of goods that is 67,040,000 / 100,000, cut to 670, so 67,000.
  return Math.floor(((goods - discount) * 1155 + 50_000) / 100_000) * 100;
}

/**
 * Enters a sale in the books. Only cash reaches the drawer, but the rice is gone however the guest
 * pays.
 */
function take(money: 'cash' | 'qris' | 'debts', portions: Portions, discount = 0): void {
  const total = bill(portions, discount);
  books[money] += total;
  if (money === 'cash') books.drawer += total;
  for (const [dish, count] of Object.entries(portions)) books.rice -= MENU[dish as Dish].rice * count;
}

async function cart(portions: Portions): Promise<CartLine[]> {
  const dishes = await cartOf(1, 1, 1, 1);
  return Object.entries(portions).map(([dish, quantity]) => {
    // Finds the dish by its place in MENU and gives it a line id of its own, so that no two carts
    // share one.
    const line = dishes[Object.keys(MENU).indexOf(dish)]!;
    return { ...line, line_id: newId(), quantity };
  });
}

async function sale(portions: Portions, changes: Partial<SaveOrderInput> = {}): Promise<SaveOrderInput> {
  return cashSale(counter, await cart(portions), changes);
}

/**
 * Stores the order as an open bill. The payment is taken out, since nobody has paid yet.
 */
async function keep(portions: Portions): Promise<string> {
  const { payment: _, ...request } = await sale(portions);
  return (await saveOrderOpen({ ...request, deliveryPartnerId: null })).orderId;
}

/**
 * Works like a screen would: loads the bill, edits its lines and saves them with new totals. What
 * was loaded as potonganDimuat is handed back with them.
 */
async function change(orderId: string, edit: (items: CartLine[]) => CartLine[]): Promise<void> {
  const { items, potonganDimuat } = await resumeOrderToCart(orderId);
  const edited = edit(items);
  const options = { userId: counter.seller, potonganDimuat, pembatalan: { alasan: 'Tamu berubah pikiran' } };
  await updateOpenOrder(orderId, edited, calculateOrderTotals(edited, counter.outlet), null, options);
}

/**
 * Loads the bill right before paying it, so each call works with the lines as they stand at that
 * moment.
 */
async function pay(orderId: string): Promise<void> {
  const { items, potonganDimuat } = await resumeOrderToCart(orderId);
  const { payment, totals } = cashSale(counter, items);
  const { seller: userId, shiftId } = counter;
  const paid = { orderId, userId, shiftId, payment, totals, items, potonganDimuat };
  await promoteOpenOrderToPaid({ ...paid, orderDiscount: null });
}

/**
 * What voids and refunds need alike: the cashier acts, the manager approves, and the running shift
 * is named.
 */
function undoing(orderId: string) {
  const { seller: userId, shiftId: activeShiftId } = counter;
  return { orderId, userId, approvedBy: approvalBy(manager), reason: 'Salah pesan', activeShiftId };
}

function manual(amount: number): AppliedDiscount {
  const none = { promotion_id: null, voucher_id: null, approved_by: null };
  return { source: 'manual', value_type: 'nominal', value: amount, amount, label: 'Diskon', ...none };
}

/**
 * The cash part is handed over exactly, so there is no change; only the QRIS part carries a proof.
 * The two amounts have to add up to the bill.
 */
function inTwoParts(qris: number, cash: number): SaveOrderInput['payment'] {
  const part = (
    urutan: number,
    metode: PaymentPart['metode'],
    jumlah: number,
    diterima: number,
  ): PaymentPart => {
    const whole = { payment_method_id: null, kembalian: 0, bagian_ke: null, bagian_dari: null };
    return {
      id: newId(),
      urutan,
      metode,
      jumlah,
      diterima,
      bukti: metode === 'qris' ? 'foto' : null,
      ...whole,
    };
  };
  const bagian = [part(1, 'qris', qris, 0), part(2, 'cash', cash, cash)];
  return { method: 'split', cashTendered: cash, changeAmount: 0, proofImage: null, bagian };
}

/** Lets entries of the audit trail, which nobody waits for, come to an end. */
function settled(): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, 20);
  });
}

async function riceLeft(): Promise<number> {
  return (await getFirst<{ quantity: number }>("SELECT quantity FROM outlet_stocks WHERE id = 'stok'"))!
    .quantity;
}
