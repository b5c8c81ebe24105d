import type { OrderTotals } from '@/lib/money/order-totals';

export function totalsColumns(totals: OrderTotals) {
  return {
    subtotal: totals.subtotal,
    discount_amount: totals.discountAmount,
    service_charge_amount: totals.serviceChargeAmount,
    tax_amount: totals.taxAmount,
    rounding_amount: totals.roundingAmount,
    total: totals.total,
  };
}

/** What a bill comes to, and of what. */
export const AMOUNTS = [
  'subtotal',
  'discount_amount',
  'loyalty_discount_amount',
  'delivery_fee',
  'service_charge_amount',
  'tax_amount',
  'rounding_amount',
  'total',
] as const;

/** Of a bill whose dishes stand on others: else it would count as called off, and its sum as lost. */
export const NO_AMOUNTS = Object.fromEntries(AMOUNTS.map((column) => [column, 0]));
