import { beforeEach, expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { reportDateRange, wibDayEndIso, wibDayStartIso } from '@/lib/report-period';
import { createMaterial } from '@/services/stock/materials';
import { addRecipeLine } from '@/services/stock/recipes';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, outletHere, userOf } from '#test/sale';
import { localCogsHistory } from './cogs-history';
import { customerLedger, listLedgerCustomers, supplierLedger } from './ledgers';
import { kitchenPerformanceReport } from './kitchen';
import { localWasteReport, materialConsumptionReport } from './materials';
import { memberPointsReport, pointsFlowReport } from './points';
import { localProfitReport } from './profit';
import { localPurchaseReport } from './purchases';
import { localTipsReport } from './tips';

const PERIOD = { from: wibDayStartIso('2026-05-01'), to: wibDayEndIso('2026-05-31') };
const { from, to } = PERIOD;
const BEFORE = '2026-04-20T05:00:00.000Z';
const WITHIN = '2026-05-05T05:00:00.000Z';
let outlet_id: string;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  outlet_id = (await outletHere()).id;
});

test('materials are told by what sales took and what was thrown away, at today’s price', async () => {
  const movement = (
    id: string,
    material_id: string,
    type: 'order_deduct' | 'order_reversal' | 'spoilage' | 'opname',
    quantity: number,
  ) => insertRow('stock_mutations', { id, material_id, type, quantity, outlet_id, created_at: WITHIN });
  await runBatch([
    insertRow('inventory_materials', {
      id: 'beras',
      name: 'Beras',
      unit: 'kg',
      cost: 100,
      harga_efektif: 12,
    }),
    insertRow('inventory_materials', { id: 'susu', name: 'Susu', unit: 'l', cost: 7 }),
    movement('a', 'beras', 'order_deduct', -5),
    movement('b', 'beras', 'order_reversal', 2),
    movement('hitung', 'susu', 'opname', -40),
    ...Array.from({ length: 250 }, (_, index) => movement(`basi-${index}`, 'susu', 'spoilage', -1)),
    insertRow('stock_mutations', {
      id: 'lama',
      material_id: 'susu',
      type: 'spoilage',
      quantity: -9,
      outlet_id,
      created_at: BEFORE,
    }),
  ]);
  expect(await materialConsumptionReport(from, to, outlet_id)).toMatchObject([
    { material_name: 'Beras', qty_used: 3, total_cost: 36, qty_wasted: 0 },
    { material_name: 'Susu', qty_used: 0, qty_wasted: 250, waste_cost: 1750 },
  ]);
  const waste = await localWasteReport(from, to);
  expect(waste).toMatchObject({ total_cost: 1750, total_events: 250, byMaterial: [{ qty_wasted: 250 }] });
  expect(waste.entries).toHaveLength(200);
});

test('a ledger begins with what was owed before, and ends with what is owed now', async () => {
  const user = await userOf('owner');
  const bought = (id: string, purchase_date: string, total_amount: number, more = {}) =>
    insertRow('purchase_orders', {
      id,
      supplier_id: 'toko',
      purchase_date,
      total_amount,
      created_by: user,
      ...more,
    });
  const paid = (id: string, paid_at: string, amount: number) =>
    insertRow('supplier_payments', { id, outlet_id, supplier_id: 'toko', amount, method: 'cash', paid_at });
  const bon = (id: string, customer_name: string, created_at: string, amount: number, paid_amount = 0) =>
    insertRow('receivables', { id, outlet_id, customer_name, amount, paid_amount, created_at });
  await runBatch([
    insertRow('suppliers', { id: 'toko', name: 'Toko Makmur' }),
    bought('lama', '2026-04-30', 1000),
    bought('batal', '2026-05-05', 9999, { dibatalkan_pada: WITHIN }),
    bought('baru', '2026-05-05', 500, { invoice_number: 'F-1', paid_amount: 100 }),
    bought('besok', '2026-06-01', 7),
    paid('a', BEFORE, 400),
    paid('b', WITHIN, 300),
    bon('bon-1', 'Bu Sri', BEFORE, 1000, 1000),
    bon('bon-2', 'Bu Sri', WITHIN, 250),
    insertRow('receivable_payments', {
      id: 'c',
      receivable_id: 'bon-1',
      amount: 1000,
      method: 'qris',
      paid_at: WITHIN,
    }),
  ]);
  expect(await supplierLedger('toko', from, to)).toMatchObject({
    supplier_name: 'Toko Makmur',
    opening_balance: 600,
    entries: [
      { date: '2026-05-05', description: 'Pembelian F-1', debit: 500, balance: 1100 },
      { date: '2026-05-05', description: 'Pembayaran (cash)', credit: 300, balance: 800 },
    ],
    closing_balance: 800,
  });
  expect(await customerLedger('Bu Sri', from, to)).toMatchObject({
    opening_balance: 1000,
    entries: [
      { description: 'Bon baru', balance: 1250 },
      { description: 'Pelunasan (qris)', balance: 250 },
    ],
    closing_balance: 250,
  });
  expect(await listLedgerCustomers(from, to)).toEqual([{ customer_name: 'Bu Sri', outstanding: 250 }]);
  expect(await localPurchaseReport(from, to)).toMatchObject({
    bySupplier: [{ po_count: 1, outstanding: 400 }],
    entries: [{ id: 'baru' }],
    total_outstanding: 400,
  });
});

test('members see what the next tier takes, and days what came and went', async () => {
  const tier = (id: string, tier_order: number, min_points: number) =>
    insertRow('loyalty_tiers', { id, outlet_id, name: id, tier_order, min_points, created_at: BEFORE });
  const member = (id: string, total_points: number, tier_id: string) =>
    insertRow('loyalty_members', {
      id,
      outlet_id,
      name: id,
      phone: id,
      total_points,
      tier_id,
      joined_at: BEFORE,
      is_active: 1,
    });
  const points = (id: string, member_id: string, points_delta: number, created_at = WITHIN) =>
    insertRow('loyalty_point_logs', { id, member_id, points_delta, reason: 'purchase', created_at });
  await runBatch([
    tier('Perak', 1, 0),
    tier('Emas', 2, 100),
    member('Ratna', 60, 'Perak'),
    member('Budi', 100, 'Emas'),
    points('a', 'Ratna', 100),
    points('b', 'Ratna', -40),
    points('c', 'Budi', 100, BEFORE),
  ]);
  expect(await memberPointsReport(outlet_id)).toMatchObject({
    rows: [
      { member_name: 'Budi', tier_name: 'Emas', points_to_next: null, next_tier_name: null },
      { member_name: 'Ratna', tier_name: 'Perak', points_to_next: 40, next_tier_name: 'Emas' },
    ],
    total_points: 160,
  });
  expect(await pointsFlowReport({ outletId: outlet_id, ...PERIOD })).toEqual({
    daily: [{ date: '2026-05-05', points_earned: 100, points_spent: 40, net: 60, event_count: 2 }],
    total_earned: 100,
    total_spent: 40,
    active_members: 1,
  });
});

test.each([
  ['2026-04-30 17:30:00', 1],
  ['2026-05-31T23:30:00+07:00', 1],
  ['2026-04-30T23:30:00+07:00', 0],
  ['2026-06-01T00:30:00+07:00', 0],
])(
  'what happened at %s, as the server may write it, counts on its own day: %d',
  async (created_at, times) => {
    await runBatch([
      insertRow('inventory_materials', { id: 'susu', name: 'Susu', unit: 'l', cost: 7 }),
      insertRow('stock_mutations', {
        id: 'basi',
        material_id: 'susu',
        type: 'spoilage',
        quantity: -1,
        outlet_id,
        created_at,
      }),
      insertRow('loyalty_members', { id: 'Ratna', outlet_id, name: 'Ratna', phone: '1', joined_at: BEFORE }),
      insertRow('loyalty_point_logs', {
        id: 'a',
        member_id: 'Ratna',
        points_delta: 5,
        reason: 'purchase',
        created_at,
      }),
      insertRow('orders', {
        id: 'nota',
        local_order_number: 'nota',
        outlet_id,
        order_type: 'takeaway',
        status: 'paid',
        tip_amount: 2000,
        created_at,
      }),
      insertRow('order_items', {
        id: 'kopi',
        order_id: 'nota',
        name: 'Kopi',
        unit_price: 1,
        quantity: 1,
        subtotal: 1,
      }),
    ]);
    const query = { outletId: outlet_id, ...PERIOD };
    expect([
      (await localWasteReport(from, to, outlet_id)).total_events,
      (await pointsFlowReport(query)).daily.length,
      (await localTipsReport(query)).total_tips / 2000,
      (await kitchenPerformanceReport(query)).unfinished_count,
    ]).toEqual([times, times, times, times]);
  },
);

test('each day keeps what its sales left over their cost, and gives up what came back that day', async () => {
  const at = (day: number) => `2026-05-0${day}T05:00:00.000Z`;
  const sale = (id: string, day: number, total: number, more: Partial<Tables['orders']> = {}) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      outlet_id,
      order_type: 'takeaway',
      status: 'paid',
      total,
      created_at: at(day),
      ...more,
    });
  const line = (order_id: string, name: string, quantity: number, hpp_snapshot: number | null, more = {}) =>
    insertRow('order_items', {
      id: `${order_id} ${name}`,
      order_id,
      name,
      unit_price: 10_000,
      quantity,
      subtotal: 10_000 * quantity,
      hpp_snapshot,
      ...more,
    });
  const refund = (order_id: string, day: number, amount: number, more: Partial<Tables['refunds']> = {}) =>
    insertRow('refunds', {
      id: `retur ${order_id}`,
      order_id,
      outlet_id,
      amount,
      refund_at: at(day),
      created_at: at(day),
      method: 'cash',
      ...more,
    });
  await runBatch([
    // 26.000 of dishes less 4.000, and what the state and the courier get.
    sale('diskon', 5, 25_000, { discount_amount: 4000, tax_amount: 2000, delivery_fee: 1000 }),
    line('diskon', 'Kopi', 2, 3000, { discount_amount: 4000 }),
    line('diskon', 'Daging', 0.6, 12_345, { satuan: 'kg' }),
    line('diskon', 'Roti', 1, 9999, { cancelled: 1 }),
    sale('utuh', 5, 11_000, { tax_amount: 1000 }),
    line('utuh', 'Teh', 1, 1000),
    line('utuh', 'Air', 1, 0),
    sale('tanpa-hpp', 6, 20_501),
    line('tanpa-hpp', 'Kerupuk', 1.5, null, { unit_price: 333.9 }),
    line('tanpa-hpp', 'Nasi', 2, null),
    sale('terbuka', 6, 50_000, { status: 'open' }),
    line('terbuka', 'Kopi', 5, 3000),
    refund('diskon', 7, 8800, { jenis: 'sebagian', tax_amount: 800 }),
    insertRow('refund_items', {
      id: 'satu kopi',
      refund_id: 'retur diskon',
      order_item_id: 'diskon Kopi',
      quantity: 1,
    }),
    refund('utuh', 6, 11_000, { jenis: 'penuh', tax_amount: 1000 }),
  ]);
  const day = (
    date: string,
    revenue: number,
    cogs: number,
    margin_pct: number,
    transaction_count: number,
  ) => ({
    date,
    revenue,
    cogs,
    gross_profit: revenue - cogs,
    margin_pct,
    transaction_count,
  });
  expect(await localCogsHistory({ outletId: outlet_id, ...PERIOD })).toEqual({
    rows: [
      { ...day('2026-05-05', 32_000, 14_407, 55, 2), uses_snapshot: true },
      { ...day('2026-05-06', 10_501, -1000, 109.5, 1), uses_snapshot: false },
      { ...day('2026-05-07', -8000, -3000, 0, 0), uses_snapshot: true },
    ],
    totalRevenue: 34_501,
    totalCogs: 10_407,
    totalGrossProfit: 24_094,
    avgMarginPct: 69.8,
    hasSnapshotData: true,
    // The crackers are 500: each line is rounded half up.
    omzetTanpaHpp: 30_500,
    barisTanpaHpp: 3,
    menuTanpaHpp: [
      { nama: 'Nasi', omzet: 20_000 },
      { nama: 'Air', omzet: 10_000 },
      { nama: 'Kerupuk', omzet: 500 },
    ],
  });
});

test('the profit report counts sold dishes with a recipe but no cost, and changes no sum for them', async () => {
  const counter = await openCounter();
  const [plain, costed, bare] = await cartOf(1, 1, 1);
  const flour = await createMaterial({ name: 'Tepung', unit: 'kg' }, counter.owner);
  for (const dish of [plain, costed]) await addRecipeLine(dish!.menu_item_id, flour, 1, 'kg', outlet_id);
  const costless = JSON.stringify([plain, bare].map((dish) => dish!.menu_item_id));
  await run('UPDATE menu_items SET hpp = 0 WHERE id IN (SELECT value FROM json_each(?))', [costless]);
  const report = () => localProfitReport({ outletId: outlet_id, ...reportDateRange('today') });
  await saveOrder(cashSale(counter, [costed!, bare!]));
  const before = await report();
  expect(before).not.toHaveProperty('resep_tanpa_hpp');
  await saveOrder(cashSale(counter, [plain!]));
  expect(await report()).toMatchObject({ resep_tanpa_hpp: 1, total_hpp: before.total_hpp });
});
