/*
 * Plays a random month into the tablet's database and reckons its reports twice: by the local
 * code, and by the test server's code from the raw rows. Both answers pass through comparable,
 * which evens out rounding and order, before they are compared. After that the local reports are
 * held against one another, as the same revenue and cost must come out of several of them.
 */
import { expect, test } from 'vitest';
import type { Tables } from '@/db/rows';
import { wibDaysOf } from '@/lib/report-period';
import { REPORTS } from '#test/central-server/reports/answers';
import { readFacts, type RowsOf } from '#test/central-server/reports/facts';
import { allRows, playRandomMonth } from '#test/random-month';
import * as central from './central-answers';
import { localChannelReport } from './channels';
import { localCogsHistory } from './cogs-history';
import type { ReportQuery } from './counted-sales';
import { localDiscountReport, localPromoReport } from './discounts';
import { buildLocalExpenseReport } from './expenses';
import { kitchenPerformanceReport } from './kitchen';
import { localReturnsReport } from './losses';
import { localPeriodCompare } from './period-compare';
import { localPriceLevelReport } from './price-levels';
import { localProfitReport } from './profit';
import { localProfitLoss } from './profit-loss';
import { localPurchaseReport } from './purchases';
import type { ReportPath } from './report-source';
import { listReportCashiers, localSalesReport } from './sales';
import { localShiftReport } from './shifts';
import { localReturnedTax, localServiceChargeReport, localTaxReport } from './taxes';
import { localTipsReport } from './tips';

/** What the tablet reckons from its database, and how it reads the same report of the server. */
const REPORTS_OF_BOTH = (
  query: ReportQuery,
): Partial<Record<ReportPath, [local: () => Promise<unknown>, parse: (data: unknown) => unknown]>> => ({
  'sales-detail': [() => localSalesReport(query), central.parseSalesReport],
  'profit-detail': [() => localProfitReport({ ...query, semuaProduk: true }), central.parseProfitReport],
  'tax-detail': [() => localTaxReport(query), central.parseTaxReport],
  service: [() => localServiceChargeReport(query), central.parseServiceChargeReport],
  promo: [() => localPromoReport(query), central.parsePromoReport],
  neraca: [() => localProfitLoss(query), central.parseProfitLossReport],
  'price-levels': [() => localPriceLevelReport(query), central.parsePriceLevelReport],
  shifts: [
    async () => (await localShiftReport(query)).map(({ transaction_count: _count, ...shift }) => shift),
    central.parseShiftReport,
  ],
  expenses: [() => buildLocalExpenseReport(query.outletId, ...wibDaysOf(query)), central.parseExpenseReport],
  tips: [() => localTipsReport(query), central.parseTipsReport],
  purchases: [() => localPurchaseReport(query.from, query.to), central.parsePurchaseReport],
  kitchen: [() => kitchenPerformanceReport(query), central.parseKitchenReport],
  discounts: [() => localDiscountReport(query), central.parseDiscountReport],
  periodic: [() => localPeriodCompare(query), central.parsePeriodCompareReport],
  channels: [() => localChannelReport(query), central.parseChannelReport],
  losses: [() => localReturnsReport(query), central.parseReturnsReport],
});

// The seed stands in the test's name, which tells which month to play again after a failure.
test.each([1, 2, 3])('month %d: each report is the sum of its rows, and all agree', async (seed) => {
  const query = await playRandomMonth(seed);
  // A snapshot, so it has to be taken after the month was played.
  const rowsOf = await everyRow();
  // The local reports take the period as moments, the facts take its first and last business day.
  const [from, to] = wibDaysOf(query);
  const facts = readFacts(rowsOf, { outletId: query.outletId, from, to });
  // An empty month would let the comparisons below pass without proving much, so enough sales and
  // refunds are demanded first.
  expect(facts.sold.length).toBeGreaterThan(50);
  expect(facts.refunds.length).toBeGreaterThan(3);
  // Matches semuaProduk in the local profit report; without it the two sides could list different
  // products.
  const filters = new URLSearchParams({ semua_produk: '1' });
  for (const [path, [local, parse]] of Object.entries(REPORTS_OF_BOTH(query))) {
    // The trip through JSON gives the parser what a real response would hold: undefined fields are
    // gone and dates are text.
    const answer = JSON.parse(JSON.stringify(REPORTS[path as ReportPath]!(facts, filters))) as unknown;
    // The path is the message of a failure, since one loop covers many reports.
    expect(comparable(await local()), path).toEqual(comparable(parse(answer)));
  }

  // A refund belongs here by its bill: it counts if that was sold in the period, whatever the day
  // it was given back.
  const sold = new Set(facts.sold.map(({ id }) => id));
  const givenBack = rowsOf('refunds').filter(({ order_id }) => sold.has(order_id));
  expect(await localReturnedTax(query)).toBe(givenBack.reduce((sum, refund) => sum + refund.tax_amount, 0));

  const cashiers = await listReportCashiers(query);
  // Without this, an empty list would skip the loop below unnoticed.
  expect(cashiers).toHaveLength(2);
  const sales = await localSalesReport(query);
  let byCashier = 0;
  for (const { id: kasirId } of cashiers) {
    // The facts are narrowed to the same cashier as the local report, so the filter itself is
    // compared too.
    const own = readFacts(rowsOf, { outletId: query.outletId, from, to, cashier: kasirId });
    const report = await localSalesReport({ ...query, kasirId });
    const answer = REPORTS['sales-detail']!(own, filters);
    expect(comparable(report)).toEqual(comparable(central.parseSalesReport(answer)));
    // Added up to be held against the revenue without a filter: a sale missing from both cashiers,
    // or counted for both, would show there.
    byCashier += report.total_revenue;
  }
  const profit = await localProfitReport(query);
  const loss = await localProfitLoss(query);
  const levels = await localPriceLevelReport(query);
  const history = await localCogsHistory(query);
  const sum = <Row>(rows: readonly Row[], column: keyof Row) =>
    rows.reduce((all, row) => all + Number(row[column]), 0);
  // Revenue by cashier, by payment method and in profit and loss must equal the sales report to
  // the last digit; no rounding is allowed here.
  expect([byCashier, sum(sales.rincian_metode, 'total'), loss.net_revenue]).toEqual(
    Array(3).fill(sales.total_revenue),
  );
  // These three leave out part of what guests paid, so they are held against business_revenue
  // rather than net_revenue.
  expect([profit.total_revenue, history.totalRevenue, sum(levels, 'net_sales_ex_tax')]).toEqual(
    Array(3).fill(loss.business_revenue),
  );
  // Costs may hold fractions that were added in another order, so a difference below 0.000005
  // passes.
  for (const hpp of [profit.total_hpp, history.totalCogs, sum(levels, 'hpp')]) {
    expect(hpp).toBeCloseTo(loss.hpp, 5);
  }
});

/** The tablet's rows, as the server has them after a sync. */
async function everyRow(): Promise<RowsOf> {
  // A table that isn't named here comes back as undefined, and the cast at the end hides that from
  // the type checker. A report that starts to read another table needs it added.
  const names = [
    'orders',
    'order_items',
    'order_discounts',
    'refunds',
    'refund_items',
    'shifts',
    'outlets',
    'users',
    'price_levels',
    'promotions',
    'payment_methods',
    'suppliers',
    'expenses',
    'expense_categories',
    'menu_items',
    'menu_categories',
    'purchase_orders',
    'purchase_order_items',
    'dining_tables',
  ] as const satisfies readonly (keyof Tables)[];
  const tables = new Map<keyof Tables, readonly unknown[]>(
    await Promise.all(names.map(async (name) => [name, await allRows(name)] as const)),
  );
  const parts = await allRows('order_payments');
  // The facts expect payments inside their order, as JSON text sorted by urutan. An order without
  // payments gets an empty list, not null.
  const orders = (tables.get('orders') as Tables['orders'][]).map((order) => {
    const own = parts.filter((part) => part.order_id === order.id);
    return { ...order, pembayaran: JSON.stringify(own.toSorted((a, b) => a.urutan - b.urutan)) };
  });
  // Replaces the plain orders before the lookup is handed out.
  tables.set('orders', orders);
  // The map can't tie a table's name to its type of row, and never fits whichever one is asked
  // for.
  return (table) => tables.get(table) as never;
}

/** Fractions of a sum depend on its order, and so do equal rows of a list. */
function comparable(value: unknown): unknown {
  // Six decimals are kept, so 0.1 + 0.2 equals 0.3. Adding 0 turns -0 into 0, which toEqual would
  // otherwise tell apart.
  if (typeof value === 'number') return Math.round(value * 1e6) / 1e6 + 0;
  if (Array.isArray(value)) {
    // The parts are made comparable before the sort, so equal rows have equal text and land in the
    // same place. The order of a report's rows is therefore not checked by this test.
    return value.map(comparable).toSorted((a, b) => (JSON.stringify(a) < JSON.stringify(b) ? -1 : 1));
  }
  // The type of null is 'object' too, and Object.entries would throw on it.
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(([name, part]) => [name, comparable(part)] as const);
  // Sorted names give equal objects the same text, which the sort of lists above relies on.
  return Object.fromEntries(entries.toSorted(([a], [b]) => (a < b ? -1 : 1)));
}
