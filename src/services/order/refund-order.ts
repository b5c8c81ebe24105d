/*
 * Refunds a paid order in full. refundOrder runs refundWhole inside changeOrder: approval, earlier
 * refunds, amount and debt are checked first, then the shift is found and the points reversal
 * prepared. A single commit marks the order, writes the refund and queues the stock reversal. The
 * event and the posting follow once that commit has gone through.
 */
import { auditStatement } from '@/db/audit';
import { query } from '@/db/database';
import { insertRow, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { formatDateTime, nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { changeOrder, type Commit } from './change-order';
import { unpaidReceivableRemoval, type OrderActionRequest } from './cancel-void';
import {
  PESAN_RETUR_SALDO,
  PESAN_SUDAH_RETUR_SEBAGIAN,
  bagianSaldoNota,
  bonSudahDicicil,
  cicilanBon,
  getOrderOrFail,
  metodeUangRetur,
  nilaiRefundPenuh,
  type OrderRow,
} from './money-rules';
import { reversePoints } from './points-reversal';
import { cashOutStatements, requireRefundApprover, resolveRefundShift } from './refund-money';

export interface FullRefundRequest extends OrderActionRequest {
  activeShiftId: string | null;
  refundAmount?: number;
  refundMethod?: PaymentKind;
}

/** Gives the whole order back. The sale stays in its period; the money leaves the drawer of today. */
export function refundOrder(request: FullRefundRequest): Promise<void> {
  return changeOrder(request.orderId, (commit) => refundWhole(request, commit));
}

async function refundWhole(request: FullRefundRequest, commit: Commit): Promise<void> {
  const { orderId, userId, reason } = request;
  const order = await getOrderOrFail(orderId);
  if (order.status !== 'paid') {
    throw new Error(`Refund hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  if (order.payment_method === 'saldo') throw new Error(PESAN_RETUR_SALDO);
  const approvedBy = await requireRefundApprover(userId, request.approvedBy);
  await assertNotRefunded(order);
  const amount = refundAmountOf(order, request.refundAmount);
  // Has to come before the method is settled: it sees what the caller asked for, not the default
  // filled in on the next line.
  await assertDebtRefundable(order, request.refundMethod);
  const method = request.refundMethod ?? metodeUangRetur(order.payment_method);
  const isCash = amount > 0 && method === 'cash';
  const outletId = order.outlet_id ?? '';
  // For a method other than cash 0 goes in, so the drawer isn't checked and a missing shift is
  // accepted.
  const shiftId = await resolveRefundShift(request.activeShiftId, outletId, isCash ? amount : 0);
  const points = await reversePoints(order, 'refund', 'Refund');
  const cashId = isCash ? newId() : null;
  const tip = Math.max(0, order.tip_amount ?? 0);
  const total = order.total ?? 0;
  const now = nowIso();

  // The refund row keeps the order's total and the tip in separate columns, while the cash
  // mutation takes the checked refund amount. The audit goes from total plus tip to 0: 50000 with
  // a tip of 5000 is logged as 55000 to 0.
  const statements = [
    updateRow('orders', orderId, { refunded_at: now, push_gagal: 0 }),
    insertRow('refunds', {
      id: newId(),
      order_id: orderId,
      outlet_id: outletId,
      shift_id: shiftId,
      refund_at: now,
      method,
      amount: total,
      tip_amount: tip,
      tax_amount: order.tax_amount ?? 0,
      delivery_fee: order.delivery_fee ?? 0,
      service_charge_amount: order.service_charge_amount ?? 0,
      reason,
      approved_by: approvedBy,
      created_by: userId,
      cash_mutation_id: cashId,
      created_at: now,
      jenis: 'penuh',
      saldo_amount: bagianSaldoNota(order),
    }),
    ...(order.payment_method === 'credit' ? [unpaidReceivableRemoval(orderId)] : []),
    ...points.statements,
    auditStatement({
      category: 'order',
      action: 'refund',
      userId,
      targetType: 'order',
      targetId: orderId,
      approvedBy,
      shiftId,
      amountBefore: total + tip,
      amountAfter: 0,
      detail: { orderNumber: order.local_order_number, reason, method, shiftAsal: order.shift_id },
    }),
    pendingPostingStatement(orderId, outletId, 'reversal'),
    ...cashOutStatements({
      id: cashId,
      shiftId,
      amount,
      description: `Refund order #${order.local_order_number}`,
      userId,
      now,
    }),
    ...points.tier,
  ];
  // If this throws, neither the event nor the stock reversal below takes place.
  await commit(statements, shiftId);
  committed({ kind: 'refunded', orderId, userId, outletId, shiftId, money: [{ method, amount }] });
  await runPosting({ orderId, outletId, kind: 'reversal', userId });
}

async function assertNotRefunded(order: OrderRow): Promise<void> {
  const refunds = await query<{ jenis: string }>('SELECT jenis FROM refunds WHERE order_id = ?', [order.id]);
  // The full refund is looked for first, so that it gets its own message and not the one for
  // partial refunds.
  if (refunds.some(({ jenis }) => jenis === 'penuh')) throw new Error('Order ini sudah pernah di-refund.');
  if (refunds.length > 0) throw new Error(PESAN_SUDAH_RETUR_SEBAGIAN);
  // Reached only when the order has no refund rows. A date here then means that the refund was
  // recorded elsewhere, and paying out again would return the money twice.
  if (!order.refunded_at) return;
  throw new Error(
    `Order ini sudah diretur dari dasbor pada ${formatDateTime(order.refunded_at)}. Uangnya sudah dikembalikan — jangan dikembalikan lagi.`,
  );
}

function refundAmountOf(order: OrderRow, asked: number | undefined): number {
  const full = nilaiRefundPenuh(order);
  const amount = asked ?? full;
  // An amount of 0 is allowed only when part of the order was paid from saldo, since there may
  // then be no other money to give back.
  if (amount <= 0 && bagianSaldoNota(order) === 0) throw new Error('Nominal refund harus lebih dari 0.');
  // The asked amount is only a cross-check on the full value: for 75000, asking 75000.005 passes
  // and 74000 is refused. Within that tolerance the asked figure itself is returned.
  if (Math.abs(amount - full) > 0.01) {
    throw new Error(
      'Refund sebagian belum didukung. Gunakan full refund agar stok, kas, dan laporan tetap konsisten.',
    );
  }
  return amount;
}

async function assertDebtRefundable(order: OrderRow, method: string | undefined): Promise<void> {
  // Orders not paid on credit pass without a lookup.
  if (order.payment_method !== 'credit') return;
  // A debt with instalments is refused whatever the method, so this is checked before the method.
  // Money already received on it would have to be reversed first.
  if (bonSudahDicicil(await cicilanBon(order.id))) {
    throw new Error(
      'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum refund order.',
    );
  }
  // No method at all is accepted here; only an explicit one other than credit is refused.
  if (method && method !== 'credit') {
    throw new Error(
      'Retur nota bon tidak mengeluarkan uang. Bon yang belum dibayar cukup dibatalkan tanpa uang keluar.',
    );
  }
}
