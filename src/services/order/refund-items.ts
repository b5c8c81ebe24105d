/*
 * Refunds chosen quantities of a paid order, together with the debt, points, cash and stock
 * posting that follow from it. refundOrderItems runs refundLines inside changeOrder: it loads a
 * RefundContext, makes its checks, works out the money and hands all statements to one commit.
 * Only then does it announce the refund and run the posting. pratinjauReturSebagian uses the same
 * context and calculation but writes nothing. Earlier partial refunds are summed from the database
 * on every load, so each refund builds on those before it.
 */
import { auditStatement } from '@/db/audit';
import { readOutlet } from '@/db/current-outlet';
import { getFirst, query, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly, insertRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { subtractQty } from '@/lib/money/quantity';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { jenisPostingRetur, pendingPostingStatement, runPosting } from '@/services/stock/postings';
import type { OrderActionRequest } from './cancel-void';
import { changeOrder, type Commit } from './change-order';
import {
  PESAN_RETUR_SALDO,
  getOrderOrFail,
  metodeUangRetur,
  refundRefusalReason,
  type OrderRow,
  type ReturnLine,
} from './money-rules';
import {
  apportionPartialRefund,
  goodsTotal,
  validatePartialRefundItems,
  type PartialRefundResult,
  type RefundableLine,
  type RefundedOrderMoney,
} from './partial-refund';
import { reversePoints } from './points-reversal';
import { cashOutStatements, requireRefundApprover, resolveRefundShift } from './refund-money';

export interface PartialRefundRequest extends OrderActionRequest {
  /** Made once when the dialog opens: a second tap finds the first refund. */
  refundId: string;
  activeShiftId: string | null;
  items: readonly ReturnLine[];
  /** What the dialog showed. */
  expectedAmount?: number;
  refundMethod?: PaymentKind;
}

export interface PartialRefundPreview {
  items: {
    order_item_id: string;
    name: string;
    quantity: number;
    returned: number;
    remaining: number;
    satuan: string | null;
  }[];
  method: PaymentKind;
  refund: PartialRefundResult;
  refunded_amount: number;
  goods_total: number;
  can_refund: boolean;
  blocked_reason: string | null;
}

/**
 * The state of one order that the preview and the refund both work from. It is loaded afresh for
 * each call, because the requested quantities are worked out on its lines.
 */
interface RefundContext {
  order: OrderRow;
  nota: RefundedOrderMoney;
  baris: RefundableLine[];
  nama: Map<string, string>;
  /**
   * True after a full refund or once refunded_at is set. Earlier partial refunds leave it false,
   * so more can follow.
   */
  diretur: boolean;
  /**
   * Looked up for orders paid on credit only; null for the rest.
   */
  bon: Pick<Tables['receivables'], 'id' | 'paid_amount' | 'amount'> | null;
  /**
   * This sum and the next two cover refunds of jenis 'sebagian' only.
   */
  sudahJumlah: number;
  sudahPajak: number;
  sudahService: number;
}

/**
 * Also the base for a repeated request, where porsi and per_baris stay empty because only the
 * money is read back.
 */
const NO_REFUND: PartialRefundResult = {
  amount: 0,
  tax_amount: 0,
  service_charge_amount: 0,
  porsi: 0,
  per_baris: [],
};

/** Returns chosen quantities of chosen lines; may be repeated until nothing is left. */
export function refundOrderItems(request: PartialRefundRequest): Promise<PartialRefundResult> {
  return changeOrder(request.orderId, (commit) => refundLines(request, commit));
}

async function refundLines(request: PartialRefundRequest, commit: Commit): Promise<PartialRefundResult> {
  const { orderId, userId, refundId } = request;
  const context = await loadRefundContext(orderId);
  const { order } = context;
  if (order.status !== 'paid') {
    throw new Error(`Refund hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  if (order.payment_method === 'saldo') throw new Error(PESAN_RETUR_SALDO);
  const approvedBy = await requireRefundApprover(userId, request.approvedBy);
  // This comes before the refusal and quantity checks: a second tap could otherwise be refused for
  // goods that the first one already took back. It returns the stored money and writes nothing
  // more.
  const earlier = await findEarlierRefund(refundId, orderId);
  if (earlier) return earlier;
  const refusal = refundRefusalReason(order, context.diretur, context.bon);
  if (refusal) throw new Error(refusal);
  const reason = request.reason.trim().slice(0, 200);
  // The reason is trimmed before it's measured, so spaces alone don't pass. Anything beyond 200
  // characters is cut off without an error.
  if (reason.length < 3) throw new Error('Isi alasan returnya.');

  // Must run before refundOf. That call receives only the context, so the requested items have to
  // reach it through there, and minta starts at 0 on every line.
  validatePartialRefundItems(context, request.items);
  const refund = refundOf(context);
  // The comparison is exact, so any change since the dialog opened stops the refund. A caller that
  // leaves expectedAmount out skips the check.
  if (request.expectedAmount !== undefined && request.expectedAmount !== refund.amount) {
    throw new Error(
      'Uang retur nota ini berubah sejak layarnya dibuka. Tutup lalu buka lagi Retur Sebagian.',
    );
  }
  const method = refundMethodOf(order, request.refundMethod);
  const outletId = order.outlet_id ?? '';
  // Cash with an amount of 0 moves nothing, so it needs neither a drawer check nor a cash
  // mutation.
  const isCash = method === 'cash' && refund.amount > 0;
  const shiftId = await resolveRefundShift(request.activeShiftId, outletId, isCash ? refund.amount : 0);
  const points = await reversePoints(order, 'refund', 'Retur sebagian', refund.porsi);
  // per_baris is read below by the index in this filtered list, not by the index in baris. A
  // change to the filter or the order here would put amounts on the wrong lines.
  const returned = context.baris.filter(({ minta }) => minta > 0);
  // One id ties the refund row to its cash mutation. When it is null, cashOutStatements adds
  // nothing.
  const cashId = isCash ? newId() : null;
  // What the goods were still worth before this refund, for the audit. With goods of 100000 and
  // 30000 returned earlier it is 70000, and a refund of 20000 is logged as 70000 to 50000.
  const before = goodsTotal(context.nota) - context.sudahJumlah;
  const now = nowIso();

  // One list for one commit, so the refund isn't handed over apart from its lines, debt, points or
  // cash. The pending posting in it has the same kind that runPosting gets afterwards.
  const statements = [
    insertRow('refunds', {
      id: refundId,
      order_id: orderId,
      outlet_id: outletId,
      shift_id: shiftId,
      refund_at: now,
      method,
      amount: refund.amount,
      tip_amount: 0,
      tax_amount: refund.tax_amount,
      delivery_fee: 0,
      service_charge_amount: refund.service_charge_amount,
      reason,
      approved_by: approvedBy,
      created_by: userId,
      cash_mutation_id: cashId,
      created_at: now,
      jenis: 'sebagian',
    }),
    ...returned.map((line, index) =>
      // It travels with its refund.
      insertQuietly('refund_items', {
        id: newId(),
        refund_id: refundId,
        order_item_id: line.id,
        quantity: line.minta,
        amount: refund.per_baris[index],
        created_at: now,
        is_dirty: 0,
      }),
    ),
    ...(context.bon ? [lowerReceivableStatement(context.bon.id, refund.amount, now)] : []),
    ...points.statements,
    auditStatement({
      category: 'order',
      action: 'refund_partial',
      userId,
      targetType: 'order',
      targetId: orderId,
      approvedBy,
      shiftId,
      amountBefore: before,
      amountAfter: before - refund.amount,
      detail: {
        orderNumber: order.local_order_number,
        refundId,
        reason,
        method,
        amount: refund.amount,
        items: returned.map((line, index) => ({
          item: context.nama.get(line.id),
          qty: line.minta,
          amount: refund.per_baris[index],
        })),
      },
    }),
    pendingPostingStatement(orderId, outletId, jenisPostingRetur(refundId)),
    ...cashOutStatements({
      id: cashId,
      shiftId,
      amount: refund.amount,
      description: `Retur sebagian order #${order.local_order_number}`,
      userId,
      now,
    }),
    ...points.tier,
    {
      statement: 'UPDATE orders SET push_gagal = 0 WHERE id = ? AND is_dirty = 1 AND push_gagal > 0',
      values: [orderId],
    },
  ];
  // Nothing below runs if this throws, so no refund is announced or posted that wasn't committed.
  await commit(statements, shiftId);
  const money = [{ method, amount: refund.amount }];
  committed({ kind: 'returned', orderId, userId, outletId, shiftId, money });
  await runPosting({ orderId, outletId, kind: jenisPostingRetur(refundId), userId });
  return refund;
}

/** What a partial refund would give, and whether it may be made at all. */
export async function pratinjauReturSebagian(
  orderId: string,
  requested: readonly ReturnLine[] = [],
): Promise<PartialRefundPreview> {
  const context = await loadRefundContext(orderId);
  const blocked = refundRefusalReason(context.order, context.diretur, context.bon);
  // Sold 3 and returned 1 leaves 2; the remainder never goes below 0.
  const items = context.baris.map((line) => ({
    order_item_id: line.id,
    name: context.nama.get(line.id) ?? '',
    quantity: line.quantity,
    returned: line.sudah,
    remaining: Math.max(0, subtractQty(line.quantity, line.sudah)),
    satuan: line.satuan,
  }));
  // A blocked order or an empty request keeps these zeros, and nothing is validated or calculated.
  let refund = NO_REFUND;
  if (!blocked && requested.length > 0) {
    validatePartialRefundItems(context, requested);
    refund = refundOf(context);
  }
  const isAnyLeft = items.some(({ remaining }) => remaining > 0);
  // A refusal takes precedence over the message that nothing is left. Both make can_refund false.
  return {
    items,
    method: metodeUangRetur(context.order.payment_method),
    refund,
    refunded_amount: context.sudahJumlah,
    goods_total: goodsTotal(context.nota),
    can_refund: !blocked && isAnyLeft,
    blocked_reason: blocked ?? (isAnyLeft ? null : 'Seluruh barang nota ini sudah diretur.'),
  };
}

async function loadRefundContext(orderId: string): Promise<RefundContext> {
  const order = await getOrderOrFail(orderId);
  // These reads need the order's outlet and payment method, so they wait for it and then run
  // together. Cancelled lines are left out. SQLite gives 1 for a true comparison, so SUM(jenis =
  // 'penuh') counts the full refunds.
  const [outlet, lines, sums, bon] = await Promise.all([
    readOutlet(order.outlet_id),
    query<Tables['order_items'] & { sudah: number }>(
      `SELECT oi.*, COALESCE((SELECT SUM(quantity) FROM refund_items WHERE order_item_id = oi.id), 0) AS sudah
       FROM order_items AS oi WHERE oi.order_id = ? AND COALESCE(oi.cancelled, 0) = 0 ORDER BY oi.rowid`,
      [orderId],
    ),
    getFirst<{ penuh: number; amount: number; tax: number; service: number }>(
      `SELECT COALESCE(SUM(jenis = 'penuh'), 0) AS penuh,
         COALESCE(SUM(CASE WHEN jenis = 'sebagian' THEN amount END), 0) AS amount,
         COALESCE(SUM(CASE WHEN jenis = 'sebagian' THEN tax_amount END), 0) AS tax,
         COALESCE(SUM(CASE WHEN jenis = 'sebagian' THEN service_charge_amount END), 0) AS service
       FROM refunds WHERE order_id = ?`,
      [orderId],
    ),
    order.payment_method === 'credit'
      ? getFirst<Tables['receivables']>('SELECT * FROM receivables WHERE order_id = ?', [orderId])
      : null,
  ]);
  // Rates come from the order's snapshot first, then the outlet, then a default. A snapshot rate
  // of 0 is kept, because only null falls through. A line without tax or service flags counts as
  // liable to both.
  return {
    order,
    nota: {
      total: order.total ?? 0,
      delivery_fee: order.delivery_fee ?? 0,
      tax_amount: order.tax_amount ?? 0,
      service_charge_amount: order.service_charge_amount ?? 0,
      tax_rate: order.tax_rate_snapshot ?? outlet?.tax_rate ?? 0,
      service_charge_rate: order.service_charge_rate_snapshot ?? outlet?.service_charge_rate ?? 0,
      price_mode: order.price_mode_snapshot ?? outlet?.price_mode ?? 'exclude',
    },
    baris: lines.map((line) => ({
      id: line.id,
      unit_price: line.unit_price,
      quantity: line.quantity,
      discount_amount: line.discount_amount ?? 0,
      is_taxable: (line.is_taxable ?? 1) === 1,
      is_service_charged: (line.is_service_charged ?? 1) === 1,
      satuan: line.satuan,
      sudah: line.sudah,
      minta: 0,
    })),
    nama: new Map(lines.map(({ id, name }) => [id, name])),
    diretur: order.refunded_at !== null || (sums?.penuh ?? 0) > 0,
    bon,
    sudahJumlah: sums?.amount ?? 0,
    sudahPajak: sums?.tax ?? 0,
    sudahService: sums?.service ?? 0,
  };
}

function refundOf(context: RefundContext): PartialRefundResult {
  return apportionPartialRefund(context.nota, context.baris, {
    amount: context.sudahJumlah,
    tax: context.sudahPajak,
    service: context.sudahService,
  });
}

async function findEarlierRefund(refundId: string, orderId: string): Promise<PartialRefundResult | null> {
  const refund = await getFirst<Tables['refunds']>('SELECT * FROM refunds WHERE id = ?', [refundId]);
  if (!refund) return null;
  // An id that belongs to another order's refund must not pass as a repeat, or the caller would
  // get that order's money as its result.
  if (refund.order_id !== orderId) throw new Error('Id retur sudah dipakai retur lain.');
  const { amount, tax_amount, service_charge_amount } = refund;
  return { ...NO_REFUND, amount, tax_amount, service_charge_amount };
}

/**
 * A credit order can only be refunded as credit, and any other order never as credit. Leaving the
 * method out gives 'credit' for the first and the default from metodeUangRetur for the second.
 */
function refundMethodOf(order: OrderRow, chosen: PaymentKind | undefined): PaymentKind {
  if (order.payment_method === 'credit') {
    if (chosen && chosen !== 'credit') {
      throw new Error(
        'Retur nota bon tidak mengeluarkan uang. Tagihan bonnya yang turun sebesar barang yang diretur.',
      );
    }
    return 'credit';
  }
  if (chosen === 'credit') throw new Error('Nota ini sudah dibayar, jadi returnya mengembalikan uang.');
  return chosen ?? metodeUangRetur(order.payment_method);
}

/** The debt shrinks by what came back, and is settled when nothing is left to pay. */
function lowerReceivableStatement(id: string, amount: number, now: string): BatchStatement {
  // SQL reads the old amount on every right-hand side, so the refund is subtracted once in each. A
  // debt of 50000 less 20000 stays open at 30000; less 50000 it becomes 0 and settled. A rest of 1
  // or less also counts as settled. The WHERE leaves a debt with any payment on it unchanged.
  return {
    statement: `UPDATE receivables SET amount = MAX(0, amount - ?),
        status = CASE WHEN COALESCE(paid_amount, 0) >= MAX(0, amount - ?) - 1 THEN 'settled' ELSE 'open' END,
        updated_at = ?, is_dirty = 1
      WHERE id = ? AND COALESCE(paid_amount, 0) = 0`,
    values: [amount, amount, now, id],
  };
}
