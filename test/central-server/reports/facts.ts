import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';
import { wibDate, wibDayBounds } from '@/lib/time';
import type { ReportPath } from '@/reports/report-source';

export type Order = Tables['orders'];
export type Line = Tables['order_items'];
export type Refund = Tables['refunds'];

/** Where the rows come from: the server's own records, or the database of a tablet. */
export type RowsOf = <Table extends keyof Tables>(table: Table) => readonly Tables[Table][];

export interface ReportPeriod {
  outletId: string;
  /** Business days, both included. */
  from: string;
  to: string;
  /** Only what went into this person's drawers. */
  cashier?: string | null;
}

export type Facts = ReturnType<typeof readFacts>;
export type ReportAnswers = Partial<Record<ReportPath, (facts: Facts, query: URLSearchParams) => unknown>>;

/** What was sold and given back in a period, with whatever hangs on it. */
export function readFacts(rowsOf: RowsOf, period: ReportPeriod) {
  const { outletId, cashier } = period;
  const [start, end] = wibDayBounds(period.from, period.to);
  const byId = <Row extends { id: string }>(rows: readonly Row[]) =>
    new Map(rows.map((row) => [row.id, row]));
  const isIn = (time: string | null) => time !== null && time >= start && time < end;
  const drawers = byId(rowsOf('shifts'));
  const cashierOf = (order: Order) =>
    drawers.get(order.shift_id ?? order.shift_id_asal ?? '')?.user_id ?? order.user_id;

  const orders = rowsOf('orders').filter((order) => order.outlet_id === outletId);
  const paid = byId(orders.filter(({ status }) => status === 'paid'));
  const lineRows = groupBy(
    rowsOf('order_items').filter((line) => !line.cancelled),
    (line) => line.order_id,
  );
  const discounts = groupBy(rowsOf('order_discounts'), (row) => row.order_id);
  const allRefunds = rowsOf('refunds').filter((refund) => refund.outlet_id === outletId);
  const returnedItems = groupBy(rowsOf('refund_items'), (row) => row.refund_id);
  const linesOf = ({ id }: Pick<Order, 'id'>) => lineRows.get(id) ?? [];
  return {
    ...period,
    rowsOf,
    outlet: rowsOf('outlets').find(({ id }) => id === outletId)!,
    sold: [...paid.values()].filter(
      (order) => isIn(order.created_at) && (!cashier || cashierOf(order) === cashier),
    ),
    undone: orders.filter(
      (order) => isIn(order.created_at) && (order.status === 'voided' || order.status === 'cancelled'),
    ),
    sent: orders.filter((order) => isIn(order.created_at)),
    paid,
    allRefunds: allRefunds.filter((refund) => isIn(refund.refund_at)),
    /** Only those of sales take income back. */
    refunds: allRefunds.filter((refund) => isIn(refund.refund_at) && paid.has(refund.order_id)),
    fullyRefunded: new Set(allRefunds.flatMap((row) => (row.jenis === 'sebagian' ? [] : row.order_id))),
    isIn,
    cashierOf,
    linesOf,
    discountsOf: ({ id }: Order) => discounts.get(id) ?? [],
    /** The lines that came back, with as much of them as did. */
    returnedOf: (refund: Refund): Line[] => {
      const lines = linesOf({ id: refund.order_id });
      if (refund.jenis !== 'sebagian') return [...lines];
      return (returnedItems.get(refund.id) ?? []).map((item) => ({
        ...lines.find(({ id }) => id === item.order_item_id)!,
        quantity: item.quantity,
      }));
    },
    nameOf: (table: 'users' | 'price_levels' | 'promotions' | 'payment_methods' | 'suppliers', id: unknown) =>
      (rowsOf(table) as readonly { id: string; name: string }[]).find((row) => row.id === id)?.name ?? null,
  };
}

export const dayOf = (time: string | null) => wibDate(time!);

export function total<Row>(rows: readonly Row[], valueOf: (row: Row) => number | null | undefined): number {
  return rows.reduce((sum, row) => sum + (valueOf(row) ?? 0), 0);
}

/** One answer for each group, in the order in which the groups were met. */
export function eachGroup<Row, Answer>(
  rows: readonly Row[],
  keyOf: (row: Row) => unknown,
  answerOf: (group: Row[]) => Answer,
): Answer[] {
  return [...groupBy(rows, (row) => JSON.stringify(keyOf(row))).values()].map(answerOf);
}

export const costOf = (line: Line) => line.quantity * (line.hpp_snapshot ?? 0);

export function withoutTax(money: Order | Refund): number {
  const amount = 'amount' in money ? money.amount : money.total;
  return (amount ?? 0) - (money.tax_amount ?? 0) - (money.delivery_fee ?? 0);
}

/** How an order was paid: whole in one way, or in parts. */
export function paymentsOf(
  order: Order,
): { metode: string; jumlah: number; payment_method_id: string | null }[] {
  // As tablets send it, the parts come as a list.
  const parts: unknown = order.pembayaran;
  if (order.payment_method === 'split') {
    return (typeof parts === 'string' ? JSON.parse(parts) : parts) as ReturnType<typeof paymentsOf>;
  }
  const { payment_method: metode, total: jumlah, payment_method_id } = order;
  return [{ metode: metode ?? 'unknown', jumlah: jumlah ?? 0, payment_method_id }];
}
