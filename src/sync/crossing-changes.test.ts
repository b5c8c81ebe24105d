import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import { insertQuietly, updateQuietly } from '@/db/statements';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { cancelExpense, recordExpense } from '@/services/cash/expense.service';
import { recordReceivablePayment } from '@/services/cash/receivables';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { createLoyaltyMember, updateLoyaltyMember } from '@/services/customers/loyalty-members';
import { modifierLinkStatements } from '@/services/menu/modifiers';
import { clearOutletData } from '@/services/device/outlet-clearing';
import { mergeOpenOrders } from '@/services/bills/merge-orders';
import { saveCustomer } from '@/services/customers/customer.service';
import { cancelDpPreOrder } from '@/services/floor/cancel-pre-order';
import { forgetNotice, listKeptNotices } from '@/services/kitchen/kept-notices';
import { markItemsMade } from '@/services/kitchen/kitchen-marks';
import {
  setReservationStatus,
  updateTableReservation,
  type TableReservationInput,
} from '@/services/floor/reservations';
import { listQuarantineGroups, sendQuarantineGroup } from '@/services/device/quarantine-decisions';
import { createMenuItem, updateMenuItem } from '@/services/menu/menu.service';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { addProduct } from '@/services/product/product.service';
import { addRecipeLine, revokeRecipeLine } from '@/services/stock/recipes';
import { createPurchaseOrder } from '@/services/stock/purchases';
import { NO_AMOUNTS } from '@/services/order/bill/totals-columns';
import { portionId } from '@/lib/order/portion-id';
import { ALREADY_MOVED, mergeReason, splitReason } from '@/lib/order/move-reasons';
import { relatedId } from '@/lib/derived-id';
import { formatRupiah } from '@/lib/money/money';
import { newId } from '@/lib/uuid';
import { nowIso, todayWib } from '@/lib/time';
import { approvalBy } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { addLine } from '#test/central-server/sync/new-bill';
import { decide } from '#test/central-server/sync/proposals';
import { heldRefusals, settleByHand } from '#test/central-server/sync/reconciliation';
import { preOrder, reservationOf, reserveTable } from '#test/reservations';
import { refund } from '#test/simulation/outside';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import * as bills from './bills/join-bill';
import { MAYBE_SAME_MONEY } from './ground/pending-money';
import { readPullHoldStatus } from './pull/held-rows';
import { pullFromServer } from './pull/pull.service';
import { listFailedPushOrders, requeueFailedOrders, requeueFailedRows } from './push/refusals';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

/** What the simulated tablets have found out, each told as shortly as it can be. */

const { joinBill } = bills;
let server: CentralServer;
let counter: Counter;

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  await execute(`UPDATE outlets SET payment_credit = 1;
    INSERT INTO suppliers (id, name) VALUES ('pemasok', 'Toko Kopi');
    INSERT INTO inventory_materials (id, name, unit, dikenal_pusat) VALUES ('kopi', 'Kopi', 'gram', 1);`);
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test('a debt that was called off here does not come back from the server', async () => {
  const orderId = await sellOnCredit();
  await sync();
  await refundOrder(undoing(orderId));
  const { records } = server.business.sync;
  records.change('orders', orderId, {});
  records.change('receivables', records.rows('receivables')[0]!.id, {});
  void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
  await syncNow(true);
  expect(await query('SELECT * FROM receivables')).toEqual([]);
});

test('money that was given back stays so where the server takes that for older than its own note', async () => {
  const { sync: state } = server.business;
  await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  const [sale] = state.records.rows('orders');
  await voidOrder(undoing(String(sale!.id)));
  let isLate = true;
  state.overrule = (table) => {
    if (table !== 'orders' || !isLate) return undefined;
    isLate = false;
    return { status: 'conflict', server_data: sale! };
  };
  await sync();
  state.records.change('orders', sale!.id, { notes: 'Terima kasih' });
  await sync(2);
  expect(await query('SELECT status FROM orders')).toEqual([{ status: 'voided' }]);
  expect(state.records.rows('orders')).toMatchObject([{ status: 'voided' }]);
});

test('a payment counts though another tablet has changed the bill since, and the server takes that for newer', async () => {
  const { habits, sync: state } = server.business;
  habits.moneyWins = false;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  state.records.change('orders', 'nota', { notes: 'Pedas', updated_at: nowIso() });
  await sync(2);
  expect(state.records.rows('orders')).toMatchObject([{ status: 'paid' }]);
});

test('a debt is owed again once the owner has turned down that its order was called off', async () => {
  const orderId = await sellOnCredit();
  await sync(2);
  const { business } = server;
  const debts = await query('SELECT id, amount FROM receivables');
  business.sync.records.change('orders', orderId, { struk_kode: 'lain' });
  await voidOrder(undoing(orderId));
  await sync(3);
  expect(await query('SELECT id FROM receivables')).toEqual([]);
  expect(heldRefusals(business).map((refusal) => settleByHand(business, refusal))).toEqual([false]);
  await sync(2);
  expect(debts).toHaveLength(1);
  expect(await query('SELECT id, amount FROM receivables')).toEqual(debts);
});

test('what is ordered here for a bill that the server keeps closed stands on the next one, instead of being sent again and again', async () => {
  const { habits, sync: state } = server.business;
  habits.keepsEndedBills = true;
  const teh = newId();
  storeBill(teh);
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  const more = [...items, ...(await cartOf(1))];
  const totals = calculateOrderTotals(more, counter.outlet, []);
  await updateOpenOrder('nota', more, totals, null, { userId: counter.owner, potonganDimuat });
  // Another tablet has found the only dish that it knew there on another bill.
  const { data: bill } = state.records.find('orders', 'nota')!;
  const { data: dish } = state.records.find('order_items', teh)!;
  state.records.store('orders', { ...bill, id: 'lain', local_order_number: 'B-2' });
  const id = portionId(dish as { id: string; quantity: number }, [], 'lain');
  state.records.store('order_items', { ...dish, id, order_id: 'lain' });
  state.records.change('order_items', teh, { cancelled: 1, cancel_reason: ALREADY_MOVED });
  const updated_at = new Date(Date.now() + 5000).toISOString();
  state.records.change('orders', 'nota', { status: 'cancelled', void_reason: ALREADY_MOVED, updated_at });
  await sync(4);
  expect(await query("SELECT status, is_dirty FROM orders WHERE id = 'nota'")).toEqual([
    { status: 'cancelled', is_dirty: 0 },
  ]);
  const [ordered] = await cartOf(1);
  expect(await dueDishes()).toEqual([
    { bill: 'B-1-2', name: ordered!.name },
    { bill: 'B-2', name: 'Teh' },
  ]);
  const { changes } = state.records;
  server.calls.length = 0;
  await sync(2);
  expect(state.records.changes).toBe(changes);
  expect(server.calls.filter(({ path }) => path.endsWith('/push'))).toEqual([]);
});

test.each([
  ['the bill is open again', false, 'B-1'],
  ['the next bill has it, where the server keeps that one closed', true, 'B-1-2'],
])('a dish that stands nowhere else is due with its discount: %s', async (_, keepsEndedBills, bill) => {
  const { habits, sync: state } = server.business;
  habits.keepsEndedBills = keepsEndedBills;
  const teh = newId();
  storeBill(teh);
  const percent = { value_type: 'percent', value: 10, amount: 500, type: 'manual' };
  state.records.store('order_discounts', { id: newId(), order_id: 'nota', ...percent });
  state.records.change('orders', 'nota', { delivery_fee: 8000, loyalty_discount_amount: 300 });
  await sync();
  // Another tablet has taken money for the dish on the bill that it came from, and the server has refused that.
  state.records.change('order_items', teh, { cancelled: 1, cancel_reason: ALREADY_MOVED });
  state.records.change('orders', 'nota', {
    ...NO_AMOUNTS,
    status: 'cancelled',
    void_reason: ALREADY_MOVED,
  });
  await sync(4);
  expect(await dueDishes()).toEqual([{ bill, name: 'Teh' }]);
  const open = state.records.rows('orders').filter(({ status }) => status === 'open');
  expect(open).toMatchObject([
    { local_order_number: bill, discount_amount: 500, delivery_fee: 8000, loyalty_discount_amount: 300 },
  ]);
});

test('all dishes of a bill that the server keeps closed are due on the next one, not only the first', async () => {
  const { habits, sync: state } = server.business;
  habits.keepsEndedBills = true;
  const [teh, kopi] = [newId(), newId()];
  storeBill(teh);
  const coffee = { name: 'Kopi', quantity: 2, unit_price: 9000, subtotal: 18_000 };
  state.records.store('order_items', { id: kopi, order_id: 'nota', ...coffee });
  await sync();
  for (const id of [teh, kopi]) {
    state.records.change('order_items', id, { cancelled: 1, cancel_reason: ALREADY_MOVED });
  }
  const ended = { ...NO_AMOUNTS, status: 'cancelled', void_reason: ALREADY_MOVED };
  state.records.change('orders', 'nota', ended);
  await sync(4);
  const due = await query(`SELECT local_order_number AS bill, name, quantity
    FROM order_items JOIN orders ON orders.id = order_id WHERE orders.status = 'open' AND cancelled = 0 ORDER BY name`);
  expect(due).toEqual([
    { bill: 'B-1-2', name: 'Kopi', quantity: 2 },
    { bill: 'B-1-2', name: 'Teh', quantity: 1 },
  ]);
});

test('a bill that was called off here while another tablet put it on account is owed', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await cancelOrder(undoing('nota'));
  records.change('orders', 'nota', {
    status: 'paid',
    payment_method: 'credit',
    total: 5000,
    struk_kode: 'lain',
  });
  const debt = { id: 'bon', outlet_id: counter.outlet.id, customer_name: 'Bu Sri', amount: 5000 };
  records.store('receivables', { ...debt, order_id: 'nota', paid_amount: 0, status: 'open' });
  await sync();
  expect(await query('SELECT order_id, amount FROM receivables')).toEqual([
    { order_id: 'nota', amount: 5000 },
  ]);
});

test.each<[string, (orderId: string) => Promise<unknown>]>([
  ['is paid in part', () => payDebt(1000)],
  [
    'is settled',
    async () => payDebt((await query<{ amount: number }>('SELECT * FROM receivables'))[0]!.amount),
  ],
  ['shrinks with what came back', giveBackOne],
])('a debt that %s here stays so while the server still sends it as it was', async (_, change) => {
  const orderId = await sellOnCredit();
  await sync(2);
  const { records } = server.business.sync;
  const sums = () => query('SELECT amount, paid_amount, status FROM receivables');
  await change(orderId);
  const changed = await sums();
  records.change('receivables', records.rows('receivables')[0]!.id, { notes: 'Bayar Jumat' });
  await pullFromServer(counter.outlet.id);
  expect(await sums()).toEqual(changed);
  await sync(2);
  expect(await sums()).toEqual(changed);
});

test('an instalment that the server refuses for good is not asked for again', async () => {
  await sellOnCredit();
  await sync(2);
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'receivable_payments' ? { status: 'rejected', error: 'Tidak bisa disimpan.' } : undefined;
  await payDebt(1000);
  await sync(4);
  state.records.change('receivables', state.records.rows('receivables')[0]!.id, { notes: 'Bayar Jumat' });
  await sync();
  expect(await query('SELECT paid_amount, notes FROM receivables')).toEqual([
    { paid_amount: 1000, notes: 'Bayar Jumat' },
  ]);
  delete state.overrule;
});

test('an instalment that was given up here, and has reached the server all the same, counts once', async () => {
  const { records } = server.business.sync;
  await sellOnCredit();
  await sync();
  await payDebt(1000);
  const [instalment] = await query<{ id: string; receivable_id: string }>(
    'SELECT * FROM receivable_payments',
  );
  const refusal = { tabel: 'receivable_payments', baris_id: instalment!.id, gagal: 3, terakhir: nowIso() };
  await runBatch([insertQuietly('tolakan_baris', refusal)]);
  records.store('receivable_payments', instalment!);
  records.change('receivables', instalment!.receivable_id, { notes: 'Minggu depan' });
  await sync(2);
  expect(await query('SELECT paid_amount FROM receivables')).toEqual([{ paid_amount: 1000 }]);
});

test('money that was taken here is kept and listed, though another payment of the bill came first', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  const { records } = server.business.sync;
  records.change('orders', orderId, { struk_kode: 'lain', payment_method: 'qris' });
  await sync(4);
  expect(await query('SELECT payment_method FROM orders')).toEqual([{ payment_method: 'cash' }]);
  expect(await listFailedPushOrders(counter.outlet.id)).toMatchObject([{ id: orderId }]);
});

test('cash that the server refused for an unknown cashier goes once the cashier is known', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'cash_mutations' ? { status: 'rejected', error: 'Pengguna tidak ada.' } : undefined;
  await sync();
  await run(`INSERT INTO cash_mutations (id, shift_id, type, amount, created_by, is_dirty)
    SELECT 'kas', id, 'cash_out', 5000, user_id, 1 FROM shifts`);
  await sync(4);
  delete state.overrule;
  await sync();
  expect(state.records.rows('cash_mutations')).toEqual([]);
  const [cashier] = await query<{ id: string }>(
    'SELECT * FROM users WHERE id = (SELECT user_id FROM shifts)',
  );
  state.records.store('users', { ...cashier, name: 'Rani' });
  await sync();
  expect(state.records.rows('cash_mutations')).toMatchObject([{ id: 'kas' }]);
});

test('what the server refuses for good gives way to its own copy, though that came long before', async () => {
  const { sync: state } = server.business;
  await run(`INSERT INTO expenses (id, outlet_id, description, amount, expense_date, is_dirty)
    SELECT 'gas', id, 'Gas', 20000, '2026-03-01', 1 FROM outlets`);
  await sync(2);
  state.overrule = (table) =>
    table === 'expenses' ? { status: 'rejected', error: 'Sudah dibukukan.' } : undefined;
  state.records.change('expenses', 'gas', { amount: 22_000 });
  await run('UPDATE expenses SET amount = 25000, is_dirty = 1');
  await sync(2);
  expect(await query('SELECT amount FROM expenses')).toEqual([{ amount: 25_000 }]);
  await sync(2);
  expect(await query('SELECT amount FROM expenses')).toEqual([{ amount: 22_000 }]);
  delete state.overrule;
});

test('the refund of a payment that the server refuses waits with its order, and so do its points', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'orders' ? { status: 'rejected', kode: 'uang_ganda', error: 'Sudah dibayar.' } : undefined;
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  // Another tablet's payment of the same bill.
  state.records.store('orders', { id: orderId, status: 'paid', total: 1_000_000 });
  await refundOrder(undoing(orderId));
  const member = { name: 'Ratna', phone: '081234567890' };
  const { id: memberId } = await createLoyaltyMember(counter.outlet.id, member, counter.owner);
  await run(
    `INSERT INTO loyalty_point_logs (id, member_id, order_id, points_delta, reason, created_at, is_dirty)
     VALUES ('poin', ?, ?, 5, 'purchase', '2026', 1)`,
    [memberId, orderId],
  );
  await sync(4);
  expect(state.records.rows('loyalty_members')).toHaveLength(1);
  expect([...state.records.rows('refunds'), ...state.records.rows('loyalty_point_logs')]).toEqual([]);
  delete state.overrule;
});

test('a purchase of which the server refuses a part stays whole here, and goes again as a whole', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'purchase_order_items' ? { status: 'rejected', error: 'Tidak bisa disimpan.' } : undefined;
  await createPurchaseOrder({
    supplierId: 'pemasok',
    purchaseDate: todayWib(),
    items: [{ materialId: 'kopi', quantity: 500, unitCost: 200 }],
    createdBy: counter.owner,
  });
  await sync(5);
  const unsent = 'SELECT is_dirty FROM purchase_orders UNION ALL SELECT is_dirty FROM purchase_order_items';
  expect(await query(unsent)).toEqual([{ is_dirty: 1 }, { is_dirty: 1 }]);
  delete state.overrule;
  await requeueFailedRows();
  await sync();
  expect(await query(unsent)).toEqual([{ is_dirty: 0 }, { is_dirty: 0 }]);
  expect(state.records.rows('purchase_order_items')).toHaveLength(1);
});

test('once the server takes an order that it had refused, the debt for it comes along', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'orders' ? { status: 'rejected', error: 'Kasir tidak dikenal.' } : undefined;
  await sellOnCredit();
  await run(`INSERT INTO receivable_payments (id, receivable_id, amount, paid_at)
    SELECT 'cicilan', id, 1000, created_at FROM receivables`);
  await sync(4);
  delete state.overrule;
  await requeueFailedOrders(counter.outlet.id);
  await sync();
  expect(state.records.rows('receivables')).toHaveLength(1);
  expect(state.records.rows('receivable_payments')).toHaveLength(1);
});

test('a new dish that the owner refuses leaves the menu with its options', async () => {
  const { sync: state } = server.business;
  const groups = await query<{ id: string }>('SELECT id FROM modifiers LIMIT 2');
  const belongings = modifierLinkStatements(
    'baru',
    groups.map(({ id }) => id),
  );
  const dish = { name: 'Es Teler', category_id: null, base_price: 15_000 };
  await createMenuItem(dish, counter.owner, { id: 'baru', belongings });
  await sync();
  decide(server.business, 'menu_items:baru', false, 'Terlalu manis');
  expect(state.decisions).toHaveLength(1);
  await sync();
  expect(await query("SELECT 1 FROM item_modifiers WHERE item_id = 'baru'")).toEqual([]);
  expect(await query("SELECT 1 FROM menu_items WHERE id = 'baru'")).toEqual([]);
});

test('a dish that was corrected while its owner refused the first draft waits for another look', async () => {
  const draft = { name: 'Es Teler', category_id: null, base_price: 150_000 };
  await createMenuItem(draft, counter.owner, { id: 'baru' });
  await sync();
  await updateMenuItem('baru', { base_price: 15_000 }, counter.owner);
  const refuse = (step: string) => {
    if (step === 'collect') decide(server.business, 'menu_items:baru', false, 'Terlalu mahal');
  };
  expect(await syncNow(true, refuse)).toMatchObject({ success: true });
  await sync(2);
  expect(await query("SELECT base_price FROM menu_items WHERE id = 'baru'")).toEqual([
    { base_price: 15_000 },
  ]);
  decide(server.business, 'menu_items:baru', true);
  await sync();
  expect(await query("SELECT * FROM usulan_tertunda WHERE baris_id = 'baru'")).toEqual([]);
});

test('what a new size of a dish takes comes with the size', async () => {
  const { records } = server.business.sync;
  const [dish] = await query<{ id: string }>('SELECT * FROM menu_items WHERE is_bundle = 0 LIMIT 1');
  const recipe = { id: 'resep', variant_id: 'besar', item_id: dish!.id, material_id: 'kopi', quantity: 30 };
  records.store('menu_items', dish!);
  records.store('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' });
  records.store('item_variants', { id: 'besar', item_id: dish!.id, name: 'Besar', price: 20_000 });
  records.store('resep_varian', { ...recipe, unit: 'gram' });
  await sync();
  expect(await query('SELECT quantity FROM resep_varian')).toEqual([{ quantity: 30 }]);
});

test('an ingredient that is taken out of a dish here is taken out at the server', async () => {
  const { proposals, records } = server.business.sync;
  const [dish] = await query<{ id: string }>('SELECT * FROM menu_items WHERE is_bundle = 0 LIMIT 1');
  const line = { id: 'resep', item_id: dish!.id, material_id: 'kopi', quantity: 30, unit: 'gram' };
  records.store('menu_items', dish!);
  records.store('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' });
  records.store('item_recipes', line);
  await sync();
  await revokeRecipeLine('resep');
  await sync();
  expect(proposals.get('item_recipes:resep')?.row).toMatchObject({ quantity: 0 });
});

test('the first stock of new goods goes once the server knows them', async () => {
  const { business } = server;
  const item = { name: 'Galon', category_id: null, base_price: 20_000, jenis_item: 'barang' } as const;
  const goods = { satuan: 'pcs', stokAwal: 12 };
  const actor = { userId: counter.owner, outletId: counter.outlet.id };
  await addProduct({ item, modifierIds: [], photos: [], goods }, actor);
  await sync();
  expect(business.sync.records.rows('stock_mutations')).toEqual([]);
  for (const key of business.sync.proposals.keys()) decide(business, key, true);
  await sync(2);
  expect(business.sync.records.rows('stock_mutations')).toMatchObject([{ quantity: 12 }]);
  expect(await query('SELECT quantity FROM outlet_stocks WHERE quantity <> 0')).toEqual([{ quantity: 12 }]);
});

test('a member whose sale is still to be sent keeps what it has earned here', async () => {
  const { outlet, owner } = counter;
  const { id } = await createLoyaltyMember(outlet.id, { name: 'Ratna', phone: '081234567890' }, owner);
  await sync(2);
  await saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: id }));
  const earned = { total_points: 7, total_spend: 25_000, visit_count: 1, last_transaction_at: '2026' };
  await runBatch([updateQuietly('loyalty_members', id, earned)]);
  server.business.sync.records.change('loyalty_members', id, { name: 'Ratna Dewi' });
  await pullFromServer(outlet.id);
  expect(await query('SELECT * FROM loyalty_members')).toMatchObject([{ name: 'Ratna Dewi', ...earned }]);
});

test('what a dish takes here counts until the owner has decided, whatever another tablet has said of it', async () => {
  const { business } = server;
  const { records } = business.sync;
  const [dish] = await query<{ id: string }>('SELECT * FROM menu_items WHERE is_bundle = 0 LIMIT 1');
  records.store('menu_items', dish!);
  records.store('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' });
  await sync();
  await addRecipeLine(dish!.id, 'kopi', 5, 'gram', counter.outlet.id);
  const elsewhere = { id: 'lain', item_id: dish!.id, material_id: 'kopi', quantity: 30, unit: 'gram' };
  records.store('item_recipes', elsewhere);
  await sync();
  records.change('item_recipes', 'lain', { notes: 'Lagi' });
  await sync();
  const taken = 'SELECT quantity FROM item_recipes';
  expect(await query(taken)).toEqual([{ quantity: 5 }]);
  expect((await readPullHoldStatus())?.ditolak).toEqual([]);
  const [proposal] = [...business.sync.proposals.keys()].filter((key) => key.startsWith('item_recipes'));
  decide(business, proposal!, false);
  await sync();
  expect(await query(taken)).toEqual([{ quantity: 30 }]);
});

test('a sale to a member whom the owner has entered meanwhile counts for that member', async () => {
  const { sync: state } = server.business;
  state.overrule = (table) =>
    table === 'loyalty_members' ? { status: 'rejected', error: 'Tidak bisa disimpan.' } : undefined;
  const person = { name: 'Ratna', phone: '081234567890' };
  const { id: memberId } = await createLoyaltyMember(counter.outlet.id, person, counter.owner);
  await saveOrder(cashSale(counter, await cartOf(1), { loyaltyMemberId: memberId }));
  await sync();
  const entry = { id: 'ratna', outlet_id: counter.outlet.id, joined_at: todayWib(), ...person };
  state.records.store('loyalty_members', entry);
  await pullFromServer(counter.outlet.id);
  delete state.overrule;
  await sync();
  expect(state.records.rows('orders')).toMatchObject([{ loyalty_member_id: 'ratna' }]);
});

test('a debt that comes before its order belongs to it once the order is here', async () => {
  const { records } = server.business.sync;
  await saveOrder(cashSale(counter, await cartOf(1)));
  const [sold] = await query('SELECT * FROM orders');
  const debt = { id: 'bon', outlet_id: counter.outlet.id, customer_name: 'Bu Sri', amount: 40_000 };
  records.store('receivables', { ...debt, order_id: 'nota', paid_amount: 0, status: 'open' });
  await sync(2);
  const debts = 'SELECT order_id, amount FROM receivables';
  expect(await query(debts)).toEqual([{ order_id: null, amount: 40_000 }]);
  records.store('orders', { ...sold, id: 'nota', local_order_number: 'B-1', struk_kode: 'lain' });
  await sync();
  expect(await query(debts)).toEqual([{ order_id: 'nota', amount: 40_000 }]);
  expect(await query('SELECT * FROM tarikan_tertunda')).toEqual([]);
});

test('a sale that comes before its new member belongs to that member once both are here', async () => {
  const { records } = server.business.sync;
  await saveOrder(cashSale(counter, await cartOf(1)));
  const [sold] = await query('SELECT * FROM orders');
  const elsewhere = { id: 'nota', local_order_number: 'B-1', struk_kode: 'lain', loyalty_member_id: 'sri' };
  records.store('orders', { ...sold, ...elsewhere });
  await sync(2);
  const buyer = "SELECT loyalty_member_id FROM orders WHERE id = 'nota'";
  expect(await query(buyer)).toEqual([{ loyalty_member_id: null }]);
  const member = {
    id: 'sri',
    name: 'Bu Sri',
    phone: '0812',
    outlet_id: counter.outlet.id,
    joined_at: '2026',
  };
  records.store('loyalty_members', member);
  await sync(2);
  expect(await query(buyer)).toEqual([{ loyalty_member_id: 'sri' }]);
});

test('an order from before the outlet was emptied, sent all the same, gives way to what the owner has done with it', async () => {
  const { records } = server.business.sync;
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  const [sold] = await query('SELECT * FROM orders');
  const { owner, outlet } = counter;
  await clearOutletData({ outletId: outlet.id, userId: null, kosongKe: 1, asal: 'pusat' });
  const refunded_at = new Date(Date.now() + 60_000).toISOString();
  records.store('orders', { ...sold, refunded_at, updated_at: refunded_at });
  await sync();
  const [group] = (await listQuarantineGroups()).filter(({ tabel }) => tabel === 'orders');
  await sendQuarantineGroup(group!.kelompok, owner, { timpa: true });
  await sync(2);
  expect(await query('SELECT id, refunded_at FROM orders')).toEqual([{ id: orderId, refunded_at }]);
});

test('a sale that is refunded on another tablet stays in the drawer that took the money', async () => {
  const { records } = server.business.sync;
  await saveOrder(cashSale(counter, await cartOf(1)));
  const [sold] = await query('SELECT * FROM orders');
  const elsewhere = { id: 'nota', shift_id: 'laci-lain', local_order_number: 'B-1', struk_kode: 'lain' };
  records.store('orders', { ...sold, ...elsewhere });
  await sync();
  await refundOrder(undoing('nota'));
  await sync();
  const { refunded_at, shift_id } = records.find('orders', 'nota')!.data;
  expect(refunded_at).toBeTruthy();
  expect(shift_id).toBe('laci-lain');
});

test('money given back here stays out of the drawer, though another tablet has refunded the same sale', async () => {
  const { records } = server.business.sync;
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  await voidOrder(undoing(orderId));
  const left = await readExpectedCash(counter.shiftId);
  // The refund itself hasn't arrived yet.
  const later = new Date(Date.now() + 60_000).toISOString();
  const refunded = { ...records.find('orders', orderId)!.data, refunded_at: later, updated_at: later };
  records.store('orders', refunded);
  await sync(2);
  expect(await readExpectedCash(counter.shiftId)).toBe(left);
});

test('a bill comes in without a discount whose dish is gone', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  const discount = { type: 'discount_item', value_type: 'nominal', value: 500, amount: 500 };
  records.store('order_discounts', { id: 'sisa', order_id: 'nota', order_item_id: 'mie', ...discount });
  records.change('orders', 'nota', { status: 'paid' });
  await sync();
  expect(await query('SELECT status FROM orders')).toEqual([{ status: 'paid' }]);
  expect(await query('SELECT * FROM tarikan_tertunda')).toEqual([]);
});

test('a bill with dishes that are not on this menu yet is paid here as it was ordered', async () => {
  const { records } = server.business.sync;
  storeBill();
  const fish = { name: 'Ikan', quantity: 0.5, satuan: 'kg', unit_price: 80_000, subtotal: 40_000 };
  records.store('order_items', { id: 'ikan', order_id: 'nota', menu_item_id: 'usulan', ...fish });
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await sync();
  expect(records.find('orders', 'nota')?.data).toMatchObject({ status: 'paid', subtotal: 45_000 });
});

test('a dish on a known bill is found on the menu once that has come, too', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  const fish = { name: 'Ikan', quantity: 1, unit_price: 80_000, subtotal: 80_000 };
  records.store('order_items', { id: 'ikan', order_id: 'nota', menu_item_id: 'usulan', ...fish });
  records.change('orders', 'nota', {});
  await sync();
  records.store('menu_items', { id: 'usulan', name: 'Ikan', base_price: 80_000, is_active: 1 });
  await sync(2);
  const [dish] = await query("SELECT menu_item_id FROM order_items WHERE id = 'ikan'");
  expect(dish).toEqual({ menu_item_id: 'usulan' });
});

test.each<[string, number, { isCalledOff?: boolean; isJoined?: boolean; staysPaid?: boolean }, string[]]>([
  ['is on a bill of its own', 0, {}, []],
  ['is due on the next bill, once another tablet has joined it to that', 2, { isJoined: true }, []],
  ['is told of where the server takes it for removed', 2, {}, ['Menu belum masuk bill']],
  ['is told of, too, where others called the bill off', 2, { isCalledOff: true }, ['Menu belum masuk bill']],
  [
    'is told of where the server leaves it on the paid one',
    0,
    { staysPaid: true },
    ['Menu belum masuk bill'],
  ],
  ['is told of there once, however late', 2, { staysPaid: true }, ['Menu belum masuk bill']],
])('what guests order while their bill is paid here %s', async (_, failures, how, notices) => {
  const { isCalledOff = false, isJoined = false, staysPaid = false } = how;
  server.business.habits.billsLateDishes = !staysPaid;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  addLine(server.business, 'nota', { name: 'Kopi', base_price: 9000 }, 1);
  if (isCalledOff) {
    const { records } = server.business.sync;
    records.change('order_items', 'teh', { cancel_reason: 'Salah pesan' });
    records.change('orders', 'nota', { status: 'cancelled', void_reason: 'Salah pesan' });
  }
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  for (let time = 0; time < failures; time += 1) {
    void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
    await syncNow(true);
  }
  if (isJoined) joinThere('Kopi');
  await sync(2);
  const due = await query(
    "SELECT name FROM order_items JOIN orders ON order_id = orders.id WHERE orders.status = 'open'",
  );
  expect(due).toEqual(notices.length > 0 ? [] : [{ name: 'Kopi' }]);
  const told = await listKeptNotices();
  expect(told.map(({ judul }) => judul)).toEqual(notices);
  for (const notice of told) await forgetNotice(notice);
  server.business.sync.records.change('orders', 'nota', { notes: 'Terima kasih' });
  await sync(2);
  expect(await listKeptNotices()).toEqual([]);
});

test('what guests order while their bill is paid here is nobody’s to pay once others have called it off with the bill', async () => {
  const { habits, sync: state } = server.business;
  habits.billsLateDishes = false;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  addLine(server.business, 'nota', { name: 'Kopi', base_price: 9000 }, 1);
  for (const { id } of state.records.rows('order_items')) {
    state.records.change('order_items', id, { cancel_reason: 'Salah pesan' });
  }
  state.records.change('orders', 'nota', { status: 'cancelled', void_reason: 'Salah pesan' });
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await sync(3);
  expect(await query('SELECT name, cancelled FROM order_items ORDER BY name')).toEqual([
    { name: 'Kopi', cancelled: 1 },
    { name: 'Teh', cancelled: 0 },
  ]);
  // Nor do reports count it as sold.
  const sold = state.records.rows('order_items').filter(({ cancelled }) => !cancelled);
  expect(sold).toMatchObject([{ name: 'Teh' }]);
  expect((await listKeptNotices()).filter(({ pesan }) => pesan.includes('Kopi'))).toEqual([]);
});

test('a dish that others move to a bill while it is paid here is told of where the server leaves it on the paid one', async () => {
  const { habits, sync: state } = server.business;
  habits.billsLateDishes = false;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  const tea = state.records.find('order_items', 'teh')!.data;
  state.records.store('order_items', {
    ...tea,
    id: portionId({ ...tea, id: newId() }, [], 'nota'),
    name: 'Kopi',
  });
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await sync(2);
  expect(await listKeptNotices()).toMatchObject([{ pesan: expect.stringMatching(/^1× Kopi untuk/) }]);
});

test.each([
  ['leaves it on the paid one', false],
  ['gives it a bill that names no game', true],
])(
  'an hour of play that others join to a bill while it is paid here stays due with its game, where the server %s',
  async (_, billsLateDishes) => {
    const { habits, sync: state } = server.business;
    const { records } = state;
    habits.billsLateDishes = billsLateDishes;
    storeBill();
    const game = { arena_sesi_id: 'main', arena_meja: 'Meja 1' };
    records.change('orders', 'nota', game);
    const hour = { ...records.find('order_items', 'teh')!.data, id: newId(), order_id: 'sewa', name: 'Sewa' };
    records.store('orders', {
      ...records.find('orders', 'nota')!.data,
      id: 'sewa',
      local_order_number: 'B-2',
    });
    records.store('order_items', hour);
    await sync();
    const { items, potonganDimuat } = await resumeOrderToCart('nota');
    const reason = mergeReason('B-1');
    records.store('order_items', { ...hour, id: portionId(hour, [], 'nota'), order_id: 'nota' });
    records.change('order_items', hour.id, { cancelled: 1, cancel_reason: reason });
    records.change('orders', 'sewa', { status: 'cancelled', void_reason: reason, total: 0 });
    await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
    await sync(3);
    expect(await listKeptNotices()).toEqual([]);
    const due = records.rows('orders').filter(({ status }) => status === 'open');
    expect(due).toMatchObject([{ subtotal: 5000, ...game }]);
    const lines = records.rows('order_items').filter(({ cancelled }) => !cancelled);
    expect(lines.map(({ name, order_id }) => [name, order_id])).toEqual([
      ['Teh', 'nota'],
      ['Sewa', due[0]!.id],
    ]);
  },
);

test('a payment keeps all that it was for, though the server has another one and bills a dish of it anew', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  const { data: bill } = records.find('orders', 'nota')!;
  records.store('orders', { ...bill, id: 'baru', local_order_number: 'B-2' });
  records.change('order_items', 'teh', { order_id: 'baru' });
  records.store('order_items', { ...records.find('order_items', 'teh')!.data, id: 'kopi', order_id: 'nota' });
  records.change('orders', 'nota', { status: 'paid', struk_kode: 'lain' });
  await giveBackOne('nota');
  await sync(2);
  const dishes = await query(`SELECT order_id, name, refund_items.quantity AS given_back FROM order_items
    LEFT JOIN refund_items ON order_item_id = order_items.id ORDER BY order_id`);
  expect(dishes).toEqual([
    { order_id: 'baru', name: 'Teh', given_back: null },
    { order_id: 'nota', name: 'Teh', given_back: 1 },
  ]);
});

test('what guests owe for their other orders ends here once another tablet has taken the money for all of them', async () => {
  const { records } = server.business.sync;
  storeBill();
  const { data: bill } = records.find('orders', 'nota')!;
  const tea = records.find('order_items', 'teh')!.data;
  const dishes = ['kedua', 'ketiga'].map((order_id) => {
    records.store('orders', { ...bill, id: order_id, local_order_number: order_id });
    const dish = { ...tea, id: newId(), order_id, name: order_id };
    records.store('order_items', dish);
    return dish;
  });
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await mergeOpenOrders('kedua', ['ketiga']);
  for (const dish of dishes) {
    const { id, order_id } = dish;
    records.store('order_items', { ...dish, id: portionId(dish, [], 'nota'), order_id: 'nota' });
    records.change('order_items', id, { cancelled: 1, cancel_reason: mergeReason('B-1') });
    records.change('orders', order_id, { status: 'cancelled', void_reason: mergeReason('B-1') });
  }
  const paid = { status: 'paid', struk_kode: 'lain', subtotal: 15_000, total: 15_000 };
  records.change('orders', 'nota', paid);
  await sync(3);
  expect(await query("SELECT id, total FROM orders WHERE status = 'open'")).toEqual([]);
  expect(records.rows('orders').filter(({ status }) => status === 'open')).toEqual([]);
});

test('a bill whose joining slips is held with its error and tried again, and all other news comes in', async () => {
  const { records } = server.business.sync;
  storeBill();
  records.store('orders', { ...records.find('orders', 'nota')!.data, id: 'lain', local_order_number: 'B-2' });
  await sync();
  const slip = vi.spyOn(bills, 'joinBill').mockImplementation((versions) => {
    if (versions.server.order.id === 'nota') throw new RangeError('Invalid time value');
    return joinBill(versions);
  });
  for (const id of ['nota', 'lain']) records.change('orders', id, { notes: 'Pedas' });
  await sync();
  slip.mockRestore();
  const notes = () => query('SELECT id, notes FROM orders ORDER BY id');
  expect(await notes()).toEqual([
    { id: 'lain', notes: 'Pedas' },
    { id: 'nota', notes: null },
  ]);
  expect((await readPullHoldStatus())?.ditolak).toMatchObject([
    { tabel: 'orders', baris: 'nota', pesan: 'Invalid time value' },
  ]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 40 * 60_000 });
  await sync();
  vi.useRealTimers();
  expect(await notes()).toEqual([
    { id: 'lain', notes: 'Pedas' },
    { id: 'nota', notes: 'Pedas' },
  ]);
  expect((await readPullHoldStatus())?.ditolak).toEqual([]);
});

test('of dishes that came too late for a payment, people are asked only for those that nobody else has taken money for', async () => {
  const { sync: state } = server.business;
  const { records } = state;
  server.business.habits.billsLateDishes = false;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  const tea = records.find('order_items', 'teh')!.data;
  const coffee = { ...tea, id: newId(), name: 'Kopi', unit_price: 9000, subtotal: 9000 };
  const bread = { ...tea, id: newId(), name: 'Roti', unit_price: 12_000, subtotal: 12_000 };
  for (const dish of [coffee, bread]) {
    records.store('order_items', { ...dish, id: portionId(dish, [], 'nota') });
  }
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await sync(2);
  const told = async () => (await listKeptNotices()).map(({ pesan }) => pesan);
  expect(await told()).toEqual([expect.stringMatching(/1× (Kopi, 1× Roti|Roti, 1× Kopi) untuk/)]);
  // Another tablet hadn't heard that the coffee had moved.
  const paid = { id: 'lain', local_order_number: 'B-2', struk_kode: 'lain' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...paid });
  records.store('order_items', { ...coffee, order_id: 'lain' });
  await sync();
  expect(await told()).toEqual([expect.stringMatching(/^1× Roti untuk/)]);
});

test('a dish that others move to a bill while it is paid here was ordered before, and nobody is told of a new one', async () => {
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  const { records } = server.business.sync;
  const tea = records.find('order_items', 'teh')!.data;
  records.store('order_items', { ...tea, id: portionId({ ...tea, id: newId() }, [], 'nota') });
  records.change('orders', 'nota', { notes: 'Dengan meja sebelah' });
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  for (let time = 0; time < 2; time += 1) {
    void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
    await syncNow(true);
  }
  await sync(2);
  expect(await listKeptNotices()).toEqual([]);
});

test('a dish that was called off here, and paid on another bill to which the server had moved it, is told of once', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await cancelOrder(undoing('nota'));
  records.store('orders', { ...records.find('orders', 'nota')!.data, id: 'baru', status: 'paid' });
  records.change('orders', 'baru', {
    local_order_number: 'B-2',
    struk_kode: 'lain',
    shift_id: counter.shiftId,
  });
  records.change('order_items', 'teh', { order_id: 'baru', status: 'pending', jumlah_dibuat: 0 });
  await sync();
  const [notice, ...others] = await listKeptNotices();
  expect([notice!.judul, others]).toEqual(['Kelebihan bayar', []]);
  const { name } = (await getFirst<{ name: string }>('SELECT name FROM users WHERE id = ?', [
    counter.owner,
  ]))!;
  expect(notice!.pesan).toContain(`dari laci ${name}.`);
  await forgetNotice(notice!);
  records.change('orders', 'baru', { notes: 'Terima kasih' });
  await sync();
  expect(await listKeptNotices()).toEqual([]);
});

test('what was called off here, and paid once elsewhere by QRIS, goes back to its guest without a look at the bank', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await cancelOrder(undoing('nota'));
  const sale = { id: 'baru', status: 'paid', payment_method: 'qris', shift_id: counter.shiftId };
  const bill = { local_order_number: 'B-2', subtotal: 5000, total: 5000, struk_kode: 'lain' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...sale, ...bill });
  records.change('order_items', 'teh', { order_id: 'baru' });
  await sync(2);
  const [notice] = await listKeptNotices();
  expect(notice!.pesan).toMatch(/Retur Sebagian di nota B-2/);
  expect(notice!.pesan).not.toContain(MAYBE_SAME_MONEY);
});

test.each<[string, () => Promise<unknown>]>([
  ['that dish was returned here', () => giveBackOne('baru')],
  ['that sale was voided here', () => voidOrder(undoing('baru'))],
  [
    'that dish was returned on another tablet',
    async () => {
      const { records } = server.business.sync;
      const created_at = nowIso();
      const refund = { order_id: 'baru', amount: 5000, method: 'cash', refund_at: created_at, created_at };
      records.store('refunds', { id: 'retur', ...refund, outlet_id: counter.outlet.id, jenis: 'sebagian' });
      const dish = { refund_id: 'retur', order_item_id: 'teh', quantity: 1, created_at };
      records.store('refund_items', { id: 'a', ...dish });
    },
  ],
  [
    'that sale was given back on another tablet',
    async () => server.business.sync.records.change('orders', 'baru', { refunded_at: nowIso() }),
  ],
])('what a guest has paid for a dish that was called off is asked for until %s', async (_, giveBack) => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await cancelOrder(undoing('nota'));
  const sale = { id: 'baru', status: 'paid', payment_method: 'cash', shift_id: counter.shiftId };
  const bill = { local_order_number: 'B-2', subtotal: 5000, total: 5000, struk_kode: 'lain' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...sale, ...bill });
  records.change('order_items', 'teh', { order_id: 'baru' });
  await sync(2);
  expect(await listKeptNotices()).toMatchObject([
    { pesan: expect.stringMatching(/Retur Sebagian di nota B-2/) },
  ]);
  await giveBack();
  await sync();
  expect(await listKeptNotices()).toEqual([]);
});

test('a dish that was called off here is told of once where the server refuses the payment from here for one that had it', async () => {
  const { records } = server.business.sync;
  storeBill();
  addLine(server.business, 'nota', { name: 'Kopi', base_price: 9000 }, 1);
  await sync();
  await run("UPDATE order_items SET cancelled = 1, cancel_reason = 'Ditolak: Menu habis' WHERE id = 'teh'");
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  const paid = { status: 'paid', struk_kode: 'lain', subtotal: 14_000, total: 14_000 };
  records.change('orders', 'nota', paid);
  await sync(2);
  const [notice, ...others] = await listKeptNotices();
  expect([notice!.judul, others]).toEqual(['Kelebihan bayar', []]);
  expect(notice!.pesan).toMatch(new RegExp(`^1× Teh .* Kembalikan ${formatRupiah(5000)} `));
  await forgetNotice(notice!);
  records.change('orders', 'nota', { notes: 'Terima kasih' });
  await sync(2);
  expect(await listKeptNotices()).toEqual([]);
});

test.each<[string, () => Promise<unknown>, RegExp[]]>([
  [
    'its cash is still to be counted',
    async () => undefined,
    [/^1× .* Buat bill baru/, / tunai .*Mutasi Kas .Cash In/],
  ],
  [
    'its cash was counted before',
    () => run("UPDATE shifts SET status = 'closed'"),
    [/^1× .* Buat bill baru/, / tunai .*Mutasi Kas .Cash Out/],
  ],
  [
    'its money is in the bank',
    () => run("UPDATE orders SET payment_method = 'qris'"),
    [/^1× .* Buat bill baru/, / lewat QRIS untuk .* tidak ada di laci/],
  ],
  [
    'some of it is in the bank',
    () =>
      execute(`UPDATE orders SET payment_method = 'split';
        INSERT INTO order_payments (id, order_id, urutan, metode, jumlah)
          VALUES ('a', 'nota', 1, 'cash', 3000), ('b', 'nota', 2, 'transfer', 2000), ('c', 'nota', 3, 'transfer', 2000)`),
    [/^1× .* Buat bill baru/, / Rp.3\.000 tunai /, / Rp.4\.000 lewat Transfer /],
  ],
  ['nothing, as its sale was voided', () => voidOrder(undoing('nota')), []],
  ['nothing, as its money was given back', () => refundOrder(undoing('nota')), []],
  [
    'nothing, as it went back to the bank',
    async () => {
      await run("UPDATE orders SET payment_method = 'qris'");
      await refundOrder(undoing('nota'));
    },
    [],
  ],
])(
  'where the owner lets another payment of a bill count, people are told what to do about the one from here: %s',
  async (_, follow, notices) => {
    const { business } = server;
    storeBill();
    await sync();
    const { items, potonganDimuat } = await resumeOrderToCart('nota');
    const more = (await cartOf(1)).map((line) => ({ ...line, line_id: newId() }));
    // Whoever has taken the other payment sees to what came too late for it.
    addLine(business, 'nota', { name: 'Kopi', base_price: 9000 }, 1);
    business.sync.records.change('orders', 'nota', { status: 'paid', struk_kode: 'lain' });
    const sale = cashSale(counter, [...items, ...more]);
    await promoteOpenOrderToPaid({ ...sale, orderId: 'nota', potonganDimuat });
    await follow();
    await sync(2);
    settleByHand(business, heldRefusals(business)[0]!);
    await sync(2);
    const told = (await listKeptNotices()).map(({ pesan }) => pesan);
    expect(told.toSorted()).toEqual(notices.map((text) => expect.stringMatching(text)));
  },
);

test('where the owner lets another payment of a bill count, what was given back for that one is known here', async () => {
  const { business } = server;
  const { records } = business.sync;
  storeBill();
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  records.change('orders', 'nota', { status: 'paid', total: 5000, struk_kode: 'lain' });
  refund(business, records.find('orders', 'nota')!.data);
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  await refundOrder(undoing('nota'));
  // All of it comes with the owner's decision.
  void server.disturb('/api/v1/mobile/sync/pull', { status: 503 });
  await syncNow(true);
  settleByHand(business, heldRefusals(business)[0]!);
  await sync(2);
  expect(await query('SELECT id FROM refunds')).toEqual(records.rows('refunds').map(({ id }) => ({ id })));
});

test('a dish that was called off with its bill stays so when the server brings it back on another', async () => {
  storeBill();
  server.business.sync.records.change('order_items', 'teh', { cancel_reason: 'Salah pesan' });
  await sync(2);
  const dishes = await query(
    'SELECT orders.status, cancelled FROM order_items JOIN orders ON orders.id = order_id',
  );
  expect(dishes).toEqual([{ status: 'cancelled', cancelled: 1 }]);
});

test.each([
  ['with the payment', false],
  ['later', true],
])(
  'a dish that was called off here stays so, though the part of its bill that another tablet had divided comes %s',
  async (_, isLate) => {
    const { records } = server.business.sync;
    const id = newId();
    storeBill();
    const { data: dish } = records.find('order_items', 'teh')!;
    records.store('order_items', { ...dish, id });
    await sync();
    await run("UPDATE order_items SET cancelled = 1, cancel_reason = 'Salah pesan' WHERE id = ?", [id]);
    records.change('orders', 'nota', { status: 'paid' });
    records.change('order_items', id, { cancelled: 1, cancel_reason: 'Dipisah ke nota B-2' });
    if (isLate) await sync();
    const open = { id: 'baru', status: 'open', local_order_number: 'B-2' };
    records.store('orders', { ...records.find('orders', 'nota')!.data, ...open });
    records.store('order_items', { ...dish, id: portionId({ ...dish, id }, [], 'baru'), order_id: 'baru' });
    await sync(2);
    expect(await query("SELECT cancelled, cancel_reason FROM order_items WHERE order_id = 'baru'")).toEqual([
      { cancelled: 1, cancel_reason: 'Salah pesan' },
    ]);
  },
);

test.each([
  ['whoever gave it', () => undefined],
  ['also off the dishes that another tablet has just taken to a bill of their own', divideThere],
])('a discount that is taken off here goes at the server too, %s', async (_, meanwhile) => {
  const { records } = server.business.sync;
  storeBill();
  const discount = { type: 'discount_order', value_type: 'percent', value: 10, amount: 500 };
  records.store('order_discounts', { id: newId(), order_id: 'nota', ...discount });
  await sync();
  const { items, orderDiscount, potonganDimuat } = await resumeOrderToCart('nota');
  expect(orderDiscount).toMatchObject({ amount: 500 });
  const totals = calculateOrderTotals(items, counter.outlet);
  await updateOpenOrder('nota', items, totals, null, { userId: counter.owner, potonganDimuat });
  meanwhile();
  await sync();
  expect(records.rows('order_discounts')).toEqual([]);
  expect(await query('SELECT * FROM potongan_dilepas')).toEqual([]);
});

test('a discount that was saved anew here stays, however often the bill comes before it is sent', async () => {
  const { records } = server.business.sync;
  await saveDiscountAnew();
  for (const notes of ['Pedas', 'Tidak pedas']) {
    records.change('orders', 'nota', { notes });
    void server.disturb('/api/v1/mobile/sync/push', { status: 500 });
    await syncNow(true);
  }
  await sync(2);
  expect(records.rows('order_discounts')).toMatchObject([{ amount: 500 }]);
});

test('a discount that was saved anew here is the server’s own again once its bill was called off elsewhere', async () => {
  const { records } = server.business.sync;
  await saveDiscountAnew();
  records.change('order_items', 'teh', { cancel_reason: 'Salah pesan' });
  records.change('orders', 'nota', { status: 'cancelled', void_reason: 'Salah pesan' });
  await sync(2);
  const [{ id }] = records.rows('order_discounts') as [{ id: string }];
  expect(await query('SELECT id FROM order_discounts')).toEqual([{ id }]);
});

test('a dish of a paid bill that was made here stays so, though the bar has sent the bill as it was before', async () => {
  const { records } = server.business.sync;
  storeBill();
  records.change('orders', 'nota', { status: 'paid', struk_kode: 'kode' });
  await sync();
  await markItemsMade('teh', 1, false);
  await sync();
  records.change('order_items', 'teh', { status: 'pending', ready_at: null, jumlah_dibuat: 0 });
  records.change('orders', 'nota', {});
  await sync(2);
  const [dish] = await query("SELECT status, jumlah_dibuat, is_dirty FROM order_items WHERE id = 'teh'");
  expect(dish).toEqual({ status: 'ready', jumlah_dibuat: 1, is_dirty: 0 });
  expect(records.find('order_items', 'teh')?.data).toMatchObject({ status: 'ready', jumlah_dibuat: 1 });
});

test('a dish that was made here stays made, though the server moves it before it has heard of that', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await markItemsMade('teh', 1, false);
  records.change('orders', 'nota', { notes: 'Cepat', updated_at: nowIso() });
  await pullFromServer(counter.outlet.id);
  const open = { id: 'baru', status: 'open', local_order_number: 'P-2' };
  records.change('orders', 'nota', { status: 'paid' });
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...open });
  records.change('order_items', 'teh', { order_id: 'baru', status: 'pending', jumlah_dibuat: 0 });
  await sync(2);
  const made = { order_id: 'baru', status: 'ready' };
  expect(await query('SELECT order_id, status FROM order_items')).toEqual([made]);
  expect(records.rows('order_items')).toMatchObject([made]);
});

test('a portion that was made here, and paid elsewhere, leaves the payment to whoever has voided it since', async () => {
  const { records } = server.business.sync;
  storeBill();
  const juice = { ...records.find('order_items', 'teh')!.data, id: newId(), name: 'Jus' };
  records.store('order_items', juice);
  await sync();
  await markItemsMade(juice.id, 1, false);
  const paid = { status: 'paid', struk_kode: 'lain', local_order_number: 'B-2' };
  const updated_at = new Date(Date.now() - 60 * 60_000).toISOString();
  const portion = { ...juice, id: portionId(juice, [], 'baru'), order_id: 'baru' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, id: 'baru', ...paid, updated_at });
  records.store('order_items', portion);
  records.change('order_items', juice.id, { cancelled: 1, cancel_reason: 'Dipisah ke nota B-2' });
  records.change('orders', 'nota', { updated_at: nowIso() });
  await sync(2);
  expect(records.find('order_items', portion.id)?.data.status).toBe('ready');
  // A void that is still to be sent from another tablet is later.
  const since = Date.parse(String(records.find('orders', 'baru')?.data.updated_at)) - Date.parse(updated_at);
  expect(since).toBeLessThan(1000);
});

test('a dish that was made here, while others called it off with its bill, doesn’t wait to be sent for ever', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await markItemsMade('teh', 1, false);
  records.change('orders', 'nota', { status: 'cancelled', void_reason: 'Salah pesan' });
  records.change('order_items', 'teh', { cancelled: 1, cancel_reason: 'Salah pesan' });
  await sync(2);
  const dishes = await query('SELECT status, jumlah_dibuat, is_dirty FROM order_items');
  expect(dishes).toEqual([{ status: 'pending', jumlah_dibuat: 0, is_dirty: 0 }]);
});

test('a discount that was saved anew with a payment doesn’t stay behind when the server moves its dish', async () => {
  const { records } = server.business.sync;
  storeBill();
  const discount = { type: 'discount_item', value_type: 'nominal', value: 500, amount: 500 };
  records.store('order_discounts', { id: newId(), order_id: 'nota', order_item_id: 'teh', ...discount });
  records.change('order_items', 'teh', { discount_amount: 500 });
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId: 'nota', potonganDimuat });
  const open = { id: 'baru', status: 'open', local_order_number: 'P-2' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...open });
  records.change('order_items', 'teh', { order_id: 'baru' });
  records.change('order_discounts', records.rows('order_discounts')[0]!.id, { order_id: 'baru' });
  await pullFromServer(counter.outlet.id);
  expect(await query('SELECT order_id FROM order_discounts')).toEqual([{ order_id: 'baru' }]);
});

test.each<[string, string, { given: unknown[]; notices: number }]>([
  ['is given there', 'open', { given: [{ order_id: 'lain', amount: 500 }], notices: 0 }],
  ['is told of where that one was paid', 'paid', { given: [], notices: 1 }],
])(
  'what is taken off a bill here, while others join it to the next, %s',
  async (_, status, { given, notices }) => {
    const { records } = server.business.sync;
    storeBill();
    records.store('orders', {
      ...records.find('orders', 'nota')!.data,
      id: 'lain',
      local_order_number: 'B-2',
    });
    addLine(server.business, 'lain', { name: 'Kopi', base_price: 9000 }, 1);
    await sync();
    const discount = { type: 'discount_order', value_type: 'nominal', value: 500, amount: 500 } as const;
    await runBatch([
      insertQuietly('order_discounts', { id: newId(), order_id: 'nota', ...discount }),
      updateQuietly('orders', 'nota', { discount_amount: 500, total: 4500, is_dirty: 1 }),
    ]);
    const { data: tea } = records.find('order_items', 'teh')!;
    const joined = mergeReason('B-2');
    records.change('order_items', 'teh', { cancelled: 1, cancel_reason: joined });
    records.change('orders', 'nota', { status: 'cancelled', void_reason: joined, updated_at: nowIso() });
    records.store('order_items', { ...tea, id: portionId(tea, [], 'lain'), order_id: 'lain' });
    records.change('orders', 'lain', { status, subtotal: 14_000, total: 14_000, updated_at: nowIso() });
    await sync();
    expect(await query('SELECT order_id, amount FROM order_discounts')).toEqual(given);
    expect(await listKeptNotices()).toHaveLength(notices);
  },
);

test('what a tablet has only put together is no later wish than what people have changed', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await run("UPDATE orders SET notes = 'Pedas', is_dirty = 1");
  const changedAt = nowIso();
  records.change('orders', 'nota', { customer_name: 'Budi', updated_at: changedAt });
  await pullFromServer(counter.outlet.id);
  await sync();
  const updated_at = new Date(Date.parse(changedAt) + 1).toISOString();
  expect(records.rows('orders')).toMatchObject([{ notes: 'Pedas', customer_name: 'Budi', updated_at }]);
});

test('a changed bill whose copy from the server can’t be stored is sent once, and stands on the list until it fits', async () => {
  const { records } = server.business.sync;
  storeBill();
  await sync();
  await run('UPDATE order_items SET quantity = 2, is_dirty = 1');
  await run('UPDATE orders SET is_dirty = 1');
  records.change('orders', 'nota', { status: 'paid', order_type: null });
  await sync(4);
  expect(server.calls.filter(({ body }) => JSON.stringify(body).includes('B-1'))).toHaveLength(1);
  expect((await readPullHoldStatus())?.ditolak).toMatchObject([{ tabel: 'orders', baris: 'nota' }]);
  records.change('orders', 'nota', { order_type: 'takeaway' });
  await sync();
  expect(await query('SELECT status FROM orders')).toEqual([{ status: 'paid' }]);
});

test('what is changed of people and their reservations stays, though the server sends it as it was', async () => {
  const { owner: userId, outlet } = counter;
  const reservation = await reserveTable(counter, { depositAmount: 0, depositMethod: null });
  const budi = { name: 'Budi', phone: '081234567890' };
  const customer = await saveCustomer({ id: null, outletId: outlet.id, userId, ...budi });
  const sri = { name: 'Sri', phone: '081298765432' };
  const { id: member } = await createLoyaltyMember(outlet.id, sri, userId);
  await sync();
  const [table] = await query<{ id: string }>('SELECT id FROM dining_tables');
  const details: Partial<TableReservationInput> = {
    tableId: table!.id,
    customerName: 'Ratna',
    customerPhone: '0812',
    partySize: 7,
    reservationDate: '2030-01-01',
    arrivalTime: '19:00',
    gracePeriodMinutes: 45,
    notes: 'Ulang tahun',
    depositAmount: 50_000,
    depositMethod: 'cash',
  };
  await updateTableReservation(reservation, details, userId);
  const andi = { name: 'Andi', phone: '0812', address: 'Jl. Melati', notes: 'Bon', aktif: false };
  await saveCustomer({ id: customer, outletId: outlet.id, userId, ...andi });
  await updateLoyaltyMember(member, { name: 'Bu Sri', birthDate: '1990-05-17' }, userId);
  const rows = async () => {
    const members = await query('SELECT * FROM loyalty_members');
    const reservations = await query('SELECT * FROM dining_reservations WHERE id = ?', [reservation]);
    const customers = await query('SELECT * FROM customers');
    return [...members, ...reservations, ...customers].map(
      ({ created_by: _user, versi_lokal: _version, ...row }) => row,
    );
  };
  const changed = await rows();
  await pullFromServer(outlet.id);
  expect(await rows()).toEqual(changed);
  await sync();
  expect(server.business.sync.records.rows('dining_reservations')).toMatchObject([
    { deposit_amount: 50_000 },
  ]);
});

test('a deposit that is taken here joins what another tablet has changed of the reservation since', async () => {
  const { records } = server.business.sync;
  const id = await reserveTable(counter, { depositAmount: 0, depositMethod: null });
  await sync();
  const deposit = { depositAmount: 50_000, depositMethod: 'cash' } as const;
  await updateTableReservation(id, deposit, counter.owner);
  const later = new Date(Date.now() + 60_000).toISOString();
  records.store('dining_reservations', {
    ...records.find('dining_reservations', id)!.data,
    arrival_time: '21:00',
    updated_at: later,
  });
  await sync(2);
  const both = {
    arrival_time: '21:00',
    deposit_amount: 50_000,
    deposit_method: 'cash',
  };
  expect(records.find('dining_reservations', id)?.data).toMatchObject(both);
  const stored = await query('SELECT * FROM dining_reservations WHERE id = ?', [id]);
  expect(stored).toMatchObject([{ ...both, is_dirty: 0 }]);
});

test.each([
  ['transfer', 'cash'],
  ['cash', 'transfer'],
  ['transfer', 'transfer'],
] as const)('a deposit that came by %s here and by %s elsewhere goes back here', async (here, there) => {
  const { records } = server.business.sync;
  const id = await reserveTable(counter, { depositAmount: 0, depositMethod: null });
  await sync(2);
  await updateTableReservation(id, { depositAmount: 50_000, depositMethod: here }, counter.owner);
  const other = { deposit_amount: 30_000, deposit_method: there };
  records.change('dining_reservations', id, other);
  await sync(2);
  expect(records.find('dining_reservations', id)?.data).toMatchObject(other);
  expect(await reservationOf(id)).toMatchObject(other);
  const back = expect.stringContaining(`Kembalikan ${formatRupiah(50_000)}`);
  expect((await listKeptNotices()).map(({ pesan }) => pesan)).toEqual([back]);
});

test('a deposit that the server has without having said so came once, also where the owner corrects it', async () => {
  const id = await reserveTable(counter, { depositAmount: 0, depositMethod: null });
  await sync(2);
  await updateTableReservation(id, { depositAmount: 5000, depositMethod: 'transfer' }, counter.owner);
  void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
  await syncNow(true);
  const corrected = { deposit_amount: 50_000, updated_at: new Date(Date.now() + 1000).toISOString() };
  server.business.sync.records.change('dining_reservations', id, corrected);
  await sync(2);
  expect(await reservationOf(id)).toMatchObject({ deposit_amount: 50_000 });
  expect(await listKeptNotices()).toEqual([]);
});

test('what another tablet has changed of a guest stays, though the server couldn’t tell of it first', async () => {
  const { records } = server.business.sync;
  const { owner: userId, outlet } = counter;
  const guest = { outletId: outlet.id, userId };
  const id = await saveCustomer({ ...guest, id: null, name: 'Budi' });
  await sync(2);
  records.change('customers', id, { address: 'Jl. Melati' });
  await saveCustomer({ ...guest, id, phone: '0812' });
  void server.disturb('/api/v1/mobile/sync/pull', { status: 500 });
  await syncNow(true);
  await sync(2);
  expect(records.find('customers', id)?.data).toMatchObject({ address: 'Jl. Melati', phone: '0812' });
});

test('what another tablet has changed of a new guest stays, though nobody here heard that the guest had arrived', async () => {
  const { records } = server.business.sync;
  const { owner: userId, outlet } = counter;
  const guest = { outletId: outlet.id, userId };
  const id = await saveCustomer({ ...guest, id: null, name: 'Budi' });
  void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
  await syncNow(true);
  records.change('customers', id, { address: 'Jl. Melati' });
  await saveCustomer({ ...guest, id, phone: '0812' });
  await sync(2);
  expect(records.find('customers', id)?.data).toMatchObject({ address: 'Jl. Melati', phone: '0812' });
});

test('what is changed of a guest once more holds, though the first change had arrived unheard and comes back from another tablet', async () => {
  const { records } = server.business.sync;
  const { owner: userId, outlet } = counter;
  const guest = { outletId: outlet.id, userId };
  const id = await saveCustomer({ ...guest, id: null, name: 'Budi' });
  await sync(2);
  await saveCustomer({ ...guest, id, phone: '0811' });
  void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
  await syncNow(true);
  await saveCustomer({ ...guest, id, phone: '0812' });
  const updated_at = new Date(Date.now() + 60_000).toISOString();
  records.change('customers', id, { notes: 'Bon', updated_at });
  await sync(2);
  expect(records.find('customers', id)?.data).toMatchObject({ notes: 'Bon', phone: '0812' });
});

test('what is changed of a guest here and elsewhere goes by the server’s clock, though this tablet’s is ten minutes ahead', async () => {
  const { records } = server.business.sync;
  const { owner: userId, outlet } = counter;
  const guest = { outletId: outlet.id, userId };
  const now = records.now.bind(records);
  const behind = () => new Date(Date.parse(now()) - 600_000).toISOString();
  vi.spyOn(records, 'now').mockImplementation(behind);
  await sync();
  const id = await saveCustomer({ ...guest, id: null, name: 'Budi', phone: '0811' });
  await sync(2);
  await saveCustomer({ ...guest, id, phone: '0812' });
  await sync(2);
  const sent = records.find('customers', id)!.data;
  expect(Date.parse(String(sent.updated_at)) - Date.parse(behind())).toBeLessThan(60_000);
  // Somebody who has heard of it takes it back.
  const updated_at = new Date(Date.parse(behind()) + 60_000).toISOString();
  records.store('customers', { ...sent, phone: '0811', updated_at });
  await sync(2);
  expect(await query('SELECT phone FROM customers')).toEqual([{ phone: '0811' }]);
});

test('when a bill was changed here is told by the server’s clock, though this tablet’s is ten minutes behind', async () => {
  const { records } = server.business.sync;
  const now = records.now.bind(records);
  const ahead = () => new Date(Date.parse(now()) + 600_000).toISOString();
  vi.spyOn(records, 'now').mockImplementation(ahead);
  storeBill();
  records.change('orders', 'nota', { updated_at: new Date(Date.parse(ahead()) - 300_000).toISOString() });
  await sync();
  const { items, potonganDimuat } = await resumeOrderToCart('nota');
  const totals = calculateOrderTotals(items, counter.outlet);
  const update = { userId: counter.owner, potonganDimuat, notes: 'Cepat' };
  await updateOpenOrder('nota', items, totals, null, update);
  await sync();
  const { notes, updated_at } = records.find('orders', 'nota')!.data;
  expect(notes).toBe('Cepat');
  // Whoever had changed it before takes an earlier time for a copy that hadn't heard of that.
  expect(Date.parse(ahead()) - Date.parse(String(updated_at))).toBeLessThan(60_000);
});

test('what another tablet changes of a guest while the server answers slowly stays, and sales don’t wait for it', async () => {
  const { records } = server.business.sync;
  const { owner: userId, outlet } = counter;
  const guest = { outletId: outlet.id, userId };
  const id = await saveCustomer({ ...guest, id: null, name: 'Budi' });
  await sync(2);
  await saveCustomer({ ...guest, id, phone: '0812' });
  await saveOrder(cashSale(counter, await cartOf(1)));
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now');
  // Each answer takes half a minute: nobody waits for a third one.
  await syncNow(true, (step) => {
    if (step !== 'connect') return;
    clock.mockImplementation(() => now() + 30_000);
    records.change('customers', id, { address: 'Jl. Melati' });
  });
  clock.mockRestore();
  expect(records.rows('orders')).toHaveLength(1);
  await expect
    .poll(() => records.find('customers', id)?.data)
    .toMatchObject({ address: 'Jl. Melati', phone: '0812' });
});

test('a deposit that was paid back stays so, and who has served its dishes since hears what is missing', async () => {
  const { records } = server.business.sync;
  const { owner: userId } = counter;
  const reservationId = await preOrder(counter);
  await sync();
  const before = records.find('dining_reservations', reservationId)!.data;
  const decision = {
    reservationId,
    userId,
    approvedBy: null,
    nasib: 'dikembalikan',
    alasan: 'Batal',
  } as const;
  await cancelDpPreOrder(decision);
  await sync();
  // The other tablet, which knew nothing of it, has made a bill a moment later.
  const later = new Date(Date.now() + 60_000).toISOString();
  records.store('dining_reservations', { ...before, status: 'seated', order_id: 'lain', updated_at: later });
  await sync();
  expect((await readPullHoldStatus())?.ditolak).toEqual([]);
  await sync(2);
  const decided = { status: 'cancelled', dp_nasib: 'dikembalikan' };
  expect(records.find('dining_reservations', reservationId)?.data).toMatchObject(decided);
  expect(await query('SELECT * FROM dining_reservations WHERE id = ?', [reservationId])).toMatchObject([
    { ...decided, is_dirty: 0 },
  ]);
  // And the same seen from there: its payment came first.
  const { orderId, localOrderNumber } = await saveOrder(cashSale(counter, await cartOf(1)));
  await run('UPDATE orders SET reservation_id = ?, deposit_amount = 10000 WHERE id = ?', [
    reservationId,
    orderId,
  ]);
  await sync(2);
  expect((await listKeptNotices()).map(({ judul }) => judul)).toEqual([
    `Nota ${localOrderNumber} kurang bayar ${formatRupiah(10_000)}`,
  ]);
  await forgetNotice((await listKeptNotices())[0]!);
  // For this one, another tablet has taken the money, and tells of it.
  await run(
    `INSERT INTO orders (id, outlet_id, local_order_number, order_type, status, total, reservation_id, deposit_amount)
     VALUES ('lain', ?, 'L-1', 'dine_in', 'paid', 20000, ?, 10000)`,
    [counter.outlet.id, reservationId],
  );
  await sync();
  expect(await listKeptNotices()).toEqual([]);
});

test('guests who paid here in full, while another tablet had seated them with a deposit, get it back', async () => {
  const { records } = server.business.sync;
  records.store('dining_reservations', {
    id: 'tamu',
    outlet_id: counter.outlet.id,
    jenis: 'meja',
    customer_name: 'Bu Sri',
    order_id: null,
    reservation_date: todayWib(),
    arrival_time: '19:00',
    status: 'seated',
    party_size: 2,
    deposit_amount: 10_000,
    deposit_method: 'cash',
    updated_at: nowIso(),
  });
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1)));
  await sync();
  expect(await listKeptNotices()).toEqual([]);
  records.change('dining_reservations', 'tamu', { status: 'completed', order_id: orderId });
  await sync();
  const told = await listKeptNotices();
  expect(told).toMatchObject([
    { pesan: expect.stringContaining(`Kembalikan ${formatRupiah(10_000)} kepada Bu Sri`) },
  ]);
  // They have come back to the table, and the next bill takes it off.
  const next = cashSale(counter, await cartOf(2), { reservationId: 'tamu', dpLayar: 10_000 });
  const cashTendered = next.totals.total - 10_000;
  await saveOrder({ ...next, payment: { ...next.payment, cashTendered } });
  await sync();
  expect(await listKeptNotices()).toEqual([]);
});

test('a decision on a deposit that comes from elsewhere holds, though the guests were seated here since', async () => {
  const { records } = server.business.sync;
  const id = await reserveTable(counter);
  await sync();
  await setReservationStatus(id, 'seated', counter.owner);
  const decided = { status: 'cancelled', dp_nasib: 'hangus' };
  records.change('dining_reservations', id, decided);
  await pullFromServer(counter.outlet.id);
  expect(await query('SELECT * FROM dining_reservations WHERE id = ?', [id])).toMatchObject([decided]);
  await sync(2);
  expect(records.find('dining_reservations', id)?.data).toMatchObject(decided);
});

test('a dish that moved to another bill stays there when its old bill can only be written later', async () => {
  const { sync: state } = server.business;
  const { records } = state;
  const dish = (id: string) => ({
    id,
    order_id: 'nota',
    name: id,
    quantity: 1,
    unit_price: 5000,
    subtotal: 5000,
  });
  records.store('orders', { id: 'nota', local_order_number: 'B-1', order_type: 'takeaway', status: 'open' });
  for (const id of ['teh', 'mie']) records.store('order_items', dish(id));
  await sync();
  // Its discount was left behind, and comes before the dish is known to have moved.
  const discount = { type: 'discount_item', value_type: 'nominal', value: 500, amount: 500 };
  records.store('order_discounts', { id: 'diskon', order_id: 'nota', order_item_id: 'mie', ...discount });
  records.change('order_items', 'mie', { order_id: 'lain' });
  records.change('orders', 'nota', { status: 'paid' });
  records.store('orders', { id: 'lain', local_order_number: 'B-2', order_type: 'takeaway', status: 'open' });
  await sync();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 });
  await sync();
  vi.useRealTimers();
  expect(await query("SELECT status FROM orders WHERE id = 'nota'")).toEqual([{ status: 'paid' }]);
  expect(await query('SELECT id, order_id FROM order_items ORDER BY id')).toEqual([
    { id: 'mie', order_id: 'lain' },
    { id: 'teh', order_id: 'nota' },
  ]);
});

test('a bill that others move to and fro comes along each time', async () => {
  const { records } = server.business.sync;
  const tables = await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY id LIMIT 2');
  storeBill();
  for (const { id: table_id } of [...tables, ...tables]) {
    records.change('orders', 'nota', { table_id });
    await sync();
    expect(await query("SELECT table_id FROM orders WHERE id = 'nota'")).toEqual([{ table_id }]);
  }
});

test('an expense that was taken back here stays so, though the owner has taken it in as it was refused', async () => {
  const { business } = server;
  const { owner: userId, outlet, shiftId } = counter;
  business.sync.overrule = (table) =>
    table === 'expenses' ? { status: 'rejected', error: 'Tidak bisa disimpan.' } : undefined;
  const gas = { description: 'Gas', amount: 5000, expenseDate: todayWib(), paymentSource: 'cash' } as const;
  const id = await recordExpense({
    ...gas,
    outletId: outlet.id,
    categoryId: null,
    shiftId,
    isRecurring: false,
    notes: null,
    userId,
  });
  await sync(3);
  await cancelExpense(id, userId);
  settleByHand(business, heldRefusals(business)[0]!);
  await sync(5);
  delete business.sync.overrule;
  await requeueFailedRows();
  await sync(2);
  const taken = { cancelled_at: expect.any(String) };
  expect(await query('SELECT * FROM expenses')).toMatchObject([{ ...taken, is_dirty: 0 }]);
  expect(business.sync.records.rows('expenses')).toMatchObject([taken]);
});

test('what is changed on a bill, and changed back before any answer came, stays as it was', async () => {
  storeBill();
  await sync();
  const { items, orderDiscount, potonganDimuat } = await resumeOrderToCart('nota');
  const totals = calculateOrderTotals(items, counter.outlet, []);
  const save = (notes: string) =>
    updateOpenOrder('nota', items, totals, orderDiscount, { userId: counter.owner, potonganDimuat, notes });
  await save('Pedas');
  void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
  await syncNow(true);
  expect(server.business.sync.records.find('orders', 'nota')!.data.notes).toBe('Pedas');
  await save('');
  await sync(2);
  expect(await query('SELECT notes FROM orders')).toEqual([{ notes: null }]);
  expect(server.business.sync.records.find('orders', 'nota')!.data.notes).toBeNull();
});

test.each<[string, 'orders' | 'customers', Record<string, string | number>, isLostAgain?: boolean]>([
  ['the kind of an order', 'orders', { order_type: 'delivery' }],
  ['a delivery fee', 'orders', { delivery_fee: 10_000 }],
  ['a fee, time and again,', 'orders', { delivery_fee: 10_000 }, true],
  ['the note on a bill', 'orders', { notes: 'Pedas' }],
  ['the name on a bill', 'orders', { customer_name: 'Budi' }],
  ['a guest’s number', 'customers', { phone: '0811' }],
])(
  'whoever never heard that %s had arrived says it once more, and then gives way to whoever has undone it',
  async (_, table, change, isLostAgain) => {
    const [[column, value] = ['', '']] = Object.entries(change);
    const { records } = server.business.sync;
    storeBill();
    records.store('customers', { id: 'nota', outlet_id: counter.outlet.id, name: 'Ani', is_active: 1 });
    await sync();
    const none = typeof value === 'number' ? 0 : null;
    const there = () => records.find(table, 'nota')!.data[column] ?? none;
    const before = there();
    const undo = (ms: number) => {
      const updated_at = new Date(Date.parse(String(records.find(table, 'nota')!.data.updated_at)) + ms);
      records.change(table, 'nota', { [column]: before, updated_at: updated_at.toISOString() });
    };
    await run(`UPDATE ${table} SET ${column} = ?, updated_at = ?, is_dirty = 1 WHERE id = 'nota'`, [
      value,
      nowIso(),
    ]);
    void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
    await syncNow(true);
    undo(1000);
    if (isLostAgain) void server.disturb('/api/v1/mobile/sync/push', 'answer lost');
    await syncNow(true);
    expect(there()).toBe(value);
    undo(1);
    await sync(2);
    expect(there()).toBe(before);
    expect(await query(`SELECT ${column} FROM ${table}`)).toEqual([{ [column]: before }]);
  },
);

async function sync(times = 1): Promise<void> {
  for (let run = 0; run < times; run += 1) expect(await syncNow(true)).toMatchObject({ success: true });
}

/** With one dish on it, as another tablet has saved it. */
function storeBill(dishId = 'teh'): void {
  const { records } = server.business.sync;
  const dish = { name: 'Teh', quantity: 1, unit_price: 5000, subtotal: 5000 };
  const bill = { local_order_number: 'B-1', order_type: 'takeaway', status: 'open' };
  records.store('orders', { id: 'nota', outlet_id: counter.outlet.id, ...bill });
  records.store('order_items', { id: dishId, order_id: 'nota', ...dish });
}

const dueDishes = () =>
  query(`SELECT local_order_number AS bill, name FROM order_items JOIN orders ON orders.id = order_id
    WHERE orders.status = 'open' AND cancelled = 0 ORDER BY 1`);

/** Another tablet has joined it to the next bill, since it hadn't heard of the payment. */
function joinThere(dish: string): void {
  const { records } = server.business.sync;
  const line = records.rows('order_items').find(({ name }) => name === dish)!;
  const next = { id: 'lain', local_order_number: 'B-2' };
  records.store('orders', { ...records.find('orders', 'nota')!.data, ...next });
  records.store('order_items', { ...line, id: portionId(line, [], 'lain'), order_id: 'lain' });
  records.change('order_items', line.id, { cancelled: 1, cancel_reason: mergeReason('B-2') });
}

/** Another tablet has moved the dish, and of the percentage what was on it. */
function divideThere(): void {
  const { records } = server.business.sync;
  const [discount] = records.rows('order_discounts');
  const { data: bill } = records.find('orders', 'nota')!;
  const { data: dish } = records.find('order_items', 'teh')!;
  addLine(server.business, 'nota', { name: 'Kopi', base_price: 9000 }, 1);
  records.change('orders', 'nota', { updated_at: nowIso() });
  records.store('orders', { ...bill, id: 'lain', local_order_number: 'B-2' });
  records.store('order_items', { ...dish, id: relatedId('teh', 'lain'), order_id: 'lain' });
  records.store('order_discounts', { ...discount!, id: newId(), order_id: 'lain' });
  records.change('order_items', 'teh', { cancelled: 1, cancel_reason: splitReason('B-2') });
}

async function payDebt(amount: number): Promise<void> {
  const [debt] = await query<{ id: string }>('SELECT id FROM receivables');
  const { owner: userId, shiftId } = counter;
  await recordReceivablePayment({
    receivableId: debt!.id,
    shiftId,
    amount,
    method: 'cash',
    notes: '',
    userId,
  });
}

async function giveBackOne(orderId: string): Promise<void> {
  const [line] = await query<{ id: string }>('SELECT id FROM order_items');
  const items = [{ order_item_id: line!.id, quantity: 1 }];
  await refundOrderItems({ ...undoing(orderId), refundId: 'retur', items });
}

async function sellOnCredit(): Promise<string> {
  const payment = { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null } as const;
  const receivable = {
    customerId: null,
    customerName: 'Bu Sri',
    customerPhone: '',
    dueDate: null,
    notes: '',
  };
  return (await saveOrder(cashSale(counter, await cartOf(2), { payment, receivable }))).orderId;
}

function undoing(orderId: string) {
  const { owner, shiftId: activeShiftId } = counter;
  return { orderId, userId: owner, approvedBy: approvalBy(owner), reason: 'Salah pesan', activeShiftId };
}

/** The bill has a discount at the server, and is saved here with it. */
async function saveDiscountAnew(): Promise<void> {
  storeBill();
  const discount = { type: 'discount_order', value_type: 'nominal', value: 500, amount: 500 };
  server.business.sync.records.store('order_discounts', { id: newId(), order_id: 'nota', ...discount });
  await sync();
  const { items, orderDiscount, potonganDimuat } = await resumeOrderToCart('nota');
  const totals = calculateOrderTotals(items, counter.outlet, [orderDiscount!]);
  await updateOpenOrder('nota', items, totals, orderDiscount, { userId: counter.owner, potonganDimuat });
}
