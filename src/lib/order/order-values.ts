/**
 * "ready" comes from the central server and is treated like "open". An order refunded here stays "paid"; the server may
 * say "refunded".
 */
export type OrderStatus = 'open' | 'ready' | 'paid' | 'cancelled' | 'voided' | 'refunded';

/** A cancelled line keeps its status and carries a flag of its own. */
export type OrderItemStatus = 'pending' | 'ready' | 'served';

/** Reservations are made beside the counter's own modes. */
export type OrderType = 'dine_in' | 'takeaway' | 'canvasser' | 'delivery' | 'reservation';

/** Bills that guests still have to pay: they keep a table busy, and stand among the open ones. */
export const OPEN_STATUSES = ['open', 'ready'] as const satisfies OrderStatus[];
/** In what the central server says of a bill, an unpaid one may also wait there. */
export const UNPAID_STATUSES: readonly string[] = [...OPEN_STATUSES, 'pending'];

interface OrderFate {
  status?: OrderStatus | null;
  refunded_at?: string | null;
}

export function isRefunded({ status, refunded_at }: OrderFate): boolean {
  return Boolean(refunded_at) || status === 'refunded';
}

/** Called off or undone: its money counts no longer, and nothing of it is to be made any more. */
export function isUndone(order: OrderFate): boolean {
  return order.status === 'cancelled' || order.status === 'voided' || isRefunded(order);
}
