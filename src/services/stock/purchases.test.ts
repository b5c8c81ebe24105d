import { beforeEach, expect, test } from 'vitest';
import { databaseImage, openFileDatabase, openTestDatabase, plansOf } from '#test/database';
import { refusalAfter, writtenBy } from '#test/written';
import { clearCachedOutletId } from '@/db/current-outlet';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { todayWib } from '@/lib/time';
import { recordSupplierPayment } from '@/services/cash/payables';
import { cancelPurchaseOrder, PESAN_PEMBELIAN_SUDAH_DIKIRIM } from './cancel-purchase';
import { refreshLowStockAlertCount } from './low-stock';
import {
  createPurchaseOrder,
  getPurchaseOrder,
  listPurchaseOrders,
  type PurchaseOrderInput,
} from './purchases';
import { listStockMutations } from './stock-history';
import {
  createSupplier,
  deleteSupplier,
  listSupplierPurchases,
  listSuppliers,
  toggleSupplierActive,
} from './suppliers';

const today = todayWib();

beforeEach(async () => {
  await openTestDatabase();
  const user = (id: string, role: 'owner' | 'manager' | 'cashier') =>
    insertRow('users', { id, name: id, role, is_active: 1 });
  const material = (id: string, cost: number) =>
    insertRow('inventory_materials', { id, name: id, unit: 'kg', cost, is_active: 1 });
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: '2026-01-01' }),
    insertRow('outlets', { id: 'timur', name: 'Timur', created_at: '2026-01-02' }),
    user('owner', 'owner'),
    user('manager', 'manager'),
    user('barred', 'manager'),
    user('cashier', 'cashier'),
    insertRow('user_permissions', { user_id: 'barred', can_input_purchase: 0 }),
    insertRow('suppliers', { id: 'toko', name: 'Toko', is_active: 1 }),
    material('beras', 100),
    material('gula', 200),
  ]);
});

const line = (materialId: string, quantity: number, unitCost: number) => ({ materialId, quantity, unitCost });
const buy = (items: PurchaseOrderInput['items'], changes: Partial<PurchaseOrderInput> = {}) =>
  createPurchaseOrder({ supplierId: 'toko', purchaseDate: today, items, createdBy: 'owner', ...changes });
const cancel = (poId: string, changes = {}) =>
  cancelPurchaseOrder({ poId, userId: 'owner', alasan: 'salah ketik', sinkronBerjalan: false, ...changes });
const stock = (id = 'beras') =>
  getFirst(
    `SELECT quantity, stok.cost AS di_outlet, m.cost AS umum FROM inventory_materials AS m
     LEFT JOIN outlet_stocks AS stok ON stok.material_id = m.id AND outlet_id = 'pusat' WHERE m.id = ?`,
    [id],
  );

test('a purchase is written whole', async () => {
  const yesterday = addDaysToDate(today, -1);
  const bought = { invoiceNumber: 'F-7', notes: 'Lunas Senin', purchaseDate: yesterday };
  const {
    audit_log: _,
    app_settings: __,
    ...written
  } = await writtenBy(() => buy([line('beras', 2.5, 12_999)], bought));
  const material = { material_id: 'beras', quantity: 2.5 };
  expect(written).toEqual({
    inventory_materials: [{ id: 'beras', cost: 12_999 }],
    outlet_stocks: [{ ...material, outlet_id: 'pusat', cost: 12_999 }],
    purchase_order_items: [
      { ...material, purchase_order_id: 'purchase_orders', unit_cost: 12_999, total_cost: 32_498 },
    ],
    purchase_orders: [
      {
        outlet_id: 'pusat',
        supplier_id: 'toko',
        purchase_date: yesterday,
        invoice_number: 'F-7',
        notes: 'Lunas Senin',
        total_amount: 32_498,
        created_by: 'owner',
      },
    ],
    stock_mutations: [
      {
        ...material,
        outlet_id: 'pusat',
        type: 'purchase',
        notes: 'PO #F-7',
        purchase_order_id: 'purchase_orders',
        created_by: 'owner',
      },
    ],
  });
});

test('a purchase brings stock, the last price and a debt', async () => {
  const id = await buy([line('beras', 2.5, 12_999), line('beras', 2.5, 12_999), line('gula', 1, 15_000)], {
    invoiceNumber: 'F-7',
    purchaseDate: addDaysToDate(today, -8),
  });
  expect(await getPurchaseOrder(id)).toMatchObject({
    supplier_name: 'Toko',
    total_amount: 79_995,
    paid_amount: 0,
    outlet_id: 'pusat',
    is_dirty: 1,
    items: [{ total_cost: 32_498 }, { total_cost: 32_498 }, { material_name: 'gula' }],
  });
  expect(await stock()).toEqual({ quantity: 5, di_outlet: 12_999, umum: 12_999 });
  expect(
    await query(
      "SELECT type, notes FROM stock_mutations WHERE purchase_order_id = ? AND material_id = 'gula'",
      [id],
    ),
  ).toEqual([{ type: 'purchase', notes: 'PO #F-7' }]);
  expect(await listPurchaseOrders({ from: today })).toEqual([]);
  expect(await listPurchaseOrders({ supplierId: 'toko', to: today })).toMatchObject([{ item_count: 3 }]);
});

test.each<[string, PurchaseOrderInput['items'], Partial<PurchaseOrderInput>]>([
  ['Purchase order harus memiliki minimal 1 item.', [], {}],
  ['Qty setiap item harus lebih dari 0.', [line('beras', Number.NaN, 1)], {}],
  ['Harga beli setiap item harus lebih dari 0.', [line('beras', 1, 0)], {}],
  ['Total purchase order tidak valid.', [line('beras', 0.001, 1)], {}],
  ['Isi tanggalnya.', [line('beras', 1, 1)], { purchaseDate: '' }],
  ['Tanggal tidak boleh di masa depan.', [line('beras', 1, 1)], { purchaseDate: addDaysToDate(today, 1) }],
  [
    'Tanggal paling jauh 7 hari ke belakang.',
    [line('beras', 1, 1)],
    { purchaseDate: addDaysToDate(today, -8), createdBy: 'manager' },
  ],
])('%s', async (message, items, changes) => {
  await expect(buy(items, changes)).rejects.toThrow(message);
  expect(await query('SELECT 1 FROM purchase_orders UNION SELECT 1 FROM stock_mutations')).toEqual([]);
});

test('cancelling takes goods and prices back to the purchase before', async () => {
  const first = await buy([line('beras', 10, 110)], { purchaseDate: addDaysToDate(today, -2) });
  const second = await buy([line('beras', 4, 150), line('gula', 1, 250)]);
  expect(await cancel(second)).toEqual({ hargaTetap: ['gula'] });
  expect(await stock()).toEqual({ quantity: 10, di_outlet: 110, umum: 110 });
  expect(await stock('gula')).toEqual({ quantity: 0, di_outlet: null, umum: 250 });
  expect(await getPurchaseOrder(second)).toBeNull();
  // A price that somebody has set since is theirs.
  await run("UPDATE inventory_materials SET cost = 999 WHERE id = 'beras'");
  expect(await cancel(first)).toEqual({ hargaTetap: [] });
  expect(await stock()).toEqual({ quantity: 0, di_outlet: null, umum: 999 });
  expect(await query('SELECT 1 FROM stock_mutations UNION SELECT 1 FROM purchase_order_items')).toEqual([]);
});

test('a mistyped purchase whose goods are used up in part can be cancelled once the right one is recorded', async () => {
  const mistyped = await buy([line('beras', 3, 1100)]);
  await run('UPDATE outlet_stocks SET quantity = 2');
  await expect(cancel(mistyped)).rejects.toThrow('Catat dulu pembelian yang benar');
  await buy([line('beras', 3, 110)]);
  await cancel(mistyped);
  expect(await stock()).toEqual({ quantity: 2, di_outlet: 110, umum: 110 });
  expect(await listPurchaseOrders()).toMatchObject([{ total_amount: 330 }]);
});

test('what the younger of two outlets has bought is its own after a restart, too, and paid from its drawer', async () => {
  await run("INSERT INTO app_settings (key, value) VALUES ('outlet_id', 'timur')");
  clearCachedOutletId();
  const purchaseOrderId = await buy([line('beras', 3, 110)]);
  const shift = {
    id: 'laci',
    outlet_id: 'timur',
    user_id: 'owner',
    opening_cash: 1000,
    status: 'open',
  } as const;
  await runBatch([insertRow('shifts', { ...shift, opened_at: today })]);
  await openFileDatabase(databaseImage());
  const paying = { shiftId: 'laci', userId: 'owner', method: 'cash', notes: null } as const;
  await recordSupplierPayment({ ...paying, purchaseOrderId, amount: 330 });
  expect(await getPurchaseOrder(purchaseOrderId)).toMatchObject({ outlet_id: 'timur', paid_amount: 330 });
});

test('the goods leave the outlet that they came into', async () => {
  const id = await buy([line('beras', 3, 110)]);
  await run("INSERT INTO app_settings (key, value) VALUES ('outlet_id', 'timur')");
  clearCachedOutletId();
  await cancel(id);
  expect(await query('SELECT outlet_id, quantity FROM outlet_stocks')).toEqual([
    { outlet_id: 'pusat', quantity: 0 },
  ]);
});

test.each<[string, string, object]>([
  ['Alasan pembatalan wajib diisi.', '', { alasan: ' ab ' }],
  ['Alasan paling panjang 200 huruf.', '', { alasan: 'a'.repeat(201) }],
  ['Pembatalan pembelian hanya untuk owner atau manajer.', '', { userId: 'cashier' }],
  ['Anda tidak berwenang mencatat pembelian.', '', { userId: 'barred' }],
  ['Pembelian tidak ditemukan.', '', { poId: 'entah', userId: 'manager' }],
  ['Pembelian ini sudah dibatalkan.', "UPDATE purchase_orders SET dibatalkan_pada = '2026-01-01'", {}],
  [PESAN_PEMBELIAN_SUDAH_DIKIRIM, 'UPDATE purchase_orders SET pernah_dikirim = 1', {}],
  [PESAN_PEMBELIAN_SUDAH_DIKIRIM, "UPDATE stock_mutations SET synced_at = '2026-01-01'", {}],
  ['Sinkron sedang berjalan. Tunggu sebentar lalu coba lagi.', '', { sinkronBerjalan: true }],
  [
    'Pembelian ini sudah ada pembayarannya. Pembatalan tidak bisa dilakukan.',
    `INSERT INTO supplier_payments (id, outlet_id, purchase_order_id, amount, paid_at)
     SELECT 'b', 'pusat', id, 1, '2026-01-01' FROM purchase_orders`,
    {},
  ],
  [
    'Stok beras tinggal 2,999, tidak cukup untuk dibatalkan 3.',
    'UPDATE outlet_stocks SET quantity = 2.999',
    {},
  ],
])('%s %s', async (message, before, changes) => {
  const id = await buy([line('beras', 3, 110)]);
  if (before) await run(before);
  const all = () => query('SELECT * FROM outlet_stocks');
  const stocks = await all();
  await expect(cancel(id, changes)).rejects.toThrow(message);
  expect(await all()).toEqual(stocks);
  expect(await getPurchaseOrder(id)).toMatchObject({ items: [{ quantity: 3 }] });
});

test.each([
  ['collected by a push', 'UPDATE purchase_orders SET pernah_dikirim = 1', PESAN_PEMBELIAN_SUDAH_DIKIRIM],
  [
    'paid',
    `INSERT INTO supplier_payments (id, outlet_id, purchase_order_id, amount, paid_at)
     SELECT 'b', 'pusat', id, 1, '2026-01-01' FROM purchase_orders`,
    'Pembelian ini sudah ada pembayarannya.',
  ],
])('what is %s between the checks and the change stays bought', async (_, arrives, told) => {
  const id = await buy([line('beras', 3, 110)]);
  await refreshLowStockAlertCount();
  expect(await refusalAfter(arrives, () => cancel(id))).toContain(told);
});

test('whenever a push begins to collect a purchase, it is cancelled wholly or not at all', async () => {
  const outcomes = new Set<string>();
  for (let moment = 0; moment < 60; moment += 4) {
    const id = await buy([line('beras', 3, 110)]);
    const cancelling = cancel(id).then(
      () => 'cancelled',
      (error: Error) => error.message,
    );
    for (let step = 0; step < moment; step += 1) await Promise.resolve();
    await run('UPDATE purchase_orders SET pernah_dikirim = 1 WHERE id = ?', [id]);
    const outcome = await cancelling;
    outcomes.add(outcome);
    const isLeft = (await getPurchaseOrder(id)) !== null;
    expect(isLeft).toBe(outcome !== 'cancelled');
    expect(await stock()).toMatchObject({ quantity: isLeft ? 3 : 0 });
    await run('UPDATE outlet_stocks SET quantity = 0');
  }
  expect([...outcomes].toSorted()).toEqual([PESAN_PEMBELIAN_SUDAH_DIKIRIM, 'cancelled'].toSorted());
});

test('a supplier with purchases can only be switched off', async () => {
  await buy([line('beras', 1, 1)]);
  await expect(deleteSupplier('toko', 'owner')).rejects.toThrow(
    'Supplier ini memiliki riwayat pembelian. Nonaktifkan saja.',
  );
  await toggleSupplierActive('toko', 'owner');
  await deleteSupplier(await createSupplier({ name: 'Warung' }, 'owner'), 'owner');
  expect(await listSuppliers()).toEqual([]);
  expect(await listSuppliers(true)).toMatchObject([
    { name: 'Toko', is_dirty: 1 },
    { name: 'Warung', phone: null },
  ]);
});

test('after years, no list of purchases or movements reads all that was ever bought or moved', async () => {
  const counted = await plansOf(async () => {
    await listPurchaseOrders();
    await listSupplierPurchases('toko');
  });
  expect(counted.filter((step) => step.includes('purchase_order_items'))).toEqual([
    expect.stringMatching(/^SEARCH .*\(purchase_order_id=\?\)$/),
    expect.stringMatching(/^SEARCH .*\(purchase_order_id=\?\)$/),
  ]);
  // Read from its end, the log needs no sorting.
  const log = await plansOf(() => listStockMutations({ outletId: 'pusat' }));
  expect(log[0]).toMatch(/^SCAN gerak USING INDEX/);
  expect(log).not.toContainEqual(expect.stringContaining('ORDER BY'));
});
