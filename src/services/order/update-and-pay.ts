/*
 * Writes a changed cart back to an unpaid bill, or pays that bill. Both paths run inside
 * changeOrder, read the stored order first, pass their checks, then gather all their statements
 * into one list for a single commit. Checks that throw come before that commit, while events,
 * cancellation logs and stock posting come after it, so a refused change leaves no trace of
 * itself. Saving lets typed buyer details replace the stored ones, whereas paying only fills gaps.
 * Both share a guard on manual discounts for bills left by an earlier shift.
 */
import { logAction } from '@/db/audit';
import { getFirst, type BatchStatement } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import { hasChanges, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals, type OrderTotals } from '@/lib/money/order-totals';
import { nowIso } from '@/lib/time';
import { notaWarisan } from '@/services/accounts/rights/order-approval';
import { canApprove } from '@/services/accounts/rights/person';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { changeOrder, type Commit } from './change-order';
import {
  assertDpUnchanged,
  validateCheckout,
  withOwnApprovals,
  type CheckoutPayment,
} from './checkout-checks';
import { logItemCancellation, type ItemCancellation } from './item-cancellation';
import { buildOrderLineStatements } from './line-reconcile';
import { belumLunas, getOrderOrFail, resolvePaymentShift, type OrderRow } from './money-rules';
import { receiptCodeStatement } from './order-number';
import {
  assertDeviceTakesPayments,
  discountStatements,
  earnedPointsStatements,
  levySnapshotStatement,
  moneyReceived,
  readOutletLevyConfig,
  receivableStatement,
  resolveDebtor,
  splitPaymentStatements,
  totalsColumns,
  voucherUseStatements,
  type LoyaltyCredit,
  type ReceivableRequest,
} from './order-statements';
import { assertDeliveryPartnerRules, periksaPecahanKeranjang } from './sale-rules';
import { soldItems } from './save-paid';
import { assertNotPriceLocked, bacaTarifBekuNota, readLockedTariff } from './tariff';

/**
 * A field left undefined keeps what is stored. An empty text is different: it clears the stored
 * value.
 */
export interface OpenOrderUpdateOptions {
  userId: string;
  pembatalan?: ItemCancellation | null;
  /** The discount rows that the cart showed. */
  potonganDimuat: readonly string[];
  /** Each of these changes the bill only when it is given. */
  customerId?: string | null;
  customerName?: string;
  customerPhone?: string;
  customerAddress?: string;
  notes?: string;
}

/**
 * What the checkout screen knew when the cashier pressed pay. Fields that the stored order also
 * holds, such as the waiter and the notes, fall back to the stored value when they are left out.
 */
export interface PromoteToPaidRequest {
  orderId: string;
  userId: string;
  shiftId: string | null;
  payment: CheckoutPayment;
  /** As the checkout showed them; the total includes the delivery fee. */
  totals: OrderTotals;
  items: readonly CartLine[];
  orderDiscount: AppliedDiscount | null;
  potonganDimuat: readonly string[];
  pembatalan?: ItemCancellation | null;
  /**
   * The deposit as the screen showed it. It serves for comparison; the amounts are worked out with
   * the stored deposit.
   */
  dpLayar?: number | null;
  customerId?: string | null;
  customerName?: string;
  customerPhone?: string;
  customerAddress?: string;
  notes?: string;
  loyaltyDiscountAmount?: number | null;
  tipAmount?: number | null;
  paymentMethodId?: string | null;
  waiterId?: string | null;
  loyaltyMemberId?: string | null;
  loyalty?: LoyaltyCredit | null;
  /**
   * Left out, the order keeps its stored partner and fee. When given, it is written for delivery
   * orders alone, and a negative fee is stored as 0.
   */
  delivery?: { partnerId: string | null; fee: number } | null;
  receivable?: ReceivableRequest | null;
}

/** Saves the changed cart back to its bill. */
export function updateOpenOrder(
  orderId: string,
  cart: readonly CartLine[],
  totals: OrderTotals,
  discount: AppliedDiscount | null,
  options: OpenOrderUpdateOptions,
): Promise<void> {
  return changeOrder(orderId, async (commit) => {
    await assertNotPriceLocked(orderId);
    const order = await getOrderOrFail(orderId);
    if (!belumLunas(order.status)) throw new Error('Hanya order yang belum lunas yang bisa diubah.');
    // TODO(bills): refuse an order that another device holds
    await periksaPecahanKeranjang(cart);
    const { userId, potonganDimuat } = options;
    // The discounts that come back here are the ones to use from now on, since the guard below
    // reads their approvers.
    const { items, orderDiscount } = await withOwnApprovals(userId, cart, discount);
    const frozen = await bacaTarifBekuNota(orderId);
    // A bill with frozen rates is calculated again from its lines and its order discount, and the
    // totals from the screen are set aside. Without frozen rates the screen's totals are stored as
    // they came.
    const current = frozen
      ? calculateOrderTotals(items, frozen, orderDiscount ? [orderDiscount] : [])
      : totals;
    // This compares the cart with the discounts still in the database, so it has to run before the
    // commit replaces them.
    await jagaDiskonWarisan(orderId, userId, items, orderDiscount);
    const pembatalan = options.pembatalan ?? null;
    const lines = await buildOrderLineStatements({
      orderId,
      items,
      userId,
      pembatalan,
      final: false,
      potonganDimuat,
    });
    // The buyer's changes are looked up while this list is being built. If that lookup throws,
    // nothing of the bill has been written yet.
    await commit([
      ...lines.statements,
      updateRow('orders', orderId, { ...totalsColumns(current) }),
      ...(await buyerChanges(order, options)),
      ...discountStatements(orderId, orderDiscount, 'discount_order'),
      ...lines.komponen,
    ]);
    // Announced after the commit, so that listeners don't hear of a save that failed.
    committed({ kind: 'saved', orderId, userId });
    logItemCancellation(orderId, userId, lines, pembatalan);
  });
}

/** Pays a stored bill as the cart holds it. */
export function promoteOpenOrderToPaid(request: PromoteToPaidRequest): Promise<{ localOrderNumber: string }> {
  return changeOrder(request.orderId, (commit) => payOpenOrder(request, commit));
}

/**
 * Runs the whole payment in a fixed order: read and check the order, settle shift, deposit and
 * delivery partner, validate the checkout, build the statements, commit, then tell the rest of the
 * program.
 */
async function payOpenOrder(
  request: PromoteToPaidRequest,
  commit: Commit,
): Promise<{ localOrderNumber: string }> {
  const { orderId, userId, payment, totals, delivery = null } = request;
  const order = await getOrderOrFail(orderId);
  // A second attempt to pay the same bill ends here, before any statement is built.
  if (!belumLunas(order.status)) throw new Error(`Order sudah selesai (status: ${order.status}).`);
  // TODO(bills): refuse an order that another device holds
  await assertDeviceTakesPayments();
  const outletId = order.outlet_id ?? '';
  // From here on the resolved shift counts, not the requested one: it goes into the order row, the
  // commit and the event.
  const shiftId = await resolvePaymentShift(request.shiftId, outletId);
  const deposit = order.deposit_amount ?? 0;
  assertDpUnchanged(deposit, request.dpLayar);
  const isDelivery = order.order_type === 'delivery';
  // A given delivery with partner null means no partner. The stored partner is used just when no
  // delivery came with the request.
  const partnerId = delivery ? delivery.partnerId : order.delivery_partner_id;
  await assertDeliveryPartnerRules({
    outletId,
    orderType: order.order_type,
    priceLevelId: order.price_level_id,
    partnerId: isDelivery ? partnerId : null,
    savedPartnerId: order.delivery_partner_id,
    paymentMethodId: request.paymentMethodId,
    atPayment: true,
  });
  const checked = {
    outletId,
    userId,
    priceLevelId: order.price_level_id,
    // The checks settle tax flags and approvers; the cart on the screen keeps its own lines.
    items: request.items.map((line) => ({ ...line })),
    totals,
    orderDiscount: request.orderDiscount,
    loyaltyDiscountAmount: request.loyaltyDiscountAmount ?? null,
    tipAmount: request.tipAmount ?? null,
    deliveryFee: delivery?.fee ?? 0,
    payment,
    paymentMethodId: request.paymentMethodId ?? null,
    deposit,
    notaLanjutanId: orderId,
  };
  await validateCheckout(checked);
  // Validation works on the checked object itself, so the lines and the discount must be read back
  // from it. Taking them from the request would lose the tax flags and approvers that were settled
  // there.
  const { items, orderDiscount } = checked;
  // The first tariff found wins: the locked one, then the one frozen for the bill, then the
  // outlet's current rates. It feeds the levy snapshot; the totals stored below remain those of
  // the checkout.
  const levy =
    (await readLockedTariff(orderId)) ??
    (await bacaTarifBekuNota(orderId)) ??
    (await readOutletLevyConfig(outletId));
  await jagaDiskonWarisan(orderId, userId, items, orderDiscount);
  const pembatalan = request.pembatalan ?? null;
  const { potonganDimuat } = request;
  const lines = await buildOrderLineStatements({
    orderId,
    items,
    userId,
    pembatalan,
    final: true,
    potonganDimuat,
  });
  // One moment is shared by the split payments, the voucher use and the receivable, so their
  // records of this payment agree.
  const now = nowIso();

  // The payer and points statements are awaited inside this list, so a failure there still comes
  // before the first write. The order row is updated more than once: the main update comes first,
  // and those for delivery and payer add their own columns after it.
  const statements = [
    ...lines.statements,
    updateRow('orders', orderId, {
      status: 'paid',
      payment_method: payment.method,
      cash_tendered: payment.cashTendered,
      change_amount: payment.changeAmount,
      ...totalsColumns(totals),
      loyalty_discount_amount: request.loyaltyDiscountAmount ?? 0,
      loyalty_member_id: request.loyaltyMemberId ?? null,
      tip_amount: request.tipAmount ?? 0,
      // The shift that takes the money replaces the one that opened the bill.
      shift_id: shiftId,
      waiter_id: request.waiterId ?? order.waiter_id,
      payment_method_id: request.paymentMethodId ?? null,
      payment_proof_image: payment.proofImage,
      notes: request.notes ?? order.notes,
    }),
    receiptCodeStatement(orderId),
    levySnapshotStatement(orderId, levy),
    ...splitPaymentStatements(orderId, payment, now),
    ...discountStatements(orderId, orderDiscount, 'discount_order'),
    ...voucherUseStatements(orderId, orderDiscount, userId, now),
    ...(delivery && isDelivery
      ? [
          updateRow('orders', orderId, {
            delivery_partner_id: delivery.partnerId,
            delivery_fee: Math.max(0, delivery.fee),
          }),
        ]
      : []),
    ...(await payerStatements(order, request, now)),
    ...(order.table_id ? [refreshTableStatusStatement(order.table_id, orderId)] : []),
    pendingPostingStatement(orderId, outletId, 'deduct'),
    ...(await earnedPointsStatements(orderId, outletId, request)),
    ...lines.komponen,
  ];
  // The payment and the pending mark for its stock deduction go in together. The deduction itself
  // runs further down, so if it is interrupted, the mark is already stored with the sale.
  await commit(statements, shiftId);
  const money = moneyReceived(payment, { total: totals.total, deposit_amount: deposit });
  const reservationId = order.reservation_id;
  committed({ kind: 'paid', orderId, userId, outletId, shiftId, money, reservationId });
  logItemCancellation(orderId, userId, lines, pembatalan);
  await runPosting({ orderId, outletId, kind: 'deduct', items: soldItems(items), userId });
  // Not awaited: the cashier gets the receipt number without waiting for the audit log.
  void logAction({
    category: 'order',
    action: 'promote_to_paid',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: { paymentMethod: payment.method, total: totals.total },
  });
  return { localOrderNumber: order.local_order_number };
}

/** New manual discounts on what an earlier shift left stay with owners and managers. */
export async function jagaDiskonWarisan(
  orderId: string,
  userId: string,
  items: readonly CartLine[],
  orderDiscount: AppliedDiscount | null,
): Promise<void> {
  // Discounts on lines and on the whole order are judged together. Those from another source, such
  // as a promotion, are left out.
  const manual = [...items.map((line) => line.discount), orderDiscount].filter(
    (discount) => discount?.source === 'manual',
  );
  const given = manual.reduce((sum, discount) => sum + (discount?.amount ?? 0), 0);
  // A cart without manual discounts leaves here before any query is made.
  if (given <= 0 || !(await notaWarisan(orderId))) return;
  // A discount that came without a row of its own counts as given by hand, as it does in the cart.
  const stored = await getFirst<{ amount: number }>(
    `SELECT (SELECT COALESCE(SUM(amount), 0) FROM order_discounts
        WHERE order_id = o.id AND promotion_id IS NULL AND voucher_id IS NULL)
      + (SELECT COALESCE(SUM(discount_amount), 0) FROM order_items AS oi
        WHERE order_id = o.id AND COALESCE(cancelled, 0) = 0
          AND NOT EXISTS (SELECT 1 FROM order_discounts WHERE order_id = o.id AND order_item_id = oi.id)) AS amount
     FROM orders AS o WHERE o.id = ?`,
    [orderId],
  );
  // Sums are compared, not single discounts. If 10.000 was stored, a cart with 10.000 passes and
  // one with 12.000 needs approval; the cent of margin absorbs rounding. A missing row counts as 0
  // stored.
  if (given <= (stored?.amount ?? 0) + 0.01) return;
  // The cashier counts as well as those who approved the manual discounts; one person among them
  // with the right is enough.
  const people = [userId, ...manual.map((discount) => discount?.approved_by)];
  const approvals = await Promise.all(people.map((person) => canApprove(person, 'can_cancel_order')));
  if (approvals.includes(true)) return;
  throw new Error('Diskon manual pada pesanan dari shift sebelumnya hanya bisa ditambah owner atau manajer.');
}

/** What the cashier typed over the stored buyer, note and address. */
async function buyerChanges(order: OrderRow, options: OpenOrderUpdateOptions): Promise<BatchStatement[]> {
  const { customerId, customerName, customerPhone, customerAddress, notes } = options;
  // Undefined stays undefined and leaves the column alone, ' Budi ' becomes 'Budi', and a text of
  // blanks becomes null, which clears the column.
  const typed = (text?: string) => (text === undefined ? undefined : text.trim() || null);
  const phone = typed(customerPhone);
  // A stored empty phone is treated like null, so clearing a phone that was already empty doesn't
  // count as a change and the personal code stays.
  const isSamePhone = phone === undefined || phone === (order.customer_phone || null);
  // A given id that leads to no active customer removes the link to the stored one, while an id
  // left out isn't looked up.
  const customer =
    customerId === undefined ? undefined : await findActiveCustomer(customerId, order.outlet_id ?? '');
  const changes = {
    customer_id: customer === undefined ? undefined : (customer?.id ?? null),
    customer_name: typed(customerName),
    customer_phone: phone,
    customer_address: typed(customerAddress),
    notes: typed(notes),
    // The personal code belongs to the phone that was stored.
    ...(isSamePhone ? {} : { pelanggan_kode: null, pelanggan_nama: null }),
  };
  // With nothing typed there is no statement at all, so the order row isn't touched for the
  // buyer's sake.
  return hasChanges(changes) ? [updateRow('orders', order.id, changes)] : [];
}

/** A payment fills in what is missing of the buyer, and never overwrites it. */
async function payerStatements(
  order: OrderRow,
  request: PromoteToPaidRequest,
  now: string,
): Promise<BatchStatement[]> {
  const outletId = order.outlet_id ?? '';
  // The test for an empty column is part of the SQL, not a look at the order read earlier. It
  // therefore also sees what a previous statement of the same commit has just filled in. The
  // column name is put into the text directly, which its type limits to three fixed names.
  const fill = (
    column: 'customer_name' | 'customer_phone' | 'customer_address',
    text: string | undefined,
  ): BatchStatement[] =>
    text?.trim()
      ? [
          {
            statement: `UPDATE orders SET ${column} = ? WHERE id = ? AND TRIM(COALESCE(${column}, '')) = ''`,
            values: [text.trim(), order.id],
          },
        ]
      : [];
  const typed = [
    ...fill('customer_name', request.customerName),
    ...fill('customer_phone', request.customerPhone),
    ...fill('customer_address', request.customerAddress),
  ];
  // Without credit the customer link follows the request: left out it stays, and an id that finds
  // nobody sets it to null.
  if (request.payment.method !== 'credit') {
    if (request.customerId === undefined) return typed;
    const customer = await findActiveCustomer(request.customerId, outletId);
    return [updateRow('orders', order.id, { customer_id: customer?.id ?? null }), ...typed];
  }
  const receivable = request.receivable ?? null;
  // On credit the debtor decides who the customer is; the customer id of the request isn't
  // consulted on this path.
  const debtor = await resolveDebtor(receivable, outletId);
  const debt = {
    orderId: order.id,
    outletId,
    userId: request.userId,
    memberId: request.loyaltyMemberId ?? null,
    orderNumber: order.local_order_number,
    total: request.totals.total,
    deposit: order.deposit_amount ?? 0,
    now,
  };
  // The debtor's name comes before the typed one, and the first to fill an empty column wins. If
  // the debtor is Ratna and the cashier typed Rat, the order says Ratna, and a name stored earlier
  // outlasts both.
  return [
    ...(debtor.customer
      ? [
          updateRow('orders', order.id, { customer_id: debtor.customer.id }),
          ...fill('customer_name', debtor.customer.name),
        ]
      : []),
    receivableStatement(debt, receivable, debtor),
    ...typed,
  ];
}
