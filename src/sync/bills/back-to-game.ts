import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { updateRow } from '@/db/statements';
import { splitNote } from '@/lib/order/bill-notes';
import { textOf } from '@/lib/parse-object';
import { timeAfter } from '@/sync/ground/own-changes';
import type { PulledTables } from '@/sync/ground/statement';

const NOTE = splitNote('');

/**
 * What came too late for a payment, the server may give a bill of its own that says nothing of the game. It is still one
 * of these players: the end of their game asks for it.
 */
export async function backToGameStatements({ orders = [] }: PulledTables): Promise<BatchStatement[]> {
  const apart = orders.filter(
    ({ notes, asal_pusat, arena_sesi_id }) => textOf(notes).startsWith(NOTE) && asal_pusat && !arena_sesi_id,
  );
  if (apart.length === 0) return [];
  const found = await query<Record<'id' | 'updated_at' | 'arena_sesi_id' | 'arena_meja', string>>(
    `SELECT o.id, o.updated_at, asal.arena_sesi_id, asal.arena_meja
     FROM json_each(?) AS dicari CROSS JOIN orders AS o ON o.id = dicari.value
     JOIN orders AS asal ON asal.local_order_number = substr(o.notes, ?)
     WHERE o.${UNPAID_STATUS_SQL} AND COALESCE(o.arena_sesi_id, '') = '' AND asal.arena_sesi_id <> ''`,
    [JSON.stringify(apart.map(({ id }) => id)), NOTE.length + 1],
  );
  return found.map(({ id, updated_at, ...game }) =>
    updateRow('orders', id, { ...game, updated_at: timeAfter({}, { updated_at }) }),
  );
}
