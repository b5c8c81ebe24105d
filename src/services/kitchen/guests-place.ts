import { SERVED_AT_SQL } from '@/db/order-status';
import { mergeReason } from '@/lib/order/move-reasons';

/** Whether the text is made of these words and the order's number, in a form that finds the order by its index. */
export const namesOrderSql = (text: string, words: string, order: string) =>
  `${text} LIKE '${words}%' AND ${order}.local_order_number = SUBSTR(${text}, ${words.length + 1})`;

/** Orders that have joined another one, as `asal`; `o` is the one where their guests sit now. */
export const TAKEN_SQL = `orders AS asal JOIN orders AS o ON o.outlet_id IS asal.outlet_id
  AND asal.status = 'cancelled' AND ${namesOrderSql('asal.void_reason', mergeReason(''), 'o')}`;

/** Where the guests of an order sit, also if it has joined another one. */
export const guestsAtSql = (orderId: 'order_id' | '?1') => `COALESCE(
  (SELECT ${SERVED_AT_SQL} FROM ${TAKEN_SQL} WHERE asal.id = ${orderId}),
  (SELECT ${SERVED_AT_SQL} FROM orders AS o WHERE o.id = ${orderId}), '')`;
