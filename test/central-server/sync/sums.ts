import type { Tables } from '@/db/rows';
import { memberTierValue, pickTierForValue, tierBasisOf } from '@/lib/people/loyalty-rules';
import { textOf } from '@/lib/parse-object';
import type { Records, Row } from './records';
import { isSettled } from './settled';

/** The row with what the server reckons itself, from distinct rows: a total that a tablet sent never counts. */
export function derived(records: Records, table: string, row: Row): Row {
  return { ...row, ...SUMS[table]?.(records, row) };
}

const SUMS: Readonly<Record<string, (records: Records, row: Row) => Row>> = {
  // The owner may let a dish in without the category that the tablet has made for it.
  menu_items: (records, { category_id }) => ({
    category_id: records.find('menu_categories', category_id) ? category_id : null,
  }),

  vouchers: (records, { id }) => ({
    used_count: records.rows('voucher_usages').filter(({ voucher_id }) => voucher_id === id).length,
  }),

  loyalty_members: (records, { id, outlet_id, poin_awal, last_transaction_at }) => {
    const last = records
      .rows('loyalty_point_logs')
      .findLast((log) => log.member_id === id && log.reason === 'purchase');
    const visits = records
      .rows('orders')
      .filter((order) => order.loyalty_member_id === id && isSettled(order));
    const standing = {
      total_points:
        Number(poin_awal ?? 0) +
        sum(records, 'loyalty_point_logs', 'points_delta', (log) => log.member_id === id),
      total_spend: visits.reduce((total, order) => total + spentOn(order), 0),
      visit_count: visits.length,
    };
    const isOfOutlet = (row: Row) => row.outlet_id === outlet_id;
    const program = records.rows('loyalty_programs').find(isOfOutlet) as
      | Tables['loyalty_programs']
      | undefined;
    const tiers = records.rows('loyalty_tiers').filter(isOfOutlet) as unknown as Tables['loyalty_tiers'][];
    const basis = tierBasisOf(program ?? null);
    const tier = pickTierForValue(memberTierValue(standing, basis), tiers, basis);
    return {
      ...standing,
      tier_id: tier?.id ?? null,
      last_transaction_at: last?.created_at ?? visits.at(-1)?.created_at ?? last_transaction_at ?? null,
    };
  },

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

  purchase_orders: (records, { id }) => ({
    paid_amount: sum(records, 'supplier_payments', 'amount', (payment) => payment.purchase_order_id === id),
  }),

  dining_tables: (records, { id, status }) => {
    const bills = records.rows('orders').filter((order) => order.table_id === id && isUnpaid(order));
    const [first] = bills.toSorted((a, b) => (String(a.created_at) < String(b.created_at) ? -1 : 1));
    return first ? { status: 'occupied', current_order_id: first.id } : { status, current_order_id: null };
  },
};

/** A material's first movement at an outlet begins its stock there. */
export function openStock(records: Records, { outlet_id, material_id }: Row): void {
  const isThere = (row: Row) => row.outlet_id === outlet_id && row.material_id === material_id;
  if (!material_id || records.rows('outlet_stocks').some(isThere)) return;
  const id = `stok-${textOf(outlet_id)}-${textOf(material_id)}`;
  records.store('outlet_stocks', { id, outlet_id, material_id, quantity: 0 });
}

/** For the dishes that the guest has kept. */
function owedFor(records: Records, orderId: unknown): number | undefined {
  const order = records.find('orders', orderId)?.data;
  if (!order) return undefined;
  const returned = records.under('refunds', orderId).filter(({ data }) => data.jenis === 'sebagian');
  const back = returned.reduce((total, { data }) => total + Number(data.amount), 0);
  return Math.max(0, Number(order.total) - Number(order.deposit_amount ?? 0) - back);
}

/** Goods, less every discount. Taxes and fees make nobody a better customer. */
const spentOn = ({ subtotal, discount_amount, loyalty_discount_amount }: Row) =>
  Math.max(0, Number(subtotal) - Number(discount_amount ?? 0) - Number(loyalty_discount_amount ?? 0));

const isUnpaid = ({ status }: Row) => status === 'open' || status === 'ready';

function sum(records: Records, table: string, column: string, counts: (row: Row) => boolean): number {
  return records
    .rows(table)
    .filter(counts)
    .reduce((total, row) => total + Number(row[column]), 0);
}
