import { readOutlet } from '@/db/current-outlet';
import { getFirst, query, type Query } from '@/db/database';
import { MADE_PORTIONS_SQL, NOT_YET_MADE_SQL, madePortionsByLine } from '@/db/order-status';
import { COUNTED_DEPOSIT_SQL } from '@/services/order/ground/deposit';
import { marks } from '@/db/statements';
import { discountAmountOf, type CartLine } from '@/lib/order/cart-line';
import { amountDue, roundRupiah } from '@/lib/money/order-totals';
import type { DiscountedLine } from '@/lib/order/discount';
import { toOwnTime } from '@/lib/server-clock';
import type { BillDue } from '@/lib/order/unpaid-orders';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { shownTotals } from '@/services/order/bill/recompute-totals';
import { readBillContents, readBillCosts } from '@/services/order/ground/bill-content';
import { partOfBill } from '@/services/order/price/price-bill';
import { lacksLockedTariff } from '@/services/order/price/tariff';

/** What is still to be paid of a bill: after the deposit, with the charges of now. */
export interface OrderBillSummary {
  total: number;
  /** With what isn't made yet. */
  totalSemua: number;
  jumlahMenu: number;
  jumlahSemua: number;
  /** Lines that still wait for the kitchen. */
  belum: number;
}

export interface BillItemRow {
  id: string;
  nama: string;
  rincian: string;
  jumlah: number;
  nilai: number;
  pada: string | null;
  menunggu: boolean;
}

type Totals = ReturnType<typeof shownTotals>;

const NO_TOTALS: Totals = {
  subtotal: 0,
  discount_amount: 0,
  loyalty_discount_amount: 0,
  service_charge_amount: 0,
  tax_amount: 0,
  rounding_amount: 0,
  total: 0,
};

export async function billsMadeItemsOnly(outletId: string | null, read?: Query): Promise<boolean> {
  return (await readOutlet(outletId, read))?.tagih_hanya_dibuat !== 0;
}

export async function orderBillSummary(orderId: string, madeOnly: boolean): Promise<OrderBillSummary> {
  const summaries = await orderBillSummaries([orderId], madeOnly);
  return summaries.get(orderId) ?? { total: 0, totalSemua: 0, jumlahMenu: 0, jumlahSemua: 0, belum: 0 };
}

/** Of the lines `oi` of an order: all, those that still wait for the kitchen, and those of which something is made. */
export const LINE_COUNTS_SQL = `COUNT(oi.id) AS semua, COALESCE(SUM(${NOT_YET_MADE_SQL}), 0) AS belum,
  COALESCE(SUM((${MADE_PORTIONS_SQL}) > 0), 0) AS dibuat`;

/** One question for all bills. */
export async function orderBillSummaries(
  orderIds: readonly string[],
  madeOnly: boolean,
  read: Query = query,
): Promise<Map<string, OrderBillSummary>> {
  type Counted = OrderRow & { semua: number; belum: number; dibuat: number; dp: number };
  const orders = await read<Counted>(
    `SELECT o.*, ${COUNTED_DEPOSIT_SQL} AS dp, ${LINE_COUNTS_SQL}
     FROM orders AS o LEFT JOIN order_items AS oi ON oi.order_id = o.id AND oi.cancelled = 0
     WHERE o.id IN (${marks(orderIds)}) GROUP BY o.id`,
    orderIds,
  );
  // One bill that can't be priced must not keep the others from being listed, nor a shift from its end.
  const isWhole = (order: Counted) =>
    !madeOnly || order.belum === 0 || (order.dibuat > 0 && lacksLockedTariff(order));
  const partly = orders.filter((order) => !isWhole(order) && order.dibuat > 0).map(({ id }) => id);
  const [made, whole] = [await madeBillsOf(partly, read), await totalsOfNow(orders, read)];
  return new Map(
    orders.map((order) => {
      const all = whole.get(order.id)?.total ?? order.total;
      const due = (total: number | null) => amountDue({ total, deposit_amount: order.dp });
      return [
        order.id,
        {
          total: due(isWhole(order) ? all : (made.get(order.id)?.totals.total ?? 0)),
          totalSemua: due(all),
          jumlahMenu: isWhole(order) ? order.semua : order.dibuat,
          jumlahSemua: order.semua,
          belum: order.belum,
        },
      ];
    }),
  );
}

/**
 * An open bill follows the outlet's charges, which may have changed since it was stored. Without a dish, or
 * without the charges that it was promised, there is nothing to reckon with: its stored amounts stand.
 */
async function totalsOfNow(orders: readonly OrderRow[], read: Query): Promise<Map<string, Totals>> {
  const open = orders.filter((order) => belumLunas(order.status) && !lacksLockedTariff(order));
  const outlet = open[0] ? await readOutlet(open[0].outlet_id, read) : null;
  if (!outlet) return new Map();
  const contents = await readBillCosts(
    open.map(({ id }) => id),
    read,
  );
  return new Map(
    open.flatMap((order) => {
      const content = contents.get(order.id)!;
      return content.items.length > 0 ? [[order.id, shownTotals(order, content, outlet)]] : [];
    }),
  );
}

interface MadeBill {
  totals: Totals;
  /** Made portions by line. */
  porsi: Map<string, number>;
}

/**
 * What guests pay who have ordered several times: their orders are paid as one, which is rounded once. Null where
 * one of them can't be reckoned here.
 */
export async function sumsPaidAsOne(
  groups: readonly (readonly string[])[],
  madeOnly: boolean,
  read: Query,
): Promise<({ total: number; totalSemua: number } | null)[]> {
  const ids = groups.flat();
  const orders = await read<OrderRow>(`SELECT * FROM orders WHERE id IN (${marks(ids)})`, ids);
  const outlet = orders[0] ? await readOutlet(orders[0].outlet_id, read) : null;
  const [made, contents] = await Promise.all([madePortionsByLine(ids, read), readBillContents(ids, read)]);
  return groups.map((group) => {
    const [first, ...others] = group.map((id) => orders.find((order) => order.id === id)!);
    if (!outlet || !first || group.some((id) => contents.get(id)!.items.length === 0)) return null;
    const add = (column: 'loyalty_discount_amount' | 'delivery_fee') =>
      others.reduce((sum, order) => sum + order[column], first[column]);
    const order = {
      ...first,
      loyalty_discount_amount: add('loyalty_discount_amount'),
      delivery_fee: add('delivery_fee'),
    };
    const sumOf = (portions: (line: CartLine) => number) => {
      const parts = group.map((id) => {
        const content = contents.get(id)!;
        return partOfBill(
          content,
          content.items.flatMap((line) => madePart(line, portions(line))),
        );
      });
      const amount = parts.reduce((sum, { orderDiscount }) => sum + discountAmountOf(orderDiscount), 0);
      const items = parts.flatMap((part) => part.items);
      if (items.length === 0) return 0;
      return shownTotals(order, { items, orderDiscount: { amount } }, outlet).total;
    };
    const totalSemua = sumOf(({ quantity }) => quantity);
    return { total: madeOnly ? sumOf(({ line_id }) => made.get(line_id) ?? 0) : totalSemua, totalSemua };
  });
}

/** The amounts of a whole bill, to be put on paper. */
export async function billTotalsOfNow(orderId: string) {
  const orders = await query<OrderRow>('SELECT * FROM orders WHERE id = ?', [orderId]);
  return (await totalsOfNow(orders, query)).get(orderId);
}

/** The bill as if only the portions existed that the kitchen has made. */
export async function madeOnlyTotals(orderId: string): Promise<MadeBill | null> {
  return (await madeBillsOf([orderId])).get(orderId) ?? null;
}

/** Of many bills of an outlet with few questions: those of a full house are read anew after every order. */
async function madeBillsOf(orderIds: readonly string[], read: Query = query): Promise<Map<string, MadeBill>> {
  if (orderIds.length === 0) return new Map();
  const orders = await read<OrderRow>(`SELECT * FROM orders WHERE id IN (${marks(orderIds)})`, orderIds);
  const outlet = orders[0] ? await readOutlet(orders[0].outlet_id, read) : null;
  if (!outlet) return new Map();
  const [made, contents] = await Promise.all([
    madePortionsByLine(orderIds, read),
    readBillContents(orderIds, read),
  ]);
  return new Map(
    orders.map((order) => {
      const content = contents.get(order.id)!;
      const { items } = content;
      const porsi = new Map(items.map(({ line_id }) => [line_id, made.get(line_id) ?? 0]));
      const lines = items.flatMap((line) => madePart(line, porsi.get(line.line_id)!));
      return [order.id, { totals: shownTotals(order, partOfBill(content, lines), outlet), porsi }];
    }),
  );
}

function madePart(line: CartLine, quantity: number): DiscountedLine[] {
  if (quantity <= 0) return [];
  if (quantity >= line.quantity) return [line];
  const { discount } = line;
  const amount = Math.floor(((discount?.amount ?? 0) * quantity) / line.quantity);
  return [{ ...line, quantity, discount: discount && { ...discount, amount } }];
}

/** What the bill must be limited to, or nothing when the ordinary bill holds. */
export async function madeOnlyBill(orderId: string): Promise<MadeBill | null> {
  const order = await getFirst<{ outlet_id: string }>('SELECT outlet_id FROM orders WHERE id = ?', [orderId]);
  if (!order || !(await billsMadeItemsOnly(order.outlet_id))) return null;
  const { belum } = await orderBillSummary(orderId, false);
  if (belum === 0) return null;
  const made = await madeOnlyTotals(orderId);
  const porsi = new Map([...(made?.porsi ?? [])].filter(([, quantity]) => quantity > 0));
  return { totals: made && porsi.size > 0 ? made.totals : NO_TOTALS, porsi };
}

export async function billItemRows(orderIds: readonly string[], madeOnly: boolean): Promise<BillItemRow[]> {
  if (orderIds.length === 0) return [];
  const rows = await query<{
    id: string;
    name: string;
    variant_name: string | null;
    pilihan: string | null;
    notes: string | null;
    quantity: number;
    neto: number;
    created_at: string | null;
    porsi: number;
    menunggu: number;
  }>(
    `SELECT oi.id, oi.name, oi.variant_name, oi.notes, oi.quantity, oi.created_at,
       oi.subtotal - oi.discount_amount AS neto, ${MADE_PORTIONS_SQL} AS porsi,
       ${NOT_YET_MADE_SQL} AS menunggu,
       (SELECT GROUP_CONCAT(option_name, ', ') FROM order_item_modifiers WHERE order_item_id = oi.id) AS pilihan
     FROM order_items AS oi JOIN orders AS o ON o.id = oi.order_id
     WHERE oi.order_id IN (${marks(orderIds)}) AND oi.cancelled = 0
     ORDER BY oi.created_at, o.created_at, oi.rowid`,
    orderIds,
  );
  return rows.flatMap((row) => {
    const jumlah = madeOnly ? Math.min(row.porsi, row.quantity) : row.quantity;
    if (jumlah <= 0) return [];
    const details = [row.variant_name, row.pilihan, row.notes].map((text) => text?.trim()).filter(Boolean);
    return [
      {
        id: row.id,
        nama: row.name,
        rincian: details.join(' · '),
        jumlah,
        nilai: roundRupiah((row.neto * jumlah) / row.quantity),
        pada: row.created_at && toOwnTime(row.created_at),
        menunggu: !madeOnly && row.menunggu === 1,
      },
    ];
  });
}

/** Unpaid orders of an outlet, each with what its guests have to pay for it now. */
export async function withAmountsDue<Order extends { id: string }>(
  orders: readonly Order[],
  outletId: string,
  read: Query = query,
): Promise<(Order & BillDue & { total: number })[]> {
  if (orders.length === 0) return [];
  const madeOnly = await billsMadeItemsOnly(outletId, read);
  const bills = await orderBillSummaries(
    orders.map(({ id }) => id),
    madeOnly,
    read,
  );
  return orders.map((order) => {
    const { total = 0, totalSemua, belum } = bills.get(order.id) ?? {};
    return { ...order, total, ...(madeOnly && { total_semua: totalSemua, belum }) };
  });
}
