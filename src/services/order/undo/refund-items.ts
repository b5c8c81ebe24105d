import { auditStatement } from '@/db/audit';
import type { CheckedChange } from '@/db/checked-change';
import { readOutlet } from '@/db/current-outlet';
import { bacaSerentak, type BatchStatement, type Query } from '@/db/database';
import { isOfOwnPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { insertQuietly, insertRow } from '@/db/statements';
import { committed, type MovedMoney } from '@/lib/committed';
import { groupBy } from '@/lib/group-by';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { subtractQty } from '@/lib/money/quantity';
import { dishName } from '@/lib/order/dish-name';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { refuseBuiltInPinSelfApproval } from '@/services/accounts/rights/approval';
import { jenisPostingRetur, pendingPostingStatement, runPosting } from '@/services/stock/postings';
import { changeOrder } from '@/services/order/bill/change-order';
import { PESAN_RETUR_SALDO, metodeUangRetur, refundRefusalReason } from '@/services/order/undo/undo-rules';
import { type ReturnLine } from '@/services/order/undo/partial-refund';
import type { OrderRow } from '@/services/order/ground/order-row';
import {
  apportionPartialRefund,
  goodsTotal,
  refundByLine,
  validatePartialRefundItems,
  type PartialRefundResult,
  type RefundableLine,
  type RefundedOrderMoney,
} from './partial-refund';
import { reversePoints } from './points-reversal';
import { cashGivenBack, giveBackCash, requireRefundApprover } from './refund-money';
import { moneyReturned } from './refund-order';
import { readUndo, type OrderActionRequest, type UndoFacts } from './undo-facts';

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
  /** What of it the guest gets in cash. */
  cash: number;
  refunded_amount: number;
  goods_total: number;
  can_refund: boolean;
  blocked_reason: string | null;
}

/** What of the order can come back, and what has. */
interface RefundContext {
  order: OrderRow;
  nota: RefundedOrderMoney;
  baris: RefundableLine[];
  nama: Map<string, string>;
  diretur: boolean;
  bon: Tables['receivables'] | null;
  sudahJumlah: number;
  sudahPajak: number;
  sudahService: number;
}

const NO_REFUND: PartialRefundResult = {
  amount: 0,
  tax_amount: 0,
  service_charge_amount: 0,
  porsi: 0,
  per_baris: [],
};

/** Returns chosen quantities of chosen lines; may be repeated until nothing is left. */
export async function refundOrderItems(request: PartialRefundRequest): Promise<PartialRefundResult> {
  const { orderId, userId, approvedBy, activeShiftId, refundId } = request;
  if (approvedBy) await refuseBuiltInPinSelfApproval(userId, approvedBy);
  await hearNewsFirst();
  const { refund, moved } = await changeOrder(
    orderId,
    async (read) => {
      const facts = await readUndo(read, request, activeShiftId);
      const [lines, earlier] = await Promise.all([
        readRefundableLines(read, facts.order),
        read<Tables['refunds']>('SELECT * FROM refunds WHERE id = ?', [refundId]),
      ]);
      return { ...facts, ...lines, earlier: earlier[0] ?? null };
    },
    (facts) => refundLines(facts, request),
  );
  if (!moved) return refund;
  committed({ kind: 'returned', orderId, userId, ...moved });
  await runPosting({ orderId, outletId: moved.outletId, kind: jenisPostingRetur(refundId), userId });
  return refund;
}

type RefundFacts = UndoFacts & RefundableLines & { earlier: Tables['refunds'] | null };

function refundLines(
  facts: RefundFacts,
  request: PartialRefundRequest,
): CheckedChange<{ refund: PartialRefundResult; moved: MovedMoney | null }> {
  const { orderId, userId, refundId } = request;
  const { order, earlier } = facts;
  if (order.status !== 'paid') {
    throw new Error(`Refund hanya untuk order paid (status sekarang: ${order.status}).`);
  }
  if (order.payment_method === 'saldo') throw new Error(PESAN_RETUR_SALDO);
  const approvedBy = requireRefundApprover(facts, request);
  if (earlier) return { statements: null, result: { refund: earlierRefund(earlier, orderId), moved: null } };
  const context = refundContext(facts);
  const refusal = refundRefusalReason(order, context.diretur, context.bon);
  if (refusal) throw new Error(refusal);
  const reason = request.reason.trim().slice(0, 200);
  if (reason.length < 3) throw new Error('Isi alasan returnya.');

  const lines = validatePartialRefundItems(context, request.items);
  const refund = refundOf(context, lines);
  if (request.expectedAmount !== undefined && request.expectedAmount !== refund.amount) {
    throw new Error(
      'Uang retur nota ini berubah sejak layarnya dibuka. Tutup lalu buka lagi Retur Sebagian.',
    );
  }
  const method = refundMethodOf(order, request.refundMethod);
  const cash = cashGivenBack(facts, method, refund.amount);
  const outletId = order.outlet_id ?? '';
  const now = nowIso();
  const out = giveBackCash(facts, {
    activeShiftId: request.activeShiftId,
    amount: cash,
    description: `Retur sebagian order #${order.local_order_number}`,
    userId,
  });
  const { shiftId } = out;
  const returned = lines.filter(({ minta }) => minta > 0);
  const before = goodsTotal(context.nota) - context.sudahJumlah;
  return {
    obstacles: out.obstacles,
    statements: [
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
        cash_mutation_id: out.mutationId,
        created_at: now,
        jenis: 'sebagian',
      }),
      ...returned.map((line, index) =>
        // A returned dish travels with its refund.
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
      ...(context.bon ? [lowerReceivableStatement(context.bon.id, refund.amount)] : []),
      ...reversePoints(facts, 'refund', 'Retur sebagian', refund.porsi),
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
      ...out.statements,
      {
        statement: 'UPDATE orders SET push_gagal = 0 WHERE id = ? AND is_dirty = 1 AND push_gagal > 0',
        values: [orderId],
      },
    ],
    result: {
      refund,
      moved: { outletId, shiftId, money: moneyReturned(method, refund.amount, cash) },
    },
  };
}

/** What a partial refund would give, and whether it may be made at all. */
export async function pratinjauReturSebagian(
  orderId: string,
  requested: readonly ReturnLine[] = [],
): Promise<PartialRefundPreview> {
  const context = await bacaSerentak(async (read) => {
    const facts = await readUndo(read, { orderId, approvedBy: null });
    return refundContext({ ...facts, ...(await readRefundableLines(read, facts.order)) });
  });
  const blocked = refundRefusalReason(context.order, context.diretur, context.bon);
  const items = context.baris.map((line) => ({
    order_item_id: line.id,
    name: context.nama.get(line.id) ?? '',
    quantity: line.quantity,
    returned: line.sudah,
    remaining: Math.max(0, subtractQty(line.quantity, line.sudah)),
    satuan: line.satuan,
  }));
  const refund =
    !blocked && requested.length > 0
      ? refundOf(context, validatePartialRefundItems(context, requested))
      : NO_REFUND;
  const method = metodeUangRetur(context.order.payment_method);
  const isAnyLeft = items.some(({ remaining }) => remaining > 0);
  return {
    items,
    method,
    refund,
    cash: cashGivenBack({ order: context.order, debt: context.bon }, method, refund.amount),
    refunded_amount: context.sudahJumlah,
    goods_total: goodsTotal(context.nota),
    can_refund: !blocked && isAnyLeft,
    blocked_reason: blocked ?? (isAnyLeft ? null : 'Seluruh barang nota ini sudah diretur.'),
  };
}

/** A line, and how much of it came back with a refund of so much. */
export type ReturnedLine = Tables['order_items'] & { refund_id: string; refunded: number; minta: number };

/**
 * What came back of an order, and what its guest got for each dish. That is reckoned from the refunds, since other tablets
 * hear only how much of each dish came back.
 */
export function returnedDishes(
  order: OrderRow,
  outlet: Tables['outlets'],
  returned: readonly ReturnedLine[],
) {
  const nota = refundedMoney(order, outlet);
  const shares = new Map<ReturnedLine, number>();
  for (const refund of groupBy(returned, ({ refund_id }) => refund_id).values()) {
    const lines = refund.map((line) => refundableLine({ ...line, sudah: 0 }, line.minta));
    const byLine = refundByLine(refund[0]!.refunded, nota, lines);
    refund.forEach((line, index) => shares.set(line, byLine[index]!));
  }
  return [...groupBy(returned, ({ id }) => id).values()].map((parts) => ({
    name: dishName(parts[0]!),
    satuan: parts[0]!.satuan,
    quantity: parts.reduce((sum, { minta }) => sum + minta, 0),
    amount: parts.reduce((sum, part) => sum + shares.get(part)!, 0),
  }));
}

interface RefundableLines {
  outlet: Tables['outlets'] | null;
  lines: (Tables['order_items'] & { sudah: number })[];
}

async function readRefundableLines(read: Query, { id, outlet_id }: OrderRow): Promise<RefundableLines> {
  const [outlet, lines] = await Promise.all([
    readOutlet(outlet_id, read),
    read<RefundableLines['lines'][number]>(
      `SELECT oi.*, COALESCE((SELECT SUM(retur.quantity) FROM refund_items AS retur
         JOIN refunds ON refunds.id = retur.refund_id
         WHERE retur.order_item_id = oi.id AND ${isOfOwnPayment('refunds')}), 0) AS sudah
       FROM order_items AS oi WHERE oi.order_id = ? AND oi.cancelled = 0 ORDER BY oi.rowid`,
      [id],
    ),
  ]);
  return { outlet, lines };
}

function refundContext({ order, refunds, debt, outlet, lines }: UndoFacts & RefundableLines): RefundContext {
  const parts = refunds.filter(({ jenis }) => jenis === 'sebagian');
  const sumOf = (column: 'amount' | 'tax_amount' | 'service_charge_amount') =>
    parts.reduce((sum, refund) => sum + refund[column], 0);
  return {
    order,
    nota: refundedMoney(order, outlet),
    baris: lines.map((line) => refundableLine(line)),
    nama: new Map(lines.map(({ id, name }) => [id, name])),
    diretur: order.refunded_at !== null || refunds.some(({ jenis }) => jenis === 'penuh'),
    bon: order.payment_method === 'credit' ? debt : null,
    sudahJumlah: sumOf('amount'),
    sudahPajak: sumOf('tax_amount'),
    sudahService: sumOf('service_charge_amount'),
  };
}

function refundedMoney(order: Tables['orders'], outlet: Tables['outlets'] | null): RefundedOrderMoney {
  return {
    total: order.total,
    delivery_fee: order.delivery_fee,
    tax_amount: order.tax_amount,
    service_charge_amount: order.service_charge_amount,
    tax_rate: order.tax_rate_snapshot ?? outlet?.tax_rate ?? 0,
    service_charge_rate: order.service_charge_rate_snapshot ?? outlet?.service_charge_rate ?? 0,
    price_mode: order.price_mode_snapshot ?? outlet?.price_mode ?? 'exclude',
  };
}

function refundableLine(line: Tables['order_items'] & { sudah: number }, minta = 0): RefundableLine {
  return {
    id: line.id,
    unit_price: line.unit_price,
    quantity: line.quantity,
    discount_amount: line.discount_amount,
    is_taxable: line.is_taxable === 1,
    is_service_charged: line.is_service_charged === 1,
    satuan: line.satuan,
    sudah: line.sudah,
    minta,
  };
}

function refundOf(context: RefundContext, lines: readonly RefundableLine[]): PartialRefundResult {
  return apportionPartialRefund(context.nota, lines, {
    amount: context.sudahJumlah,
    tax: context.sudahPajak,
    service: context.sudahService,
  });
}

function earlierRefund(refund: Tables['refunds'], orderId: string): PartialRefundResult {
  if (refund.order_id !== orderId) throw new Error('Id retur sudah dipakai retur lain.');
  const { amount, tax_amount, service_charge_amount } = refund;
  return { ...NO_REFUND, amount, tax_amount, service_charge_amount };
}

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
function lowerReceivableStatement(id: string, amount: number): BatchStatement {
  return {
    statement: `UPDATE receivables SET amount = MAX(0, amount - ?),
        status = CASE WHEN paid_amount >= MAX(0, amount - ?) - 1 THEN 'settled' ELSE 'open' END,
        updated_at = ?, is_dirty = 1
      WHERE id = ? AND paid_amount = 0`,
    values: [amount, amount, serverNowIso(), id],
  };
}
