import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { repointReferences, type ChildReferenceMap } from '@/db/foreign-keys';
import { textOf } from '@/lib/parse-object';
import type { PulledColumns } from '@/sync/pulled-columns';
import {
  conflictKeyOf,
  pulledRowUnitKey,
  tagPullStatement,
  type PulledRow,
  type PullStatement,
} from './statement';
import { buildUpsert, ifClean } from './upsert';

type LoyaltyTable = 'loyalty_tiers' | 'loyalty_members';

/**
 * Tiers and members are known by what they are, not by their id: one that was made here takes the server's id,
 * and everything that names it follows.
 */
export async function loyaltyStatements(
  columns: PulledColumns,
  table: LoyaltyTable,
  rows: readonly PulledRow[],
  references: ChildReferenceMap,
): Promise<PullStatement[]> {
  if (rows.length === 0) return [];
  const renamed = await findRenamed(table, rows);
  const moved = table === 'loyalty_members' ? await findMovedMembers(rows) : new Set<string>();
  const statements: PullStatement[] = [];
  for (const row of rows) {
    const oldId = renamed.get(textOf(row.id));
    const [first, second] = oldId
      ? await repointReferences(table, oldId, textOf(row.id), references)
      : [[], []];
    const unit = pulledRowUnitKey(table, row);
    statements.push(
      ...first.map((statement) => ({ ...statement, unit })),
      ...(moved.has(textOf(row.id)) ? moveMember(row) : []).map((built) =>
        tagPullStatement(built, table, row),
      ),
      tagPullStatement(
        table === 'loyalty_members'
          ? memberUpsert(columns, row)
          : buildUpsert(columns, table, row, { updateCondition: ifClean(table) }),
        table,
        row,
      ),
      ...second.map((statement) => ({ ...statement, unit })),
    );
  }
  return statements;
}

/** The id that the row has here, by the one that the server gives it. */
async function findRenamed(table: LoyaltyTable, rows: readonly PulledRow[]): Promise<Map<string, string>> {
  const key = conflictKeyOf(table);
  const found = await query<{ lama: string; baru: string }>(
    `SELECT sini.id AS lama, json_extract(tarikan.value, '$[0]') AS baru FROM json_each(?) AS tarikan
     CROSS JOIN ${table} AS sini ON ${key.map((column, at) => `sini.${column} = json_extract(tarikan.value, '$[${at + 1}]')`).join(' AND ')}
     WHERE sini.id <> baru ${table === 'loyalty_tiers' ? 'AND COALESCE(sini.is_dirty, 0) = 0' : ''}`,
    [JSON.stringify(rows.map((row) => [row.id, ...key.map((column) => row[column] ?? null)]))],
  );
  return new Map(found.map(({ lama, baru }) => [baru, lama]));
}

/** Members whose phone number is another one here. */
async function findMovedMembers(rows: readonly PulledRow[]): Promise<Set<string>> {
  const found = await query<{ id: string }>(
    `SELECT sini.id FROM json_each(?) AS tarikan
     CROSS JOIN loyalty_members AS sini ON sini.id = json_extract(tarikan.value, '$[0]')
     WHERE sini.outlet_id IS NOT json_extract(tarikan.value, '$[1]')
       OR sini.phone IS NOT json_extract(tarikan.value, '$[2]')`,
    [JSON.stringify(rows.map(({ id, outlet_id, phone }) => [id, outlet_id ?? null, phone ?? null]))],
  );
  return new Set(found.map(({ id }) => id));
}

/** The number may still belong to another clean member here, who has left it at the server. */
function moveMember({ id, outlet_id, phone }: PulledRow): BatchStatement[] {
  const [member, outlet, number] = [textOf(id), textOf(outlet_id), textOf(phone)];
  const elsewhere = `(outlet_id IS NOT ? OR phone IS NOT ?)`;
  return [
    {
      statement: `DELETE FROM loyalty_members WHERE outlet_id IS ? AND phone IS ? AND id <> ? AND COALESCE(is_dirty, 0) = 0
        AND EXISTS (SELECT 1 FROM loyalty_members WHERE id = ? AND COALESCE(is_dirty, 0) = 0 AND ${elsewhere})`,
      values: [outlet, number, member, member, outlet, number],
    },
    {
      statement: `UPDATE loyalty_members SET outlet_id = ?, phone = ? WHERE id = ? AND COALESCE(is_dirty, 0) = 0
        AND ${elsewhere} AND NOT EXISTS (SELECT 1 FROM loyalty_members WHERE outlet_id IS ? AND phone IS ?)`,
      values: [outlet, number, member, outlet, number, outlet, number],
    },
  ];
}

function memberUpsert(columns: PulledColumns, row: PulledRow): BatchStatement {
  return buildUpsert(columns, 'loyalty_members', row, {
    insertCondition: {
      syarat: `NOT EXISTS (SELECT 1 FROM loyalty_members
        WHERE id = ? AND (outlet_id IS NOT ? OR phone IS NOT ?))`,
      nilai: [textOf(row.id), textOf(row.outlet_id), textOf(row.phone)],
    },
  });
}
