/** "ready" comes from the central server and is treated like "open". A refunded order stays "paid". */
export type OrderStatus = 'open' | 'ready' | 'paid' | 'cancelled' | 'voided';

/** A cancelled line keeps its status and carries a flag of its own. */
export type OrderItemStatus = 'pending' | 'ready' | 'served';

/** Reservations are made beside the counter's own modes. */
export type OrderType = 'dine_in' | 'takeaway' | 'canvasser' | 'delivery' | 'reservation';
