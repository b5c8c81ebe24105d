/** "ready" comes from the central server and is treated like "open". A refunded order stays "paid". */
export type OrderStatus = 'open' | 'ready' | 'paid' | 'cancelled' | 'voided';

/** A cancelled line keeps its status and carries a flag of its own. */
export type OrderItemStatus = 'pending' | 'ready' | 'served';

/** Reservations are made beside the counter's own modes. */
export type OrderType = 'dine_in' | 'takeaway' | 'canvasser' | 'delivery' | 'reservation';

/** Bills that guests still have to pay: they keep a table busy, and stand among the open ones. */
export const OPEN_STATUSES = ['open', 'ready'] as const satisfies OrderStatus[];
/** In what the central server says of a bill, an unpaid one may also wait there. */
export const UNPAID_STATUSES: readonly string[] = [...OPEN_STATUSES, 'pending'];
