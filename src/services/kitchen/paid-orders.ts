import { serverNowIso } from '@/lib/server-clock';

/** How long the kitchen still sees an order that is paid. */
export const KITCHEN_PAID_WINDOW_HOURS = 24;
const WINDOW_MS = KITCHEN_PAID_WINDOW_HOURS * 60 * 60_000;

/** As `?2` for the condition below. Of two clocks that disagree, the slower one hides nobody's dishes. */
export const paidSince = () =>
  new Date(Math.min(Date.now(), Date.parse(serverNowIso())) - WINDOW_MS).toISOString();

/**
 * Whether the order `o` is paid and was made since `?2`. The clock of the tablet that took it may have been a day slow:
 * when its first dish went to the kitchen was noted by the server's. Times are written in several ways, which an index
 * can tell apart only by their day.
 */
export const IS_PAID_SINCE_SQL = `(+o.status = 'paid' AND o.refunded_at IS NULL AND o.created_at >= date(?2, '-1 day')
  AND (datetime(o.created_at) >= datetime(?2) OR (o.updated_at >= ?2 AND COALESCE(o.asal_pusat, 0) = 0
    AND datetime((SELECT MIN(created_at) FROM order_items WHERE order_id = o.id)) >= datetime(?2))))`;
