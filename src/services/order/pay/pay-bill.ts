import { assertOrderHeldHere } from '@/services/order/ground/order-holder';
import { shiftClosed } from '@/services/cash/drawer-cash';
import { logAction } from '@/db/audit';
import type { CheckedChange } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { discountAmountOf, type AppliedDiscount } from '@/lib/order/cart-line';
import { nowIso } from '@/lib/time';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { runPosting } from '@/services/stock/postings';
import {
  jagaDiskonWarisan,
  readBillChange,
  wantedPlace,
  type BillChangeFacts,
  type BillChangeRequest,
} from '@/services/order/bill/bill-facts';
import { billEntries } from '@/services/order/bill/bill-entries';
import { moveBill } from '@/services/order/bill/bill-place';
import { changeOrder } from '@/services/order/bill/change-order';
import { asSeen } from '@/services/order/bill/seen-dishes';
import { logItemCancellation } from '@/services/order/bill/item-cancellation';
import { buildOrderLineStatements, type OrderLineStatements } from '@/services/order/bill/line-reconcile';
import { billContent } from '@/services/order/ground/bill-content';
import { PesananMenyusul } from '@/services/order/ground/refusals';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import type { StoredBill } from '@/services/order/ground/stored-bill';
import type { BillContent } from '@/services/order/price/price-bill';
import { receivableStatement, resolveDebtor, type Debtor } from './settlement';
import { moneyReceived, paymentColumns, settlementStatements, type SettledOrder } from './settlement';
import { judgePayment, readPayment, type PaymentFacts, type PaymentTerms } from './payment-terms';
import { soldItems } from './save-paid';
import { bacaTarifBekuNota, readLockedTariff } from '@/services/order/price/tariff';

export interface PromoteToPaidRequest extends BillChangeRequest, PaymentTerms {
  userId: string;
  /** The discount rows that the cart showed. */
  potonganDimuat: readonly string[];
  /** The bill as the cart took it. */
  savedBill?: (BillContent & { deliveryFee?: number; memberDiscount?: number }) | null;
  customerName?: string;
  customerPhone?: string;
  customerAddress?: string;
  notes?: string;
  byGuest?: boolean;
  guestPayments?: readonly string[];
  /** Stored with the payment, or not at all. */
  alongside?: readonly BatchStatement[];
}

/** Pays a stored bill as the cart holds it, at the table where the cart has put it. Whatever follows waits for `onStored`. */
export async function promoteOpenOrderToPaid(
  request: PromoteToPaidRequest,
  onStored?: () => Promise<void>,
): Promise<{ localOrderNumber: string }> {
  const { orderId, userId, payment, totals, items, byGuest, guestPayments } = request;
  const { order, shiftId, lines, deposit } = await changeOrder(
    orderId,
    (read) => readBillPayment(read, request),
    (facts) => payBill(facts, request),
  );
  const outletId = order.outlet_id ?? '';
  const money = moneyReceived(request, deposit);
  await onStored?.();
  committed({ kind: 'paid', orderId, userId, outletId, shiftId, money, byGuest, guestPayments });
  logItemCancellation(orderId, userId, lines, request.pembatalan ?? null);
  await runPosting({ orderId, outletId, kind: 'deduct', items: soldItems(items), userId });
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

type BillPaymentFacts = PaymentFacts & BillChangeFacts;

export async function readBillPayment(
  query: Query,
  request: PromoteToPaidRequest,
): Promise<BillPaymentFacts> {
  const read = request.answers?.(query) ?? query;
  const change = await readBillChange(read, request);
  const { outlet_id, price_level_id, delivery_partner_id } = change.bill.order;
  const facts = await readPayment(read, request, {
    orderId: request.orderId,
    outletId: outlet_id,
    priceLevelId: price_level_id,
    shiftId: request.shiftId,
    people: [request.userId],
    partners: [delivery_partner_id, request.delivery?.partnerId],
  });
  return { ...facts, ...change };
}

export function payBill(
  facts: BillPaymentFacts,
  request: PromoteToPaidRequest,
): CheckedChange<{
  order: OrderRow;
  shiftId: string | null;
  lines: OrderLineStatements;
  deposit: number;
}> {
  const { orderId, userId, payment, delivery = null, pembatalan = null, byGuest, dpLayar } = request;
  const { menu, rights, printsHere } = facts;
  const bill = asSeen(facts.bill, request);
  const { order } = bill;
  if (!belumLunas(order.status)) throw new Error(`Order sudah selesai (status: ${order.status}).`);
  assertOrderHeldHere(bill);
  const shownDiscounts = assertDiscountsShown(bill, request);
  const outletId = order.outlet_id ?? '';
  const carried = order.deposit_amount;
  // Who has paid more than was due by phone keeps the deposit for another bill.
  const deposit = byGuest ? Math.min(carried, dpLayar ?? carried) : carried;
  const moved = moveBill(facts.place, order, wantedPlace(request), userId);
  const { orderType, tableId } = moved.place;
  const { items, orderDiscount, shiftId } = judgePayment(facts, bill, request, {
    outletId,
    orderType,
    priceLevelId: order.price_level_id,
    partnerId: delivery ? delivery.partnerId : order.delivery_partner_id,
    savedPartnerId: order.delivery_partner_id,
    deposit,
  });
  jagaDiskonWarisan(facts, facts, { items, orderDiscount });
  const lines = buildOrderLineStatements({
    bill,
    items,
    menu,
    rights,
    pembatalan,
    final: true,
    potonganDimuat: shownDiscounts,
    printsHere,
  });
  const debtor = payment.method === 'credit' ? resolveDebtor(facts, request, outletId, null) : null;
  // Last, since whoever hears of it takes the bill apart.
  if (bill !== facts.bill && !payment.isToCome) throw new PesananMenyusul();
  const settled: SettledOrder = {
    id: orderId,
    number: order.local_order_number,
    outletId,
    tableId,
    deposit,
    levy: readLockedTariff(order) ?? bacaTarifBekuNota(order, facts.outlet) ?? facts.outlet!,
    orderDiscount,
    discountType: 'discount_order',
    earlierDiscounts: bill.discounts,
    now: nowIso(),
  };
  return {
    obstacles: shiftId ? [shiftClosed(shiftId)] : [],
    statements: [
      ...moved.statements,
      ...lines.statements,
      updateRow('orders', orderId, {
        ...paymentColumns(request, shiftId),
        ...payerColumns(facts, request, debtor),
        ...(delivery && { delivery_fee: delivery.fee }),
        ...(delivery && orderType === 'delivery' && { delivery_partner_id: delivery.partnerId }),
        deposit_amount: deposit,
        // Whichever bill the reservation names later, this one was paid with it.
        ...(deposit > 0 && { reservation_id: order.reservation_id ?? bill.reservation?.id }),
        // The server may have refused the bill for good: its money is another matter.
        push_gagal: 0,
        waiter_id: request.waiterId ?? order.waiter_id,
        notes: request.notes ?? order.notes,
      }),
      ...settlementStatements(facts, request, settled),
      ...(debtor ? [receivableStatement(request, settled, debtor)] : []),
      ...lines.komponen,
      ...(request.alongside ?? []),
    ],
    result: { order, shiftId, lines, deposit },
  };
}

/**
 * The guest would pay more than the bill costs where another tablet or the web has given something meanwhile.
 * Gives the ids of the rows that the payment replaces.
 */
function assertDiscountsShown(
  bill: StoredBill,
  { potonganDimuat, savedBill }: PromoteToPaidRequest,
): string[] {
  if (!savedBill) return [...potonganDimuat];
  const stored = billContent(bill);
  const opened = new Map(savedBill.items.map((line) => [line.line_id, line]));
  const isSame = (one: AppliedDiscount | null, other: AppliedDiscount | null) =>
    Math.abs(discountAmountOf(one) - discountAmountOf(other)) < 1;
  const { deliveryFee, memberDiscount } = billEntries(bill.order);
  const isShown =
    (savedBill.deliveryFee ?? deliveryFee) === deliveryFee &&
    (savedBill.memberDiscount ?? memberDiscount) === memberDiscount &&
    isSame(stored.orderDiscount, savedBill.orderDiscount) &&
    stored.items.every(({ line_id, discount }) => {
      const line = opened.get(line_id);
      return !line || isSame(line.discount, discount);
    });
  if (!isShown) {
    throw new Error('Diskon bill ini berubah di tablet lain. Tekan LUNAS lagi, lalu periksa totalnya.');
  }
  return [...potonganDimuat, ...stored.potonganDimuat];
}

/** A payment fills in what is missing of the buyer, and never overwrites it. */
function payerColumns(
  { bill: { order }, customers }: BillPaymentFacts,
  request: PromoteToPaidRequest,
  debtor: Debtor | null,
): Partial<OrderRow> {
  const filled = (stored: string | null, ...typed: (string | undefined)[]) =>
    stored?.trim() ? undefined : typed.map((text) => text?.trim()).find(Boolean);
  const buyer = findActiveCustomer(customers, request.customerId, order.outlet_id ?? '');
  const isLinked = debtor ? debtor.customer !== null : request.customerId !== undefined;
  return {
    customer_id: isLinked ? ((debtor?.customer ?? buyer)?.id ?? null) : undefined,
    customer_name: filled(order.customer_name, debtor?.customer?.name, request.customerName),
    customer_phone: filled(order.customer_phone, request.customerPhone),
    customer_address: filled(order.customer_address, request.customerAddress),
  };
}
