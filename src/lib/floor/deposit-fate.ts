/*
 * Words the consequence of a decision about a deposit: kept as income, paid from the drawer, or
 * sent from an account. An undecided fate gives an empty text.
 */
import { formatRupiah } from '@/lib/money/money';
import { DP_PAYMENT_METHODS, type DepositFate } from './reservation';

/** What deciding so does with the guest's money. */
export function depositFateText(fate: DepositFate | null, method: string | null, amount: number): string {
  const money = formatRupiah(amount);
  if (fate === 'hangus') return `${money} tidak dikembalikan dan dicatat sebagai pendapatan DP hangus.`;
  if (fate !== 'dikembalikan') return '';
  if (method === 'cash') {
    return `${money} keluar dari laci yang sedang buka. Shift di outlet ini harus terbuka.`;
  }
  // A method that the list doesn't know still gets a sentence, with a general word for the
  // account.
  const account = DP_PAYMENT_METHODS.find(({ value }) => value === method)?.label ?? 'penerimanya';
  return `${money} dicatat keluar dari akun ${account}. Kirim uangnya ke pelanggan di luar aplikasi.`;
}
