import { isRefunded, type OrderStatus } from '@/lib/order/order-values';
import { orderTypeLabel } from '@/lib/order/kasir';
import { namaPembeli } from '@/lib/people/buyer-name';
import type { ListedOrder } from '@/services/order/lists/order-history';

const STATUS_LABELS: Readonly<Record<OrderStatus, string>> = {
  open: 'Belum dibayar',
  ready: 'Siap diantar',
  paid: 'Lunas',
  cancelled: 'Dibatalkan',
  voided: 'Void',
  refunded: 'Refund',
};

export function orderStatusLabel(
  order: Pick<ListedOrder, 'status' | 'refunded_at' | 'partial_refund_count' | 'is_owed'>,
): string {
  if (isRefunded(order)) return STATUS_LABELS.refunded;
  if (order.status === 'paid') {
    const paid = order.is_owed ? 'Bon' : STATUS_LABELS.paid;
    return order.partial_refund_count > 0 ? `${paid}, diretur sebagian` : paid;
  }
  return (order.status && STATUS_LABELS[order.status]) ?? order.status ?? '';
}

/** How it was served, and at which table. */
export function orderPlaceLabel({
  order_type: type,
  table_number: table,
}: Pick<ListedOrder, 'order_type' | 'table_number'>): string {
  return type === 'dine_in' && table ? `${orderTypeLabel(type)}, meja ${table}` : orderTypeLabel(type);
}

/** Whose bill it is: the guest bill's code, the arena table, the buyer. */
export function orderBillLabel(
  order: Pick<ListedOrder, 'tagihan_kode' | 'arena_sesi_id' | 'arena_meja' | 'customer_name'>,
): string {
  const { tagihan_kode: code, arena_sesi_id: session, arena_meja: table, customer_name: name } = order;
  return [
    code && `T-${code}`,
    session && ['Arena', table].filter(Boolean).join(' '),
    code || session ? namaPembeli(name, table) : name,
  ]
    .filter(Boolean)
    .join(' · ');
}
