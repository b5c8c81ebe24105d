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
