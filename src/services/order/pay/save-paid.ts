/*
 * Stores a cart as an order that is already paid, then runs what depends on the sale. Facts are
 * read first; a second step judges them and builds the statements and obstacles of one checked
 * write, without asking the database anything more. That write hands back the order number, the
 * shift and the deposit, which the later steps need. The caller's hook, the news of the money, the
 * stock posting and the audit entry then follow in that order.
 */
import { shiftClosed } from '@/services/cash/drawer-cash';
import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { insertRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { CartLine } from '@/lib/order/cart-line';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { runPosting } from '@/services/stock/postings';
import { prepareCostSnapshots } from '@/services/order/price/cost-snapshots';
import { newLinesStatements } from '@/services/order/bill/new-lines';
import {
  guestsStatements,
  newOrderColumns,
  newOrderObstacles,
  priceLevelAuditStatement,
  readNewOrder,
  type NewOrderFacts,
  type NewOrderInput,
} from '@/services/order/bill/new-order';
import { receivableStatement, resolveDebtor } from './settlement';
import { moneyReceived, paymentColumns, settlementStatements, type SettledOrder } from './settlement';
import { judgePayment, readPayment, type PaymentFacts, type PaymentTerms } from './payment-terms';
import { periksaLevelHargaNota } from '@/services/order/price/sale-rules';

export type SaveOrderInput = NewOrderInput &
  PaymentTerms & {
    /** When the checkout has already used an id for this sale. */
    orderId?: string;
  };

export interface SavedOrder {
  orderId: string;
  localOrderNumber: string;
}

/**
 * Turns a cart that was never stored into a paid order: all of it in one transaction, or nothing. Whatever follows it
 * waits for `onStored`.
 */
export async function saveOrder(input: SaveOrderInput, onStored?: () => Promise<void>): Promise<SavedOrder> {
  // The id is settled before the first read, so the facts, the rows and everything sent afterwards
  // speak of the same order. An id from the checkout is kept.
  const sale = { ...input, orderId: input.orderId ?? newId() };
  const { orderId, outletId, userId, payment, totals, items } = sale;
  // The shift and the deposit are split off here: the steps below need them, but the caller gets
  // just the id and the number.
  const { shiftId, deposit, ...saved } = await writeChecked(
    (read) => readNewSale(read, sale),
    (facts) => storeNewSale(facts, sale),
  );
  const money = moneyReceived(sale, deposit);
  // If the hook rejects, so does this function, although the order is already stored; the steps
  // below then do not run.
  await onStored?.();
  committed({ kind: 'paid', orderId, userId, outletId, shiftId, money });
  await runPosting({ orderId, outletId, kind: 'deduct', items: soldItems(items), userId });
  void logAction({
    category: 'order',
    action: 'create_paid',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: {
      orderNumber: saved.localOrderNumber,
      total: totals.total,
      paymentMethod: payment.method,
      orderType: sale.orderType,
      itemCount: items.length,
    },
  });
  return saved;
}

/**
 * Gives one entry per cart line, without adding up: the same menu item on two lines of 2 and 1
 * gives two entries, not one of 3.
 */
export function soldItems(items: readonly CartLine[]): { item_id: string; quantity: number }[] {
  return items.map(({ menu_item_id, quantity }) => ({ item_id: menu_item_id, quantity }));
}

export type NewSale = SaveOrderInput & { orderId: string };
type NewSaleFacts = PaymentFacts & NewOrderFacts;

export async function readNewSale(query: Query, sale: NewSale): Promise<NewSaleFacts> {
  // Where the sale brings `answers`, both readers below go through the query that it returns.
  const read = sale.answers?.(query) ?? query;
  const [facts, order] = await Promise.all([
    readPayment(read, sale, {
      ...sale,
      people: [sale.userId, sale.priceLevelApprovedBy],
      partners: [sale.delivery?.partnerId],
      members: [sale.memberHarga?.id],
    }),
    readNewOrder(read, sale, sale.orderId),
  ]);
  return { ...facts, ...order };
}

/**
 * Throws before it returns any statements when the sale is refused, so a refusal leaves nothing to
 * write.
 */
export function storeNewSale(
  facts: NewSaleFacts,
  sale: NewSale,
): CheckedChange<SavedOrder & { shiftId: string | null; deposit: number }> {
  const { orderId, outletId, orderType, payment } = sale;
  if (payment.method === 'saldo') {
    throw new Error(
      'Bayar dengan saldo member hanya untuk nota yang sudah tersimpan. Simpan pesanannya dulu.',
    );
  }
  if (sale.items.length === 0) throw new Error('Cart kosong, tidak ada yang disimpan.');
  const { localOrderNumber, deposit } = facts;
  const isDelivery = orderType === 'delivery';
  // A partner counts for a delivery alone. One left over from another order type becomes null
  // here, before the payment and the price level are judged with it.
  const partnerId = isDelivery ? (sale.delivery?.partnerId ?? null) : null;
  const paid = { ...sale, partnerId, deposit: deposit.dp };
  // The lines to store are those that the judgement returns, not `sale.items`.
  const { items, orderDiscount, shiftId } = judgePayment(facts, null, sale, paid);
  const level = periksaLevelHargaNota(facts, {
    ...sale,
    approvedBy: sale.priceLevelApprovedBy,
    member: sale.memberHarga,
    partnerId,
  });
  const buyer = findActiveCustomer(facts.customers, sale.customerId, outletId);
  const debtor = payment.method === 'credit' ? resolveDebtor(facts, sale, outletId, buyer) : null;
  // A debtor known just by a typed name has no customer record, so the order row falls back to the
  // buyer while the receivable keeps the typed name.
  const customer = debtor?.customer ?? buyer;
  // Null for other order types, which also keeps the settlement from refreshing a table.
  const tableId = orderType === 'dine_in' ? sale.tableId : null;
  const now = nowIso();
  const lines = newLinesStatements({
    orderId,
    items,
    costs: prepareCostSnapshots(facts.menu),
    final: true,
    now,
  });
  const order: SettledOrder = {
    id: orderId,
    number: localOrderNumber,
    outletId,
    tableId,
    deposit: deposit.dp,
    levy: facts.outlet!,
    orderDiscount,
    discountType: orderDiscount?.source === 'voucher' ? 'voucher' : 'discount_order',
    now,
  };
  // The order row goes in ahead of the settlement, which updates it by id and copies split parts
  // from it; the other way round, both would find no row. Within the row, later spreads win, so
  // the customer columns replace earlier ones when a customer is known, and a blank typed name
  // gives way to the customer's.
  return {
    obstacles: [...newOrderObstacles(facts, orderId), ...(shiftId ? [shiftClosed(shiftId)] : [])],
    statements: [
      ...(level ? [priceLevelAuditStatement(level, sale, orderId, localOrderNumber)] : []),
      insertRow('orders', {
        ...newOrderColumns(sale, facts, order),
        ...paymentColumns(sale, shiftId),
        table_id: tableId,
        ...(customer && {
          customer_id: customer.id,
          customer_name: sale.customerName.trim() ? sale.customerName : customer.name,
        }),
        ...(isDelivery && { delivery_partner_id: partnerId, delivery_fee: sale.delivery?.fee ?? 0 }),
      }),
      ...guestsStatements(facts, sale, orderId),
      ...lines.statements,
      ...settlementStatements(facts, sale, order),
      ...(debtor ? [receivableStatement(sale, order, debtor)] : []),
      ...lines.components,
    ],
    result: {
      orderId,
      localOrderNumber,
      shiftId,
      deposit: deposit.dp,
    },
  };
}
