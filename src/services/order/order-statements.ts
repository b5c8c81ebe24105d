/*
 * Prepares what is stored when an order is saved or paid: totals, levy rates, payment parts,
 * discounts, voucher use, points and debts. The builders return statements instead of running
 * them, so that the caller can place them in its own batch, and several return an empty list when
 * there is nothing to store. Reads come first and feed the builders: the outlet's rates go into
 * the levy snapshot, and the debtor that was found goes into the receivable.
 */
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { getFirst, type BatchStatement } from '@/db/database';
import { insertQuietly, insertRow, updateRow } from '@/db/statements';
import { readSettings } from '@/db/settings';
import type { MovedMoney } from '@/lib/committed';
import { discountAmountOf, type AppliedDiscount } from '@/lib/order/cart-line';
import { amountDue, roundRupiah, type OrderTotals } from '@/lib/money/order-totals';
import { newId } from '@/lib/uuid';
import { collapseSpaces } from '@/lib/text';
import {
  findActiveCustomer,
  getActiveCustomer,
  type ActiveCustomer,
} from '@/services/customers/customer.service';
import { earnPointsStatements } from '@/services/customers/loyalty-points';
import type { CheckoutPayment } from './checkout-checks';
import type { OrderRow } from './money-rules';

export interface LevyConfig {
  tax_type: string | null;
  tax_rate: number | null;
  service_charge_rate: number | null;
  price_mode: string | null;
}

export interface ReceivableRequest {
  customerId: string | null;
  customerName: string;
  customerPhone: string;
  /** YYYY-MM-DD. */
  dueDate: string | null;
  notes: string;
}

/**
 * Copies the amounts as they were reckoned and calculates nothing anew, so the row holds the same
 * figures as the totals passed in.
 */
export function totalsColumns(totals: OrderTotals): Partial<OrderRow> {
  return {
    subtotal: totals.subtotal,
    discount_amount: totals.discountAmount,
    service_charge_amount: totals.serviceChargeAmount,
    tax_amount: totals.taxAmount,
    rounding_amount: totals.roundingAmount,
    total: totals.total,
  };
}

const STATION_NAMES: Readonly<Record<string, string>> = { bar: 'Bar', dapur: 'Dapur' };

/** The central server takes no payments from the screens of a bar or kitchen. */
export async function assertDeviceTakesPayments(): Promise<void> {
  const { device_kind, device_id } = await readSettings(['device_kind', 'device_id']);
  // Only the kinds in STATION_NAMES are refused. Any other kind, a missing one, or a device
  // without an id passes.
  const station = STATION_NAMES[device_kind ?? ''];
  if (!device_id || !station) return;
  throw new Error(
    `Perangkat ini terdaftar sebagai ${station}, dan pusat tidak menerima pembayaran dari perangkat ${station}. Pembayaran di sini tidak akan tercatat. Terima pembayarannya di perangkat Kasir atau Pelayan.`,
  );
}

export async function readOutletLevyConfig(outletId: string | null): Promise<LevyConfig> {
  const config = await getFirst<LevyConfig>(
    'SELECT tax_type, tax_rate, service_charge_rate, price_mode FROM outlets WHERE id = ?',
    [outletId],
  );
  // A null outletId ends here too, because in SQL a comparison with NULL matches no row.
  if (!config) throw new Error('Konfigurasi pungutan outlet tidak ditemukan.');
  return config;
}

/** Later changes of the outlet's rates must not relabel this sale. */
export function levySnapshotStatement(orderId: string, levy: LevyConfig): BatchStatement {
  return updateRow('orders', orderId, {
    tax_type_snapshot: levy.tax_type,
    tax_rate_snapshot: levy.tax_rate,
    service_charge_rate_snapshot: levy.service_charge_rate,
    price_mode_snapshot: levy.price_mode,
  });
}

/** How the money of a payment came in. */
export function moneyReceived(
  { method, bagian = [] }: CheckoutPayment,
  order: { total: number; deposit_amount: number },
): MovedMoney['money'] {
  // A payment by one method gives a single entry with the amount due, reckoned from total and
  // deposit. A split payment gives one entry for each part with the part's own amount, or an empty
  // list when it has no parts.
  if (method !== SPLIT_METHOD) return [{ method, amount: amountDue(order) }];
  return bagian.map((part) => ({ method: part.metode, amount: part.jumlah }));
}

/** They count only for an order paid in parts, so they follow the statement that pays it. */
export function splitPaymentStatements(
  orderId: string,
  payment: CheckoutPayment,
  createdAt: string,
): BatchStatement[] {
  if (payment.method !== SPLIT_METHOD) return [];
  // Selecting from orders makes the insert conditional: placed before the statement that pays the
  // order, it would add no row and raise no error. OR IGNORE skips a part whose row would break a
  // uniqueness rule instead of failing the batch. The row's order_id comes from the SELECT, so
  // orderId stands only at the end of the values, for the WHERE.
  return (payment.bagian ?? []).map((part) => ({
    statement: `INSERT OR IGNORE INTO order_payments (id, order_id, urutan, metode, payment_method_id,
        jumlah, diterima, kembalian, bagian_ke, bagian_dari, bukti, created_at)
      SELECT ?, id, ?, ?, ?, ?, ?, ?, ?, ?, ?, ? FROM orders
      WHERE id = ? AND status = 'paid' AND payment_method = 'split'`,
    values: [
      part.id,
      part.urutan,
      part.metode,
      part.payment_method_id,
      roundRupiah(part.jumlah),
      roundRupiah(part.diterima),
      roundRupiah(part.kembalian),
      part.bagian_ke,
      part.bagian_dari,
      part.bukti,
      createdAt,
      orderId,
    ],
  }));
}

/** The discount's row; one of no rupiah has none. */
export function discountStatements(
  orderId: string,
  discount: AppliedDiscount | null,
  type: 'discount_order' | 'discount_item' | 'voucher',
  orderItemId: string | null = null,
  amount = discountAmountOf(discount),
): BatchStatement[] {
  // A caller may pass an amount that differs from the discount's own; the row then stores that
  // amount beside the unchanged `value`.
  if (!discount || amount <= 0) return [];
  const { promotion_id, voucher_id, value_type, value, approved_by } = discount;
  return [
    // It travels with its order.
    insertQuietly('order_discounts', {
      id: newId(),
      order_id: orderId,
      order_item_id: orderItemId,
      promotion_id,
      voucher_id,
      type,
      value_type,
      value,
      amount,
      approved_by,
    }),
  ];
}

export function voucherUseStatements(
  orderId: string,
  discount: AppliedDiscount | null,
  userId: string,
  usedAt: string,
): BatchStatement[] {
  // A voucher that took nothing off the bill isn't counted as used.
  if (discount?.source !== 'voucher' || !discount.voucher_id || discount.amount <= 0) return [];
  // Both statements belong in the same batch, or used_count would drift from the rows in
  // voucher_usages. A null count starts at 0, so the first use makes it 1.
  return [
    insertRow('voucher_usages', {
      id: newId(),
      voucher_id: discount.voucher_id,
      order_id: orderId,
      used_at: usedAt,
      used_by: userId,
    }),
    {
      statement: 'UPDATE vouchers SET used_count = COALESCE(used_count, 0) + 1, is_dirty = 1 WHERE id = ?',
      values: [discount.voucher_id],
    },
  ];
}

export interface LoyaltyCredit {
  /** The amount that earns points. */
  pointsBase: number;
  isBirthdayClaim: boolean;
}

/** The points that a paid order brings its member. */
export async function earnedPointsStatements(
  orderId: string,
  outletId: string,
  { loyaltyMemberId, loyalty }: { loyaltyMemberId?: string | null; loyalty?: LoyaltyCredit | null },
): Promise<BatchStatement[]> {
  // An order without a member or without a credit earns nothing. Below, pointsBase is passed as
  // orderTotal, so the points rest on that amount even where the order's total differs.
  if (!loyaltyMemberId || !loyalty) return [];
  return earnPointsStatements({
    memberId: loyaltyMemberId,
    orderId,
    outletId,
    orderTotal: loyalty.pointsBase,
    isBirthdayClaim: loyalty.isBirthdayClaim,
  });
}

/**
 * `total` is the amount before the deposit is taken off; receivableStatement passes both to
 * amountDue.
 */
export interface Debt {
  orderId: string;
  outletId: string;
  userId: string;
  memberId: string | null;
  orderNumber: string;
  total: number;
  deposit: number;
  now: string;
}

/**
 * `customer` is null when the debtor is known only by a typed name. As resolveDebtor returns it,
 * `name` is never empty.
 */
export interface Debtor {
  customer: ActiveCustomer | null;
  name: string;
}

/** Who owes the money of a payment on account: a chosen customer, or a typed name; else the buyer. */
export async function resolveDebtor(
  receivable: ReceivableRequest | null,
  outletId: string,
  buyerId: string | null = null,
): Promise<Debtor> {
  // A chosen customer comes first, even if a name was typed as well. A typed name without a chosen
  // customer keeps the buyer from being looked up, so the debt of someone else isn't put on the
  // buyer's account. The buyer is asked for only when both are missing.
  const typed = collapseSpaces(receivable?.customerName ?? '');
  const customer =
    (await getActiveCustomer(receivable?.customerId ?? null, outletId)) ??
    (typed ? null : await findActiveCustomer(buyerId, outletId));
  const name = customer?.name ?? typed;
  if (!name) throw new Error('Nama pelanggan wajib diisi untuk pembayaran bon.');
  return { customer, name };
}

export function receivableStatement(
  debt: Debt,
  receivable: ReceivableRequest | null,
  { customer, name }: Debtor,
): BatchStatement {
  // The fallbacks use `||` and not `??`, so that blank input falls through as well: the phone goes
  // from the typed one to the customer's and then to null, an empty due date becomes null, and
  // blank notes become the order number. customer_id stays null for a debtor with only a typed
  // name.
  return insertRow('receivables', {
    id: newId(),
    outlet_id: debt.outletId,
    order_id: debt.orderId,
    member_id: debt.memberId,
    customer_name: name,
    customer_phone: receivable?.customerPhone.trim() || customer?.phone || null,
    amount: amountDue({ total: debt.total, deposit_amount: debt.deposit }),
    paid_amount: 0,
    due_date: receivable?.dueDate || null,
    status: 'open',
    notes: receivable?.notes.trim() || `Order ${debt.orderNumber}`,
    created_by: debt.userId,
    created_at: debt.now,
    updated_at: debt.now,
    customer_id: customer?.id ?? null,
  });
}
