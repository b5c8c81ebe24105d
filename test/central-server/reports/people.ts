/*
 * Answers four reports: cashiers' shifts, waiters' tips, kitchen times and purchases from
 * suppliers. Each picks the tables and bill sets it needs from the facts and returns plain rows;
 * they share no state and do not call one another. Tips, kitchen and purchases group their rows
 * first and read what a group has in common from its first row.
 */
import { parseStoredTime } from '@/lib/time';
import { eachGroup, total, type ReportAnswers } from './facts';

/** Who sold, served, cooked and delivered. */
export const peopleAnswers: ReportAnswers = {
  // A shift belongs to the period by its opening time. Its revenue adds up the paid bills that
  // name it, where shift_id_asal counts only for a bill without shift_id.
  shifts: ({ rowsOf, outletId, isIn, paid, nameOf }, query) => {
    // Without "kasir" the shifts of every cashier stay in.
    const cashier = query.get('kasir');
    return rowsOf('shifts')
      .filter((shift) => shift.outlet_id === outletId && isIn(shift.opened_at))
      .filter((shift) => !cashier || shift.user_id === cashier)
      .toSorted((a, b) => (a.opened_at < b.opened_at ? 1 : -1))
      .map((shift) => ({
        shift_id: shift.id,
        outlet_id: shift.outlet_id,
        kasir_id: shift.user_id,
        kasir_name: nameOf('users', shift.user_id),
        name: shift.name,
        shift_started_at: shift.opened_at,
        shift_ended_at: shift.closed_at,
        opening_cash: shift.opening_cash,
        total_revenue: total(
          [...paid.values()].filter((order) => (order.shift_id ?? order.shift_id_asal) === shift.id),
          (order) => order.total,
        ),
        closing_cash_expected: shift.closing_cash_expected,
        closing_cash_actual: shift.closing_cash_actual,
        cash_difference: shift.cash_difference,
        status: shift.status,
      }));
  },

  tips: ({ sold, fullyRefunded, nameOf }) => {
    // A bill in fullyRefunded drops out with its tip; any other counts with its whole tip and
    // total, whatever came back of it.
    const served = sold.filter((order) => !fullyRefunded.has(order.id));
    // Bills without a waiter show up only if they brought tips. The totals below add the rows that
    // are left, so they match what is listed.
    const rows = eachGroup(
      served,
      (order) => order.waiter_id,
      (orders) => {
        // A tip on a bill without a payment method counts in tips_total alone: 5000 cash, 3000
        // qris and 2000 without a method give 5000, 3000 and 10000. A split bill's tip is wholly
        // non-cash, even if part was paid in cash.
        const tipsOf = (isCounted: (method: string | null) => boolean) =>
          total(
            orders.filter((order) => isCounted(order.payment_method)),
            (order) => order.tip_amount,
          );
        return {
          waiter_id: orders[0]!.waiter_id,
          waiter_name: nameOf('users', orders[0]!.waiter_id) ?? '(tanpa pelayan)',
          order_count: orders.length,
          tips_cash: tipsOf((method) => method === 'cash'),
          tips_non_cash: tipsOf((method) => method !== null && method !== 'cash'),
          tips_total: tipsOf(() => true),
          sales_served: total(orders, (order) => order.total),
        };
      },
    ).filter((row) => row.waiter_id || row.tips_total > 0);
    return {
      rows,
      total_tips: total(rows, (row) => row.tips_total),
      total_cash_tips: total(rows, (row) => row.tips_cash),
    };
  },

  kitchen: ({ sent, linesOf, rowsOf }, query) => {
    // In minutes; slow_count turns it into milliseconds.
    const limit = Number(query.get('ambang') ?? 15);
    // Services are left out of unfinished_count only. One that has a ready_at is still timed like
    // a dish.
    const services = new Set(
      rowsOf('menu_items')
        .filter((item) => item.jenis_item === 'jasa')
        .map(({ id }) => id),
    );
    const lines = sent.flatMap((order) =>
      linesOf(order).map((line) => {
        // A line without its own time is timed from the creation of its bill.
        const sentAt = parseStoredTime(line.created_at ?? order.created_at!);
        return { ...line, ms: line.ready_at ? +parseStoredTime(line.ready_at) - +sentAt : null };
      }),
    );
    // Drops lines that are not ready and tells the type checker that ms is a number from here on.
    const ready = lines.flatMap(({ ms, ...line }) => (ms === null ? [] : { ...line, ms }));
    // Rounds to hundredths of a minute: 100000 ms becomes 167 / 100 = 1.67, which short then shows
    // as 1.7. Slowness is judged on the raw ms, so at a limit of 15 a line of 900001 ms is slow
    // though it shows as 15.
    const minutesOf = ({ ms }: { ms: number }) => Math.round(ms / 600) / 100;
    const short = (minutes: number) => Math.round(minutes * 10) / 10;
    const items = eachGroup(
      ready,
      (line) => [line.menu_item_id, line.name],
      (group) => ({
        menu_item_id: group[0]!.menu_item_id,
        name: group[0]!.name,
        served_count: group.length,
        avg_minutes: short(total(group, minutesOf) / group.length),
        max_minutes: short(Math.max(...group.map(minutesOf))),
        slow_count: group.filter(({ ms }) => ms > limit * 60_000).length,
      }),
    );
    const served = total(items, (item) => item.served_count);
    // Each item's average weighs as much as its served count: two at 10 minutes and one at 4 give
    // 24 / 3 = 8. With nothing served, the check avoids dividing by zero.
    return {
      items,
      total_items: served,
      avg_minutes: served ? short(total(items, (item) => item.avg_minutes * item.served_count) / served) : 0,
      slow_count: total(items, (item) => item.slow_count),
      unfinished_count: lines.filter((line) => line.ms === null && !services.has(line.menu_item_id ?? ''))
        .length,
    };
  },

  purchases: ({ rowsOf, nameOf, outletId, from, to }) => {
    // Both end dates belong to the period. Cancelled purchases go here, before any sum, so they
    // are missing from suppliers, entries and totals alike.
    const bought = rowsOf('purchase_orders').filter(
      (row) =>
        row.outlet_id === outletId &&
        !row.dibatalkan_pada &&
        row.purchase_date >= from &&
        row.purchase_date <= to,
    );
    const nameOfSupplier = (id: string | null) => nameOf('suppliers', id) ?? '(tanpa supplier)';
    // Used for each supplier and for the whole, so both follow one rule: 500000 bought with 200000
    // paid leaves 300000 outstanding.
    const sums = (rows: typeof bought) => {
      const [amount, paid] = [total(rows, (row) => row.total_amount), total(rows, (row) => row.paid_amount)];
      return { total_amount: amount, paid_amount: paid, outstanding: amount - paid };
    };
    const all = sums(bought);
    return {
      by_supplier: eachGroup(
        bought,
        (row) => row.supplier_id,
        (rows) => ({
          supplier_id: rows[0]!.supplier_id,
          supplier_name: nameOfSupplier(rows[0]!.supplier_id),
          po_count: rows.length,
          ...sums(rows),
        }),
      ),
      entries: bought.map((row) => ({
        ...row,
        supplier_name: nameOfSupplier(row.supplier_id),
        item_count: rowsOf('purchase_order_items').filter((item) => item.purchase_order_id === row.id).length,
      })),
      total_amount: all.total_amount,
      total_outstanding: all.outstanding,
    };
  },
};
