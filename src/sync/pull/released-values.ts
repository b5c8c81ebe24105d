import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { PulledRow } from '@/sync/ground/statement';
import { ifClean } from '@/sync/ground/upsert';

/** What only one row may have, and what its old holder has until the server's copy of that one follows, if any does. */
const UNIQUE = {
  vouchers: { within: null, column: 'code', meanwhile: "code || ' ' || id" },
  loyalty_members: { within: 'outlet_id', column: 'nik', meanwhile: 'NULL' },
} as const;

/** An owner gives the code of an old voucher to a new one, or finds an identity number at the wrong member. */
export async function releasedValuesStatements(
  table: keyof typeof UNIQUE,
  rows: readonly PulledRow[],
): Promise<BatchStatement[]> {
  const { within, column, meanwhile } = UNIQUE[table];
  const wanted = rows.filter((row) => row[column]).map((row) => [row.id, row[column], within && row[within]]);
  if (wanted.length === 0) return [];
  const holders = await query<{ id: string }>(
    `SELECT sini.id FROM json_each(?) AS tarikan
     CROSS JOIN ${table} AS sini ON sini.${column} = json_extract(tarikan.value, '$[1]')
       ${within ? `AND sini.${within} = json_extract(tarikan.value, '$[2]')` : ''}
     WHERE sini.id <> json_extract(tarikan.value, '$[0]')`,
    [JSON.stringify(wanted)],
  );
  if (holders.length === 0) return [];
  return [
    {
      statement: `UPDATE ${table} SET ${column} = ${meanwhile}
        WHERE id IN (SELECT value FROM json_each(?)) AND ${ifClean(table)}`,
      values: [JSON.stringify(holders.map(({ id }) => id))],
    },
  ];
}
