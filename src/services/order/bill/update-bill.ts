import type { CheckedChange } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { rapikanHP } from '@/lib/people/phone-field';
import { findActiveCustomer } from '@/services/customers/customer.service';
import {
  jagaDiskonWarisan,
  readBillChange,
  wantedPlace,
  type BillChangeFacts,
  type BillChangeRequest,
} from './bill-facts';
import { moveBill } from './bill-place';
import type { BillEntries } from './cart-content';
import { changeOrder } from './change-order';
import { withApprovals } from '@/services/order/price/discount-approvals';
import { logItemCancellation } from '@/services/order/bill/item-cancellation';
import { buildOrderLineStatements, type OrderLineStatements } from './line-reconcile';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { discountStatements } from './discount-statements';
import { totalsColumns } from './totals-columns';
import { orderTotalsColumns } from './recompute-totals';
import { assertOrderHeldHere } from '@/services/order/ground/order-holder';
import { PerluNamaPembeli } from '@/services/order/ground/refusals';
import { readSale, type SaleFacts } from '@/services/order/ground/sale-facts';
import { periksaPecahanKeranjang } from '@/services/order/price/sale-rules';
import { findUnchangedSavedLines } from '@/services/order/ground/stored-bill';
import { assertNotPriceLocked } from '@/services/order/price/tariff';

/** Each of the entries changes the bill only when it is given. */
export interface OpenOrderUpdateOptions
  extends Omit<BillChangeRequest, 'orderId' | 'items' | 'orderType' | 'tableId'>, Partial<BillEntries> {
  /** The discount rows that the cart showed. */
  potonganDimuat: readonly string[];
  /** The line of which the kitchen can't make what is taken off. */
  refusedLine?: string;
}

interface BillUpdate extends OpenOrderUpdateOptions {
  orderId: string;
  items: readonly CartLine[];
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
}

/** Saves the changed cart back to its bill, which moves to where the cart has put it. */
export async function updateOpenOrder(
  orderId: string,
  items: readonly CartLine[],
  totals: OrderTotals,
  orderDiscount: AppliedDiscount | null,
  options: OpenOrderUpdateOptions,
): Promise<void> {
  const update = { ...options, orderId, items, totals, orderDiscount };
  const lines = await changeOrder(
    orderId,
    (read) => readUpdate(read, update),
    (facts) => changeBill(facts, update),
  );
  const { userId, pembatalan = null } = options;
  committed({ kind: 'saved', orderId, userId });
  logItemCancellation(orderId, userId, lines, pembatalan);
}

type UpdateFacts = SaleFacts & BillChangeFacts;

async function readUpdate(read: Query, update: BillUpdate): Promise<UpdateFacts> {
  const change = await readBillChange(read, update);
  const { outlet_id, price_level_id } = change.bill.order;
  const facts = await readSale(read, {
    ...update,
    outletId: outlet_id,
    priceLevelId: price_level_id,
    people: [update.userId],
    customers: [update.customerId],
  });
  return { ...facts, ...change };
}

function changeBill(facts: UpdateFacts, update: BillUpdate): CheckedChange<OrderLineStatements> {
  const { orderId, userId, pembatalan = null, potonganDimuat } = update;
  const { bill, menu, rights, outlet, printsHere } = facts;
  const { order } = bill;
  assertNotPriceLocked(order);
  if (!belumLunas(order.status)) throw new Error('Hanya order yang belum lunas yang bisa diubah.');
  assertOrderHeldHere(bill);
  periksaPecahanKeranjang(update.items, menu, findUnchangedSavedLines(update.items, bill));
  const moved = moveBill(facts.place, order, wantedPlace(update), userId);
  const name = update.customerName ?? order.customer_name;
  if (order.table_id && !moved.place.tableId && !name?.trim()) throw new PerluNamaPembeli();
  const { items, orderDiscount } = withApprovals(facts, bill, update);
  const terms = {
    delivery_fee: update.deliveryFee ?? order.delivery_fee,
    loyalty_discount_amount: update.memberDiscount ?? order.loyalty_discount_amount,
    loyalty_member_id:
      update.loyaltyMemberId === undefined ? order.loyalty_member_id : update.loyaltyMemberId,
  };
  const totals = outlet
    ? orderTotalsColumns({ ...order, ...terms }, { items, orderDiscount }, outlet)
    : totalsColumns(update.totals);
  jagaDiskonWarisan(facts, facts, { ...update, items, orderDiscount });
  const lines = buildOrderLineStatements({
    bill,
    items,
    menu,
    rights,
    pembatalan,
    final: false,
    potonganDimuat,
    refusedLine: update.refusedLine,
    printsHere,
  });
  return {
    statements: [
      ...moved.statements,
      ...lines.statements,
      updateRow('orders', orderId, { ...terms, ...totals, ...buyerColumns(facts, update) }),
      ...discountStatements(orderId, orderDiscount, 'discount_order', null, undefined, bill.discounts),
      ...lines.komponen,
    ],
    result: lines,
  };
}

/** What the cashier typed over the stored buyer, note and address. */
function buyerColumns({ bill: { order }, customers }: UpdateFacts, update: BillUpdate): Partial<OrderRow> {
  const typed = (text?: string) => (text === undefined ? undefined : text.trim() || null);
  const phone = typed(update.customerPhone);
  const numberOf = (text: string | null) => rapikanHP(text ?? '').hp;
  const isSamePhone = phone === undefined || numberOf(phone) === numberOf(order.customer_phone);
  const customer = findActiveCustomer(customers, update.customerId, order.outlet_id ?? '');
  return {
    customer_id: update.customerId === undefined ? undefined : (customer?.id ?? null),
    customer_name: typed(update.customerName),
    customer_phone: phone,
    customer_address: typed(update.customerAddress),
    notes: typed(update.notes),
    // The personal code belongs to the phone that was stored.
    ...(isSamePhone ? {} : { pelanggan_kode: null, pelanggan_nama: null }),
  };
}
