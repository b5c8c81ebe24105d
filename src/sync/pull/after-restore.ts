import { query, runBatch } from '@/db/background';
import { RESTORED_KEY } from '@/db/data-epoch';
import { deleteSettingStatement, readSetting } from '@/db/settings';
import { LATER_COUNTS } from '@/db/tables';
import { CALLED_OFF_SQL, isDisputed } from './orders';
import type { PulledTables } from '@/sync/ground/statement';

/**
 * What a backup holds as unsent may have been sent since, and changed after that. Until the server has told, nothing of
 * it may go there: it would undo a void, or open a counted drawer.
 */
export async function hasStaleMarks(): Promise<boolean> {
  return (await readSetting(RESTORED_KEY, query)) !== null;
}

/** By table, when the server's copy (`pusat`) is what became of the restored row. */
const IS_OVERTAKEN: Readonly<Record<string, string>> = {
  orders: `(pusat.updated_at > orders.updated_at OR pusat.status IN ${CALLED_OFF_SQL})
    AND NOT ${isDisputed('orders', { status: 'pusat.status', receipt: 'pusat.struk_kode' })}`,
  shifts: "pusat.status = 'closed'",
  ...Object.fromEntries(LATER_COUNTS.map((table) => [table, `pusat.updated_at > ${table}.updated_at`])),
};
const COMPARED = ['id', 'updated_at', 'status', 'struk_kode'];

/** The server's later copies come in as if nothing here were unsent. */
export async function giveWayAfterRestore(tables: PulledTables): Promise<void> {
  if (!(await hasStaleMarks())) return;
  const columns = COMPARED.map((column, at) => `json_extract(value, '$[${at}]') AS ${column}`).join(', ');
  await runBatch(
    Object.entries(IS_OVERTAKEN).flatMap(([table, isOvertaken]) => {
      const rows = (tables[table] ?? []).map((row) => COMPARED.map((column) => row[column] ?? null));
      if (rows.length === 0) return [];
      return {
        statement: `UPDATE ${table} SET is_dirty = 0 FROM (SELECT ${columns} FROM json_each(?)) AS pusat
          WHERE ${table}.id = pusat.id AND ${table}.is_dirty = 1 AND ${isOvertaken}`,
        values: [JSON.stringify(rows)],
      };
    }),
  );
}

/** The server has told everything: what is still unsent goes there as ever. */
export async function forgetRestore(): Promise<void> {
  if (await hasStaleMarks()) await runBatch([deleteSettingStatement(RESTORED_KEY)]);
}
