import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { HELD_HERE_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { recordOf, textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { askServer } from '@/services/central/ask-server';
import { recordRowRejection } from './refusals';

const NEW = (row: string) =>
  `${row}.is_active = 1 AND ${row}.synced_at IS NULL AND COALESCE(${row}.is_dirty, 0) <> -1`;

/** Offers the server the rooms and tables that were made here. One that it refuses isn't offered again. */
export async function pushRoomsAndTables(outletId: string): Promise<void> {
  const rooms = await query<Tables['dining_rooms']>(
    `SELECT id, name, sort_order FROM dining_rooms AS ruang WHERE outlet_id = ? AND ${NEW('ruang')}`,
    [outletId],
  );
  const tables = await query<Tables['dining_tables']>(
    `SELECT id, room_id, table_number, capacity FROM dining_tables AS meja
     WHERE room_id IN (SELECT id FROM dining_rooms WHERE outlet_id = ?) AND ${NEW('meja')}`,
    [outletId],
  );
  if (rooms.length + tables.length === 0) return;
  const answer = await askServer({
    method: 'POST',
    path: '/api/v1/mobile/sync/meja-tablet',
    body: { ruang: rooms, meja: tables },
    limitMs: 15_000,
    lane: 'meja-tablet',
  });
  if (answer.kind !== 'done') return;
  const { diterima, sudah_ada, ditolak } = recordOf(answer.data);
  const tableOf = (id: unknown) => (rooms.some((room) => room.id === id) ? 'dining_rooms' : 'dining_tables');
  const known = [...listOf(diterima), ...listOf(sudah_ada)];
  await runBatch([
    ...known.map((id): BatchStatement => ({
      statement: `UPDATE ${tableOf(id)} SET synced_at = ? WHERE id = ?`,
      values: [nowIso(), String(id)],
    })),
    resendBillsAt(known),
    ...listOf(ditolak).flatMap((entry): BatchStatement[] => {
      const { id, alasan } = recordOf(entry);
      const table = tableOf(id);
      return [
        { statement: `UPDATE ${table} SET is_dirty = -1 WHERE id = ?`, values: [String(id)] },
        recordRowRejection(table, String(id), textOf(alasan), true),
      ];
    }),
  ]);
}

/**
 * A bill may have gone ahead of its table: only now can the other tablets learn where its guests sit. It counts as
 * changed by a thousandth of a second, so that whatever somebody has done to it since stays.
 */
function resendBillsAt(tables: readonly unknown[]): BatchStatement {
  return {
    statement: `UPDATE orders SET is_dirty = 1,
        updated_at = COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', updated_at, '+0.001 seconds'), updated_at)
      WHERE table_id IN (SELECT value FROM json_each(?)) AND ${UNPAID_STATUS_SQL} AND ${HELD_HERE_SQL}`,
    values: [JSON.stringify(tables)],
  };
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
