/*
 * Stores a sale that is paid at the checkout without having been saved before. All checks on
 * deposit, partner, payment and price level run first; then the order row and everything attached
 * to it are collected in one list of statements for `commitSale`. Once that has succeeded, the
 * sale is announced, the stock deduction is run and the action is logged. Order lines, cost
 * snapshots and stock deduction are all taken from the checked copy of the cart, not from the
 * caller's lines.
 */
import { logAction } from '@/db/audit';
import type { BatchStatement } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import { insertRow, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { CartLine } from '@/lib/order/cart-line';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { assertDpUnchanged, validateCheckout, type CheckoutPayment } from './checkout-checks';
import { commitSale } from './commit-sale';
import { prepareCostSnapshots } from './cost-snapshots';
import { resolvePaymentShift } from './money-rules';
import { newLinesStatements } from './new-lines';
import { newOrderColumns, priceLevelAuditStatement, type NewOrderInput } from './new-order';
import { nextOrderNumber, receiptCodeStatement } from './order-number';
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
  voucherUseStatements,
  type LoyaltyCredit,
  type ReceivableRequest,
} from './order-statements';
import { assertDeliveryPartnerRules, periksaLevelHargaNota } from './sale-rules';
import { resolveReservationDeposit } from './tariff';

/** The total includes the delivery fee. */
export interface SaveOrderInput extends NewOrderInput {
  /** When the checkout has already used an id for this sale. */
  orderId?: string;
  /**
   * Compared with the deposit that `saveOrder` resolves again at the moment of saving.
   */
  dpLayar: number | null;
  loyaltyDiscountAmount: number | null;
  tipAmount: number | null;
  paymentMethodId: string | null;
  loyaltyMemberId: string | null;
  loyalty: LoyaltyCredit | null;
  delivery: { partnerId: string | null; fee: number } | null;
  receivable: ReceivableRequest | null;
  payment: CheckoutPayment;
}

export interface SavedOrder {
  orderId: string;
  localOrderNumber: string;
  reservationId: string | null;
}

/** Turns a cart that was never stored into a paid order: all of it in one transaction, or nothing. */
export async function saveOrder(input: SaveOrderInput): Promise<SavedOrder> {
  const { outletId, userId, orderType, payment } = input;
  await assertDeviceTakesPayments();
  if (payment.method === 'saldo') {
    throw new Error(
      'Bayar dengan saldo member hanya untuk nota yang sudah tersimpan. Simpan pesanannya dulu.',
    );
  }
  if (input.items.length === 0) throw new Error('Cart kosong, tidak ada yang disimpan.');
  const shiftId = await resolvePaymentShift(input.shiftId, outletId);
  const { reservationId, dp } = await resolveReservationDeposit({ ...input, exceptOrderId: input.orderId });
  // From here on `dp` is the deposit in use: in the checks, the order row, the commit and the
  // money received.
  assertDpUnchanged(dp, input.dpLayar);
  // Cleared for other order types, so a partner left over on the input is neither checked nor
  // stored.
  const partnerId = orderType === 'delivery' ? (input.delivery?.partnerId ?? null) : null;
  await assertDeliveryPartnerRules({ ...input, partnerId, atPayment: true });
  // The checks settle tax flags and approvers; the cart on the screen keeps its own lines.
  const checked = {
    ...input,
    items: input.items.map((line) => ({ ...line })),
    deliveryFee: input.delivery?.fee ?? 0,
    deposit: dp,
    notaLanjutanId: null,
  };
  // Must run before `items` and `orderDiscount` are taken from `checked`, as the rows are built
  // from what it leaves there. The lines are copied one level deep, so nested values such as
  // modifiers are still shared with the caller's cart.
  await validateCheckout(checked);
  const level = await periksaLevelHargaNota({
    ...input,
    approvedBy: input.priceLevelApprovedBy,
    member: input.memberHarga,
    partnerId,
  });
  const levy = await readOutletLevyConfig(outletId);
  const orderId = input.orderId ?? newId();
  // One timestamp serves the order, its lines, split payments, voucher use and debt, so they all
  // agree.
  const now = nowIso();
  const localOrderNumber = await nextOrderNumber(input.deviceCode);
  const costs = await prepareCostSnapshots(checked.items);
  // An order that is not dine-in loses its table here, and with it the table refresh at the end of
  // the batch.
  const tableId = orderType === 'dine_in' ? input.tableId : null;
  const { items, orderDiscount } = checked;
  const isVoucher = orderDiscount?.source === 'voucher';
  const lines = newLinesStatements({ orderId, items, costs, final: true, now });

  // Order matters in this list. The order row goes in before the updates that add delivery and
  // customer data, since an update finds no row until then. Within the row, the columns named
  // after the `newOrderColumns` spread win over columns of the same name in it.
  const statements: BatchStatement[] = [
    ...(level ? [priceLevelAuditStatement(level, { orderId, userId, shiftId, localOrderNumber })] : []),
    insertRow('orders', {
      ...newOrderColumns(input, { orderId, localOrderNumber, reservationId, deposit: dp, now }),
      shift_id: shiftId,
      table_id: tableId,
      status: 'paid',
      loyalty_discount_amount: input.totals.loyaltyDiscountAmount,
      loyalty_member_id: input.loyaltyMemberId,
      tip_amount: input.tipAmount ?? 0,
      payment_method_id: input.paymentMethodId,
      payment_method: payment.method,
      cash_tendered: payment.cashTendered,
      change_amount: payment.changeAmount,
      payment_proof_image: payment.proofImage,
    }),
    levySnapshotStatement(orderId, levy),
    receiptCodeStatement(orderId),
    ...splitPaymentStatements(orderId, payment, now),
    ...lines.statements,
    ...discountStatements(orderId, orderDiscount, isVoucher ? 'voucher' : 'discount_order'),
    ...voucherUseStatements(orderId, orderDiscount, userId, now),
    pendingPostingStatement(orderId, outletId, 'deduct'),
    ...(orderType === 'delivery' && input.delivery
      ? [
          updateRow('orders', orderId, {
            delivery_partner_id: partnerId,
            delivery_fee: Math.max(0, input.delivery.fee),
          }),
        ]
      : []),
    ...(await buyerStatements(input, { orderId, localOrderNumber, deposit: dp, now })),
    ...(tableId ? [refreshTableStatusStatement(tableId, orderId)] : []),
    ...(await earnedPointsStatements(orderId, outletId, input)),
    ...lines.components,
  ];
  // If this throws, nothing below happens: no announcement, no stock run and no log entry.
  await commitSale({ orderId, outletId, shiftId, reservationId, deposit: dp }, statements);
  const money = moneyReceived(payment, { total: input.totals.total, deposit_amount: dp });
  committed({ kind: 'paid', orderId, userId, outletId, shiftId, money, reservationId });
  // The batch already holds the pending entry for this deduction, so the need for it is on record
  // even if the app stops before this call.
  await runPosting({ orderId, outletId, kind: 'deduct', items: soldItems(items), userId });
  // Not awaited, so the checkout gets its answer without waiting for the log.
  void logAction({
    category: 'order',
    action: 'create_paid',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: {
      orderNumber: localOrderNumber,
      total: input.totals.total,
      paymentMethod: payment.method,
      orderType,
      itemCount: items.length,
    },
  });
  return { orderId, localOrderNumber, reservationId };
}

/**
 * Gives one entry per cart line without merging: the same item on two lines, with 1 and 2, yields
 * two entries.
 */
export function soldItems(items: readonly CartLine[]): { item_id: string; quantity: number }[] {
  return items.map(({ menu_item_id, quantity }) => ({ item_id: menu_item_id, quantity }));
}

/** Links the order to its customer, and writes the debt of a payment on account. */
async function buyerStatements(
  input: SaveOrderInput,
  order: { orderId: string; localOrderNumber: string; deposit: number; now: string },
): Promise<BatchStatement[]> {
  const { outletId, userId, receivable } = input;
  const onAccount = input.payment.method === 'credit';
  const debtor = onAccount ? await resolveDebtor(receivable, outletId, input.customerId) : null;
  // On account, the debtor's customer comes first; otherwise the customer id of the input is
  // looked up among the outlet's active customers.
  const customer = debtor?.customer ?? (await findActiveCustomer(input.customerId, outletId));
  // A name typed at the checkout wins over the customer's stored name, and one made of spaces
  // counts as not typed. Without a customer there is no update, and the order keeps the columns it
  // was inserted with.
  const link = customer
    ? [
        updateRow('orders', order.orderId, {
          customer_id: customer.id,
          customer_name: input.customerName.trim() ? input.customerName : customer.name,
        }),
      ]
    : [];
  // Any method other than 'credit' ends here, as `debtor` is then null and no debt is written.
  if (!debtor) return link;
  const debt = {
    ...order,
    outletId,
    userId,
    memberId: input.loyaltyMemberId,
    orderNumber: order.localOrderNumber,
    total: input.totals.total,
  };
  return [...link, receivableStatement(debt, receivable, debtor)];
}
