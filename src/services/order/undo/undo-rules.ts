/*
 * Works out how much money goes back when an order is undone, and whether a refund may go ahead at
 * all. The functions are pure: callers hand in the order row, what is known of earlier refunds and
 * of the receivable, and get back an amount, a yes or no, or a refusal text. The part paid from
 * the member's balance is computed in one place and taken off both the full refund and the deposit
 * returned on a credit sale, so that it isn't handed out as cash too.
 */
import type { MovedMoney } from '@/lib/committed';
import { amountDueWithTip, depositApplied, positiveOrZero } from '@/lib/money/order-totals';
import { SPLIT_METHOD, type PaymentKind, type PaymentMethod } from '@/lib/money/payment-methods';
import type { OrderRow } from '@/services/order/ground/order-row';

export const PESAN_VOID_SHIFT_TUTUP =
  'Void hanya untuk transaksi dari shift yang masih berjalan. Pakai Refund.';
export const PESAN_VOID_SHIFT_LAIN =
  'Transaksi ini dari shift lain, sedangkan Anda sedang memegang shift sendiri. Pakai Refund supaya uangnya tercatat keluar dari laci Anda.';
export const PESAN_RETUR_SALDO =
  'Nota ini dibayar dengan saldo member. Retur lewat Kasir web supaya saldonya kembali ke member.';
export const PESAN_RETUR_SEBAGIAN_DP_SALDO =
  'Nota ini sebagian dibayar saldo member, jadi hanya bisa diretur penuh. Retur penuh mengembalikan bagian saldonya ke saldo member.';
export const PESAN_SUDAH_RETUR_SEBAGIAN =
  'Nota ini sudah diretur sebagian. Sisanya diretur per barang lewat Retur sebagian.';
export const PESAN_REFUND_TANPA_NILAI =
  'Nota ini bernilai Rp 0, jadi tidak ada uang untuk di-refund. Kembalikan barangnya lewat Retur Sebagian.';

type Money = Pick<OrderRow, 'total'> &
  Partial<Pick<OrderRow, 'deposit_amount' | 'tip_amount' | 'dp_saldo' | 'payment_method'>>;

/** What of the order was paid from the member's balance, and returns there. */
export function bagianSaldoNota(order: Money): number {
  // Capped at the total: a balance share of 60.000 on an order of 50.000 counts as 50.000.
  return Math.min(positiveOrZero(order.dp_saldo), positiveOrZero(order.total));
}

/** A void keeps the reservation's deposit: that was received by itself. */
export function uangKembaliVoid(order: Money): number {
  return amountDueWithTip(order);
}

export function nilaiRefundPenuh(order: Money): number {
  // With a total of 100.000, a tip of 5.000 and 30.000 from the balance, the guest gets 75.000.
  return order.total + positiveOrZero(order.tip_amount) - bagianSaldoNota(order);
}

/** The money that the guest gets in hand. */
export function uangDiserahkan(action: string, order: Money): number {
  // Any action other than 'void' is treated as a refund. A credit sale brought in no money at the
  // till, so voiding it hands over nothing.
  if (action === 'void') return order.payment_method === 'credit' ? 0 : uangKembaliVoid(order);
  return order.payment_method === 'credit' ? depositInHand(order) : nilaiRefundPenuh(order);
}

/** What of the order was paid beforehand, other than from the member's balance. */
export function depositInHand(order: Money): number {
  return Math.max(0, depositApplied(order) - bagianSaldoNota(order));
}

/**
 * A missing receivable counts as nothing paid, and the small margin keeps a rounding remainder
 * from passing for an instalment.
 */
export function bonSudahDicicil(paidAmount: number | null | undefined): boolean {
  return (paidAmount ?? 0) > 0.001;
}

/** Money that leaves the drawer must be recorded against an open shift. */
export function refundButuhShift(order: Pick<OrderRow, 'payment_method'>, shiftRequired: boolean): boolean {
  // A split payment may hold cash, so it needs a shift just as cash does.
  return shiftRequired || order.payment_method === 'cash' || order.payment_method === 'split';
}

/**
 * A split names no single kind of money to return, so it falls back to cash, as does a missing
 * method.
 */
export function metodeUangRetur(paymentMethod: PaymentMethod | null): PaymentKind {
  return !paymentMethod || paymentMethod === SPLIT_METHOD ? 'cash' : paymentMethod;
}

/** What of the money came in cash. */
export function bagianTunaiNota(money: MovedMoney['money']): number {
  return money.reduce((sum, { method, amount }) => sum + (method === 'cash' ? amount : 0), 0);
}

/**
 * The first reason that applies is returned; null means that none of these rules stands in the
 * way.
 */
export function refundRefusalReason(
  order: OrderRow,
  refundedInFull: boolean,
  receivable: { paid_amount: number } | null,
): string | null {
  if (order.status !== 'paid') return 'Hanya nota lunas yang bisa diretur.';
  if (refundedInFull) return 'Nota ini sudah diretur seluruhnya.';
  if (bagianSaldoNota(order) > 0) return PESAN_RETUR_SEBAGIAN_DP_SALDO;
  if (bonSudahDicicil(receivable?.paid_amount)) {
    return 'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum barangnya diretur.';
  }
  return null;
}
