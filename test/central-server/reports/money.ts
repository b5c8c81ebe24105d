/*
 * Adds up the money of a period: sales, tax, service charge, the balance of income and cost, the
 * period before, channels and expenses. Sales come from the facts, already narrowed to the outlet,
 * days and cashier, while expenses are read here by outlet and day. Rows are grouped as they are
 * met, so a day or method without any is missing rather than 0. The helpers that tell where a
 * discount came from also serve the offers' reports, which keeps both in step.
 */
import { wibDatePlusDays } from '@/lib/report-period';
import { wibDayStart } from '@/lib/time';
import {
  costOf,
  dayOf,
  eachGroup,
  paymentsOf,
  readFacts,
  total,
  withoutTax,
  type Facts,
  type Order,
  type ReportAnswers,
} from './facts';

/** What came in, and what is left of it. */
export const moneyAnswers: ReportAnswers = {
  'sales-detail': ({ sold, nameOf }) => {
    // A bill paid in parts gives several entries, so each carries its order's id. With 20000 in
    // cash and 30000 by QRIS, both methods get their amount, but total_transactions still counts
    // one bill.
    const payments = sold.flatMap((order) => paymentsOf(order).map((part) => ({ ...part, order: order.id })));
    return {
      total_revenue: total(sold, (order) => order.total),
      total_transactions: sold.length,
      per_metode: eachGroup(
        payments,
        (part) => part.metode,
        (parts) => ({ method: parts[0]!.metode, amount: total(parts, (part) => part.jumlah) }),
      ),
      daily: byDay(sold, (orders) => ({
        revenue: total(orders, (order) => order.total),
        transaction_count: orders.length,
      })),
      baris_metode: eachGroup(
        payments,
        (part) => [part.metode, part.payment_method_id],
        (parts) => ({
          jenis: parts[0]!.metode,
          nama: nameOf('payment_methods', parts[0]!.payment_method_id) ?? '',
          total: total(parts, (part) => part.jumlah),
          nota: new Set(parts.map((part) => part.order)).size,
        }),
      ),
    };
  },

  'tax-detail': ({ sold, outlet }) => {
    // Keyed by type and rate together, so equal tariffs fall into one entry. An order's own
    // snapshot goes before the outlet's present setting, since that may have changed after the
    // sale.
    const tariffs = new Map(
      sold.map((order) => {
        const type = order.tax_type_snapshot ?? outlet.tax_type ?? 'pb1';
        const rate = order.tax_rate_snapshot ?? outlet.tax_rate ?? 0;
        return [`${type} ${rate}`, { type, rate }];
      }),
    );
    const mixed = tariffs.size > 1;
    // Undefined if nothing was sold; the outlet's own setting then answers. With several tariffs
    // no single rate is true, so the rate is 0 and the type mixed.
    const [only] = tariffs.values();
    return {
      daily_tax: byDay(sold, (orders) => ({
        transaction_count: orders.length,
        tax_amount: total(orders, (order) => order.tax_amount),
      })),
      total_tax: total(sold, (order) => order.tax_amount),
      tax_rate: mixed ? 0 : (only?.rate ?? outlet.tax_rate ?? 0),
      tax_type: mixed ? 'mixed' : (only?.type ?? outlet.tax_type ?? 'pb1'),
      mixed_rates: mixed,
    };
  },

  service: ({ sold, outlet }) => {
    // An order without a snapshot counts at the outlet's present rate. Orders at 5 and at 10 make
    // two rates, so sc_rate becomes 0 and mixed_rates true.
    const rates = new Set(
      sold.map((order) => order.service_charge_rate_snapshot ?? outlet.service_charge_rate ?? 0),
    );
    return {
      daily_sc: byDay(sold, (orders) => ({
        transaction_count: orders.length,
        amount: total(orders, (order) => order.service_charge_amount),
      })),
      total_amount: total(sold, (order) => order.service_charge_amount),
      sc_rate: rates.size > 1 ? 0 : ([...rates][0] ?? outlet.service_charge_rate ?? 0),
      mixed_rates: rates.size > 1,
    };
  },

  neraca: (facts) => {
    const { sold, refunds, outlet } = facts;
    // The cast lets any column through, so name only those that hold numbers. Null counts as 0.
    const sum = (column: keyof Order, orders = sold) => total(orders, (order) => order[column] as number);
    // Orders whose prices already contain tax and service charge. What was added on top is the sum
    // of all minus the sum of these.
    const included = sold.filter(
      (order) => (order.price_mode_snapshot ?? outlet.price_mode ?? 'exclude') === 'include',
    );
    const given = discountsBySource(facts);
    // Tax and delivery fee are left out here as they are for the sales below, so that like is
    // taken from like.
    const refunded = total(refunds, withoutTax);
    // A partial refund takes back only the cost of what was returned: 1 of 3 portions with a cost
    // of 8000 each gives 8000.
    const refundedCost = total(refunds, (refund) => total(facts.returnedOf(refund), costOf));
    // Sales of 111000 with 11000 tax, less a refund of 22200 with 2200 tax, leave 100000 - 20000 =
    // 80000.
    const business = total(sold, withoutTax) - refunded;
    const hpp = total(sold.flatMap(facts.linesOf), costOf) - refundedCost;
    const expense = total(spentIn(facts), (row) => row.amount);
    return {
      gross_revenue: sum('subtotal'),
      total_discount_promo: given.promo,
      total_discount_voucher: given.voucher,
      total_discount_manual: given.manual,
      total_discount_loyalty: sum('loyalty_discount_amount'),
      total_discount: sum('discount_amount') + sum('loyalty_discount_amount'),
      net_revenue: sum('total'),
      business_revenue: business,
      delivery_fee: sum('delivery_fee'),
      service_charge: sum('service_charge_amount'),
      tax: sum('tax_amount'),
      service_charge_included: sum('service_charge_amount', included),
      service_charge_added: sum('service_charge_amount') - sum('service_charge_amount', included),
      tax_included: sum('tax_amount', included),
      tax_added: sum('tax_amount') - sum('tax_amount', included),
      rounding: sum('rounding_amount'),
      hpp,
      refund_revenue: refunded,
      refund_hpp: refundedCost,
      gross_profit: business - hpp,
      operating_expense: expense,
      net_profit_after_expense: business - hpp - expense,
      transaction_count: sold.length,
    };
  },

  periodic: (facts) => {
    // Both ends count, hence the 1: from the 8th to the 14th are 6 days apart but 7 days long.
    // Moving both back by 7 gives the 1st to the 7th, which ends right before the period begins.
    const days = Math.round((+wibDayStart(facts.to) - +wibDayStart(facts.from)) / 86_400_000) + 1;
    const before = (day: string) => wibDatePlusDays(wibDayStart(day), -days);
    const previous = { ...facts, from: before(facts.from), to: before(facts.to) };
    // The sales in facts are already cut to the present period, so the earlier one has to be read
    // afresh. Outlet and cashier come along in the copy.
    return { current: figuresOf(facts), previous: figuresOf(readFacts(facts.rowsOf, previous)) };
  },

  channels: ({ sold }) => {
    const sums = (orders: readonly Order[]) => ({
      cnt: orders.length,
      revenue: total(orders, (order) => order.total),
    });
    // Jakarta is seven hours ahead of UTC all year. An order at 18:30 UTC gives 25, which wraps to
    // hour 1.
    const hourOf = (order: Order) => (new Date(order.created_at!).getUTCHours() + 7) % 24;
    return {
      channels: eachGroup(
        sold,
        (order) => order.order_type,
        (orders) => ({ order_type: orders[0]!.order_type, ...sums(orders) }),
      ),
      hourly: eachGroup(sold, hourOf, (orders) => ({ hour: hourOf(orders[0]!), ...sums(orders) })),
    };
  },

  expenses: (facts) => {
    const spent = spentIn(facts);
    const categories = new Map(facts.rowsOf('expense_categories').map(({ id, name }) => [id, name]));
    // Also for an id that no category has. Groups go by id, so several of them may bear this same
    // name.
    const nameOf = (id: string | null) => categories.get(id ?? '') ?? '(tanpa kategori)';
    const sum = (rows: typeof spent) => total(rows, (row) => row.amount);
    return {
      daftar: spent.map((row) => ({ ...row, category_name: nameOf(row.category_id) })),
      kategori: eachGroup(
        spent,
        (row) => row.category_id,
        (rows) => ({
          category_id: rows[0]!.category_id,
          category_name: nameOf(rows[0]!.category_id),
          jumlah: rows.length,
          total: sum(rows),
        }),
      ),
      harian: eachGroup(
        spent,
        (row) => row.expense_date,
        (rows) => ({ date: rows[0]!.expense_date, total: sum(rows) }),
      ),
      total: sum(spent),
      dari_kas: sum(spent.filter((row) => row.payment_source === 'cash')),
      jumlah: spent.length,
      terpotong: false,
    };
  },
};

/** Discounts that nobody has explained count as those of a promotion. */
export function discountsBySource({ sold, discountsOf }: Facts) {
  const given = { promo: 0, voucher: 0, manual: 0 };
  for (const order of sold) {
    const rows = discountsOf(order);
    // With a discount of 10000 on the order and one manual row of 6000, manual gets 6000 and promo
    // the remaining 4000.
    for (const row of rows) given[sourceOf(row)] += row.amount;
    given.promo += unexplained(order, rows);
  }
  return given;
}

export function sourceOf(row: { voucher_id: string | null; promotion_id: string | null }) {
  // The voucher goes first: a row with both ids counts as a voucher, and so only once.
  if (row.voucher_id) return 'voucher';
  return row.promotion_id ? 'promo' : 'manual';
}

export function unexplained(order: Order, rows: readonly { amount: number }[]): number {
  const left = (order.discount_amount ?? 0) - total(rows, (row) => row.amount);
  // Less than 1 is taken for a rounding difference. Rows that add up to more than the order's
  // discount give 0 too, not a negative amount.
  return left >= 1 ? left : 0;
}

function byDay<Answer extends object>(
  orders: readonly Order[],
  answerOf: (orders: readonly Order[]) => Answer,
) {
  // The day is the one in Jakarta, not in UTC. Every order of a group shares it, so the first can
  // name the date.
  return eachGroup(
    orders,
    (order) => dayOf(order.created_at),
    (day) => ({ date: dayOf(day[0]!.created_at), ...answerOf(day) }),
  );
}

/**
 * Serves both periods, so their figures are worked out alike. Without sales the average is 0
 * instead of a division by zero.
 */
function figuresOf({ sold, from, to }: Facts) {
  const revenue = total(sold, (order) => order.total);
  return {
    dari: from,
    sampai: to,
    revenue,
    transaction_count: sold.length,
    avg_order: sold.length > 0 ? revenue / sold.length : 0,
    total_discount: total(
      sold,
      (order) => (order.discount_amount ?? 0) + (order.loyalty_discount_amount ?? 0),
    ),
  };
}

function spentIn({ rowsOf, outletId, from, to }: Facts) {
  // Both days are included. They are compared as text, which only works while dates are written
  // with the year first.
  return rowsOf('expenses').filter(
    (row) =>
      row.outlet_id === outletId && !row.cancelled_at && row.expense_date >= from && row.expense_date <= to,
  );
}
