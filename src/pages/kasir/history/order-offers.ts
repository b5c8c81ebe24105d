import type { OrderDetail } from '@/services/order/lists/order-history';
import {
  PESAN_REFUND_TANPA_NILAI,
  PESAN_VOID_SHIFT_LAIN,
  PESAN_VOID_SHIFT_TUTUP,
  bagianSaldoNota,
  bonSudahDicicil,
  nilaiRefundPenuh,
  refundButuhShift,
} from '@/services/order/undo/undo-rules';
import { belumLunas } from '@/services/order/ground/order-row';

export type Offer = 'hidden' | 'disabled' | 'ready';

export interface OrderOffers {
  cancel: Offer;
  void: Offer;
  refund: Offer;
  partialReturn: Offer;
  /** Why something isn't offered. */
  reasons: string[];
  /** The same, and what the offers mean. */
  notes: string[];
}

export interface OfferFacts {
  detail: Pick<OrderDetail, 'order' | 'isShiftOpen' | 'debtPaid'>;
  activeShiftId: string | null;
  isShiftRequired: boolean;
  mayCancel: boolean;
  /** Whether the user may approve it alone; others ask for a PIN. */
  approvesVoid: boolean;
  approvesRefund: boolean;
}

const REFUND_NEEDS_SHIFT = 'Refund perlu shift yang sedang berjalan, jadi buka shift dulu.';

/** What may still be done with an order, from its state, its shift and who asks. */
export function orderOffers(facts: OfferFacts): OrderOffers {
  const { detail, activeShiftId } = facts;
  const { order } = detail;
  const isPaid = order.status === 'paid' && !order.refunded_at;
  const hasReturn = order.partial_refund_count > 0;
  const holdsOtherShift = activeShiftId !== null && activeShiftId !== order.shift_id;
  const needsShift = activeShiftId === null && refundButuhShift(order, facts.isShiftRequired);
  const isDebtPaid = order.payment_method === 'credit' && bonSudahDicicil(detail.debtPaid);
  const isWorthless = nilaiRefundPenuh(order) <= 0 && bagianSaldoNota(order) <= 0;

  const canVoid = isPaid && !hasReturn && detail.isShiftOpen && !holdsOtherShift;
  const canRefund = isPaid && order.payment_method !== 'saldo';
  const offer = (shown: boolean, disabled = false): Offer =>
    shown ? (disabled ? 'disabled' : 'ready') : 'hidden';
  const noReturn = needsShift || isDebtPaid;

  const meanings = [
    (canVoid || canRefund) &&
      'Void membatalkan transaksi dari shift yang masih berjalan. Refund mengembalikan uang tamu dan mencatatnya sebagai retur, untuk transaksi dari shift mana pun.' +
        pinNote(canVoid && !facts.approvesVoid, canRefund && !facts.approvesRefund),
    canRefund &&
      !hasReturn &&
      'Retur Sebagian mengembalikan uang barang yang dipilih saja. Notanya tetap lunas untuk barang lainnya.',
  ].filter((note) => note !== false);
  const reasons = [
    order.payment_method === 'saldo' &&
      order.status === 'paid' &&
      'Nota ini dibayar dengan saldo member. Retur lewat Kasir web supaya saldonya kembali ke member. Void mengembalikan saldo otomatis.',
    canRefund &&
      hasReturn &&
      'Nota ini sudah diretur sebagian, jadi sisanya diretur per barang lewat Retur Sebagian dan tidak bisa di-void.',
    isDebtPaid &&
      (canVoid || canRefund) &&
      'Bon ini sudah dicicil. Batalkan dulu pembayaran cicilannya sebelum Void atau Refund.',
    isWorthless && canRefund && !isDebtPaid && PESAN_REFUND_TANPA_NILAI,
    isPaid && !hasReturn && detail.isShiftOpen && holdsOtherShift && PESAN_VOID_SHIFT_LAIN,
    isPaid &&
      !hasReturn &&
      !detail.isShiftOpen &&
      (needsShift
        ? `Void hanya untuk transaksi dari shift yang masih berjalan. ${REFUND_NEEDS_SHIFT}`
        : PESAN_VOID_SHIFT_TUTUP),
    canRefund && needsShift && (detail.isShiftOpen || hasReturn) && REFUND_NEEDS_SHIFT,
  ].filter((note) => note !== false);
  return {
    cancel: offer(belumLunas(order.status) && facts.mayCancel),
    void: offer(canVoid, isDebtPaid),
    refund: offer(canRefund, noReturn || hasReturn || isWorthless),
    partialReturn: offer(canRefund, noReturn),
    reasons,
    notes: [...meanings, ...reasons],
  };
}

function pinNote(forVoid: boolean, forRefund: boolean): string {
  if (forVoid && forRefund) return ' Keduanya perlu PIN owner atau manajer.';
  if (forVoid) return ' Void perlu PIN owner atau manajer.';
  return forRefund ? ' Refund perlu PIN owner atau manajer.' : '';
}
