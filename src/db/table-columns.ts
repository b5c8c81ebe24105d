/*
 * Reads from SQLite's own schema which columns the tables have. One query gives a row per table
 * with its columns packed as JSON, unpacked here into nested maps.
 */
import { query, type Query } from './database';

export interface TableColumn {
  isText: boolean;
  mayBeEmpty: boolean;
}

/** The columns of every table, by the tables' names. */
export async function readTableColumns(read: Query = query): Promise<Map<string, Map<string, TableColumn>>> {
  // In LIKE a bare underscore matches any character, hence the escape. SQLite has no booleans:
  // comparisons arrive as 1 or 0.
  const rows = await read<{ table: string; columns: string }>(
    `SELECT t.name AS "table", json_group_array(json_array(c.name, c.type = 'TEXT', c."notnull" = 0)) AS columns
     FROM sqlite_schema AS t, pragma_table_info(t.name) AS c
     WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite\\_%' ESCAPE '\\' GROUP BY t.name ORDER BY t.name`,
  );
  const columnsIn = (text: string) =>
    (JSON.parse(text) as [name: string, isText: number, mayBeEmpty: number][]).map(
      ([name, isText, mayBeEmpty]) => [name, { isText: isText === 1, mayBeEmpty: mayBeEmpty === 1 }] as const,
    );
  return new Map(rows.map(({ table, columns }) => [table, new Map(columnsIn(columns))]));
}
