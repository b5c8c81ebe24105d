import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { PulledRow } from './statement';
import { ifClean } from './upsert';

/** An owner gives the code of an old voucher to a new one, while the old one stays here for the bills that name it. */
export async function releasedCodesStatements(vouchers: readonly PulledRow[]): Promise<BatchStatement[]> {
  if (vouchers.length === 0) return [];
  const holders = await query<{ id: string }>(
    `SELECT sini.id FROM json_each(?) AS tarikan
     CROSS JOIN vouchers AS sini ON sini.code = json_extract(tarikan.value, '$[1]')
     WHERE sini.id <> json_extract(tarikan.value, '$[0]')`,
    [JSON.stringify(vouchers.map(({ id, code }) => [id, code]))],
  );
  if (holders.length === 0) return [];
  return [
    {
      statement: `UPDATE vouchers SET code = code || ' ' || id
        WHERE id IN (SELECT value FROM json_each(?)) AND ${ifClean('vouchers')}`,
      values: [JSON.stringify(holders.map(({ id }) => id))],
    },
  ];
}
