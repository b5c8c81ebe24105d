import type { OrderMoney } from '@/lib/money/order-totals';

/** Why the bill can't be shared between guests, and why it can't be paid in several ways; empty when it can. */
export function splitBlocks(bill: {
  money: OrderMoney;
  toPay: number;
  isLocked: boolean;
  /** A delivery partner brings the order, and the money. */
  isPartnered: boolean;
  /** How many ways to pay a part the outlet accepts. */
  ways: number;
}): { share: string; mix: string } {
  const share = shareBlock(bill);
  const mix = bill.ways < 2 ? 'Butuh paling sedikit dua cara bayar aktif di outlet.' : '';
  return { share, mix: share || mix };
}

function shareBlock({
  money,
  toPay,
  isLocked,
  isPartnered,
  ways,
}: Parameters<typeof splitBlocks>[0]): string {
  if (isLocked || (money.deposit_amount ?? 0) > 0) return 'Bill dengan DP tidak bisa dibagi.';
  if ((money.tip_amount ?? 0) > 0) return 'Kosongkan tip dulu. Bayar campuran tanpa tip.';
  if (isPartnered) return 'Pesanan mitra antar dibayar lewat aplikasinya.';
  if (ways === 0) return 'Aktifkan tunai, QRIS, EDC atau transfer di outlet.';
  return toPay < 2 ? 'Tagihan terlalu kecil untuk dibagi.' : '';
}
