import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { derivedId } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { CLOCKS_DIFFER_DAYS, STOCK_DECIMALS } from '@/services/stock/stock-movement';
import { pendingRowUnit } from '@/sync/ground/pending-texts';
import type { PulledRow } from '@/sync/ground/statement';
import { IS_LEAVING, unsentMove } from './stock';

const DAY_MS = 24 * 60 * 60_000;
/** What a movement refers to that takes back another one. */
const TAKEN_BACK = 'gerak_susulan';

const COLUMNS = [
  'id',
  'jejak',
  'material_id',
  'outlet_id',
  'quantity',
  'created_at',
  'hitungan',
  'pada',
  'oleh',
];
/** Of those that were moved here, the count is known. */
const LISTED = `(SELECT ${COLUMNS.map((column, at) => `json_extract(value, '$[${at}]') AS ${column}`).join(', ')}
  FROM json_each(?1))`;
/**
 * What takes a movement back for a count has the same id wherever that is noticed. Tablets that run an older version take
 * it back once for all counts, with the id that this one follows from.
 */
const takenBack = (count: string) => `substr(jejak, 1, 24) || substr(${count}, -12)`;
const isWaiting = (...ids: string[]) =>
  `EXISTS (SELECT 1 FROM tarikan_tertunda WHERE tabel = 'stock_mutations' AND baris IN (${ids.join()}))`;
/** What has come waits here while it lacks its order; the stock has it from the beginning. */
const isNew = (...ids: string[]) =>
  `(NOT EXISTS (SELECT 1 FROM stock_mutations WHERE id IN (${ids.join()})) AND NOT ${isWaiting(...ids)})`;
const isComing = (id: string) => `${id} IN (SELECT json_extract(value, '$[0]') FROM json_each(?1))`;

/**
 * The server's figures know of every movement that comes with them. Not written was the figure of what had been moved here
 * and is still to be sent: its older one stands, which doesn't.
 */
const knewOf = (outlet: string, before = "'9999'") => `EXISTS (SELECT 1 FROM outlet_stocks AS stok
  WHERE stok.material_id = gerak.material_id AND stok.outlet_id = ${outlet}
    AND stok.synced_at < ${before} AND stok.synced_at = ?2)`;

/**
 * What was moved elsewhere before this tablet counted, and is told only now, unless the figure that was counted against
 * knew of it. And what was moved here before another one counted, and is still to be sent, unless somebody has counted
 * here since.
 */
const LATE = `(SELECT * FROM (
    SELECT gerak.id, jejak, ${takenBack('hitungan.id')} AS lawan_id, gerak.material_id, quantity, hitungan.outlet_id, hitungan.pada,
      hitungan.oleh
    FROM ${LISTED} AS gerak JOIN hitungan_stok AS hitungan ON hitungan.material_id = gerak.material_id
      AND hitungan.outlet_id = COALESCE(gerak.outlet_id, hitungan.outlet_id)
    WHERE gerak.pada IS NULL AND (gerak.created_at, gerak.id) < (hitungan.pada, hitungan.id) AND ${isNew('gerak.id')}
      AND gerak.created_at > strftime('%Y-%m-%dT%H:%M:%fZ', hitungan.pada, '-${CLOCKS_DIFFER_DAYS} days')
      AND NOT ${knewOf('hitungan.outlet_id', 'hitungan.pada')}
    UNION ALL SELECT id, jejak, ${takenBack('hitungan')}, material_id, quantity, outlet_id, pada, oleh FROM ${LISTED} AS gerak
    WHERE pada IS NOT NULL AND NOT EXISTS (SELECT 1 FROM hitungan_stok AS sini
      WHERE sini.material_id = gerak.material_id AND sini.outlet_id = gerak.outlet_id AND sini.pada >= gerak.pada))
  WHERE NOT ${isComing('lawan_id')} AND NOT ${isComing('jejak')} AND ${isNew('lawan_id', 'jejak')})`;

/** Not to be taken for something that was moved before the same count. */
const JUST_AFTER = "strftime('%Y-%m-%dT%H:%M:%fZ', pada, '+0.001 seconds')";

/** As long as the server's figure stays out, this alone changes the stock. */
const NEWS = `(SELECT * FROM ${LISTED} AS gerak
  WHERE pada IS NULL AND ${isNew('gerak.id')} AND NOT ${knewOf('gerak.outlet_id')}
    AND ${unsentMove('gerak.material_id')})`;

/**
 * Taken back here a moment ago, and by another tablet before: the figure knew of that already, and the server won't
 * tell another one.
 */
const TAKEN_BACK_TWICE = `(SELECT gerak.* FROM ${LISTED} AS gerak JOIN stock_mutations AS sini ON sini.id = gerak.id
  WHERE gerak.pada IS NULL AND sini.is_dirty = 1 AND sini.reference_type = '${TAKEN_BACK}'
    AND ${knewOf('gerak.outlet_id')} AND NOT ${isWaiting('gerak.id')})`;

/**
 * Goods that were moved before a count on another tablet, which couldn't know of them: the count had them in it, so each
 * gets a movement that takes it back, the same wherever that is noticed. There is what was counted, and what came after.
 */
export async function lateMovementStatements(
  moves: readonly PulledRow[],
  figuresCame: string,
): Promise<BatchStatement[]> {
  if (moves.length === 0) return [];
  const known = new Set(moves.map(({ id }) => id));
  // What the server has already, though its answer was lost, comes along: there, who has counted sees to it.
  const unsent = (await movedBeforeCounts(moves)).filter(({ id }) => !known.has(id));
  const rows = [...(await thatMayMatter(moves)), ...unsent].map((move): PulledRow => ({
    ...move,
    jejak: derivedId(textOf(move.id), 'terhitung'),
  }));
  if (rows.length === 0) return [];
  const values = [
    JSON.stringify(rows.map((row) => COLUMNS.map((column) => row[column] ?? null))),
    figuresCame,
  ];
  return [
    {
      statement: `UPDATE outlet_stocks SET is_dirty = 1, updated_at = ?3, quantity = ROUND(quantity + gerak.jumlah, ${STOCK_DECIMALS})
        FROM (SELECT outlet_id, material_id, SUM(quantity) AS jumlah FROM (
          SELECT outlet_id, material_id, quantity FROM ${NEWS}
          UNION ALL SELECT outlet_id, material_id, -quantity FROM ${LATE}
          UNION ALL SELECT outlet_id, material_id, -quantity FROM ${TAKEN_BACK_TWICE}) GROUP BY 1, 2) AS gerak
        WHERE outlet_stocks.outlet_id = gerak.outlet_id AND outlet_stocks.material_id = gerak.material_id`,
      values: [...values, nowIso()],
    },
    {
      statement: `INSERT INTO stock_mutations
          (id, outlet_id, material_id, type, quantity, notes, reference_id, reference_type, created_at, created_by,
            is_dirty)
        SELECT lawan_id, outlet_id, material_id, 'opname', -quantity, 'Sudah ikut terhitung saat stok opname', id,
          '${TAKEN_BACK}', ${JUST_AFTER}, oleh, 1
        FROM ${LATE}`,
      values,
    },
  ];
}

/** Without the years of a first pull. Somebody may be counting at this very moment. */
async function thatMayMatter(moves: readonly PulledRow[]): Promise<PulledRow[]> {
  const materials = await query<{ id: string; sejak: string }>(
    `SELECT material_id AS id, MIN(sejak) AS sejak FROM (
       SELECT material_id, date(pada, '-${CLOCKS_DIFFER_DAYS} days') AS sejak FROM hitungan_stok
       UNION ALL SELECT DISTINCT material_id, '' FROM stock_mutations WHERE is_dirty = 1) GROUP BY 1`,
  );
  const since = new Map<unknown, string>(materials.map(({ id, sejak }) => [id, sejak]));
  const dayAgo = new Date(Date.parse(serverNowIso()) - DAY_MS).toISOString();
  return moves.filter((move) => textOf(move.created_at) >= (since.get(move.material_id) ?? dayAgo));
}

async function movedBeforeCounts(moves: readonly PulledRow[]): Promise<PulledRow[]> {
  const counts = moves.filter(({ reference_type }) => reference_type === 'opname');
  if (counts.length === 0) return [];
  return query(
    // The plus makes SQLite look among the unsent ones, not through all years.
    `SELECT gerak.*, MAX(hitungan.pada) AS pada, hitungan.id AS hitungan, hitungan.oleh
     FROM (SELECT json_extract(value, '$.id') AS id, json_extract(value, '$.material_id') AS material_id,
         json_extract(value, '$.outlet_id') AS outlet_id, json_extract(value, '$.created_at') AS pada,
         json_extract(value, '$.created_by') AS oleh FROM json_each(?)) AS hitungan
     JOIN stock_mutations AS gerak
       ON gerak.material_id = hitungan.material_id AND +gerak.outlet_id = hitungan.outlet_id
     WHERE ${IS_LEAVING} AND (gerak.created_at, gerak.id) < (hitungan.pada, hitungan.id) AND ${isNew('hitungan.id')} AND NOT EXISTS (
       SELECT 1 FROM tarikan_tertunda WHERE unit = '${pendingRowUnit('stock_mutations', '')}' || gerak.id)
     GROUP BY gerak.id`,
    [JSON.stringify(counts)],
  );
}
