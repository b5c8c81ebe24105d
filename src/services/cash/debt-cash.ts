/*
 * Describes a payment on a debt and refuses an amount that isn't above zero or exceeds what is
 * still owed.
 */
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';

export interface DebtPaymentInput {
  /** The payer's own open shift. */
  shiftId: string | null;
  amount: number;
  method: DebtPaymentMethod;
  notes: string | null;
  userId: string;
}

export function assertPayable(amount: number, outstanding: number, debt: 'piutang' | 'hutang'): void {
  if (!(amount > 0)) throw new Error('Nominal pembayaran harus lebih dari nol.');
  // The margin forgives tiny fractions in the balance: 10,000 passes against 9,999.9995 but not
  // against 9,999.
  if (amount > outstanding + 0.001) {
    throw new Error(`Pembayaran melebihi sisa ${debt} (sisa: ${Math.round(outstanding)}).`);
  }
}
