import type { Records, Row } from './records';

/** What the sums of these tables are made of. */
export const SUMMED_FROM: Readonly<Record<string, string>> = {
  vouchers: 'voucher_usages',
  loyalty_members: 'loyalty_point_logs',
  outlet_stocks: 'stock_mutations',
  dining_tables: 'orders',
};

/** The row with what the server reckons itself, from distinct rows: a total that a tablet sent never counts. */
export function derived(records: Records, table: string, row: Row): Row {
  return { ...row, ...SUMS[table]?.(records, row) };
}

const SUMS: Readonly<Record<string, (records: Records, row: Row) => Row>> = {
  vouchers: (records, { id }) => ({
    used_count: records.rows('voucher_usages').filter(({ voucher_id }) => voucher_id === id).length,
  }),

  loyalty_members: (records, { id, poin_awal }) => ({
    total_points:
      Number(poin_awal ?? 0) +
      sum(records, 'loyalty_point_logs', 'points_delta', (log) => log.member_id === id),
  }),

  outlet_stocks: (records, { quantity, outlet_id, material_id }) => ({
    quantity:
      Number(quantity ?? 0) +
      sum(
        records,
        'stock_mutations',
        'quantity',
        (move) => move.material_id === material_id && (move.outlet_id ?? outlet_id) === outlet_id,
      ),
  }),

  receivables: (records, { id, order_id, amount }) => ({
    amount: owedFor(records, order_id) ?? amount,
    paid_amount: sum(records, 'receivable_payments', 'amount', ({ receivable_id }) => receivable_id === id),
  }),

  dining_tables: (records, { id, status }) => {
    const bills = records.rows('orders').filter((order) => order.table_id === id && isUnpaid(order));
    const [first] = bills.toSorted((a, b) => (String(a.created_at) < String(b.created_at) ? -1 : 1));
    return first ? { status: 'occupied', current_order_id: first.id } : { status, current_order_id: null };
  },
};

/** For the dishes that the guest has kept. */
function owedFor(records: Records, orderId: unknown): number | undefined {
  const order = records.find('orders', orderId)?.data;
  if (!order) return undefined;
  const returned = records.under('refunds', orderId).filter(({ data }) => data.jenis === 'sebagian');
  const back = returned.reduce((total, { data }) => total + Number(data.amount), 0);
  return Math.max(0, Number(order.total) - Number(order.deposit_amount ?? 0) - back);
}

const isUnpaid = ({ status }: Row) => status === 'open' || status === 'ready';

function sum(records: Records, table: string, column: string, counts: (row: Row) => boolean): number {
  return records
    .rows(table)
    .filter(counts)
    .reduce((total, row) => total + Number(row[column]), 0);
}
