import { auditStatement } from '@/db/audit';
import type { CheckedChange } from '@/db/checked-change';
import { isOfOwnPayment } from '@/db/refused-rows';
import { insertRow, updateRow } from '@/db/statements';
import { committed, type MovedMoney } from '@/lib/committed';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { formatDateTime, nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { refuseBuiltInPinSelfApproval } from '@/services/accounts/rights/approval';
import { pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { unpaidReceivableRemoval } from './cancel-void';
import { changeOrder } from '@/services/order/bill/change-order';
import {
  PESAN_RETUR_SALDO,
  PESAN_SUDAH_RETUR_SEBAGIAN,
  bagianSaldoNota,
  bonSudahDicicil,
  metodeUangRetur,
  nilaiRefundPenuh,
  PESAN_REFUND_TANPA_NILAI,
} from '@/services/order/undo/undo-rules';
import type { OrderRow } from '@/services/order/ground/order-row';
import { reversePoints } from './points-reversal';
import { cashGivenBack, giveBackCash, requireRefundApprover } from './refund-money';
import { readUndo, type OrderActionRequest, type UndoFacts } from './undo-facts';

export interface FullRefundRequest extends OrderActionRequest {
  activeShiftId: string | null;
  refundAmount?: number;
  refundMethod?: PaymentKind;
}

/** Gives the whole order back. The sale stays in its period; the money leaves the drawer of today. */
export async function refundOrder(request: FullRefundRequest): Promise<void> {
  const { orderId, userId, approvedBy, activeShiftId } = request;
  if (approvedBy) await refuseBuiltInPinSelfApproval(userId, approvedBy);
  await hearNewsFirst();
  const { outletId, shiftId, money } = await changeOrder(
    orderId,
    (read) => readUndo(read, request, activeShiftId),
    (facts) => refundWhole(facts, request),
  );
  committed({ kind: 'refunded', orderId, userId, outletId, shiftId, money });
  await runPosting({ orderId, outletId, kind: 'reversal', userId });
}

function refundWhole(facts: UndoFacts, request: FullRefundRequest): CheckedChange<MovedMoney> {
  const { orderId, userId, reason } = request;
  const { order } = facts;
  if (order.status !== 'paid') {
    throw new Error(`Refund hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  if (order.payment_method === 'saldo') throw new Error(PESAN_RETUR_SALDO);
  const approvedBy = requireRefundApprover(facts, request);
  assertNotRefunded(facts);
  const amount = refundAmountOf(order, request.refundAmount);
  assertDebtRefundable(facts, request.refundMethod);
  const method = request.refundMethod ?? metodeUangRetur(order.payment_method);
  const cash = cashGivenBack(facts, method, amount);
  const outletId = order.outlet_id ?? '';
  const now = nowIso();
  const out = giveBackCash(facts, {
    activeShiftId: request.activeShiftId,
    amount: cash,
    description: `Refund order #${order.local_order_number}`,
    userId,
  });
  const { shiftId } = out;
  const tip = Math.max(0, order.tip_amount);
  const total = order.total;
  return {
    obstacles: out.obstacles,
    statements: [
      // There is one for each order, and the server keeps the other payment's.
      {
        statement: `DELETE FROM refunds WHERE order_id = ? AND jenis = 'penuh' AND NOT ${isOfOwnPayment('refunds')}`,
        values: [orderId],
      },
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
        tax_amount: order.tax_amount,
        delivery_fee: order.delivery_fee,
        service_charge_amount: order.service_charge_amount,
        reason,
        approved_by: approvedBy,
        created_by: userId,
        cash_mutation_id: out.mutationId,
        created_at: now,
        jenis: 'penuh',
        saldo_amount: bagianSaldoNota(order),
      }),
      ...(order.payment_method === 'credit' ? [unpaidReceivableRemoval(orderId)] : []),
      ...reversePoints(facts, 'refund', 'Refund'),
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
      ...out.statements,
    ],
    result: { outletId, shiftId, money: moneyReturned(method, amount, cash) },
  };
}

/** A debt that shrinks moves no money; what comes back beside it is cash. */
export function moneyReturned(method: PaymentKind, amount: number, cash: number): MovedMoney['money'] {
  return method === 'credit' ? [{ method: 'cash', amount: cash }] : [{ method, amount }];
}

function assertNotRefunded({ order, refunds }: UndoFacts): void {
  if (refunds.some(({ jenis }) => jenis === 'penuh')) throw new Error('Order ini sudah pernah di-refund.');
  if (refunds.length > 0) throw new Error(PESAN_SUDAH_RETUR_SEBAGIAN);
  if (!order.refunded_at) return;
  throw new Error(
    `Order ini sudah diretur dari dasbor pada ${formatDateTime(order.refunded_at)}. Uangnya sudah dikembalikan — jangan dikembalikan lagi.`,
  );
}

function refundAmountOf(order: OrderRow, asked: number | undefined): number {
  const full = nilaiRefundPenuh(order);
  const amount = asked ?? full;
  if (full <= 0 && bagianSaldoNota(order) === 0) {
    throw new Error(PESAN_REFUND_TANPA_NILAI);
  }
  if (Math.abs(amount - full) > 0.01) {
    throw new Error(
      'Refund sebagian belum didukung. Gunakan full refund agar stok, kas, dan laporan tetap konsisten.',
    );
  }
  return amount;
}

function assertDebtRefundable({ order, debt }: UndoFacts, method: PaymentKind | undefined): void {
  if (order.payment_method !== 'credit') return;
  if (bonSudahDicicil(debt?.paid_amount)) {
    throw new Error(
      'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum refund order.',
    );
  }
  if (method && method !== 'credit') {
    throw new Error(
      'Retur nota bon tidak mengeluarkan uang. Bon yang belum dibayar cukup dibatalkan tanpa uang keluar.',
    );
  }
}
