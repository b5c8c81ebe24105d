import { type PaymentMethod, paymentMethodLabel } from '@/lib/money/payment-methods';
import { formatRupiah } from './money';

export type OrderAction = 'cancel' | 'void' | 'refund';

export interface RefundedMoney {
  payment_method: PaymentMethod | null;
  /** What the guest gets in hand. */
  handedOver: number;
  deposit: number;
  /** Returns to the member's balance by itself. */
  balancePart: number;
  parts: readonly { metode: string; jumlah: number }[];
  /** The delivery partner whose app has the money. */
  paidInApp?: string | null;
}

/** How the money goes back, told to the cashier before it does. */
export function refundMoneyInstruction(action: OrderAction, of: RefundedMoney): string | null {
  if (action === 'cancel') return null;
  const { payment_method: method, handedOver, deposit, balancePart } = of;
  if (method === 'credit' && handedOver > 0) {
    return `Bonnya dihapus. Serahkan DP ${formatRupiah(handedOver)} dari laci ke tamu.`;
  }
  if (method === 'credit') {
    return deposit > 0
      ? `Sisa bon belum dibayar, jadi tidak ada uang keluar dari laci. DP ${formatRupiah(deposit)} yang sudah diterima tidak dikembalikan di sini.`
      : 'Nota bon ini belum menerima uang. Bonnya dihapus tanpa uang keluar.';
  }
  const suffix = suffixOf(action, deposit, balancePart);
  const amount = formatRupiah(handedOver);
  if (handedOver <= 0) return `Tidak ada uang yang dikembalikan untuk nota ini.${suffix}`;
  if (method === 'split') return splitInstruction(action, amount, of.parts);
  if (method === 'cash') return `Serahkan ${amount} dari laci ke tamu.${suffix}`;
  if (method === 'saldo') {
    return `Saldo ${amount} kembali otomatis ke member. Jangan dikembalikan lagi.${suffix}`;
  }
  if (of.paidInApp) return inApp(amount, of.paidInApp);
  return method
    ? `Kembalikan ${amount} ke tamu lewat ${paymentMethodLabel(method)} secara manual.${suffix}`
    : `Kembalikan ${amount} ke tamu.${suffix}`;
}

/** The same for goods that come back while the rest of the sale stands. */
export function refundHandoverText(
  method: string | null,
  value: number,
  cash: number,
  paidInApp?: string | null,
): string {
  const amount = formatRupiah(value);
  if (method === 'credit' && cash > 0) {
    const debt = value > cash ? `Tagihan bonnya turun ${formatRupiah(value - cash)}. ` : '';
    return `${debt}Serahkan ${formatRupiah(cash)} dari DP-nya ke tamu.`;
  }
  if (method === 'credit') {
    return `Nota bon ini belum menerima uang. Tagihan bonnya turun ${amount} tanpa uang keluar dari laci.`;
  }
  if (value <= 0) return 'Tidak ada uang yang dikembalikan untuk barang ini.';
  if (!method || method === 'cash') return `Serahkan ${amount} dari laci ke tamu.`;
  if (paidInApp) return inApp(amount, paidInApp);
  return method === 'split'
    ? `Nota ini dibayar campuran. Uangnya kembali tunai: serahkan ${amount} dari laci ke tamu.`
    : `Kembalikan ${amount} ke tamu lewat ${paymentMethodLabel(method)} secara manual.`;
}

/** Whoever hands it out here pays for the partner. */
const inApp = (amount: string, partner: string) =>
  `${amount} dibayar di aplikasi ${partner}, bukan di sini. Bila harus kembali ke tamu, ${partner} yang mengembalikannya.`;

function suffixOf(action: OrderAction, deposit: number, balancePart: number): string {
  if (balancePart > 0) {
    return ` ${formatRupiah(balancePart)} yang dibayar saldo member kembali otomatis ke saldonya.`;
  }
  if (action === 'void' && deposit > 0) {
    return ` DP ${formatRupiah(deposit)} tidak ikut karena diterima terpisah.`;
  }
  return '';
}

function splitInstruction(action: OrderAction, amount: string, parts: RefundedMoney['parts']): string {
  if (action === 'refund') {
    return `Nota ini dibayar campuran. Uangnya kembali tunai: serahkan ${amount} dari laci ke tamu.`;
  }
  const cash = parts.filter(({ metode }) => metode === 'cash').reduce((sum, { jumlah }) => sum + jumlah, 0);
  const others = parts
    .filter(({ metode }) => metode !== 'cash')
    .map(({ metode, jumlah }) => `${formatRupiah(jumlah)} lewat ${paymentMethodLabel(metode)}`);
  const told = [
    cash > 0 ? `Serahkan ${formatRupiah(cash)} tunai dari laci ke tamu.` : '',
    others.length > 0 ? `Kembalikan ${others.join(' dan ')} secara manual.` : '',
  ].filter(Boolean);
  return told.join(' ') || `Kembalikan ${amount} ke tamu.`;
}
