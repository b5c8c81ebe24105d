import { UNPAID_STATUSES } from '@/lib/order/order-values';
import { statusList } from './order-status';

/** Whose drawer the row of `orders` belongs to: this tablet's shift, another's, else who took the order. */
export const ORDER_SHIFT_OWNER_SQL = `COALESCE(
  (SELECT user_id FROM shifts WHERE id = COALESCE(orders.shift_id, orders.shift_id_asal)),
  (SELECT user_id FROM laci_terbuka_pusat WHERE id = COALESCE(orders.shift_id, orders.shift_id_asal)),
  orders.user_id)`;

/** What a cashier still sees where the outlet keeps each history apart; takes the user's id. */
export const HISTORY_OWN_SHIFT_SQL = `(orders.status IN ${statusList(UNPAID_STATUSES)} OR ${ORDER_SHIFT_OWNER_SQL} = ?)`;
