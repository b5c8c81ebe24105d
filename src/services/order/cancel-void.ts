import { auditStatement, logAction } from '@/db/audit';
import { bacaSerentak, getFirst, type BatchStatement } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import { updateRow } from '@/db/statements';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { readOrderPayments } from '@/db/pembayaran-nota';
import { committed, type MovedMoney } from '@/lib/committed';
import type { Approval } from '@/lib/people/approval';
import { canCancelOrders, canVoidOrders } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { ownApproval, refuseBuiltInPinSelfApproval } from '@/services/accounts/rights/approval';
import { cancellingBillNeedsPin, readCancellationFacts } from '@/services/accounts/rights/order-approval';
import { PESAN_PERSETUJUAN_TIDAK_SAH, requirePermission, userMay } from '@/services/accounts/rights/person';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { assertWithinDrawerCash } from '@/services/cash/shift-summary.service';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { changeOrder, type Commit } from './change-order';
import {
  PESAN_VOID_SHIFT_LAIN,
  PESAN_VOID_SHIFT_TUTUP,
  bagianTunaiNota,
  belumLunas,
  bonSudahDicicil,
  cicilanBon,
  getOrderOrFail,
  shiftNotaTerbuka,
  uangKembaliVoid,
  type OrderRow,
} from './money-rules';
import { reversePoints } from './points-reversal';
import { assertPriceLockAllowsEdit } from './tariff';

export interface OrderActionRequest {
  orderId: string;
  userId: string;
  reason: string;
  approvedBy: Approval | null;
}

export interface CancelOrderRequest extends OrderActionRequest {
  /** The pre-order is being cancelled and has settled the price lock itself. */
  dariPesanan?: boolean;
}

/** Calls off an order that was never paid; no money moves. */
export function cancelOrder(request: CancelOrderRequest): Promise<void> {
  return changeOrder(request.orderId, (commit) => callOff(request, commit));
}

/** Undoes a paid order while the shift that took its money is still running. */
export function voidOrder(request: OrderActionRequest): Promise<void> {
  return changeOrder(request.orderId, (commit) => undoSale(request, commit));
}

export function unpaidReceivableRemoval(orderId: string): BatchStatement {
  return {
    statement: 'DELETE FROM receivables WHERE order_id = ? AND COALESCE(paid_amount, 0) = 0',
    values: [orderId],
  };
}

async function callOff(request: CancelOrderRequest, commit: Commit): Promise<void> {
  const { orderId, userId, reason, approvedBy } = request;
  if (!request.dariPesanan) await assertPriceLockAllowsEdit(orderId);
  const order = await getOrderOrFail(orderId);
  if (!belumLunas(order.status)) {
    throw new Error(`Cancel hanya berlaku untuk order yang belum lunas (status sekarang: ${order.status}).`);
  }
  // TODO(bills): refuse an order that another device holds
  await requirePermission(userId, 'can_cancel_order');
  const rights = await bacaSerentak((read) => readCancellationFacts(read, userId, { orderId }));
  if (cancellingBillNeedsPin(rights)) {
    if (!approvedBy) throw new Error('Pembatalan order memerlukan persetujuan manager.');
    if (!(await userMay(approvedBy, canCancelOrders))) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  }
  const now = nowIso();
  await commit([
    updateRow('orders', orderId, {
      status: 'cancelled',
      void_reason: reason,
      voided_by: userId,
      voided_at: now,
      ...(rights.isInherited && {
        batal_disetujui_oleh: approvedBy ?? ownApproval(rights.person, canCancelOrders),
        batal_disetujui_pada: now,
      }),
    }),
    ...(order.order_type === 'dine_in' && order.table_id
      ? [refreshTableStatusStatement(order.table_id, orderId)]
      : []),
  ]);
  committed({ kind: 'cancelled', orderId, userId });
  void logAction({
    category: 'order',
    action: 'cancel',
    userId,
    targetType: 'order',
    targetId: orderId,
    approvedBy,
    shiftId: order.shift_id,
    detail: { orderNumber: order.local_order_number, reason, approvedBy },
  });
}

async function undoSale(request: OrderActionRequest, commit: Commit): Promise<void> {
  const { orderId, userId, reason, approvedBy } = request;
  const order = await getOrderOrFail(orderId);
  if (order.status !== 'paid') {
    throw new Error(`Void hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  const outletId = order.outlet_id ?? '';
  if (!(await shiftNotaTerbuka(order.shift_id))) throw new Error(PESAN_VOID_SHIFT_TUTUP);
  const ownShift = await getOpenShiftOfUser(userId, outletId);
  if (ownShift && ownShift.id !== order.shift_id) throw new Error(PESAN_VOID_SHIFT_LAIN);
  // A refund made on the web marks the order, and its own row may arrive later.
  if (order.refunded_at || (await getFirst('SELECT 1 FROM refunds WHERE order_id = ?', [orderId]))) {
    throw new Error('Order ini sudah di-refund, tidak bisa di-void lagi.');
  }
  if (!approvedBy || !(await userMay(approvedBy, canVoidOrders))) {
    throw new Error('Void perlu persetujuan owner atau manajer yang berhak melakukan void.');
  }
  await refuseBuiltInPinSelfApproval(userId, approvedBy);
  const money = await moneyToHandBack(order);
  const cash = bagianTunaiNota(money);
  if (cash > 0 && order.shift_id) await assertWithinDrawerCash(order.shift_id, cash, 'Void tunai');
  if (order.payment_method === 'credit' && bonSudahDicicil(await cicilanBon(orderId))) {
    throw new Error(
      'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum void order.',
    );
  }
  const points = await reversePoints(order, 'void', 'Void');
  const now = nowIso();
  await commit([
    updateRow('orders', orderId, {
      status: 'voided',
      void_reason: reason,
      voided_by: userId,
      voided_at: now,
      push_gagal: 0,
    }),
    unpaidReceivableRemoval(orderId),
    ...points.statements,
    auditStatement({
      category: 'order',
      action: 'void',
      userId,
      targetType: 'order',
      targetId: orderId,
      approvedBy,
      shiftId: order.shift_id,
      amountBefore: (order.total ?? 0) + Math.max(0, order.tip_amount ?? 0),
      amountAfter: 0,
      detail: { orderNumber: order.local_order_number, reason },
    }),
    pendingPostingStatement(orderId, outletId, 'reversal'),
    ...points.tier,
  ]);
  committed({ kind: 'voided', orderId, userId, outletId, shiftId: order.shift_id, money });
  await runPosting({ orderId, outletId, kind: 'reversal', userId });
}

async function moneyToHandBack(order: OrderRow): Promise<MovedMoney['money']> {
  const { id, payment_method: method } = order;
  if (!method) return [];
  if (method !== SPLIT_METHOD) return [{ method, amount: uangKembaliVoid(order) }];
  return (await readOrderPayments(id)).map((part) => ({ method: part.metode, amount: part.jumlah }));
}
