import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly, updateQuietly, updateRow } from '@/db/statements';
import { derivedId, relatedId } from '@/lib/derived-id';
import { discountWorth, orderDiscountBase } from '@/lib/order/discount';
import { billContent, orderDiscountRow, rowsBehind } from '@/services/order/ground/bill-content';
import { releaseDiscountStatements } from '@/services/order/price/released-discounts';
import type { StoredBill } from '@/services/order/ground/stored-bill';

type DiscountRow = Tables['order_discounts'];

export interface MergedDiscounts {
  /** What changes in the bill that takes the dishes, and how it is then. */
  statements: BatchStatement[];
  target: StoredBill;
  /** The other bill as its dishes are to be copied: with its discount on them, where it has gone there. */
  source: StoredBill;
}

/**
 * A bill has one discount as a whole. Two that staff or the same promotion gave become one. A voucher or promotion
 * keeps its row, and what the other bill had as a whole goes to that bill's own dishes; where those have
 * discounts of their own already, it is added to the one that stays.
 */
export function mergeDiscounts(taking: StoredBill, given: StoredBill): MergedDiscounts {
  const merged = mergeOne(taking, given);
  const surplus = surplusRows(taking);
  if (surplus.length === 0) return merged;
  const released = releaseDiscountStatements(
    taking.order.id,
    surplus.map(({ id }) => id),
  );
  return { ...merged, statements: [...released, ...merged.statements] };
}

function mergeOne(taking: StoredBill, given: StoredBill): MergedDiscounts {
  const [target, own] = withAmountOfNow(taking);
  const [source, other] = withAmountOfNow(given);
  if (!other)
    return { ...(own ? changed(target, own, fixed(own.amount)) : { statements: [], target }), source };
  if (!own) return { ...moved(asGiven(other, given), target), source };
  if (own.voucher_id && other.voucher_id) {
    throw new Error('Kedua nota memakai voucher. Lepas salah satunya dulu, lalu gabungkan.');
  }
  const amount = own.amount + other.amount;
  if (own.promotion_id === other.promotion_id && rank(own) === rank(other)) {
    const approved_by = own.approved_by ?? other.approved_by;
    const both = isSamePercentage(own, other, [target, source]) ? { amount } : fixed(amount);
    return { ...changed(target, own, { ...both, approved_by }), source };
  }
  if (rank(own) >= rank(other)) {
    const spread = withDiscountOnLines(source, other);
    return { ...changed(target, own, fixed(spread ? own.amount : amount)), source: spread ?? source };
  }
  const onLines = withDiscountOnLines(target, own);
  const spread = onLines ?? { ...target, discounts: target.discounts.filter((one) => one !== own) };
  const discounted = spread.lines.filter((line, index) => line !== target.lines[index]);
  const joined = moved([onLines ? other : { ...other, amount }], spread);
  return {
    source,
    target: joined.target,
    statements: [
      ...releaseDiscountStatements(target.order.id, [own.id]),
      ...discounted.map(({ id, discount_amount }) => updateRow('order_items', id, { discount_amount })),
      ...spread.discounts
        .filter((row) => !target.discounts.includes(row))
        .map((row) => insertQuietly('order_discounts', row)),
      ...joined.statements,
    ],
  };
}

/** A bill with its discount as a whole, which may stand there as it was before guests ordered more. */
function withAmountOfNow(bill: StoredBill): [StoredBill, DiscountRow | undefined] {
  const stored = orderDiscountRow(bill.discounts);
  if (!stored) return [bill, undefined];
  const row = { ...stored, amount: billContent(bill).orderDiscount?.amount ?? 0 };
  const surplus = surplusRows(bill);
  const discounts = bill.discounts.filter((one) => !surplus.includes(one));
  return [{ ...bill, discounts: discounts.map((one) => (one.id === row.id ? row : one)) }, row];
}

/** Rows whose amounts the bill's one discount has taken in. */
function surplusRows({ discounts }: StoredBill): DiscountRow[] {
  const row = orderDiscountRow(discounts);
  return row ? rowsBehind(row, discounts).filter(({ id }) => id !== row.id) : [];
}

const rank = ({ voucher_id, promotion_id }: DiscountRow) => (voucher_id ? 2 : promotion_id ? 1 : 0);

/** A percentage would be one of the other guests' dishes too. */
const fixed = (amount: number) => ({ value_type: 'nominal', value: amount, amount }) as const;

/** Unless both bills have the same one, which then is worth what they have had off. */
function isSamePercentage(one: DiscountRow, other: DiscountRow, bills: readonly StoredBill[]): boolean {
  const isSame = one.value_type === 'percent' && other.value_type === 'percent' && one.value === other.value;
  const source = one.promotion_id ? 'promo' : 'manual';
  const base = orderDiscountBase(
    bills.flatMap((bill) => billContent(bill).items),
    { source },
  );
  const worth = discountWorth(base, { source, value_type: 'percent', value: one.value });
  return isSame && worth === one.amount + other.amount;
}

type Changed = Omit<MergedDiscounts, 'source'>;

function changed(target: StoredBill, row: DiscountRow, changes: Partial<DiscountRow>): Changed {
  const discounts = target.discounts.map((one) => (one === row ? { ...row, ...changes } : one));
  return {
    statements: [updateQuietly('order_discounts', row.id, changes)],
    target: { ...target, discounts },
  };
}

/** The rows that make up the discount, so that whoever has one of them on another tablet knows it again. */
function asGiven(discount: DiscountRow, { discounts }: StoredBill): DiscountRow[] {
  const rows = rowsBehind(discount, discounts);
  const isWhole = rows.reduce((sum, { amount }) => sum + amount, 0) === discount.amount;
  return isWhole ? rows : [discount];
}

function moved(rows: readonly DiscountRow[], target: StoredBill): Changed {
  const { id: order_id } = target.order;
  const own = rows.map((row) => ({
    ...row,
    ...fixed(row.amount),
    id: relatedId(row.id, order_id),
    order_id,
  }));
  return {
    statements: own.map((row) => insertQuietly('order_discounts', row)),
    target: { ...target, discounts: [...target.discounts, ...own] },
  };
}

/** The bill with its discount on its dishes instead, on each according to its price; null where it has no room there. */
function withDiscountOnLines(bill: StoredBill, row: DiscountRow): StoredBill | null {
  const taken = new Set(bill.discounts.map(({ order_item_id }) => order_item_id));
  const free = bill.lines.filter(
    (line) => line.cancelled !== 1 && !taken.has(line.id) && !line.discount_amount && line.subtotal > 0,
  );
  const worth = free.reduce((sum, line) => sum + line.subtotal, 0);
  if (worth < row.amount) return null;
  const shares = new Map<string, number>();
  let [left, leftWorth] = [row.amount, worth];
  for (const { id, subtotal } of free) {
    const share = Math.min(
      subtotal,
      leftWorth === subtotal ? left : Math.ceil((left * subtotal) / leftWorth),
    );
    shares.set(id, share);
    [left, leftWorth] = [left - share, leftWorth - subtotal];
  }
  return {
    ...bill,
    lines: bill.lines.map((line) => {
      const share = shares.get(line.id);
      return share ? { ...line, discount_amount: share } : line;
    }),
    discounts: [
      ...bill.discounts.filter((one) => one !== row),
      ...[...shares].flatMap(([order_item_id, share]) =>
        share > 0
          ? [
              {
                ...row,
                ...fixed(share),
                id: derivedId(row.id, order_item_id),
                type: 'discount_item' as const,
                order_item_id,
              },
            ]
          : [],
      ),
    ],
  };
}
