import { amountDue, positiveOrZero, type OrderMoney } from '@/lib/money/order-totals';

/** Why a member's balance can't pay the bill, or nothing. */
export function balanceBlock(money: OrderMoney, isSaved: boolean): string {
  if (!isSaved) {
    return 'Saldo member hanya untuk nota yang sudah tersimpan. Simpan pesanannya dulu, lalu buka lagi dari antrean.';
  }
  if (positiveOrZero(money.tip_amount) > 0) {
    return 'Tip tidak bisa dibayar dengan saldo member. Kosongkan tipnya.';
  }
  return amountDue(money) > 0 ? '' : 'Tidak ada sisa tagihan untuk dibayar dengan saldo.';
}
