import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting } from '@/db/settings';
import { derivedId } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { STOCK_DECIMALS } from '@/services/stock/stock-movement';
import type { PulledRow } from './statement';
import { unsentMove } from './stock';

/**
 * So long after a count, what comes in may have been on its way. Later, a wrong clock would pass off as counted what was
 * sold since.
 */
const ON_THE_WAY_MS = 3 * 60_000;

const COLUMNS = ['id', 'lawan_id', 'material_id', 'outlet_id', 'quantity', 'created_at'];

/** The movements that have come, each with the id of the one that takes it back. */
const PULLED = `SELECT ${COLUMNS.map((column, at) => `json_extract(value, '$[${at}]') AS ${column}`).join(', ')}
  FROM json_each(?1)`;
/** What this tablet had counted already when it heard of it. */
const LATE = `(SELECT gerak.*, hitungan.outlet_id AS tempat, hitungan.pada, hitungan.oleh
  FROM (${PULLED}) AS gerak JOIN hitungan_stok AS hitungan ON hitungan.material_id = gerak.material_id
    AND hitungan.outlet_id = COALESCE(gerak.outlet_id, hitungan.outlet_id)
  WHERE gerak.created_at < hitungan.pada AND hitungan.pada > ?2
    AND NOT EXISTS (SELECT 1 FROM stock_mutations WHERE id IN (gerak.id, gerak.lawan_id)))`;

/**
 * Goods that another tablet has moved shortly before they were counted here, and told only now: the count had them in
 * it, so each gets a movement that takes it back. There is what was counted, and what came after.
 */
export async function lateMovementStatements(moves: readonly PulledRow[] = []): Promise<BatchStatement[]> {
  const [counted] = await query<{ ada: number }>('SELECT EXISTS (SELECT 1 FROM hitungan_stok) AS ada');
  if (moves.length === 0 || !counted?.ada) return [];
  const device = (await readSetting('device_id', query)) ?? '';
  const known = new Set(moves.map(({ id }) => id));
  const rows = moves
    .map((move): PulledRow => ({ ...move, lawan_id: derivedId(textOf(move.id), device) }))
    // A restored backup hears of both again.
    .filter(({ lawan_id }) => !known.has(lawan_id));
  const values = [
    JSON.stringify(rows.map((row) => COLUMNS.map((column) => row[column] ?? null))),
    new Date(Date.now() - ON_THE_WAY_MS).toISOString(),
  ];
  return [
    {
      // Where anything is unsent, the server's figure with these movements hasn't come in either.
      statement: `UPDATE outlet_stocks SET is_dirty = 1, updated_at = ?3, quantity = ROUND(quantity - terlambat.jumlah, ${STOCK_DECIMALS})
        FROM (SELECT tempat, material_id, SUM(quantity) AS jumlah FROM ${LATE} GROUP BY 1, 2) AS terlambat
        WHERE outlet_stocks.outlet_id = terlambat.tempat AND outlet_stocks.material_id = terlambat.material_id
          AND NOT ${unsentMove('outlet_stocks.material_id')}`,
      values: [...values, nowIso()],
    },
    {
      statement: `INSERT INTO stock_mutations
          (id, outlet_id, material_id, type, quantity, notes, reference_id, reference_type, created_at, created_by,
            is_dirty)
        SELECT lawan_id, tempat, material_id, 'opname', -quantity, 'Sudah ikut terhitung saat stok opname', id, 'gerak_susulan', pada,
          oleh, 1
        FROM ${LATE}`,
      values,
    },
  ];
}
