import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { IS_GIVEN_UP_ORDER } from '@/db/refused-rows';
import { groupBy } from '@/lib/group-by';
import { AUTHOR_COLUMNS } from '@/services/accounts/akun-bawaan.service';
import { loadPulledColumns, type PulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledTables } from '@/sync/ground/statement';
import { keyColumnOf } from '@/sync/ground/synced-tables';
import { listFailedPushRows, requeueStatements } from './refusals';

/**
 * A server may take nothing that names a new colleague before the owner has let the account in. Once it brings that,
 * what they have done goes by itself, and what others did at their drawer. They become known now: so it goes once.
 */
export async function rowsOfApprovedPeopleStatements({
  users = [],
}: PulledTables): Promise<BatchStatement[]> {
  const approved = await query<{ id: string }>(
    'SELECT id FROM users WHERE dikenal_pusat = 0 AND id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(users.map(({ id }) => id))],
  );
  if (approved.length === 0) return [];
  const people = JSON.stringify(approved.map(({ id }) => id));
  const columns = await loadPulledColumns();
  const parked = groupBy(await listFailedPushRows(query), ({ tabel }) => tabel);
  const rows = await Promise.all(
    [...parked].map(async ([table, refused]) => {
      const key = keyColumnOf(table);
      const ids = JSON.stringify(refused.map(({ baris_id }) => baris_id));
      const named = await query<{ id: string }>(
        `SELECT ${key} AS id FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?2)) AND (${namesThem(table, columns)})`,
        [people, ids],
      );
      return named.map(({ id }) => ({ tabel: table, baris_id: id }));
    }),
  );
  return [
    {
      statement: `UPDATE orders SET push_gagal = 0
        WHERE is_dirty = 1 AND ${IS_GIVEN_UP_ORDER} AND (${namesThem('orders', columns)})`,
      values: [people],
    },
    ...requeueStatements(rows.flat(), columns),
  ];
}

/** Also where it only belongs to their drawer, which had to wait as well. */
function namesThem(table: string, columns: PulledColumns): string {
  const there = columns.get(table);
  const people = '(SELECT value FROM json_each(?1))';
  return [
    'FALSE',
    ...AUTHOR_COLUMNS.filter((column) => there?.has(column)).map((column) => `${column} IN ${people}`),
    ...(there?.has('shift_id') ? [`shift_id IN (SELECT id FROM shifts WHERE user_id IN ${people})`] : []),
  ].join(' OR ');
}
