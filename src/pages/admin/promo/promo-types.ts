/*
 * Holds the promotion types with their labels, and finds the label of a type.
 */
import type { PromotionType } from '@/lib/order/promotion-type';

export const PROMO_TYPES = [
  { value: 'discount_item', label: 'Diskon Item' },
  { value: 'discount_order', label: 'Diskon Order' },
  { value: 'buy_x_get_y', label: 'Beli X Dapat Y' },
  { value: 'time_promo', label: 'Promo Waktu (Happy Hour)' },
  { value: 'voucher', label: 'Voucher (kode)' },
] as const satisfies readonly { value: PromotionType; label: string }[];

/**
 * An unknown type is shown as it is, and null becomes an empty string.
 */
export function promoTypeLabel(type: string | null): string {
  return PROMO_TYPES.find(({ value }) => value === type)?.label ?? type ?? '';
}
