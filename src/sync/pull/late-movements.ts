import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { derivedId } from '@/lib/derived-id';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { CLOCKS_DIFFER_DAYS, STOCK_DECIMALS } from '@/services/stock/stock-movement';
import type { PullCursor } from './cursor';
import { findExistingIds } from './existing';
import { pendingRowUnit } from './pending-texts';
import type { PullFacts } from './pull-facts';
import type { PulledRow } from './statement';
import { IS_LEAVING, unsentMove } from './stock';
import { wantWholeMastersStatement } from './whole-masters';

const DAY_MS = 24 * 60 * 60_000;
const NEVER = '9999';
const LIST_BEGAN_KEY = 'tarikan_mulai_pada';

/** Belongs to the first part of a long list, with which the figures come. */
export const listBeganStatement = (pada: string, { place }: PullCursor) =>
  settingUpsertStatement(LIST_BEGAN_KEY, JSON.stringify({ pada, sejak: place }));

/** When the figures of this list first came. It begins anew if the tablet went dark before it had noted its place. */
export async function figuresCameAt({
  answer,
  cursor,
}: Pick<PullFacts, 'answer' | 'cursor'>): Promise<string> {
  const { pada, sejak } = recordOf(parseObject(await readSetting(LIST_BEGAN_KEY, query)));
  const isSame = !answer.outlet || (cursor.place !== '' && cursor.place === sejak && !cursor.hasGoneBack);
  return isSame ? textOf(pada) : '';
}

/** What a movement refers to that takes back another one. */
const TAKEN_BACK = 'gerak_susulan';

/**
 * Each with the id of the movement that takes it back, unless that has come, too: another tablet has noticed it first, or
 * a restored backup hears of both again. Of those that were moved here, the count is known.
 */
const COLUMNS = ['id', 'lawan_id', 'material_id', 'outlet_id', 'quantity', 'created_at', 'pada', 'oleh'];
const LISTED = `(SELECT ${COLUMNS.map((column, at) => `json_extract(value, '$[${at}]') AS ${column}`).join(', ')}
  FROM json_each(?1))`;
const isNew = (...ids: string[]) => `NOT EXISTS (SELECT 1 FROM stock_mutations WHERE id IN (${ids.join()}))`;

/**
 * What was moved elsewhere before this tablet counted, and is told only now, unless the figure that was counted against
 * came with an earlier part of the same list, and knew of it. And what was moved here before another one
 * counted, and is still to be sent, unless somebody has counted here since.
 */
const LATE = `(SELECT gerak.id, lawan_id, gerak.material_id, quantity, hitungan.outlet_id, hitungan.pada, hitungan.oleh
  FROM ${LISTED} AS gerak JOIN hitungan_stok AS hitungan ON hitungan.material_id = gerak.material_id
    AND hitungan.outlet_id = COALESCE(gerak.outlet_id, hitungan.outlet_id)
  WHERE gerak.pada IS NULL AND lawan_id <> '' AND (gerak.created_at, gerak.id) < (hitungan.pada, hitungan.id) AND ${isNew('gerak.id', 'lawan_id')}
    AND gerak.created_at > strftime('%Y-%m-%dT%H:%M:%fZ', hitungan.pada, '-${CLOCKS_DIFFER_DAYS} days')
    AND NOT EXISTS (SELECT 1 FROM outlet_stocks AS stok WHERE stok.material_id = gerak.material_id
      AND stok.outlet_id = hitungan.outlet_id AND stok.synced_at >= ?2 AND stok.synced_at < hitungan.pada
      AND gerak.created_at < stok.synced_at)
  UNION ALL SELECT id, lawan_id, material_id, quantity, outlet_id, pada, oleh FROM ${LISTED} AS gerak
  WHERE pada IS NOT NULL AND lawan_id <> '' AND ${isNew('lawan_id')} AND NOT EXISTS (SELECT 1 FROM hitungan_stok AS sini
    WHERE sini.material_id = gerak.material_id AND sini.outlet_id = gerak.outlet_id AND sini.pada >= gerak.pada))`;

/** Not to be taken for something that was moved before the same count. */
const JUST_AFTER = "strftime('%Y-%m-%dT%H:%M:%fZ', pada, '+0.001 seconds')";

/** As long as anything was moved here and not sent, the server's figure stays out: then, this alone changes it. */
const NEWS = `(SELECT * FROM ${LISTED} AS gerak
  WHERE pada IS NULL AND ${isNew('gerak.id')} AND ${unsentMove('gerak.material_id')})`;

/**
 * Goods that were moved before a count on another tablet, which couldn't know of them: the count had them in it, so each
 * gets a movement that takes it back, the same wherever that is noticed. There is what was counted, and what came after.
 */
export async function lateMovementStatements(
  moves: readonly PulledRow[] = [],
  figuresCame = '',
): Promise<BatchStatement[]> {
  if (moves.length === 0) return [];
  const known = new Set(moves.map(({ id }) => id));
  // What the server has already, though its answer was lost, comes along: there, who has counted sees to it.
  const unsent = (await movedBeforeCounts(moves)).filter(({ id }) => !known.has(id));
  const isMadeUpFor = await madeUpForAmong(moves, unsent);
  const rows = [...(await thatMayMatter(moves)), ...unsent].map((move): PulledRow => {
    const lawan_id = derivedId(textOf(move.id), 'terhitung');
    return known.has(lawan_id) || isMadeUpFor(move) ? move : { ...move, lawan_id };
  });
  if (rows.length === 0) return [];
  const values = [
    JSON.stringify(rows.map((row) => COLUMNS.map((column) => row[column] ?? null))),
    figuresCame || NEVER,
  ];
  return [
    {
      statement: `UPDATE outlet_stocks SET is_dirty = 1, updated_at = ?3, quantity = ROUND(quantity + gerak.jumlah, ${STOCK_DECIMALS})
        FROM (SELECT outlet_id, material_id, SUM(quantity) AS jumlah FROM (
          SELECT outlet_id, material_id, quantity FROM ${NEWS}
          UNION ALL SELECT outlet_id, material_id, -quantity FROM ${LATE}) GROUP BY 1, 2) AS gerak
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
    // The figure may have come with an earlier part of the answer, and know of them already.
    wantWholeMastersStatement(
      `EXISTS (SELECT 1 FROM json_each(?) AS bahan WHERE ${unsentMove('bahan.value')})`,
      [JSON.stringify([...new Set(rows.map(({ material_id }) => material_id))])],
    ),
  ];
}

/** Who has counted without a movement and without what takes it back has missed nothing. */
async function madeUpForAmong(
  moves: readonly PulledRow[],
  unsent: readonly PulledRow[],
): Promise<(move: PulledRow) => boolean> {
  const isTakingBack = ({ reference_type }: PulledRow) => reference_type === TAKEN_BACK;
  const taken = moves.filter(isTakingBack).map(({ reference_id }) => textOf(reference_id));
  const here = await findExistingIds('stock_mutations', taken);
  const missed = new Map(
    [...moves.filter(({ id }) => !here.has(textOf(id))), ...unsent].map((move) => [move.id, move]),
  );
  const isMadeUpFor = (move: PulledRow): boolean => {
    const other = isTakingBack(move) && missed.get(move.reference_id);
    return Boolean(other) && !isMadeUpFor(other as PulledRow);
  };
  return isMadeUpFor;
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
    `SELECT gerak.*, MAX(hitungan.pada) AS pada, hitungan.oleh
     FROM (SELECT json_extract(value, '$.id') AS id, json_extract(value, '$.material_id') AS material_id,
         json_extract(value, '$.outlet_id') AS outlet_id, json_extract(value, '$.created_at') AS pada,
         json_extract(value, '$.created_by') AS oleh FROM json_each(?)) AS hitungan
     JOIN stock_mutations AS gerak
       ON gerak.material_id = hitungan.material_id AND gerak.outlet_id = hitungan.outlet_id
     WHERE ${IS_LEAVING} AND (gerak.created_at, gerak.id) < (hitungan.pada, hitungan.id) AND ${isNew('hitungan.id')} AND NOT EXISTS (
       SELECT 1 FROM tarikan_tertunda WHERE unit = '${pendingRowUnit('stock_mutations', '')}' || gerak.id)
     GROUP BY gerak.id`,
    [JSON.stringify(counts)],
  );
}
