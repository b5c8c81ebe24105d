/*
 * Cancels unpaid orders and voids paid ones. Both follow the same path through `changeOrder`: one
 * callback reads the facts, a second, synchronous one judges them and either throws or returns the
 * statements to write. Cancelling takes a whole list of orders and moves no money. Voiding takes
 * one order and also works out the money to hand back, reverses points and removes an untouched
 * debt. Announcements, and the stock reversal of a void, come after the change has been written.
 */
import { billToApprove } from '@/lib/order/to-approve';
import { auditStatement, logAction } from '@/db/audit';
import type { CheckedChange } from '@/db/checked-change';
import { bacaSerentak, type BatchStatement, type Query } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { committed, type MovedMoney } from '@/lib/committed';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { PerluPersetujuan } from '@/lib/people/approval';
import { canCancelOrders, canVoidOrders, holderOf } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso } from '@/lib/time';
import { hearNewsFirst } from '@/services/central/hear-news';
import { ownApproval, refuseBuiltInPinSelfApproval } from '@/services/accounts/rights/approval';
import {
  cancellingBillNeedsPin,
  readCancellationFacts,
  type CancellationFacts,
} from '@/services/accounts/rights/order-approval';
import { PESAN_PERSETUJUAN_TIDAK_SAH, may, readPeople } from '@/services/accounts/rights/person';
import { assertWithinDrawerCash, drawerTooEmpty, wayToMoreCash } from '@/services/cash/drawer-cash';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { changeOrder } from '@/services/order/bill/change-order';
import {
  PESAN_VOID_SHIFT_LAIN,
  PESAN_VOID_SHIFT_TUTUP,
  bagianTunaiNota,
  bonSudahDicicil,
  uangKembaliVoid,
} from '@/services/order/undo/undo-rules';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { assertOrderHeldHere } from '@/services/order/ground/order-holder';
import { reversePoints } from './points-reversal';
import { readStoredBill, type StoredBill } from '@/services/order/ground/stored-bill';
import { assertPriceLockAllowsEdit } from '@/services/order/price/tariff';
import { readUndo, type OrderActionRequest, type UndoFacts } from './undo-facts';

export interface CancelOrderRequest extends OrderActionRequest {
  /** The pre-order is being cancelled and has settled the price lock itself. */
  dariPesanan?: boolean;
}

/** How all orders of a bill are called off. */
export type CancelBillRequest = Omit<CancelOrderRequest, 'orderId'>;

/** Calls off an order that was never paid; no money moves. */
export function cancelOrder({ orderId, ...request }: CancelOrderRequest): Promise<void> {
  return cancelBill([orderId], request);
}

/** Calls off the unpaid orders of one bill: all of them, or none. */
export async function cancelBill(orderIds: readonly string[], request: CancelBillRequest): Promise<void> {
  const { userId, reason, approvedBy } = request;
  // The kitchen is to hear of it even when the app ends right after the change.
  for (const id of orderIds) await adoptOrderForKitchen(id).catch(() => undefined);
  // All orders are read and judged in this one call, so a refusal of one throws before any is
  // announced or logged.
  const orders = await changeOrder(
    orderIds,
    (read) => readCancellation(read, orderIds, request),
    (facts) => callOff(facts, request),
  );
  // These rows were read before the change and still show the old status; the fields used here are
  // not touched by cancelling.
  for (const { id, shift_id: shiftId, local_order_number: orderNumber } of orders) {
    committed({ kind: 'cancelled', orderId: id, userId });
    void logAction({
      category: 'order',
      action: 'cancel',
      userId,
      targetType: 'order',
      targetId: id,
      approvedBy,
      shiftId,
      detail: { orderNumber, reason, approvedBy },
    });
  }
}

/** Refuses what `cancelBill` would refuse, before anything else is stopped for it. */
export async function assertMayCancel(
  orderIds: readonly string[],
  request: CancelBillRequest,
): Promise<void> {
  // Uses the same read and the same judgement as `cancelBill`, then drops the statements. It
  // promises nothing for later, as `cancelBill` judges again on fresh facts.
  callOff(await bacaSerentak((read) => readCancellation(read, orderIds, request)), request);
}

/** Undoes a paid order while the shift that took its money is still running. */
export async function voidOrder(request: OrderActionRequest): Promise<void> {
  const { orderId, userId, approvedBy } = request;
  if (approvedBy) await refuseBuiltInPinSelfApproval(userId, approvedBy);
  // Awaited before the facts are read, so that whatever it changes locally is already part of the
  // judgement.
  await hearNewsFirst();
  const { order, money } = await changeOrder(
    orderId,
    async (read) => {
      // The user's own open shift is fetched through the same `read` as the other facts, and
      // `undoSale` compares it with the shift of the order.
      const facts = await readUndo(read, request);
      return { ...facts, ownShift: await getOpenShiftOfUser(userId, facts.order.outlet_id ?? '', read) };
    },
    (facts) => undoSale(facts, request),
  );
  const outletId = order.outlet_id ?? '';
  committed({ kind: 'voided', orderId, userId, outletId, shiftId: order.shift_id, money });
  // Carries out the reversal whose pending entry `undoSale` put into the batch.
  await runPosting({ orderId, outletId, kind: 'reversal', userId });
}

/**
 * A debt on which something has been paid stays in place. For an order without a debt this deletes
 * nothing, so a void can include it whatever the payment method was.
 */
export function unpaidReceivableRemoval(orderId: string): BatchStatement {
  return {
    statement: 'DELETE FROM receivables WHERE order_id = ? AND paid_amount = 0',
    values: [orderId],
  };
}

interface CancelFacts {
  orders: { bill: StoredBill; rights: CancellationFacts }[];
  approver: StaffActor | null;
}

async function readCancellation(
  read: Query,
  orderIds: readonly string[],
  { userId, approvedBy }: CancelBillRequest,
): Promise<CancelFacts> {
  // `Promise.all` keeps the order of `orderIds`, whichever read finishes first.
  const [orders, person] = await Promise.all([
    Promise.all(
      orderIds.map(async (orderId) => ({
        bill: await readStoredBill(read, orderId),
        rights: await readCancellationFacts(read, userId, { orderId }),
      })),
    ),
    readPeople(read, [approvedBy]),
  ]);
  return { orders, approver: person(approvedBy) };
}

/**
 * Must stay free of side effects, because `assertMayCancel` calls it just to see whether it
 * throws. It checks every order before building the first statement.
 */
function callOff({ orders, approver }: CancelFacts, request: CancelBillRequest): CheckedChange<OrderRow[]> {
  const { userId, reason, approvedBy, dariPesanan } = request;
  for (const { bill, rights } of orders) {
    const { status } = bill.order;
    // Skipped when the pre-order has dealt with the price lock itself; the other checks still
    // apply.
    if (!dariPesanan) assertPriceLockAllowsEdit(bill);
    if (!belumLunas(status)) {
      throw new Error(`Cancel hanya berlaku untuk order yang belum lunas (status sekarang: ${status}).`);
    }
    assertOrderHeldHere(bill);
    // This right is asked of the person cancelling, for each order, and an approver does not make
    // up for its absence.
    if (!may(rights.person, holderOf('can_cancel_order'))) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  }
  // One order that needs approval makes the whole bill need it, and the request then lists all its
  // orders for the approver. A missing approval throws `PerluPersetujuan` with those details; an
  // approver without the right gets a plain error.
  if (orders.some(({ rights }) => cancellingBillNeedsPin(rights))) {
    if (!approvedBy) {
      throw new PerluPersetujuan('Pembatalan order memerlukan persetujuan manager.', {
        right: 'can_cancel_order',
        details: orders.map(({ bill }) => billToApprove(bill.order)),
      });
    }
    if (!may(approver, canCancelOrders)) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  }
  const now = nowIso();
  // Cancelling shares the `void_*` columns with voiding; the status tells them apart. Setting
  // `push_gagal` to 0 keeps earlier refusals from holding the order back from the push. Lines that
  // were already cancelled keep their own reason. The table refresh follows the status update of
  // its order.
  return {
    statements: orders.flatMap(({ bill: { order, lines }, rights }) => [
      updateRow('orders', order.id, {
        status: 'cancelled',
        void_reason: reason,
        voided_by: userId,
        voided_at: now,
        push_gagal: 0,
        ...(rights.isInherited && {
          batal_disetujui_oleh: approvedBy ?? ownApproval(rights.person, canCancelOrders),
          batal_disetujui_pada: now,
        }),
      }),
      // They stay as they are, but whoever gets this bill knows what had been seen on it.
      ...lines
        .filter(({ cancelled }) => !cancelled)
        .map(({ id }) => updateRow('order_items', id, { cancel_reason: reason })),
      ...(order.order_type === 'dine_in' && order.table_id
        ? [refreshTableStatusStatement(order.table_id, order.id)]
        : []),
    ]),
    result: orders.map(({ bill }) => bill.order),
  };
}

function undoSale(
  facts: UndoFacts & { ownShift: Tables['shifts'] | null },
  { orderId, userId, reason, approvedBy }: OrderActionRequest,
): CheckedChange<{ order: OrderRow; money: MovedMoney['money'] }> {
  const { order, shift, ownShift } = facts;
  if (order.status !== 'paid') {
    throw new Error(`Void hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  // An order whose shift cannot be found is refused as well, since its status is then undefined.
  if (shift?.status !== 'open') throw new Error(PESAN_VOID_SHIFT_TUTUP);
  // A user without an open shift passes; one who has a shift open must be on the shift of this
  // order.
  if (ownShift && ownShift.id !== shift.id) throw new Error(PESAN_VOID_SHIFT_LAIN);
  // A refund made on the web marks the order, and its own row may arrive later.
  if (order.refunded_at || facts.refunds.length > 0) {
    throw new Error('Order ini sudah di-refund, tidak bisa di-void lagi.');
  }
  if (!may(facts.approver, canVoidOrders)) {
    throw new PerluPersetujuan('Void perlu persetujuan owner atau manajer yang berhak melakukan void.', {
      right: 'can_void_order',
      details: [billToApprove(order)],
    });
  }
  const money = moneyToHandBack(facts);
  const cash = bagianTunaiNota(money);
  // An order paid entirely without cash skips the drawer check, and adds no obstacle below.
  if (cash > 0) {
    assertWithinDrawerCash(facts.drawerCash, cash, 'Void tunai', wayToMoreCash(ownShift !== null));
  }
  // The removal below deletes a debt only while nothing has been paid on it, so after an
  // instalment the debt would outlive the voided order.
  if (order.payment_method === 'credit' && bonSudahDicicil(facts.debt?.paid_amount)) {
    throw new Error(
      'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum void order.',
    );
  }
  // The drawer limit checked above travels along as an obstacle beside the statements. Unlike a
  // cancel, a void writes its audit entry within the batch. The amount before includes the tip: a
  // total of 50,000 with a tip of 5,000 is noted as 55,000, going to 0.
  return {
    obstacles: cash > 0 ? [drawerTooEmpty(shift.id, cash)] : [],
    statements: [
      updateRow('orders', orderId, {
        status: 'voided',
        void_reason: reason,
        voided_by: userId,
        voided_at: nowIso(),
        push_gagal: 0,
      }),
      unpaidReceivableRemoval(orderId),
      ...reversePoints(facts, 'void', 'Void'),
      auditStatement({
        category: 'order',
        action: 'void',
        userId,
        targetType: 'order',
        targetId: orderId,
        approvedBy,
        shiftId: order.shift_id,
        amountBefore: order.total + Math.max(0, order.tip_amount),
        amountAfter: 0,
        detail: { orderNumber: order.local_order_number, reason },
      }),
      pendingPostingStatement(orderId, order.outlet_id ?? '', 'reversal'),
    ],
    result: { order, money },
  };
}

/**
 * A split payment gives one entry per part, so 30,000 in cash and 20,000 by QRIS stay two amounts.
 * Any other method gives a single entry, and an order without a method gives none.
 */
function moneyToHandBack({ order, parts }: UndoFacts): MovedMoney['money'] {
  const { payment_method: method } = order;
  if (!method) return [];
  if (method !== SPLIT_METHOD) return [{ method, amount: uangKembaliVoid(order) }];
  return parts.map((part) => ({ method: part.metode, amount: part.jumlah }));
}
