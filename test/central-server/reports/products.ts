/*
 * Answers three reports on sales: profit by day and product, results by price level, and the items
 * sold most. The first two turn sales into positive and refunds into negative movements, then
 * group and add them, so a refund lowers revenue and cost together. Product revenue goes through
 * two steps: afterDiscounts spreads the discounts of a bill over its lines, and withoutCharges
 * then takes out service and tax where prices include them. The top items use only the first step
 * and do not subtract refunds.
 */
import {
  costOf,
  dayOf,
  eachGroup,
  total,
  withoutTax,
  type Facts,
  type Line,
  type Order,
  type Refund,
  type ReportAnswers,
} from './facts';

const TOP_ITEMS = 20;

/** What was sold, and what it brought. */
export const productAnswers: ReportAnswers = {
  'profit-detail': (facts, query) => {
    const { sold, refunds } = facts;
    const refundedCost = (refund: Refund) => total(facts.returnedOf(refund), costOf);
    // A refund counts on its own day, not on that of the sale. 100000 sold on Monday with 30000
    // refunded on Tuesday gives 100000 and -30000, so a day can end below zero.
    const days = eachGroup(
      [
        ...sold.map((order) => ({
          date: dayOf(order.created_at),
          revenue: withoutTax(order),
          hpp: total(facts.linesOf(order), costOf),
        })),
        ...refunds.map((refund) => ({
          date: dayOf(refund.refund_at),
          revenue: -withoutTax(refund),
          hpp: -refundedCost(refund),
        })),
      ],
      (movement) => movement.date,
      (movements) => ({
        date: movements[0]!.date,
        revenue: total(movements, (movement) => movement.revenue),
        hpp: total(movements, (movement) => movement.hpp),
      }),
    );
    // Already sorted by revenue, so the cut below keeps the products that earned most. The totals
    // come from the days and are not touched by it.
    const products = productSales(facts);
    return {
      daily_profit: days.toSorted((a, b) => (a.date < b.date ? -1 : 1)),
      total_revenue: total(days, (day) => day.revenue),
      total_hpp: total(days, (day) => day.hpp),
      retur_pendapatan: total(refunds, withoutTax),
      retur_hpp: total(refunds, refundedCost),
      top_items: query.get('semua_produk') === '1' ? products : products.slice(0, TOP_ITEMS),
    };
  },

  'price-levels': (facts) => {
    // A refund takes its price level and order type from the bill it belongs to, which must be in
    // facts.paid. Its sale is null, so it lowers worth and cost but not the transaction count or
    // the gross and net revenue.
    const movements = [
      ...facts.sold.map((order) => ({
        order,
        sale: order,
        worth: withoutTax(order),
        cost: total(facts.linesOf(order), costOf),
      })),
      ...facts.refunds.map((refund) => ({
        order: facts.paid.get(refund.order_id)!,
        sale: null,
        worth: -withoutTax(refund),
        cost: -total(facts.returnedOf(refund), costOf),
      })),
    ];
    const rows = eachGroup(
      movements,
      ({ order }) => [order.price_level_id, order.order_type],
      (group) => {
        const { price_level_id: level, order_type } = group[0]!.order;
        const sales = group.flatMap(({ sale }) => sale ?? []);
        const [worth, hpp] = [total(group, (row) => row.worth), total(group, (row) => row.cost)];
        // The margin has two decimals: 80000 worth at a cost of 50000 gives 3750 / 100 = 37.5. It
        // is null when worth is zero or negative, where a percentage would mean nothing.
        return {
          price_level_id: level,
          price_level_name: facts.nameOf('price_levels', level) ?? 'Harga Normal',
          order_type,
          transaction_count: sales.length,
          gross_revenue: total(sales, (order) => order.subtotal),
          net_revenue: total(sales, (order) => order.total),
          net_sales_ex_tax: worth,
          hpp,
          gross_profit: worth - hpp,
          margin_pct: worth > 0 ? Math.round(((worth - hpp) * 10_000) / worth) / 100 : null,
        };
      },
    );
    return { rows };
  },

  'top-items': (facts, query) => {
    const menu = new Map(facts.rowsOf('menu_items').map((item) => [item.id, item.name]));
    const lines = facts.sold.flatMap((order) =>
      facts.linesOf(order).map((line) => ({ ...line, worth: afterDiscounts(facts, order, line) })),
    );
    // The unit is part of the key, so quantities in different units are never added up. A dish
    // renamed between sales stays one row under its menu name; if the menu no longer has it, the
    // last of its names in sort order is used.
    return eachGroup(
      lines,
      (line) => [line.menu_item_id ?? line.name, line.satuan],
      (group) => ({
        menu_item_id: group[0]!.menu_item_id,
        item_name:
          menu.get(group[0]!.menu_item_id ?? '') ??
          group
            .map(({ name }) => name)
            .toSorted()
            .at(-1),
        total_qty: total(group, (line) => line.quantity),
        satuan: group[0]!.satuan,
        total_revenue: total(group, (line) => line.worth),
      }),
    )
      .toSorted((a, b) => b.total_qty - a.total_qty)
      .slice(0, Number(query.get('limit') ?? 5));
  },
};

/** Line by line: what a product brought without the charges inside its price, less what came back of it. */
function productSales(facts: Facts) {
  const menu = new Map(facts.rowsOf('menu_items').map((item) => [item.id, item]));
  const categories = new Map(facts.rowsOf('menu_categories').map(({ id, name }) => [id, name]));
  // Returns pass a negative quantity, which makes the cost negative too. A line without a recorded
  // cost counts as 0.
  const move = (order: Order, line: Line, quantity: number, revenue: number) => ({
    line,
    level: facts.nameOf('price_levels', order.price_level_id),
    quantity,
    revenue,
    cost: quantity * (line.hpp_snapshot ?? 0),
  });
  const sold = facts.sold.flatMap((order) =>
    facts.linesOf(order).map((line) => move(order, line, line.quantity, withoutCharges(facts, order, line))),
  );
  const returned = facts.refunds.flatMap((refund) => {
    const order = facts.paid.get(refund.order_id)!;
    return facts.returnedOf(refund).map((back) => {
      const line = facts.linesOf(order).find(({ id }) => id === back.id)!;
      // Returned pieces take their share of what the line brought: 1 of 3 from a line worth 10000
      // is 3333.33, rounded to 3333 when the refund is "sebagian".
      const worth = (withoutCharges(facts, order, line) * back.quantity) / line.quantity;
      return move(order, line, -back.quantity, -(refund.jenis === 'sebagian' ? Math.round(worth) : worth));
    });
  });
  // Moves are grouped by name, so one row can cover several dishes. Taking the last text in sort
  // order gives the same answer whatever the order of the moves, and a missing name, as '', loses
  // to a real one.
  const greatest = (texts: readonly (string | null | undefined)[]) =>
    texts
      .map((text) => text ?? '')
      .toSorted()
      .at(-1)!;
  return eachGroup(
    [...sold, ...returned],
    ({ line, level }) => [line.name, level, line.satuan],
    (moves) => {
      const dishes = moves.map(({ line }) => menu.get(line.menu_item_id ?? ''));
      return {
        name: moves[0]!.line.name,
        price_level_name: moves[0]!.level,
        qty: total(moves, (one) => one.quantity),
        satuan: moves[0]!.line.satuan,
        revenue: total(moves, (one) => one.revenue),
        hpp: total(moves, (one) => one.cost),
        kategori: greatest(dishes.map((dish) => categories.get(dish?.category_id ?? ''))),
        merek: greatest(dishes.map((dish) => dish?.merek)),
      };
    },
  ).toSorted((a, b) => b.revenue - a.revenue);
}

function withoutCharges(facts: Facts, order: Order, line: Line): number {
  const left = afterDiscounts(facts, order, line);
  const { outlet } = facts;
  // In any other price mode the charges are not inside the price, so there is nothing to take out.
  if ((order.price_mode_snapshot ?? outlet.price_mode) !== 'include') return left;
  // Only an explicit 0 exempts a line; null counts as charged.
  const rate = (isCharged: number | null, percent: number | null | undefined) =>
    isCharged === 0 ? 0 : (percent ?? 0) / 100;
  const service = rate(
    line.is_service_charged,
    order.service_charge_rate_snapshot ?? outlet.service_charge_rate,
  );
  const tax = rate(line.is_taxable, order.tax_rate_snapshot ?? outlet.tax_rate);
  // Tax also lies on the service charge, so the factors multiply: with 5% service and 10% tax,
  // 115500 / (1.05 * 1.1) = 100000.
  return Math.round(left / ((1 + service) * (1 + tax)));
}

/** Each line bears its share of what was taken off the whole order. */
function afterDiscounts(facts: Facts, order: Order, line: Line): number {
  // A discount larger than the line counts as a net of 0, since a negative net would push up the
  // shares of the other lines.
  const netOf = (one: Line) => Math.max(0, one.subtotal - (one.discount_amount ?? 0));
  const net = netOf(line);
  const nets = total(facts.linesOf(order), netOf);
  // Discounts tied to a line are left out, as netOf takes the line's own discount off already.
  const ofOrder = facts
    .discountsOf(order)
    .filter((row) => !row.order_item_id && row.type !== 'discount_item');
  const discount = total(ofOrder, (row) => row.amount) + (order.loyalty_discount_amount ?? 0);
  // Lines of 60000 and 40000 bear 6000 and 4000 of a 10000 discount. Shares are rounded one by
  // one, so they may not add up exactly: three equal lines bear 3333 each. The check on nets
  // avoids dividing by zero.
  return Math.max(0, net - (nets > 0 ? Math.round((discount * net) / nets) : 0));
}
