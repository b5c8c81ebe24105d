import type { BatchStatement } from '@/db/database';
import { marks, upsertQuietly } from '@/db/statements';
import { recordOf, textOf } from '@/lib/parse-object';
import { type PulledRow } from './statement';

/** The drawing's ornaments, replaced as a whole. Without a list, they stay. */
export function buildFloorOrnamentReplace(
  outletIds: readonly string[],
  ornaments: readonly PulledRow[] | undefined,
): BatchStatement[] {
  if (!ornaments) return [];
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

/** The drawers that are open on the outlet's devices, replaced as a whole. Without a list, they stay. */
export function openDrawerStatements(outletId: string, drawers: unknown): BatchStatement[] {
  if (!Array.isArray(drawers)) return [];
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
