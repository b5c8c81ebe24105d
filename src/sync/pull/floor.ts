/*
 * Builds the statements that replace the local ornaments and open drawers with what a pull has
 * brought, and brings closed tables and rooms back while an unpaid order still stands on them.
 * Both builders only return their statements, with the deletion first: run in another order, it
 * would wipe the rows just written. Reopening works on the database directly, so it sees only
 * orders that are already stored.
 */
import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { marks, upsertQuietly } from '@/db/statements';
import { recordOf, textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';

/** The drawing's ornaments, replaced as a whole. Without a list, they stay. */
export function buildFloorOrnamentReplace(
  outletIds: readonly string[],
  ornaments: readonly PulledRow[] | undefined,
): BatchStatement[] {
  // An empty list is still a list: the deletion then runs alone and clears these outlets'
  // ornaments, with those that have no outlet.
  if (!ornaments) return [];
  // Only null and undefined take the fallback: a lebar of 0 stays 0, a missing one becomes 80.
  const numberOr = (value: unknown, missing: number) =>
    value === null || value === undefined ? missing : Number(value);
  return [
    {
      statement: `DELETE FROM denah_ornamen WHERE outlet_id IS NULL OR outlet_id IN (${marks(outletIds)})`,
      values: outletIds,
    },
    ...ornaments
      .filter(({ id, room_id }) => id && room_id)
      .map((row) =>
        upsertQuietly('denah_ornamen', {
          id: textOf(row.id),
          outlet_id: textOf(row.outlet_id) || null,
          room_id: textOf(row.room_id),
          jenis: textOf(row.jenis) || 'label',
          label: textOf(row.label),
          pos_x: numberOr(row.pos_x, 0),
          pos_y: numberOr(row.pos_y, 0),
          lebar: numberOr(row.lebar, 80),
          tinggi: numberOr(row.tinggi, 80),
          rotasi: numberOr(row.rotasi, 0),
          urutan: numberOr(row.urutan, 0),
        }),
      ),
  ];
}

/**
 * The room's condition doesn't ask whether its table is active, so it holds before and after the
 * table's own update.
 */
const CLOSED_WITH_GUESTS = {
  dining_tables: `is_active = 0 AND id IN (SELECT table_id FROM orders WHERE ${UNPAID_STATUS_SQL})`,
  dining_rooms: `is_active = 0 AND id IN (SELECT room_id FROM dining_tables
    WHERE id IN (SELECT table_id FROM orders WHERE ${UNPAID_STATUS_SQL}))`,
};

/**
 * Another tablet's bill can arrive after its table was taken off the plan: without the table nobody could find it and
 * take the money.
 */
export async function reopenPlacesWithGuests(): Promise<void> {
  const places = Object.entries(CLOSED_WITH_GUESTS);
  // One question covers both tables, so nothing is written when no place has to reopen.
  const found = await query(
    places.map(([table, condition]) => `SELECT 1 FROM ${table} WHERE ${condition}`).join(' UNION ALL '),
  );
  if (found.length === 0) return;
  await runBatch(
    places.map(([table, condition]) => ({
      statement: `UPDATE ${table} SET is_active = 1 WHERE ${condition}`,
    })),
  );
}

/** The drawers that are open on the outlet's devices, replaced as a whole. Without a list, they stay. */
export function openDrawerStatements(outletId: string, drawers: unknown): BatchStatement[] {
  if (!Array.isArray(drawers)) return [];
  // The deletion has no condition: rows of other outlets go, too.
  return [
    { statement: 'DELETE FROM laci_terbuka_pusat' },
    ...drawers
      .map(recordOf)
      .filter(({ id }) => typeof id === 'string' && id !== '')
      .map((drawer) =>
        upsertQuietly('laci_terbuka_pusat', {
          id: textOf(drawer.id),
          outlet_id: textOf(drawer.outlet_id) || outletId,
          device_id: textOf(drawer.device_id) || null,
          opened_at: textOf(drawer.opened_at),
          user_id: textOf(drawer.user_id) || null,
          device_name: textOf(drawer.device_name) || null,
        }),
      ),
  ];
}
