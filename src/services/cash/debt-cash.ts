import type { Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import { readExpectedCash } from './drawer-cash';

export interface DebtPaymentInput {
  /** The payer's own open shift. */
  shiftId: string | null;
  amount: number;
  method: DebtPaymentMethod;
  notes: string | null;
  userId: string;
}

export type CashShiftFacts = Awaited<ReturnType<typeof readCashShift>>;

export async function readCashShift(read: Query, shiftId: string | null, outletId: string) {
  const [[shift], [anyOpen], expected] = await Promise.all([
    read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    read(`SELECT 1 FROM shifts WHERE outlet_id = ? AND status = 'open' LIMIT 1`, [outletId]),
    readExpectedCash(shiftId, read),
  ]);
  return { shift, isAnyOpen: anyOpen !== undefined, expected };
}

/** Cash for or from a debt goes through the payer's own drawer, while there is any open. */
export function assertCashShift(
  { shift, isAnyOpen }: CashShiftFacts,
  shiftId: string | null,
  outletId: string,
): void {
  if (!shiftId) {
    if (!isAnyOpen) return;
    throw new Error('Ada shift aktif. Pembayaran tunai wajib dicatat ke shift tersebut agar kas laci cocok.');
  }
  if (shift?.status !== 'open' || shift.outlet_id !== outletId) {
    throw new Error('Mutasi tunai hanya dapat dicatat ke shift aktif pada outlet yang sama.');
  }
}

export function assertPayable(amount: number, outstanding: number, debt: 'piutang' | 'hutang'): void {
  if (!(amount > 0)) throw new Error('Nominal pembayaran harus lebih dari nol.');
  if (amount > outstanding + 0.001) {
    throw new Error(`Pembayaran melebihi sisa ${debt} (sisa: ${Math.round(outstanding)}).`);
  }
}
