import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly } from '@/db/statements';
import { parseObject } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { withBefore, type OwnChanges } from '@/sync/ground/own-changes';
import type { PulledRow } from '@/sync/ground/statement';
import {
  columnsOf,
  isSamePart,
  isSharedTable,
  partsOf,
  SHARED_TABLES,
  type Part,
  type SharedTable,
} from '@/sync/ground/row-parts';

/** What the server was last known to say of a row. */
export interface ToldRow {
  table: SharedTable;
  id: string;
  isi: PulledRow;
  ubahan: OwnChanges<PulledRow>;
  /** How it has left here since the server last answered: nobody knows whether that has arrived. */
  terkirim: readonly PulledRow[];
}

/** Until then, a copy may arrive that was sent without knowing of the change. Kept longer, it would undo later ones. */
const ON_THE_WAY_MS = 2 * 60_000;

export async function readToldRows(read: Query): Promise<ToldRow[]> {
  const rows = await read<Tables['baris_pusat']>('SELECT * FROM baris_pusat');
  return rows.flatMap(({ tabel: table, baris_id: id, isi, ubahan, terkirim }) =>
    isSharedTable(table)
      ? {
          table,
          id,
          isi: parseObject(isi) ?? {},
          ubahan: onTheWay(parseObject(ubahan) as OwnChanges<PulledRow>),
          terkirim: JSON.parse(terkirim) as PulledRow[],
        }
      : [],
  );
}

/** A row as it stands here. */
export const versionOf = (row: string) => `${row}.id || ' ' || ${row}.versi_lokal`;

/** As they were left by the last pull, which has joined what was changed here with the server's news. */
export async function readJoinedVersions(read: Query): Promise<string> {
  const rows = await read<{ versi: string }>(
    SHARED_TABLES.map((table) => `SELECT ${versionOf(table)} AS versi FROM ${table} WHERE is_dirty = 1`).join(
      ' UNION ALL ',
    ),
  );
  return JSON.stringify(rows.map(({ versi }) => versi));
}

function onTheWay(changes: OwnChanges<PulledRow>): OwnChanges<PulledRow> {
  const since = Date.parse(serverNowIso()) - ON_THE_WAY_MS;
  return Object.fromEntries(Object.entries(changes).filter(([, { pada }]) => Date.parse(pada) > since));
}

/** The server has these parts as they are here. */
export function withTaken(told: ToldRow, parts: readonly Part[], row: PulledRow): ToldRow {
  const ubahan = { ...told.ubahan };
  for (const part of parts.filter((one) => !isSamePart(one, row, told.isi))) {
    const before = knownBefore(told).filter((one) => !isSamePart(part, one, row));
    const columns = before.map((one) => columnsOf(part, one));
    ubahan[part[0]] = withBefore(ubahan[part[0]], columns, serverNowIso());
  }
  return { ...told, ubahan };
}

/** All that the server may have had of the row until now. */
export const knownBefore = ({ isi, terkirim }: ToldRow): readonly PulledRow[] => [isi, ...terkirim];

export function withContent(told: ToldRow, row: PulledRow): ToldRow {
  return { ...told, isi: columnsOf(partsOf(told.table).flat(), row) };
}

export function rememberRowStatements({ table, id, isi, ubahan, terkirim }: ToldRow): BatchStatement[] {
  const texts = {
    isi: JSON.stringify(isi),
    ubahan: JSON.stringify(ubahan),
    terkirim: JSON.stringify(terkirim),
  };
  const row = { tabel: table, baris_id: id, ...texts };
  return [forgetRowStatement({ table, id }), insertQuietly('baris_pusat', row)];
}

/**
 * Before they leave: an answer that gets lost may still have been accepted, and others may change the row from then on.
 * What is already kept of a row stays.
 */
export function leavingRowStatements(table: string, row: PulledRow): BatchStatement[] {
  if (!isSharedTable(table)) return [];
  const isi = JSON.stringify(columnsOf(partsOf(table).flat(), row));
  return [
    insertQuietly('baris_pusat', { tabel: table, baris_id: String(row.id), isi }),
    {
      statement: `UPDATE baris_pusat SET terkirim = json_insert(terkirim, '$[#]', json(?1))
        WHERE tabel = ?2 AND baris_id = ?3
          AND NOT EXISTS (SELECT 1 FROM json_each(terkirim) WHERE value = json(?1))`,
      values: [isi, table, String(row.id)],
    },
  ];
}

/** Only as long as the row stands here as it was sent. */
export function contentStatement({ table, id, isi }: ToldRow, version: number): BatchStatement {
  return {
    statement: `UPDATE baris_pusat SET isi = ?, terkirim = '[]' WHERE tabel = ? AND baris_id = ?
      AND EXISTS (SELECT 1 FROM ${table} WHERE id = baris_id AND versi_lokal = ?)`,
    values: [JSON.stringify(isi), table, id, version],
  };
}

export function forgetRowStatement({ table, id }: Pick<ToldRow, 'table' | 'id'>): BatchStatement {
  return { statement: 'DELETE FROM baris_pusat WHERE tabel = ? AND baris_id = ?', values: [table, id] };
}
