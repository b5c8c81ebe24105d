/*
 * Builds what a payment adds to an order: the columns of its row, the statements that follow that
 * row, and the debt of a payment on account. Nothing is written here; the functions return columns
 * or statements, and the caller puts them in order within its own write. The row must already
 * stand as paid when the settlement statements run. For a payment on account, the debtor is
 * resolved first and then passed on to the receivable.
 */
import { refreshTableStatusStatement } from '@/db/order-status';
import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import type { MovedMoney } from '@/lib/committed';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { amountDue, roundRupiah, type Tariff } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { collapseSpaces } from '@/lib/text';
import { newId } from '@/lib/uuid';
import { getActiveCustomer } from '@/services/customers/customer.service';
import { earnPointsStatements } from '@/services/customers/loyalty-points';
import { pendingPostingStatement } from '@/services/stock/postings';
import type { CheckoutPayment } from './checkout-checks';
import type { OrderRow } from '@/services/order/ground/order-row';
import { receiptCodeStatement } from '@/services/order/bill/order-number';
import { discountStatements } from '@/services/order/bill/discount-statements';
import { totalsColumns } from '@/services/order/bill/totals-columns';
import type { PaymentFacts, PaymentTerms } from './payment-terms';
import type { SaleFacts } from '@/services/order/ground/sale-facts';

/** What a payment writes into the order's own row. */
export function paymentColumns(terms: PaymentTerms, shiftId: string | null): Partial<OrderRow> {
  // The status and the method set here are what the insert of split parts looks for in the row.
  // Optional terms that are missing become null or 0.
  const { payment, totals } = terms;
  return {
    ...totalsColumns(totals),
    status: 'paid',
    shift_id: shiftId,
    payment_method: payment.method,
    cash_tendered: payment.cashTendered,
    change_amount: payment.changeAmount,
    payment_proof_image: payment.proofImage,
    payment_method_id: terms.paymentMethodId ?? null,
    tip_amount: terms.tipAmount ?? 0,
    loyalty_discount_amount: terms.loyaltyDiscountAmount ?? 0,
    loyalty_member_id: terms.loyaltyMemberId ?? null,
  };
}

/**
 * The order's side of a payment; the payer's side comes in as `PaymentTerms`.
 */
export interface SettledOrder {
  id: string;
  number: string;
  outletId: string;
  tableId: string | null;
  /**
   * What was paid beforehand; it lowers the amount due and the receivable.
   */
  deposit: number;
  /** The charges that the sale keeps, however the outlet's change. */
  levy: Levy;
  orderDiscount: AppliedDiscount | null;
  /** A new sale names a voucher as such, a saved bill only by the voucher's id. */
  discountType: 'voucher' | 'discount_order';
  /** Those that the bill had before it was paid. */
  earlierDiscounts?: readonly Tables['order_discounts'][];
  /**
   * One time for the split parts, the voucher use and the receivable, so that the rows of one
   * payment agree.
   */
  now: string;
}

/**
 * The part of a tariff that is copied into the order's snapshot columns.
 */
export type Levy = Pick<Tariff, 'tax_type' | 'tax_rate' | 'service_charge_rate' | 'price_mode'>;

/** What follows the row and the lines of an order that is being paid. */
export function settlementStatements(
  facts: PaymentFacts,
  terms: PaymentTerms,
  order: SettledOrder,
): BatchStatement[] {
  const { id, outletId, tableId, levy, orderDiscount, now } = order;
  const { loyaltyMemberId: memberId, loyalty } = terms;
  // The rates are copied into the row, so the order can be read later without the outlet's current
  // ones. Points are earned when the terms name a member and carry `loyalty`, and the facts hold
  // points; they are reckoned from `pointsBase`, not from the order's total.
  return [
    updateRow('orders', id, {
      tax_type_snapshot: levy.tax_type ?? null,
      tax_rate_snapshot: levy.tax_rate,
      service_charge_rate_snapshot: levy.service_charge_rate,
      price_mode_snapshot: levy.price_mode,
    }),
    receiptCodeStatement(id),
    ...splitPaymentStatements(id, terms.payment, now),
    ...discountStatements(id, orderDiscount, order.discountType, null, undefined, order.earlierDiscounts),
    ...voucherUseStatements(id, orderDiscount, terms.userId, now),
    ...(tableId ? [refreshTableStatusStatement(tableId, id)] : []),
    pendingPostingStatement(id, outletId, 'deduct'),
    ...(memberId && loyalty && facts.points
      ? earnPointsStatements(facts.points, {
          memberId,
          orderId: id,
          orderTotal: loyalty.pointsBase,
          isBirthdayClaim: loyalty.isBirthdayClaim,
        })
      : []),
  ];
}

/** How the money of a payment came in. */
export function moneyReceived(
  { payment: { method, bagian = [] }, totals }: PaymentTerms,
  deposit: number,
): MovedMoney['money'] {
  // Split parts are reported as entered, without taking off the deposit: parts of 60000 and 40000
  // give two entries, and no parts give an empty list. Any other method, credit included, gives
  // one entry for the amount due.
  if (method === SPLIT_METHOD)
    return bagian.map(({ metode, jumlah }) => ({ method: metode, amount: jumlah }));
  return [{ method, amount: amountDue({ total: totals.total, deposit_amount: deposit }) }];
}

/** Parts of a payment count only for an order paid in parts, so they follow the statement that pays it. */
export function splitPaymentStatements(
  orderId: string,
  payment: CheckoutPayment,
  createdAt: string,
): BatchStatement[] {
  // Parts that come along with another method are ignored.
  if (payment.method !== SPLIT_METHOD) return [];
  // Selecting from `orders` means that a part is stored only if the row is there, paid and marked
  // as split; otherwise the statement inserts nothing and raises no error. The literal in the
  // query must stay equal to `SPLIT_METHOD`. `OR IGNORE` skips a part that clashes with a stored
  // unique key. The values follow the placeholders: the order id is last, for the `WHERE`, since
  // the `order_id` column is filled by the selected `id`.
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

function voucherUseStatements(
  orderId: string,
  discount: AppliedDiscount | null,
  userId: string,
  usedAt: string,
): BatchStatement[] {
  // A voucher that took nothing off is not used up: an amount of 0 leaves no usage row and no
  // higher count.
  if (discount?.source !== 'voucher' || !discount.voucher_id || discount.amount <= 0) return [];
  // The usage row and the counter belong together in one write. The count is raised inside the
  // database, so it does not rest on a value read earlier.
  return [
    insertRow('voucher_usages', {
      id: newId(),
      voucher_id: discount.voucher_id,
      order_id: orderId,
      used_at: usedAt,
      used_by: userId,
    }),
    {
      statement: 'UPDATE vouchers SET used_count = used_count + 1, is_dirty = 1 WHERE id = ?',
      values: [discount.voucher_id],
    },
  ];
}

type Customer = Tables['customers'];

/**
 * `customer` is null when the debtor is known by a typed name alone; `name` is never empty.
 */
export interface Debtor {
  customer: Customer | null;
  name: string;
}

/** Who owes the money of a payment on account: a chosen customer, or a typed name; else the buyer. */
export function resolveDebtor(
  facts: SaleFacts,
  { receivable }: PaymentTerms,
  outletId: string,
  buyer: Customer | null,
): Debtor {
  // A chosen customer wins over a typed name, and the debt then carries the name on record. A
  // typed name without a choice sets the buyer aside, so the debt is not tied to the buyer's
  // record. The buyer stands in when neither was given; without a buyer either, the payment is
  // refused.
  const typed = collapseSpaces(receivable?.customerName ?? '');
  const chosen = getActiveCustomer(facts.customers, receivable?.customerId, outletId);
  const customer = chosen ?? (typed ? null : buyer);
  const name = customer?.name ?? typed;
  if (!name) throw new Error('Nama pelanggan wajib diisi untuk pembayaran bon.');
  return { customer, name };
}

export function receivableStatement(
  { receivable, totals, loyaltyMemberId, userId }: PaymentTerms,
  order: SettledOrder,
  { customer, name }: Debtor,
): BatchStatement {
  // The debt is what remains due after the deposit. The phone, due date and notes use `||`, so
  // that blank input falls through as well: a blank phone becomes the customer's or null, and
  // blank notes on order 12 become "Order 12".
  return insertRow('receivables', {
    id: newId(),
    outlet_id: order.outletId,
    order_id: order.id,
    member_id: loyaltyMemberId ?? null,
    customer_name: name,
    customer_phone: receivable?.customerPhone.trim() || customer?.phone || null,
    amount: amountDue({ total: totals.total, deposit_amount: order.deposit }),
    paid_amount: 0,
    due_date: receivable?.dueDate || null,
    status: 'open',
    notes: receivable?.notes.trim() || `Order ${order.number}`,
    created_by: userId,
    created_at: order.now,
    customer_id: customer?.id ?? null,
  });
}
