import { query, type Query } from './database';

/** The columns of every table, by the tables' names. */
export async function readTableColumns(read: Query = query): Promise<Map<string, Set<string>>> {
  const rows = await read<{ table: string; columns: string }>(
    `SELECT t.name AS "table", json_group_array(c.name) AS columns
     FROM sqlite_schema AS t, pragma_table_info(t.name) AS c
     WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite\\_%' ESCAPE '\\' GROUP BY t.name ORDER BY t.name`,
  );
  return new Map(rows.map(({ table, columns }) => [table, new Set(JSON.parse(columns) as string[])]));
}
