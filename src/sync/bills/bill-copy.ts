import { groupBy } from '@/lib/group-by';
import { UNPAID_STATUSES } from '@/lib/order/order-values';
import { isByHand } from '@/lib/order/discount';
import { textOf } from '@/lib/parse-object';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { factOf, type Fact } from '@/sync/ground/server-values';
import { isMoved, reasonOf, wasSeen } from './line-reasons';

/** An order with everything that belongs to it, as this tablet or the central server has it. */
export interface BillCopy {
  order: PulledRow;
  lines: PulledRow[];
  modifiers: PulledRow[];
  components: PulledRow[];
  discounts: PulledRow[];
}

/** All of a bill that one tablet may change while another one changes the rest. */
export type BillFacts = Readonly<Record<string, Fact>>;

/** Columns of an order that people fill in, each by itself. */
export const ENTRIES = [
  'order_type',
  'table_id',
  'arena_sesi_id',
  'arena_meja',
  'customer_id',
  'customer_name',
  'customer_phone',
  'customer_address',
  'pelanggan_kode',
  'pelanggan_nama',
  'notes',
  'waiter_id',
  'price_level_id',
  'delivery_partner_id',
  'delivery_fee',
  'reservation_id',
  'deposit_amount',
  'dp_saldo',
  'loyalty_member_id',
  'loyalty_discount_amount',
] as const;

/** What a bill takes along to the next, beside its dishes: the fee for bringing them, and what a member gets off. */
export const GONE_ALONG: readonly string[] = ['delivery_fee', 'loyalty_discount_amount'];

/** Columns of a line that make it another dish for the guest, but for its quantity. */
export const CONTENT = [
  'menu_item_id',
  'variant_id',
  'name',
  'unit_price',
  'discount_amount',
  'notes',
  'is_taxable',
  'is_service_charged',
  'teknisi_id',
] as const;

export const isUnpaid = ({ status }: PulledRow) => UNPAID_STATUSES.includes(textOf(status));
/** Paid, also where that was undone later. */
export const isSettled = (order: PulledRow) => !isUnpaid(order) && order.status !== 'cancelled';
export const isCalledOff = ({ cancelled }: PulledRow) => Boolean(cancelled);
/** Joined to another bill, with all that was on it. */
export const hasLeft = ({ order }: BillCopy) => !isUnpaid(order) && isMoved(order);
/** A discount of the bill rather than of one dish. */
export const isOffBill = ({ order_item_id }: PulledRow) => !order_item_id;

/** By their ids. */
export function copiesOf(tables: PulledTables): Map<string, BillCopy> {
  const lines = groupBy(tables.order_items ?? [], ({ order_id }) => order_id);
  const discounts = groupBy(tables.order_discounts ?? [], ({ order_id }) => order_id);
  const modifiers = groupBy(tables.order_item_modifiers ?? [], ({ order_item_id }) => order_item_id);
  const components = groupBy(tables.order_item_components ?? [], ({ order_item_id }) => order_item_id);
  return new Map(
    (tables.orders ?? []).map((order) => {
      const own = lines.get(order.id) ?? [];
      const copy = {
        order,
        lines: own,
        modifiers: own.flatMap(({ id }) => modifiers.get(id) ?? []),
        components: own.flatMap(({ id }) => components.get(id) ?? []),
        discounts: discounts.get(order.id) ?? [],
      };
      return [textOf(order.id), copy];
    }),
  );
}

/** The bill with only these lines, and what belongs to them. */
export function withLines(bill: BillCopy, lines: readonly PulledRow[]): BillCopy {
  const ids = new Set(lines.map(({ id }) => id));
  const isTheirs = ({ order_item_id }: PulledRow) => ids.has(order_item_id);
  return {
    ...bill,
    lines: [...lines],
    modifiers: bill.modifiers.filter(isTheirs),
    components: bill.components.filter(isTheirs),
    discounts: bill.discounts.filter((row) => isOffBill(row) || isTheirs(row)),
  };
}

/** By their rank: what people have called off, moved, and what stood twice. */
const REASONS = ['batal', 'pindah', 'ganda'];

export function billFactsOf(bill: BillCopy): BillFacts {
  const facts: Record<string, Fact> = {
    status: factOf(bill.order.status),
    diskon: discountKey(bill.discounts.filter(isOffBill)),
  };
  for (const column of ENTRIES) facts[column] = factOf(bill.order[column]);
  for (const line of bill.lines) {
    facts[`${String(line.id)}.isi`] = contentKey(bill, line);
    facts[`${String(line.id)}.jumlah`] = factOf(line.quantity);
    facts[`${String(line.id)}.batal`] = isCalledOff(line) ? REASONS[reasonOf(line)]! : null;
  }
  return facts;
}

/** The dishes that were due on the bill. */
export function linesIn(facts: BillFacts): PulledRow[] {
  const ids = Object.keys(facts).flatMap((name) => /^(.+)\.jumlah$/.exec(name)?.[1] ?? []);
  return ids
    .filter((id) => facts[`${id}.batal`] === null)
    .map((id) => ({ id, quantity: facts[`${id}.jumlah`] }));
}

/** Whether both say the same of the guests' dishes and of what they owe. */
export function isSameBill(one: BillCopy, other: BillCopy): boolean {
  const [left, right] = [one, other].map((bill) => ({ ...billFactsOf(bill), ...marksOf(bill) }));
  const keys = new Set([...Object.keys(left!), ...Object.keys(right!)]);
  return [...keys].every((key) => (left![key] ?? null) === (right![key] ?? null));
}

/** What is only ever added to: how far the kitchen is, and what was seen by whoever called the bill off. */
function marksOf({ lines }: BillCopy): BillFacts {
  return Object.fromEntries(
    lines.map((line) => {
      const { id, status, jumlah_dibuat, jumlah_diantar } = line;
      const kitchen = [factOf(status) ?? 'pending', factOf(jumlah_dibuat), factOf(jumlah_diantar)];
      return [`${String(id)}.tanda`, JSON.stringify([...kitchen, wasSeen(line)])];
    }),
  );
}

function contentKey({ modifiers, discounts }: BillCopy, line: PulledRow): string {
  const { id, variant_id, unit_price, notes, teknisi_id } = line;
  const options = modifiers
    .filter(({ order_item_id }) => order_item_id === id)
    .map(({ option_id, option_name, price }) => JSON.stringify([option_id, option_name, factOf(price)]));
  const own = discounts.filter(({ order_item_id }) => order_item_id === id);
  return JSON.stringify([
    ...[variant_id, unit_price, notes, teknisi_id].map(factOf),
    options.toSorted(),
    isCalledOff(line) ? null : discountKey(own.map(withoutShare)),
  ]);
}

const GIVEN = ['promotion_id', 'voucher_id', 'value_type', 'value', 'amount'] as const;

/** Each save gives discounts new ids. */
function discountKey(discounts: readonly PulledRow[]): string | null {
  if (discounts.length === 0) return null;
  const keys = discounts.map((row) => JSON.stringify(GIVEN.map((column) => factOf(row[column]))));
  return keys.toSorted().join();
}

/** What this fact says was given by hand. */
export function givenIn(discounts: Fact | undefined): PulledRow[] {
  return rowsIn(discounts).filter(isByHand);
}

/** Whether they give the same: a percentage takes more off more dishes, though nobody has changed it. */
export const isSameGift = (one: PulledRow, other: PulledRow) =>
  [one, other].every(({ value_type }) => value_type === 'percent')
    ? one.value === other.value
    : one.amount === other.amount;

/** Whether nobody has changed it: each by its name in `billFactsOf`. */
export function isSameFact(name: string, one: Fact | undefined, other: Fact | undefined): boolean {
  if (name !== 'diskon') return (one ?? null) === (other ?? null);
  const [left, right] = [one, other].map((fact) => discountKey(rowsIn(fact).map(withoutShare)));
  return left === right;
}

const withoutShare = (row: PulledRow) => (row.value_type === 'percent' ? { ...row, amount: null } : row);

function rowsIn(discounts: Fact | undefined): PulledRow[] {
  const keys = JSON.parse(`[${discounts ?? ''}]`) as Fact[][];
  return keys.map((key) => Object.fromEntries(GIVEN.map((column, at) => [column, key[at] ?? null])));
}
