/*
 * Plays one trading day through the app's services on a test database and compares stock, debts,
 * profit, drawer and exported files with fixed figures. The setup prepares the counter, four
 * materials and a recipe; the helpers at the end buy, sell and spend with the counter it left. The
 * steps build on each other: purchases set the costs, production and sales use up the stock, and
 * the count expects what is then left. A changed amount in one step therefore shifts several of
 * the expected figures.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '#test/workers';
import { getFirst, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { reportDateRange, wibDaysOf } from '@/lib/report-period';
import { todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { recordDrawerPurchase } from '@/services/cash/drawer-purchase';
import { seedDefaultExpenseCategories } from '@/services/cash/expense-categories';
import { cancelExpense, recordExpense, type ExpenseSource } from '@/services/cash/expense.service';
import { listPayables, recordSupplierPayment } from '@/services/cash/payables';
import { recordReceivablePayment, summarizeReceivables } from '@/services/cash/receivables';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { createOutlet } from '@/services/settings/outlets.service';
import { closeShift } from '@/services/shift/close-shift';
import { cancelPurchaseOrder } from '@/services/stock/cancel-purchase';
import { createMaterial } from '@/services/stock/materials';
import { postStockOpname } from '@/services/stock/opname';
import { createProductionBatch } from '@/services/stock/production.service';
import { createPurchaseOrder, type PurchaseOrderInput } from '@/services/stock/purchases';
import { addRecipeLine } from '@/services/stock/recipes';
import { listMaterialStock, recordStockMutation } from '@/services/stock/stock';
import { createStockTransfer, summarizeStockTransfers } from '@/services/stock/transfer.service';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { readWorkbook } from '#test/read-workbook';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { localWasteReport, materialConsumptionReport } from './materials';
import { localProfitLoss } from './profit-loss';
import { localPurchaseReport } from './purchases';
import { exportProfitLoss, exportShiftReport } from './report-exports';
import { exportReportXlsx } from './workbooks';

/**
 * One day of a small café whose books fit on a sheet of paper. Every figure below was reckoned by hand from the steps,
 * none with the app's own functions.
 *
 * A cup of "Kopi Susu" costs the guest 20.000, 5 % service and 10 % tax on both: 23.100, of which 2.100 is tax. It
 * takes 18 gram of coffee (2.160), 150 ml of milk (2.700) and 20 ml of syrup (224): 5.084.
 */
const CUP = { price: 20_000, cost: 5084 };

let counter: Counter;
let kitchen: Record<'kopi' | 'susu' | 'gula' | 'sirup', string>;

beforeEach(async () => {
  // 01:00 UTC is 08:00 in WIB, so both clocks show 12 May and "today" means the same day
  // throughout. Only Date is faked: timers keep running for whatever waits on them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-12T01:00:00.000Z') });
  await openTestDatabase({ sample: true });
  // The 500.000 is the cash the drawer opens with, the first figure of the reckoning at closing.
  counter = await openCounter(500_000);
  // The day includes a sale on account, for which this payment method is switched on.
  await run('UPDATE outlets SET payment_credit = 1');
  await runBatch([
    settingUpsertStatement('feature_recipe_enabled', '1'),
    insertRow('suppliers', { id: 'toko', name: 'Toko Makmur', is_active: 1 }),
  ]);
  kitchen = {
    kopi: await material('Kopi', 'kg', 'gram'),
    susu: await material('Susu', 'liter', 'ml'),
    gula: await material('Gula', 'kg', 'gram'),
    sirup: await material('Sirup gula', 'liter', 'ml'),
  };
  const [cup] = await cartOf(1);
  // Price and cost are set on an item that the sample data already has. The cost must agree with
  // the recipe below at the prices of the day, 2.160 + 2.700 + 224, or profit and stock would tell
  // different stories.
  await run('UPDATE menu_items SET base_price = ?, hpp = ? WHERE id = ?', [
    CUP.price,
    CUP.cost,
    cup!.menu_item_id,
  ]);
  // Written in the small units, while stock is kept in the large ones: 18 gram take 0,018 kg.
  const recipe = [
    [kitchen.kopi, 18, 'gram'],
    [kitchen.susu, 150, 'ml'],
    [kitchen.sirup, 20, 'ml'],
  ] as const;
  for (const [id, amount, unit] of recipe) {
    await addRecipeLine(cup!.menu_item_id, id, amount, unit, counter.outlet.id);
  }
});
// Gives the real clock back, so that the fixed date doesn't reach beyond a test.
afterEach(() => vi.useRealTimers());

test('goods, debts, drawer, profit and files of a day agree with the books kept by hand', async () => {
  const { outlet, owner: userId, shiftId } = counter;
  const { kopi, susu, gula, sirup } = kitchen;

  // 240.000 + 180.000 + 70.000 = 490.000 of goods. A second delivery of milk was a slip, and its price with it.
  const purchaseOrderId = await buy([kopi, 2, 120_000], [susu, 10, 18_000], [gula, 5, 14_000]);
  // At 81.000 a liter the slip is far from the right price of 18.000, so any trace its
  // cancellation left in the cost of milk would show in the stock figures below.
  const slip = await buy([susu, 3, 81_000]);
  await cancelPurchaseOrder({ poId: slip, userId, alasan: 'salah ketik', sinkronBerjalan: false });
  // Both instalments go to the first purchase and leave 190.000 of the 490.000 open. Only the
  // 200.000 in cash comes out of the drawer; the transfer lowers the debt alone.
  const instalment = { purchaseOrderId, shiftId, notes: null, userId };
  await recordSupplierPayment({ ...instalment, amount: 200_000, method: 'cash' });
  await recordSupplierPayment({ ...instalment, amount: 100_000, method: 'transfer' });

  // 2 kg of sugar, worth 28.000, become 2,5 liter of syrup at 11.200.
  await createProductionBatch({
    outletId: outlet.id,
    outputMaterialId: sirup,
    outputQty: 2.5,
    productionDate: todayWib(),
    items: [{ materialId: gula, quantity: 2000, satuan: 'gram' }],
    notes: null,
    userId,
  });

  // 19 cups: 231.000 in cash, 115.500 by QRIS, 92.400 on account. One more is undone.
  const inCash = await sell(10);
  // Shared by the two sales without cash, for which nothing is tendered and no change is given.
  const cashless = { cashTendered: null, changeAmount: null, proofImage: 'foto' };
  await sell(5, { payment: { ...cashless, method: 'qris' } });
  const debtor = {
    customerId: null,
    customerName: 'Bu Sri',
    customerPhone: '',
    dueDate: null,
    notes: '',
  };
  // 4 cups make 92.400 of debt. It counts as revenue today, though no money has come in.
  await sell(4, { payment: { ...cashless, method: 'credit' }, receivable: debtor });
  // What a void and a refund have in common: who asks, who approves, why, and the shift it happens
  // in.
  const undoing = { userId, approvedBy: approvalBy(userId), reason: 'Salah pesan', activeShiftId: shiftId };
  // Sold and voided at once, this cup should leave no trace in stock, revenue or drawer; the
  // expected figures reckon without it.
  await voidOrder({ ...undoing, orderId: await sell(1) });

  // 2 cups come back for 46.200. Bu Sri pays 50.000 of her debt.
  const line = await getFirst<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [inCash]);
  const items = [{ order_item_id: line!.id, quantity: 2 }];
  // Taken from the cash sale, so the 46.200 leave the drawer. Without their tax of 4.200 they are
  // the 42.000 of refunded revenue below, and both cups go back into stock.
  await refundOrderItems({ ...undoing, orderId: inCash, refundId: newId(), items });
  const debt = await getFirst<{ id: string }>('SELECT id FROM receivables');
  await recordReceivablePayment({
    receivableId: debt!.id,
    shiftId,
    amount: 50_000,
    method: 'cash',
    notes: null,
    userId,
  });

  // Gas and ice from the drawer, electricity from the bank; a fourth expense is taken back.
  await seedDefaultExpenseCategories(outlet.id);
  // Only this one and the ice below touch the drawer. The bank pays the electricity, which still
  // counts as an expense: 25.000 + 100.000 + 15.000 = 140.000.
  await spend('Gas', 25_000, 'cash');
  await spend('Listrik', 100_000, 'bank');
  await cancelExpense(await spend('Parkir', 10_000, 'cash'), userId);
  // Any category will do, but there has to be one, so the defaults are seeded before this.
  const category = await getFirst<{ id: string }>('SELECT id FROM expense_categories');
  await recordDrawerPurchase({
    outletId: outlet.id,
    shiftId,
    categoryId: category!.id,
    description: 'Es batu',
    amount: 15_000,
    userId,
  });

  // Half a liter of milk turns sour, one goes to the branch with a pound of sugar, and 50 ml are missing at the count.
  await recordStockMutation({ materialId: susu, type: 'spoilage', quantity: -0.5, notes: 'basi', userId });
  // Moves 1 liter of milk at 18.000 and half a kilo of sugar at 14.000 a kilo: 25.000 in all,
  // which leaves the stock but is no expense.
  await createStockTransfer({
    fromOutletId: outlet.id,
    toOutletId: await createOutlet({ name: 'Cabang', userId }),
    transferDate: todayWib(),
    items: [
      { materialId: susu, quantity: 1 },
      { materialId: gula, quantity: 0.5 },
    ],
    userId,
  });
  // The books must stand at 5,95 by now: 10 liter bought, less 17 × 0,15 drunk, 0,5 spoiled and 1
  // moved. The count comes after those steps for that reason.
  await postStockOpname({
    sesiId: newId(),
    userId,
    items: [{ materialId: susu, qtySistem: 5.95, qtyFisik: 5.9 }],
  });

  // 17 cups were drunk.
  const stocks = (await listMaterialStock()).filter(({ id }) => Object.values(kitchen).includes(id));
  // The filter leaves just the four materials of this test, in order of their names. Coffee, for
  // instance: 2 − 17 × 0,018 = 1,694 kg.
  expect(stocks.map(({ name, quantity, cost }) => [name, quantity, cost])).toEqual([
    ['Gula', 2.5, 14_000],
    ['Kopi', 1.694, 120_000],
    ['Sirup gula', 2.16, 11_200],
    ['Susu', 5.9, 18_000],
  ]);
  // Bought for 490.000, less 86.428 drunk, 9.000 thrown away, 25.000 moved and 900 missing.
  expect(Math.round(stocks.reduce((sum, { quantity, cost }) => sum + quantity * cost, 0))).toBe(368_672);
  // Taken from the fixed clock, like the dates of the steps above.
  const period = { outletId: outlet.id, ...reportDateRange('today') };
  const used = await materialConsumptionReport(period.from, period.to);
  // Rounded, because sums of fractions such as 0,306 kg needn't come out as whole numbers in
  // floating point.
  expect(Math.round(used.reduce((sum, { total_cost }) => sum + total_cost, 0))).toBe(86_428);
  expect(await localWasteReport(period.from, period.to)).toMatchObject({ total_cost: 9000 });
  expect(await summarizeStockTransfers(...wibDaysOf(period))).toMatchObject({ total_value: 25_000 });

  expect(await localPurchaseReport(period.from, period.to)).toMatchObject({
    total_amount: 490_000,
    total_outstanding: 190_000,
  });
  expect(await listPayables()).toMatchObject([{ supplier_name: 'Toko Makmur', outstanding: 190_000 }]);
  // 92.400 less the 50.000 paid.
  expect(await summarizeReceivables(outlet.id)).toMatchObject({ total_outstanding: 42_400 });

  // 19 cups at 23.100 are 438.900, with 39.900 of tax. Less tax and the 42.000 refunded, 357.000
  // remain, which is 17 cups at 21.000. Goods cost 17 × 5.084, and the 140.000 of expenses come
  // off last.
  expect(await localProfitLoss(period)).toMatchObject({
    net_revenue: 438_900,
    tax: 39_900,
    refund_revenue: 42_000,
    business_revenue: 357_000,
    hpp: 86_428,
    gross_profit: 270_572,
    operating_expense: 140_000,
    net_profit_after_expense: 130_572,
  });

  // 500.000 − 200.000 + 231.000 − 46.200 + 50.000 − 25.000 − 15.000
  const closing = { shiftId, userId, closingCashActual: 494_800 };
  // The counted cash is the very sum reckoned above, so the difference must be 0. Closing precedes
  // the export of shifts, whose row is to show this amount.
  expect(await closeShift(closing)).toMatchObject({ expected: 494_800, difference: 0 });

  const { kept } = keepFilesInMemory();
  // Reads the file that was kept last, so exports have to be saved one after the other; two at
  // once could swap their files.
  const saved = async (save: Promise<unknown>) => {
    await save;
    return readWorkbook([...kept].at(-1)![1] as Blob);
  };
  const profit = await saved(exportProfitLoss(period, undefined, userId));
  expect(profit['Neraca P&L']).toContainEqual(['Laba Bersih Sesungguhnya', 130_572]);
  const shifts = await saved(exportShiftReport(period, undefined, userId));
  // Row 0 holds the headings, row 1 the day's only shift. The figures may stand in any column.
  expect(shifts['Laporan Shift']![1]).toEqual(expect.arrayContaining([500_000, 494_800, 438_900]));
  const sales = await saved(exportReportXlsx('penjualan', period, userId));
  // Gross takings by method: the refund isn't taken off the cash, and the voided cup appears in
  // neither count nor sum.
  expect(sales['Per Metode Bayar']!.slice(1)).toEqual([
    ['Cash', '', 1, 231_000],
    ['QRIS', '', 1, 115_500],
    ['Bon / Piutang', '', 1, 92_400],
  ]);
});

/** A thousandth of the unit has a name of its own, in which recipes are written. */
async function material(name: string, unit: string, small: string): Promise<string> {
  const material_id = await createMaterial({ name, unit }, counter.owner);
  // The factor turns the small unit into the large one, 1 gram into 0,001 kg. Without this row the
  // recipe's units would be unknown to the material.
  await runBatch([
    insertRow('satuan_konversi', { id: newId(), material_id, nama: small, faktor: 0.001, is_active: 1 }),
  ]);
  return material_id;
}

/**
 * Buys without paying, so the whole sum is owed until instalments follow. Each price is for the
 * large unit, a kilo or a liter.
 */
function buy(...goods: [materialId: string, quantity: number, unitCost: number][]): Promise<string> {
  const items: PurchaseOrderInput['items'] = goods.map(([materialId, quantity, unitCost]) => ({
    materialId,
    quantity,
    unitCost,
  }));
  return createPurchaseOrder({
    supplierId: 'toko',
    purchaseDate: todayWib(),
    items,
    createdBy: counter.owner,
  });
}

async function sell(cups: number, changes: Partial<SaveOrderInput> = {}): Promise<string> {
  // The cart is put together for each sale, after the setup has changed the price. Without
  // `changes` the guest pays in cash.
  return (await saveOrder(cashSale(counter, await cartOf(cups), changes))).orderId;
}

/**
 * `paymentSource` decides whether the drawer is touched. The id it returns is what a cancellation
 * needs.
 */
function spend(description: string, amount: number, paymentSource: ExpenseSource): Promise<string> {
  return recordExpense({
    outletId: counter.outlet.id,
    categoryId: null,
    shiftId: counter.shiftId,
    description,
    amount,
    expenseDate: todayWib(),
    paymentSource,
    isRecurring: false,
    notes: null,
    userId: counter.owner,
  });
}
