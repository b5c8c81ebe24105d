import { getFirst, query, type Query } from '@/db/database';
import { DEVICE_ID_SQL } from '@/db/order-status';
import { marks } from '@/db/statements';
import type { OpenDrawer } from '@/lib/cash/blind-count';

/** The open drawers of this tablet, and those that the central server reports of others. */
const OPEN_DRAWERS_SQL = `SELECT id, opened_at FROM shifts WHERE outlet_id = ? AND status = 'open'
  UNION SELECT id, opened_at FROM laci_terbuka_pusat
  WHERE outlet_id = ? AND id NOT IN (SELECT id FROM shifts)`;

/** Whether the drawer `shifts` is one of this tablet, for all that the server has said. */
export const OPENED_HERE_SQL = `NOT EXISTS (
  SELECT 1 FROM laci_terbuka_pusat AS laci WHERE laci.id = shifts.id AND laci.device_id <> ${DEVICE_ID_SQL})`;

export async function isBlindCountOn(outletId: string): Promise<boolean> {
  const row = await getFirst<{ hitung_buta: number }>('SELECT hitung_buta FROM outlets WHERE id = ?', [
    outletId,
  ]);
  return row?.hitung_buta !== 0;
}

export function listOpenDrawers(outletId: string, read: Query = query): Promise<OpenDrawer[]> {
  return read<OpenDrawer>(`${OPEN_DRAWERS_SQL} ORDER BY opened_at`, [outletId, outletId]);
}

export type DrawerHere = OpenDrawer & { user_id: string; cashier: string | null };

/** Those of this tablet alone: what is known of others' may be old. */
export function listDrawersHere(outletId: string, read: Query = query): Promise<DrawerHere[]> {
  return read<DrawerHere>(
    `SELECT id, user_id, opened_at, (SELECT name FROM users WHERE id = shifts.user_id) AS cashier FROM shifts
     WHERE outlet_id = ? AND status = 'open' AND ${OPENED_HERE_SQL} ORDER BY opened_at`,
    [outletId],
  );
}

/** When the first drawer was opened that is still to be counted, or its first order was taken. */
export async function earliestOpenDrawerTime(outletId: string): Promise<string | null> {
  const drawers = await listOpenDrawers(outletId);
  if (drawers.length === 0) return null;
  const ids = drawers.map(({ id }) => id);
  const orders = await query<{ created_at: string | null }>(
    `SELECT created_at FROM orders WHERE shift_id IN (${marks(ids)})
     UNION SELECT created_at FROM orders WHERE shift_id IS NULL AND shift_id_asal IN (${marks(ids)})`,
    [...ids, ...ids],
  );
  const times = [
    ...drawers.map(({ opened_at }) => opened_at),
    ...orders.flatMap(({ created_at }) => created_at ?? []),
  ];
  const unreadable = times.find((time) => Number.isNaN(Date.parse(time)));
  if (unreadable !== undefined) return unreadable || 'waktu tidak terbaca';
  return times.reduce((first, time) => (Date.parse(time) < Date.parse(first) ? time : first));
}
