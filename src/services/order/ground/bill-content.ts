import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import type { AppliedDiscount, CartLine, ChosenModifier } from '@/lib/order/cart-line';
import { groupBy } from '@/lib/group-by';
import { isByHand, storedOrderDiscountOn, type DiscountedLine } from '@/lib/order/discount';
import { dishName } from '@/lib/order/dish-name';
import type { PricedLine } from '@/lib/money/order-totals';
import { toOwnTime } from '@/lib/server-clock';
import { readLineChildren } from './line-children';
import type { StoredBill, StoredLine } from './stored-bill';

/** A bill's lines and order discount as the cart holds them. */
export interface LoadedContent {
  items: CartLine[];
  orderDiscount: AppliedDiscount | null;
  /** Ids of the discount rows that the cart shows. */
  potonganDimuat: string[];
}

export async function bacaIsiNota(orderId: string): Promise<LoadedContent> {
  return (await readBillContents([orderId])).get(orderId)!;
}

/** Of many bills with as few questions as of one. */
export async function readBillContents(
  orderIds: readonly string[],
  read: Query = query,
): Promise<Map<string, LoadedContent>> {
  const of = `order_id IN (${marks(orderIds)}) ORDER BY rowid`;
  const [rows, modifiers, discounts] = await Promise.all([
    read<StoredLine>(`SELECT * FROM order_items WHERE ${of}`, orderIds),
    readLineChildren('order_item_modifiers', orderIds, read),
    read<Tables['order_discounts']>(`SELECT * FROM order_discounts WHERE ${of}`, orderIds),
  ]);
  const rowsOf = groupBy(rows, (row) => row.order_id);
  const discountsOf = groupBy(discounts, (row) => row.order_id);
  return new Map(
    orderIds.map((id) => [
      id,
      billContent({ lines: rowsOf.get(id) ?? [], modifiers, discounts: discountsOf.get(id) ?? [] }),
    ]),
  );
}

export function billContent({
  lines,
  modifiers,
  discounts,
}: Pick<StoredBill, 'lines' | 'modifiers' | 'discounts'>): LoadedContent {
  const lineDiscounts = new Map(
    discounts.filter((row) => row.order_item_id).map((row) => [row.order_item_id, row]),
  );
  const potonganDimuat: string[] = [];
  const items = lines
    .filter((row) => row.cancelled !== 1)
    .map((row) => {
      const discount = lineDiscounts.get(row.id);
      if (discount) potonganDimuat.push(discount.id);
      return cartLineOf(row, (modifiers.get(row.id) ?? []).map(cartModifier), discount);
    });
  const ordered = orderDiscountRow(discounts);
  if (ordered) potonganDimuat.push(...rowsBehind(ordered, discounts).map(({ id }) => id));
  return { items, orderDiscount: ordered ? discountOfNow(items, ordered) : null, potonganDimuat };
}

/** Only what bills cost, for lists of a full house that are read anew after every order. */
export async function readBillCosts(
  orderIds: readonly string[],
  read: Query,
): Promise<Map<string, { items: DiscountedLine[]; orderDiscount: AppliedDiscount | null }>> {
  const of = `order_id IN (${marks(orderIds)})`;
  const [rows, discounts] = await Promise.all([
    read<Pick<StoredLine, 'id' | 'order_id' | 'discount_amount'> & PricedLine>(
      `SELECT id, order_id, unit_price, quantity, discount_amount, is_taxable, is_service_charged
       FROM order_items WHERE ${of} AND cancelled = 0`,
      orderIds,
    ),
    read<Tables['order_discounts']>(`SELECT * FROM order_discounts WHERE ${of} ORDER BY rowid`, orderIds),
  ]);
  const onLines = new Map(
    discounts.map((row) => [row.order_item_id, { amount: row.amount, source: sourceOf(row) }]),
  );
  const rowsOf = groupBy(rows, (row) => row.order_id);
  const discountsOf = groupBy(discounts, (row) => row.order_id);
  return new Map(
    orderIds.map((id) => {
      const items = (rowsOf.get(id) ?? []).map((row) => ({
        ...row,
        discount: onLines.get(row.id) ?? { amount: row.discount_amount, source: 'manual' as const },
      }));
      const ordered = orderDiscountRow(discountsOf.get(id) ?? []);
      return [id, { items, orderDiscount: ordered ? discountOfNow(items, ordered) : null }];
    }),
  );
}

/** Dishes that it was reckoned on may have left the bill since, to be paid by themselves. */
function discountOfNow(
  items: readonly DiscountedLine[],
  row: Tables['order_discounts'],
): AppliedDiscount | null {
  const discount = storedOrderDiscountOn(items, appliedDiscount(row));
  return discount.amount ? discount : null;
}

/** The one discount that a bill has as a whole. What two tablets have given by hand at the same moment adds up. */
export function orderDiscountRow(
  discounts: readonly Tables['order_discounts'][],
): Tables['order_discounts'] | undefined {
  const [first] = discounts
    .filter((row) => !row.order_item_id && row.type !== 'discount_item')
    .toSorted((a, b) => typeRank(a.type) - typeRank(b.type));
  const rows = first ? rowsBehind(first, discounts) : [];
  if (!first || rows.length < 2) return first;
  const amount = rows.reduce((sum, row) => sum + row.amount, 0);
  return { ...first, value_type: 'nominal', value: amount, amount };
}

/** The rows that make up a bill's discount as a whole. */
export function rowsBehind(
  row: Tables['order_discounts'],
  discounts: readonly Tables['order_discounts'][],
): Tables['order_discounts'][] {
  return discounts.filter(
    (one) =>
      one.id === row.id || (isByHand(row) && isByHand(one) && !one.order_item_id && one.type === row.type),
  );
}

/** The central server's own rows come here, too, before what it has left empty in them is filled. */
export function cartLineOf(
  row: Tables['order_items'],
  modifiers: ChosenModifier[],
  discount?: Tables['order_discounts'],
): CartLine {
  const amount = row.discount_amount ?? 0;
  return {
    line_id: row.id,
    menu_item_id: row.menu_item_id ?? '',
    variant_id: row.variant_id,
    name: dishName(row),
    base_unit_price: modifiers.reduce((price, modifier) => price - modifier.price, row.unit_price),
    unit_price: row.unit_price,
    quantity: row.quantity,
    satuan: row.satuan,
    modifiers,
    notes: row.notes,
    discount: discount ? appliedDiscount(discount) : amount > 0 ? manualDiscount(amount) : null,
    is_taxable: row.is_taxable ?? 1,
    is_service_charged: row.is_service_charged ?? 1,
    added_by_promo: row.added_by_promo,
    ...((row.status ?? 'pending') === 'pending' ? {} : { diproses: true as const }),
    jumlah_tersimpan: row.quantity,
    ...(row.created_at ? { ordered_at: toOwnTime(row.created_at) } : {}),
    teknisi_id: row.teknisi_id,
  };
}

function cartModifier(row: Tables['order_item_modifiers']): ChosenModifier {
  return {
    modifier_id: row.modifier_id ?? '',
    option_id: row.option_id ?? '',
    option_name: row.option_name,
    price: row.price ?? 0,
  };
}

function sourceOf(row: Tables['order_discounts']): AppliedDiscount['source'] {
  return row.voucher_id ? 'voucher' : row.promotion_id ? 'promo' : 'manual';
}

function appliedDiscount(row: Tables['order_discounts']): AppliedDiscount {
  const source = sourceOf(row);
  const value_type = row.value_type === 'percent' ? 'percent' : 'nominal';
  const { value, amount, promotion_id, voucher_id, approved_by } = row;
  const names = { manual: 'Diskon', promo: 'Promo', voucher: 'Voucher' };
  const label = value_type === 'percent' ? `${names[source]} -${value}%` : names[source];
  return {
    source,
    value_type,
    value,
    amount,
    label,
    promotion_id,
    voucher_id,
    approved_by,
    ...(approved_by && { approval: { by: approved_by, amount } }),
  };
}

/** A line discount that came without a row of its own. */
function manualDiscount(amount: number): AppliedDiscount {
  return {
    source: 'manual',
    value_type: 'nominal',
    value: amount,
    amount,
    label: 'Diskon',
    promotion_id: null,
    voucher_id: null,
    approved_by: null,
  };
}

function typeRank(type: string): number {
  if (type === 'manual') return 0;
  return type === 'voucher' ? 1 : 2;
}
