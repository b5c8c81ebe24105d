import { query, type Query } from './database';
import { TIME_COLUMNS, type TimeKind } from './time-columns';

export interface TableColumn {
  kind: 'number' | 'text' | TimeKind;
  mayBeEmpty: boolean;
}

/** The columns of every table, by the tables' names. */
export async function readTableColumns(read: Query = query): Promise<Map<string, Map<string, TableColumn>>> {
  const rows = await read<{ table: string; columns: string }>(
    `SELECT t.name AS "table", json_group_array(json_array(c.name, c.type = 'TEXT', c."notnull" = 0)) AS columns
     FROM sqlite_schema AS t, pragma_table_info(t.name) AS c
     WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite\\_%' ESCAPE '\\' GROUP BY t.name ORDER BY t.name`,
  );
  return new Map(
    rows.map(({ table, columns }) => {
      const known = JSON.parse(columns) as [name: string, isText: number, mayBeEmpty: number][];
      return [
        table,
        new Map(
          known.map(([name, isText, mayBeEmpty]) => {
            const kind = isText ? (TIME_COLUMNS.get(name) ?? 'text') : 'number';
            return [name, { kind, mayBeEmpty: mayBeEmpty === 1 }];
          }),
        ),
      ];
    }),
  );
}
