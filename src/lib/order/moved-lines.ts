import { tailFor, tailOf } from '@/lib/derived-id';
import { toMilli } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';

/** A line of a bill, as it is stored or as the server tells it. */
export interface Line {
  id?: unknown;
  quantity?: unknown;
  /** Only of what is weighed it matters where the line stands, and what was called off. */
  satuan?: unknown;
  order_id?: unknown;
  cancelled?: unknown;
  cancel_reason?: unknown;
}

/** Whether the line took portions of this one along to its bill. */
export const hasComeFrom = ({ id, order_id }: Line, origin: unknown) =>
  tailFor(textOf(origin), textOf(order_id)) === tailOf(textOf(id));

/** Whether the line holds what stayed on the bill when some of this one's portions were moved away. */
export const isRestOf = ({ id }: Line, origin: unknown) =>
  tailFor(textOf(origin), 'sisa') === tailOf(textOf(id));

export const milliOf = ({ quantity }: Line) => toMilli(Number(quantity));
