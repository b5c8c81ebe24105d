import { expect, test } from 'vitest';
import type { Tables } from '@/db/rows';
import { wibDaysOf } from '@/lib/report-period';
import { allRows, playRandomMonth } from '#test/random-month';
import { localChannelReport } from './channels';
import { localCogsHistory } from './cogs-history';
import type { ReportQuery } from './counted-sales';
import { localDiscountReport } from './discounts';
import { buildLocalExpenseReport } from './expenses';
import { localReturnsReport } from './losses';
import { localPeriodCompare } from './period-compare';
import { localPriceLevelReport } from './price-levels';
import { localProfitReport } from './profit';
import { localProfitLoss } from './profit-loss';
import { listReportCashiers, localSalesReport } from './sales';
import { localShiftReport } from './shifts';
import { localServiceChargeReport, localTaxReport } from './taxes';
import { localTipsReport } from './tips';

type Order = Tables['orders'];
type Line = Tables['order_items'];

test.each([1, 2, 3])('month %d: every report agrees with the rows that it tells of', async (seed) => {
  const query = await playRandomMonth(seed);
  const facts = await readFacts(query);
  const { sold, refunds, lines } = facts;
  expect(sold.length).toBeGreaterThan(50);
  expect(refunds.length).toBeGreaterThan(3);
  const revenue = sum(sold, 'total');

  const sales = await localSalesReport(query);
  expect(sales).toMatchObject({ total_revenue: revenue, total_transactions: sold.length });
  expect(byDay(sales.daily_sales, 'revenue')).toEqual(byDay(sold.map(dated), 'total'));
  const payments = sold.flatMap((order) =>
    order.payment_method === 'split'
      ? facts.parts.filter((part) => part.order_id === order.id)
      : [{ metode: order.payment_method!, jumlah: order.total! }],
  );
  expect(sales.by_payment_method).toEqual(sumsBy(payments, 'metode', 'jumlah'));
  expect(sum(sales.rincian_metode, 'total')).toBe(revenue);

  const cashiers = await listReportCashiers(query);
  for (const { id } of cashiers) {
    const own = sold.filter((order) => facts.drawers.get(order.shift_id!) === id);
    const report = await localSalesReport({ ...query, kasirId: id });
    expect([report.total_revenue, report.total_transactions]).toEqual([sum(own, 'total'), own.length]);
  }
  expect(cashiers).toHaveLength(2);
  const shifts = await localShiftReport({ ...query, from: '2026-01-01' });
  expect(sum(shifts, 'sales_total')).toBe(sum(facts.everSold, 'total'));

  const tax = await localTaxReport(query);
  expect(tax).toMatchObject({ total_tax: sum(sold, 'tax_amount'), mixed_rates: true, tax_type: 'mixed' });
  expect(byDay(tax.daily_tax, 'tax_amount')).toEqual(byDay(sold.map(dated), 'tax_amount'));
  const service = await localServiceChargeReport(query);
  expect(service.total_amount).toBe(sum(sold, 'service_charge_amount'));

  const soldCost = total(sold.flatMap(lines), costOf);
  const refundedCost = total(refunds, (refund) => total(facts.returned(refund), costOf));
  const refunded = total(refunds, exTax);
  const earned = total(sold, exTax) - refunded;
  const profit = await localProfitReport({ ...query, semuaProduk: true });
  expect(profit.total_revenue).toBe(earned);
  expect(profit.total_hpp).toBeCloseTo(soldCost - refundedCost, 5);
  expect([profit.retur_pendapatan, sum(profit.daily_profit, 'revenue')]).toEqual([refunded, earned]);
  const products = productSales(facts);
  expect(profit.top_items).toHaveLength(products.size);
  for (const { name, satuan, revenue: worth, qty, hpp } of profit.top_items) {
    const [expectedQty, expectedWorth, expectedCost] = products.get(`${name}|${satuan}`)!;
    expect([qty, hpp]).toEqual([expect.closeTo(expectedQty, 5), expect.closeTo(expectedCost, 5)]);
    expect(worth).toBeCloseTo(expectedWorth, 5);
  }

  const history = await localCogsHistory(query);
  expect([history.totalRevenue, history.hasSnapshotData]).toEqual([earned, true]);
  expect(history.totalCogs).toBeCloseTo(profit.total_hpp, 5);
  const costless = sold.flatMap(lines).filter((line) => !line.hpp_snapshot);
  expect([history.barisTanpaHpp, history.menuTanpaHpp.length]).toEqual([costless.length, 1]);

  const expenses = await buildLocalExpenseReport(query.outletId, ...wibDaysOf(query));
  const spent = sum(facts.expenses, 'amount');
  expect([expenses.total, sum(expenses.kategori, 'total'), sum(expenses.harian, 'total')]).toEqual([
    spent,
    spent,
    spent,
  ]);
  const neraca = await localProfitLoss(query);
  const included = sold.filter((order) => order.price_mode_snapshot === 'include');
  expect(neraca).toMatchObject({
    gross_revenue: sum(sold, 'subtotal'),
    total_discount: sum(sold, 'discount_amount') + sum(sold, 'loyalty_discount_amount'),
    net_revenue: revenue,
    business_revenue: earned,
    tax_included: sum(included, 'tax_amount'),
    service_charge_included: sum(included, 'service_charge_amount'),
    rounding: sum(sold, 'rounding_amount'),
    delivery_fee: sum(sold, 'delivery_fee'),
    operating_expense: spent,
    transaction_count: sold.length,
  });
  expect(neraca.net_profit_after_expense).toBeCloseTo(earned - soldCost + refundedCost - spent, 5);
  const {
    total_discount_promo: promo,
    total_discount_voucher: voucher,
    total_discount_manual: manual,
  } = neraca;
  // Discounts are stored with their fractions, and what an order costs in whole rupiah.
  const tolerance = sold.length;
  expect(Math.abs(promo + voucher + manual - sum(sold, 'discount_amount'))).toBeLessThan(tolerance);

  const discounts = await localDiscountReport(query);
  for (const [source, amount] of [
    ['promo', promo],
    ['voucher', voucher],
    ['manual', manual],
    ['loyalty', sum(sold, 'loyalty_discount_amount')],
  ] as const) {
    const rows = discounts.filter(({ sumber }) => sumber === source);
    expect(amount).toBeGreaterThan(0);
    expect(sum(rows, 'total_diskon')).toBeCloseTo(amount, 5);
  }

  const levels = await localPriceLevelReport(query);
  expect([sum(levels, 'net_revenue'), sum(levels, 'net_sales_ex_tax')]).toEqual([revenue, earned]);
  expect(sum(levels, 'hpp')).toBeCloseTo(profit.total_hpp, 5);
  const channels = await localChannelReport(query);
  expect([sum(channels.channels, 'revenue'), sum(channels.hourly, 'revenue')]).toEqual([revenue, revenue]);

  const { current, previous } = await localPeriodCompare(query);
  expect([current.revenue, current.total_discount]).toEqual([revenue, neraca.total_discount]);
  expect(previous.transaction_count).toBe(
    facts.everSold.filter(({ created_at }) => created_at! < query.from).length,
  );

  const tipped = sold.filter((order) => !facts.fullyRefunded.has(order.id));
  expect((await localTipsReport(query)).total_tips).toBe(sum(tipped, 'tip_amount'));
  const losses = await localReturnsReport(query);
  expect(losses.totalNominal).toBe(facts.voidedWorth + sum(facts.allRefunds, 'amount'));
  expect(sum(losses.byReason, 'nominal')).toBe(losses.totalNominal);
});

/** The raw rows, and what of them belongs to the period. */
async function readFacts({ from, to }: ReportQuery) {
  const [orders, items, discounts, refundRows, refundItems, parts, spent, shifts, levels] = await Promise.all(
    [
      allRows('orders'),
      allRows('order_items'),
      allRows('order_discounts'),
      allRows('refunds'),
      allRows('refund_items'),
      allRows('order_payments'),
      allRows('expenses'),
      allRows('shifts'),
      allRows('price_levels'),
    ],
  );
  const isInPeriod = (time: string | null) => time! >= from && time! <= to;
  const everSold = orders.filter((order) => order.status === 'paid');
  const paid = new Map(everSold.map((order) => [order.id, order]));
  const allRefunds = refundRows.filter((refund) => isInPeriod(refund.refund_at));
  const lines = ({ id }: Pick<Order, 'id'>) =>
    items.filter((line) => line.order_id === id && line.cancelled === 0);
  const voided = orders.filter((order) => order.status === 'voided' && isInPeriod(order.created_at));
  const [first, last] = wibDaysOf({ from, to });
  return {
    everSold,
    sold: everSold.filter((order) => isInPeriod(order.created_at)),
    allRefunds,
    refunds: allRefunds.filter((refund) => paid.has(refund.order_id)),
    orderOf: (refund: Tables['refunds']) => paid.get(refund.order_id)!,
    lines,
    /** The lines that came back, with as much of them as did. */
    returned: (refund: Tables['refunds']): Line[] =>
      refund.jenis === 'sebagian'
        ? refundItems
            .filter((item) => item.refund_id === refund.id)
            .map(({ order_item_id: id, quantity }) => ({
              ...items.find((line) => line.id === id)!,
              quantity,
            }))
        : lines({ id: refund.order_id }),
    discounts,
    parts,
    drawers: new Map(shifts.map((shift) => [shift.id, shift.user_id])),
    levels: new Map(levels.map((level) => [level.id, level.name])),
    expenses: spent.filter(({ expense_date: date }) => date >= first && date <= last),
    fullyRefunded: new Set(refundRows.flatMap((row) => (row.jenis === 'penuh' ? row.order_id : []))),
    voidedWorth: total(voided, (order) => order.total! - Math.min(order.deposit_amount!, order.total!)),
  };
}

/** Quantity, worth and cost of each product, line by line. */
function productSales(facts: Awaited<ReturnType<typeof readFacts>>): Map<string, [number, number, number]> {
  const products = new Map<string, [number, number, number]>();
  const move = (order: Order, line: Line, quantity: number, worth: number) => {
    const level = facts.levels.get(order.price_level_id!);
    const key = `${line.name}${level ? ` [${level}]` : ''}|${line.satuan ?? ''}`;
    const [qty, revenue, cost] = products.get(key) ?? [0, 0, 0];
    products.set(key, [qty + quantity, revenue + worth, cost + quantity * (line.hpp_snapshot ?? 0)]);
  };
  const worthOf = (order: Order, line: Line) => {
    const net = (one: Line) => Math.max(0, one.subtotal - one.discount_amount!);
    const nets = total(facts.lines(order), net);
    const ofOrder = facts.discounts.filter((row) => row.order_id === order.id && row.order_item_id === null);
    const discount = sum(ofOrder, 'amount') + order.loyalty_discount_amount!;
    const left = net(line) - (nets > 0 ? Math.round((discount * net(line)) / nets) : 0);
    if (order.price_mode_snapshot !== 'include') return Math.max(0, left);
    const service = line.is_service_charged === 0 ? 0 : order.service_charge_rate_snapshot! / 100;
    const tax = line.is_taxable === 0 ? 0 : order.tax_rate_snapshot! / 100;
    return Math.round(Math.max(0, left) / ((1 + service) * (1 + tax)));
  };
  for (const order of facts.sold) {
    for (const line of facts.lines(order)) move(order, line, line.quantity, worthOf(order, line));
  }
  for (const refund of facts.refunds) {
    const order = facts.orderOf(refund);
    for (const back of facts.returned(refund)) {
      const line = facts.lines(order).find(({ id }) => id === back.id)!;
      const worth = (worthOf(order, line) * back.quantity) / line.quantity;
      move(order, line, -back.quantity, -(refund.jenis === 'sebagian' ? Math.round(worth) : worth));
    }
  }
  return products;
}

const costOf = (line: Line) => line.quantity * (line.hpp_snapshot ?? 0);

function exTax(money: {
  total?: number | null;
  amount?: number;
  tax_amount: number | null;
  delivery_fee: number | null;
}) {
  return (money.total ?? money.amount ?? 0) - (money.tax_amount ?? 0) - (money.delivery_fee ?? 0);
}

function dated(order: Order): Order & { date: string } {
  return {
    ...order,
    date: new Date(Date.parse(order.created_at!) + 7 * 3_600_000).toISOString().slice(0, 10),
  };
}

function total<Row>(rows: readonly Row[], valueOf: (row: Row) => number): number {
  return rows.reduce((all, row) => all + valueOf(row), 0);
}

function sum<Row>(rows: readonly Row[], column: keyof Row): number {
  return total(rows, (row) => Number(row[column] ?? 0));
}

function sumsBy<Row>(rows: readonly Row[], key: keyof Row, column: keyof Row): Record<string, number> {
  const sums: Record<string, number> = {};
  for (const row of rows) sums[String(row[key])] = (sums[String(row[key])] ?? 0) + Number(row[column]);
  return sums;
}

const byDay = <Row extends { date: string }>(rows: readonly Row[], column: keyof Row) =>
  sumsBy(rows, 'date', column);
