import type { OrderType } from './order-values';
import { ORDER_MODES, parseOrderModes, type OrderMode } from '@/lib/shell/business-types';

export const CASHIER_ORDER_MODES: readonly OrderMode[] = ORDER_MODES.map(({ mode }) => mode);

const ORDER_TYPE_LABELS: Readonly<Record<OrderType, string>> = {
  dine_in: 'Dine In',
  takeaway: 'Takeaway',
  canvasser: 'Canvasser',
  delivery: 'Delivery',
  reservation: 'Reservasi',
};

const ORDER_ACTION_LABELS: Readonly<Record<string, string>> = {
  create_open: 'Pesanan disimpan',
  create_paid: 'Transaksi dibayar',
  promote_to_paid: 'Pesanan dibayar',
  bayar_walau_selesai_di_pusat: 'Dibayar walau sudah selesai di pusat',
  bayar_walau_tamu_bayar_hp: 'Dibayar walau tamu sedang membayar dari HP',
  bayar_tanpa_barang_pusat: 'Dibayar tanpa barang baru dari pusat',
  price_level: 'Level harga diganti',
  order_split: 'Pesanan dipisah',
  order_merge: 'Pesanan digabung',
  order_move_table: 'Pindah meja',
  bill_ke_arena: 'Bill kafe dimasukkan ke bill Arena',
  item_cancel: 'Barang dibatalkan',
  delivery_assign: 'Pengantar ditetapkan',
  cancel: 'Pesanan dibatalkan',
  void: 'Void',
  refund: 'Refund',
  refund_partial: 'Retur sebagian',
  order_reprint: 'Struk dicetak ulang',
  kot_reprint: 'Pesanan dapur dicetak ulang',
  label_reprint: 'Label kemasan dicetak ulang',
  bill_print: 'Tagihan dicetak',
  struk_dikirim: 'Struk dikirim',
  struk_dikirim_ulang: 'Struk dikirim ulang',
  receivable_create: 'Bon dibuat',
  receivable_payment: 'Pembayaran bon',
};

export function orderTypeLabel(type: string): string {
  return ORDER_TYPE_LABELS[type as OrderType] ?? type;
}

export function orderActionLabel(action: string): string {
  return ORDER_ACTION_LABELS[action] ?? action.replaceAll('_', ' ');
}

/** The modes that the outlet sells in: all of them until it has chosen. */
export function activeOrderModes(setting: string | null | undefined): OrderMode[] {
  return parseOrderModes(setting, CASHIER_ORDER_MODES);
}

const CASH_STEPS = [10_000, 20_000, 50_000, 100_000];

/** What a guest is likely to hand over: the next round amounts above the bill. */
export function quickCashAmounts(amount: number): number[] {
  if (amount <= 0) return [];
  const rounds = CASH_STEPS.map((step) => (Math.floor(amount / step) + 1) * step);
  return [...new Set(rounds)].toSorted((a, b) => a - b).slice(0, 4);
}
