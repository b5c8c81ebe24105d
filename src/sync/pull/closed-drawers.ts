import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { leftoverCashKey, type LeftoverCash } from '@/services/cash/leftover-cash';
import { OPENED_HERE_SQL } from '@/services/cash/open-drawers.service';
import type { PulledRow } from '@/sync/ground/statement';
import { ifClean } from '@/sync/ground/upsert';

/**
 * The owner closes this tablet's drawer from afar: the next shift finds what that left there, or has to count. Runs before
 * the drawer's own row is written.
 */
export function drawersClosedElsewhere(shifts: readonly PulledRow[] = []): BatchStatement[] {
  return shifts
    .filter(({ status }) => status === 'closed')
    .map((shift) => ({
      statement: `INSERT INTO app_settings (key, value, updated_at) SELECT ?, ?, ? FROM shifts
        WHERE id = ? AND status = 'open' AND ${ifClean('shifts')} AND ${OPENED_HERE_SQL}
        ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
      values: [leftoverCashKey(textOf(shift.outlet_id)), leftBy(shift), nowIso(), textOf(shift.id)],
    }));
}

function leftBy({ kas_ditinggal: left, name, closed_at }: PulledRow): string {
  if (typeof left !== 'number') return '';
  const cash: LeftoverCash = { jumlah: left, nama: textOf(name) || null, ditutup: textOf(closed_at) };
  return JSON.stringify(cash);
}
