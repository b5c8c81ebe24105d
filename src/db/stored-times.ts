import type { SqliteConnection } from '@/platform/sqlite';
import { tablesWith } from './tables';
import { TIME_COLUMNS } from './time-columns';

/** As `nowIso` writes it; null for what is no time. */
const momentOf = (column: string) => `strftime('%Y-%m-%dT%H:%M:%fZ', ${column})`;
/** Some days begin at midnight in Jakarta. */
const dayOf = (column: string) =>
  `IIF(time(${column}) = '17:00:00', date(${column}, '+7 hours'), substr(${column}, 1, 10))`;

/** Each drawer comes back from the server, which writes all times alike. */
const HAS_OTHERS = `SELECT 1 FROM (SELECT opened_at FROM shifts ORDER BY rowid DESC LIMIT 20)
  WHERE opened_at <> ${momentOf('opened_at')} LIMIT 1`;

/**
 * Older versions took times over as the server writes them, and their backups still hold such rows. Master data comes
 * whole and needs no help.
 */
export async function respellStoredTimes(db: SqliteConnection): Promise<void> {
  if ((await db.query(HAS_OTHERS)).length === 0) return;
  const columns = await db.query(
    `SELECT t.value AS "table", json_group_array(c.name) AS names
     FROM json_each(?) AS t, pragma_table_info(t.value) AS c
     WHERE c.name IN (SELECT value FROM json_each(?)) GROUP BY t.value`,
    [JSON.stringify(tablesWith('refers')), JSON.stringify([...TIME_COLUMNS.keys()])],
  );
  const changes = columns.map(({ table, names }) => {
    const times = (JSON.parse(String(names)) as string[]).map((name) => {
      const time = TIME_COLUMNS.get(name) === 'day' ? dayOf(name) : momentOf(name);
      return [name, time] as const;
    });
    return {
      statement: `UPDATE ${String(table)} SET ${times.map(([name, time]) => `${name} = COALESCE(${time}, ${name})`).join(', ')}
        WHERE ${times.map(([name, time]) => `${name} <> ${time}`).join(' OR ')}`,
    };
  });
  await db.runSet(changes, false);
}
