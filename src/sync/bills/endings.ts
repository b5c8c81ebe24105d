import type { Query } from '@/db/database';
import { GAME_TABLE_SQL } from '@/db/order-status';
import { mergedInto } from '@/lib/order/move-reasons';
import { shortOrderNumber } from '@/lib/order/order-number';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';

/** Where the guests sit whose bills have taken others in, or who they are, by the bills' numbers. */
export type Receivers = ReadonlyMap<string, string | null>;

export async function readReceivers(read: Query, ended: readonly PulledRow[]): Promise<Receivers> {
  const numbers = new Set(ended.flatMap(({ void_reason }) => mergedInto(textOf(void_reason)) ?? []));
  if (numbers.size === 0) return new Map();
  const rows = await read<{ number: string; place: string | null }>(
    `SELECT o.local_order_number AS number,
       COALESCE(${GAME_TABLE_SQL}, 'Meja ' || meja.table_number, o.customer_name) AS place
     FROM json_each(?) CROSS JOIN orders AS o ON o.local_order_number = value
     LEFT JOIN dining_tables AS meja ON meja.id = o.table_id`,
    [JSON.stringify([...numbers])],
  );
  return new Map(rows.map(({ number, place }) => [number, place]));
}

/** What has become of the bill, as people say it; none where it was paid. */
export function endingOf({ status, void_reason }: PulledRow, receivers: Receivers): string | undefined {
  if (status !== 'cancelled') return undefined;
  const number = mergedInto(textOf(void_reason));
  if (number === null) return 'dibatalkan';
  const place = receivers.get(number);
  return `digabung ke nota ${shortOrderNumber(number)}${place ? ` (${place})` : ''}`;
}
