import { PAYMENT_KIND_ORDER } from '@/lib/money/payment-methods';
import { bacaSerentak } from '@/db/database';
import { paymentBreakdown, paymentRowsCte, type PaymentBreakdown } from '@/db/pembayaran-nota';
import type { Tables } from '@/db/rows';
import { readExpectedCash, SHIFT_ORDERS_SQL, SHIFT_PAID_SQL } from './drawer-cash';

type SalesFigures = Record<`sales_${(typeof PAYMENT_KIND_ORDER)[number]}`, number>;

export interface ShiftSummary extends SalesFigures {
  shift: Tables['shifts'];
  opening_cash: number;
  sales_total: number;
  rincian_metode: PaymentBreakdown[];
  cash_in_total: number;
  cash_out_total: number;
  tips_cash: number;
  tips_non_cash: number;
  deposit_terpakai: number;
  deposit_terpakai_nontunai: number;
  /** What the stored rows give now. */
  expected_cash_hitung_ulang: number;
  /** Frozen when the shift was closed. */
  expected_cash: number;
  transaction_count: number;
  void_count: number;
  refund_count: number;
  cash_mutations: Tables['cash_mutations'][];
}

export async function getShiftSummary(shiftId: string): Promise<ShiftSummary> {
  const ids = [shiftId, shiftId];
  const [[shift], kinds, breakdown, [tips], movements, [counts], fresh] = await bacaSerentak((read) =>
    Promise.all([
      read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
      read<{ metode: string | null; nilai: number; dp: number }>(
        `${paymentRowsCte(SHIFT_PAID_SQL)}
         SELECT metode, SUM(nilai) AS nilai, SUM(dp) AS dp FROM bn_bayar GROUP BY metode`,
        ids,
      ),
      paymentBreakdown(SHIFT_PAID_SQL, ids, read),
      read<{ tunai: number; lain: number }>(
        `SELECT COALESCE(SUM(CASE WHEN payment_method = 'cash' THEN tip_amount END), 0) AS tunai,
           COALESCE(SUM(CASE WHEN payment_method IS NOT 'cash' THEN tip_amount END), 0) AS lain
         FROM orders WHERE ${SHIFT_PAID_SQL}`,
        ids,
      ),
      read<Tables['cash_mutations']>(
        'SELECT * FROM cash_mutations WHERE shift_id = ? ORDER BY created_at DESC',
        [shiftId],
      ),
      read<{ lunas: number; void: number; retur: number }>(
        `SELECT COALESCE(SUM(status = 'paid'), 0) AS lunas,
           COALESCE(SUM(status IN ('voided', 'void')), 0) AS void,
           (SELECT COUNT(*) FROM refunds WHERE shift_id = ?) AS retur
         FROM orders WHERE ${SHIFT_ORDERS_SQL}`,
        [shiftId, ...ids],
      ),
      readExpectedCash(shiftId, read),
    ]),
  );
  if (!shift) throw new Error('Shift tidak ditemukan.');
  const salesOf = (kind: string) => kinds.find(({ metode }) => metode === kind)?.nilai ?? 0;
  const sales = Object.fromEntries(
    PAYMENT_KIND_ORDER.map((kind) => [`sales_${kind}`, salesOf(kind)]),
  ) as SalesFigures;
  const moved = (type: string) =>
    movements.filter((row) => row.type === type).reduce((sum, { amount }) => sum + amount, 0);
  const deposit = (isCash: boolean) =>
    kinds
      .filter(({ metode }) => metode && (metode === 'cash') === isCash)
      .reduce((sum, { dp }) => sum + dp, 0);

  const isFrozen = shift.status === 'closed' && shift.closing_cash_expected !== null;
  return {
    shift,
    opening_cash: shift.opening_cash,
    ...sales,
    sales_total: Object.values(sales).reduce((sum, value) => sum + value, 0),
    rincian_metode: breakdown,
    cash_in_total: moved('cash_in'),
    cash_out_total: moved('cash_out'),
    tips_cash: tips?.tunai ?? 0,
    tips_non_cash: tips?.lain ?? 0,
    deposit_terpakai: deposit(true),
    deposit_terpakai_nontunai: deposit(false),
    expected_cash_hitung_ulang: fresh,
    expected_cash: isFrozen ? (shift.closing_cash_expected ?? fresh) : fresh,
    transaction_count: counts?.lunas ?? 0,
    void_count: counts?.void ?? 0,
    refund_count: counts?.retur ?? 0,
    cash_mutations: movements,
  };
}
