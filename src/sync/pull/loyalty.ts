import { query } from '@/db/background';
import type { BatchStatement, SqlValue } from '@/db/database';
import { repointReferences, type ChildReferenceMap } from '@/db/foreign-keys';
import { HELD_HERE_SQL } from '@/db/order-status';
import { textOf } from '@/lib/parse-object';
import { memberTierValue, pickTierForValue, tierBasisOf } from '@/lib/people/loyalty-rules';
import { getLoyaltyProgram, getLoyaltyTiers } from '@/services/customers/loyalty.service';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { sqlValueOf } from '@/sync/ground/server-values';
import { releasedValuesStatements } from './released-values';
import {
  pulledRowUnitKey,
  tagPullStatement,
  type PulledRow,
  type PullStatement,
} from '@/sync/ground/statement';
import { buildUpsert, ifClean } from '@/sync/ground/upsert';

type LoyaltyTable = 'loyalty_tiers' | 'loyalty_members';

/** What such a row is known by within its outlet, and what it is called while somebody else takes its place. */
const PLACES = {
  loyalty_tiers: { column: 'tier_order', meanwhile: '-rowid' },
  loyalty_members: { column: 'phone', meanwhile: 'id' },
} as const;
const isAt = (table: LoyaltyTable) => `outlet_id IS ? AND ${PLACES[table].column} IS ?`;

/**
 * Tiers and members are known by what they are, not by their id: one that was made here takes the server's id,
 * and everything that names it follows.
 */
export async function loyaltyStatements(
  columns: PulledColumns,
  table: LoyaltyTable,
  rows: readonly PulledRow[],
  { references, toBeDeleted }: { references: ChildReferenceMap; toBeDeleted: Map<string, Set<string>> },
): Promise<PullStatement[]> {
  if (rows.length === 0) return [];
  const holders = await findHolders(table, rows);
  const moved = await findMoved(table, rows);
  const unitById = new Map(rows.map((row) => [textOf(row.id), pulledRowUnitKey(table, row)]));
  const statements: PullStatement[] =
    table === 'loyalty_members' ? await releasedValuesStatements(table, rows) : [];
  for (const row of rows) {
    const id = textOf(row.id);
    const unit = pulledRowUnitKey(table, row);
    const holder = holders.get(id);
    // The server knows the holder too, at another place: they are two, and each keeps what is its own.
    const isOther = holder !== undefined && (unitById.get(holder) ?? unit) !== unit;
    const oldId = isOther ? undefined : holder;
    const [first, second] = oldId ? await repointReferences(table, oldId, id, references) : [[], []];
    // What still names it can't come in with that.
    if (oldId) toBeDeleted.set(table, (toBeDeleted.get(table) ?? new Set()).add(oldId));
    statements.push(
      ...(oldId && table === 'loyalty_members' ? resendNamedBy(oldId) : []).map((built) => ({
        ...built,
        unit,
      })),
      ...first.map((statement) => ({ ...statement, unit })),
      ...[...(isOther ? [stepAside(table, row)] : []), ...(moved.has(id) ? move(table, row) : [])].map(
        (built) => tagPullStatement(built, table, row),
      ),
      tagPullStatement(upsert(columns, table, row, isOther), table, row),
      ...second.map((statement) => ({ ...statement, unit })),
    );
  }
  return statements;
}

/**
 * The server has no tier for anybody as long as its owner hasn't let in those that were made here: meanwhile members are
 * in the one that they have reached.
 */
export async function withTiersOfHere(
  members: readonly PulledRow[],
  outletId: string,
  toBeDeleted: ReadonlyMap<string, ReadonlySet<string>>,
): Promise<readonly PulledRow[]> {
  if (members.every(({ tier_id }) => tier_id)) return members;
  const basis = tierBasisOf(await getLoyaltyProgram(outletId, query));
  const gone = toBeDeleted.get('loyalty_tiers');
  const tiers = (await getLoyaltyTiers(outletId, query)).filter(({ id }) => !gone?.has(id));
  const numberOf = (value: unknown) => Number(value) || 0;
  return members.map((member) => {
    if (member.tier_id) return member;
    const standing = {
      total_points: numberOf(member.total_points),
      total_spend: numberOf(member.total_spend),
      visit_count: numberOf(member.visit_count),
    };
    return {
      ...member,
      tier_id: pickTierForValue(memberTierValue(standing, basis), tiers, basis)?.id ?? null,
    };
  });
}

/** Sales may have gone ahead of a member whom the server will now never hear of: they go again with the id that stays. */
function resendNamedBy(memberId: string): BatchStatement[] {
  const isUnknown = 'EXISTS (SELECT 1 FROM loyalty_members WHERE id = ? AND is_dirty = 1)';
  const named = {
    orders: `loyalty_member_id = ? AND ${HELD_HERE_SQL}`,
    loyalty_point_logs: 'member_id = ?',
    loyalty_birthday_claims: 'member_id = ?',
    receivables: 'member_id = ?',
  };
  return Object.entries(named).map(([table, condition]) => ({
    statement: `UPDATE ${table} SET is_dirty = 1 WHERE ${condition} AND ${isUnknown}`,
    values: [memberId, memberId],
  }));
}

/** By the server's id, which row holds its place here under another one. */
async function findHolders(table: LoyaltyTable, rows: readonly PulledRow[]): Promise<Map<string, string>> {
  const { column } = PLACES[table];
  const found = await query<{ sini: string; baru: string }>(
    `SELECT sini.id AS sini, json_extract(tarikan.value, '$[0]') AS baru FROM json_each(?) AS tarikan
     CROSS JOIN ${table} AS sini ON sini.outlet_id = json_extract(tarikan.value, '$[1]')
       AND sini.${column} = json_extract(tarikan.value, '$[2]')
     WHERE sini.id <> baru ${table === 'loyalty_tiers' ? `AND ${ifClean('sini')}` : ''}`,
    [placesOf(table, rows)],
  );
  return new Map(found.map(({ sini, baru }) => [baru, sini]));
}

/** The rows that stand here at another place. */
async function findMoved(table: LoyaltyTable, rows: readonly PulledRow[]): Promise<Set<string>> {
  const found = await query<{ id: string }>(
    `SELECT sini.id FROM json_each(?) AS tarikan
     CROSS JOIN ${table} AS sini ON sini.id = json_extract(tarikan.value, '$[0]')
     WHERE sini.outlet_id IS NOT json_extract(tarikan.value, '$[1]')
       OR sini.${PLACES[table].column} IS NOT json_extract(tarikan.value, '$[2]')`,
    [placesOf(table, rows)],
  );
  return new Set(found.map(({ id }) => id));
}

function stepAside(table: LoyaltyTable, row: PulledRow): BatchStatement {
  const { column, meanwhile } = PLACES[table];
  const [id, ...place] = placeOf(table, row);
  return {
    statement: `UPDATE ${table} SET ${column} = ${meanwhile}
      WHERE ${isAt(table)} AND id <> ? AND ${ifClean(table)}`,
    values: [...place, id],
  };
}

/** The row's new place may still belong to a clean row here that the server knows no longer. */
function move(table: LoyaltyTable, row: PulledRow): BatchStatement[] {
  const { column } = PLACES[table];
  const [id, ...place] = placeOf(table, row);
  const canMove = `id = ? AND ${ifClean(table)} AND NOT (${isAt(table)})`;
  return [
    {
      statement: `DELETE FROM ${table} WHERE ${isAt(table)} AND id <> ? AND ${ifClean(table)}
        AND EXISTS (SELECT 1 FROM ${table} WHERE ${canMove})`,
      values: [...place, id, id, ...place],
    },
    {
      statement: `UPDATE ${table} SET outlet_id = ?, ${column} = ?
        WHERE ${canMove} AND NOT EXISTS (SELECT 1 FROM ${table} WHERE ${isAt(table)})`,
      values: [...place, id, ...place, ...place],
    },
  ];
}

/** The row waits as long as it can't take its place, because something is still to be sent from here. */
function upsert(
  columns: PulledColumns,
  table: LoyaltyTable,
  row: PulledRow,
  isPlaceOfOther: boolean,
): BatchStatement {
  const [id, ...place] = placeOf(table, row);
  const isBlocked = `SELECT 1 FROM ${table} WHERE id = ? AND NOT (${isAt(table)})`;
  const isTaken = `SELECT 1 FROM ${table} WHERE id <> ? AND ${isAt(table)}`;
  return buildUpsert(columns, table, row, {
    insertCondition: isPlaceOfOther
      ? { syarat: `NOT EXISTS (${isBlocked} UNION ALL ${isTaken})`, nilai: [id, ...place, id, ...place] }
      : { syarat: `NOT EXISTS (${isBlocked})`, nilai: [id, ...place] },
    updateCondition: table === 'loyalty_tiers' ? ifClean(table) : undefined,
  });
}

function placeOf(table: LoyaltyTable, row: PulledRow): [id: SqlValue, outlet: SqlValue, place: SqlValue] {
  return [sqlValueOf(row.id), sqlValueOf(row.outlet_id), sqlValueOf(row[PLACES[table].column])];
}

function placesOf(table: LoyaltyTable, rows: readonly PulledRow[]): string {
  return JSON.stringify(rows.map((row) => placeOf(table, row)));
}
