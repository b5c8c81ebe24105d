import { getFirst, query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { isOfOwnPayment } from '@/db/refused-rows';
import { readSetting } from '@/db/settings';
import type { MovedMoney } from '@/lib/committed';
import { amountDueWithTip, depositApplied, positive } from '@/lib/money/order-totals';
import { SPLIT_METHOD, type PaymentKind, type PaymentMethod } from '@/lib/money/payment-methods';
import { toMilli } from '@/lib/money/quantity';
import { COUNTED_DEPOSIT_SQL } from '@/services/order/ground/deposit';
import type { OrderRow } from '@/services/order/ground/order-row';
import type { SaleFacts } from '@/services/order/ground/sale-facts';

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

/** Such a bill is paid as it stands: with fewer dishes it may cost less than was paid before. */
export function hasDeposit({
  reservation_id,
  deposit_amount,
}: Pick<OrderRow, 'reservation_id' | 'deposit_amount'>): boolean {
  return Boolean(reservation_id) || (deposit_amount ?? 0) > 0;
}

export async function findOpenOrderForTable(
  tableId: string,
): Promise<{ orderId: string; localOrderNumber: string } | null> {
  return getFirst(
    `SELECT id AS orderId, local_order_number AS localOrderNumber FROM orders
     WHERE table_id = ? AND ${UNPAID_STATUS_SQL} ORDER BY created_at DESC LIMIT 1`,
    [tableId],
  );
}

/** What of the order was paid from the member's balance, and returns there. */
export function bagianSaldoNota(order: Money): number {
  return Math.min(positive(order.dp_saldo), positive(order.total));
}

/** A void keeps the reservation's deposit: that was received by itself. */
export function uangKembaliVoid(order: Money): number {
  return amountDueWithTip(order);
}

export function nilaiRefundPenuh(order: Money): number {
  return (order.total ?? 0) + positive(order.tip_amount) - bagianSaldoNota(order);
}

/** The money that the guest gets in hand. */
export function uangDiserahkan(action: string, order: Money): number {
  if (action === 'void') return order.payment_method === 'credit' ? 0 : uangKembaliVoid(order);
  return order.payment_method === 'credit' ? depositInHand(order) : nilaiRefundPenuh(order);
}

/** What of the order was paid beforehand, other than from the member's balance. */
export function depositInHand(order: Money): number {
  return Math.max(0, depositApplied(order) - bagianSaldoNota(order));
}

export function bonSudahDicicil(paidAmount: number | null | undefined): boolean {
  return (paidAmount ?? 0) > 0.001;
}

export async function cicilanBon(orderId: string): Promise<number> {
  const row = await getFirst<{ paid: number | null }>(
    'SELECT paid_amount AS paid FROM receivables WHERE order_id = ?',
    [orderId],
  );
  return row?.paid ?? 0;
}

export async function shiftWajib(): Promise<boolean> {
  return isShiftRequired(await readSetting('shift_required'));
}

export function isShiftRequired(setting: string | null | undefined): boolean {
  return (setting ?? '1') === '1';
}

/** Money that leaves the drawer must be recorded against an open shift. */
export function refundButuhShift(order: Pick<OrderRow, 'payment_method'>, shiftRequired: boolean): boolean {
  return shiftRequired || order.payment_method === 'cash' || order.payment_method === 'split';
}

export function metodeUangRetur(paymentMethod: PaymentMethod | null): PaymentKind {
  return !paymentMethod || paymentMethod === SPLIT_METHOD ? 'cash' : paymentMethod;
}

/** What of the money came in cash. */
export function bagianTunaiNota(money: MovedMoney['money']): number {
  return money.reduce((sum, { method, amount }) => sum + (method === 'cash' ? amount : 0), 0);
}

export async function shiftNotaTerbuka(shiftId: string | null): Promise<boolean> {
  const open = await getFirst("SELECT 1 FROM shifts WHERE id = ? AND status = 'open'", [shiftId]);
  return open !== null;
}

export async function kasirShift(shiftId: string | null): Promise<string | null> {
  const row = await getFirst<{ name: string }>(
    'SELECT users.name FROM shifts JOIN users ON users.id = shifts.user_id WHERE shifts.id = ?',
    [shiftId],
  );
  return row?.name ?? null;
}

/** The shift under which money is received or returned; none only where shifts aren't required. */
export function resolvePaymentShift(
  { settings, shift }: Pick<SaleFacts, 'settings' | 'shift'>,
  shiftId: string | null,
  outletId: string | null,
  purpose: 'pembayaran' | 'refund' = 'pembayaran',
): string | null {
  const verb = purpose === 'refund' ? 'melakukan refund' : 'menerima pembayaran';
  if (!shiftId) {
    if (isShiftRequired(settings.shift_required)) {
      throw new Error(`Shift aktif tidak ditemukan. Buka shift dulu sebelum ${verb}.`);
    }
    return null;
  }
  if (!shift) throw new Error('Shift pembayaran tidak ditemukan.');
  if (shift.status !== 'open') throw new Error(`Shift sudah ditutup. Buka shift baru sebelum ${verb}.`);
  if (shift.outlet_id !== outletId) {
    throw new Error('Shift aktif milik outlet lain. Pindah outlet dulu atau buka shift di outlet ini.');
  }
  return shift.id;
}

export async function barangSudahDiretur(orderId: string): Promise<Map<string, number>> {
  const rows = await query<{ id: string; quantity: number }>(
    `SELECT retur.order_item_id AS id, SUM(retur.quantity) AS quantity FROM refund_items AS retur
     JOIN order_items AS oi ON oi.id = retur.order_item_id JOIN refunds ON refunds.id = retur.refund_id
     WHERE oi.order_id = ? AND ${isOfOwnPayment('refunds')} GROUP BY retur.order_item_id`,
    [orderId],
  );
  return new Map(rows.map(({ id, quantity }) => [id, quantity]));
}

export function refundRefusalReason(
  order: OrderRow,
  refundedInFull: boolean,
  receivable: { paid_amount: number | null } | null,
): string | null {
  if (order.status !== 'paid') return 'Hanya nota lunas yang bisa diretur.';
  if (refundedInFull) return 'Nota ini sudah diretur seluruhnya.';
  if (bagianSaldoNota(order) > 0) return PESAN_RETUR_SEBAGIAN_DP_SALDO;
  if (bonSudahDicicil(receivable?.paid_amount)) {
    return 'Bon ini sudah memiliki pembayaran. Reversal pembayaran piutang diperlukan sebelum barangnya diretur.';
  }
  return null;
}

/** What was paid of the order beforehand, and how much of it from the member's balance. */
export async function readOrderDeposit(
  orderId: string,
): Promise<{ dp: number; dpSaldo: number; /** Counted before, and gone elsewhere since. */ hilang: number }> {
  const order = await getFirst<Pick<OrderRow, 'deposit_amount' | 'dp_saldo'> & { stored: number | null }>(
    `SELECT dp_saldo, deposit_amount AS stored, CASE WHEN ${UNPAID_STATUS_SQL} THEN ${COUNTED_DEPOSIT_SQL} ELSE deposit_amount END AS deposit_amount
     FROM orders AS o WHERE id = ?`,
    [orderId],
  );
  const dp = positive(order?.deposit_amount);
  return { dp, dpSaldo: positive(order?.dp_saldo), hilang: positive(positive(order?.stored) - dp) };
}

export interface ReturnLine {
  order_item_id: string;
  quantity: number;
}

export function returnLinesFromQuantities(
  quantities: ReadonlyMap<string, number>,
  unitOf: (orderItemId: string) => string | null,
): ReturnLine[] {
  const lines: ReturnLine[] = [];
  for (const [order_item_id, typed] of quantities) {
    if (!Number.isFinite(typed)) continue;
    const quantity = unitOf(order_item_id) ? toMilli(typed) / 1000 : Math.floor(typed);
    if (quantity > 0) lines.push({ order_item_id, quantity });
  }
  return lines;
}
