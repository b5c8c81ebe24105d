import { dalamTransaksiTanpaKunciAsing, type BatchStatement, type Query } from '@/db/database';
import { RESTORED_KEY, rotateDataEpochStatements } from '@/db/data-epoch';
import { settingUpsertStatement } from '@/db/settings';
import { isDeviceLocalSetting } from '@/lib/backup/device-local-settings';
import type { RowsToFill } from '@/lib/backup/payload';
import { restoredOrdersStatement } from '@/services/kitchen/adoption';
import { BACKUP_TABLES } from './backup-tables';
import { FILE_AND_SYNC_TABLES } from './unsent-counts';

/** The restored rows name others that nobody has. Nothing was changed. */
export class GalatCadanganTakUtuh extends Error {
  override readonly name = 'GalatCadanganTakUtuh';
}

/** The backup's content, fetched piece by piece. */
export interface BackupRows {
  tables: ReadonlySet<string>;
  /** The next rows from a place on, and where to go on; null at the end. */
  read: (table: string, from: number | null) => Promise<{ rows: RowsToFill; next: number | null }>;
}

/** What the server has told since the backup, and couldn't come in yet, comes once more: the restored stock lacks it. */
const TOLD_AGAIN: BatchStatement = {
  statement: `DELETE FROM tarikan_tertunda WHERE pertama > COALESCE(
    (SELECT updated_at FROM app_settings WHERE key = 'pull_transaksi_since'), '')`,
};
const MOST_REPAIRS = 10;

type Tools = { query: Query; runBatch: (statements: readonly BatchStatement[]) => Promise<void> };

/** Puts the backup in the place of the tablet's business data, all of it or nothing. */
export async function replaceTablesFromBackup(source: BackupRows): Promise<void> {
  const restored = [...BACKUP_TABLES, 'audit_log'].filter((table) => source.tables.has(table));
  await dalamTransaksiTanpaKunciAsing(async (tools) => {
    const { query, runBatch } = tools;
    const [epoch] = await query<{ value: string }>(
      "SELECT value FROM app_settings WHERE key = 'epoch_versi'",
    );
    const kept = (await query<{ key: string }>('SELECT key FROM app_settings'))
      .map(({ key }) => key)
      .filter(isDeviceLocalSetting);
    // The schema's guards judge what people do now; what was stored once comes back as it was.
    const guards = await query<{ name: string; sql: string }>(
      "SELECT name, sql FROM sqlite_schema WHERE type = 'trigger'",
    );
    await runBatch([
      ...guards.map(({ name }) => ({ statement: `DROP TRIGGER "${name}"` })),
      ...[...FILE_AND_SYNC_TABLES, ...restored.toReversed()].map((table) =>
        table === 'app_settings'
          ? {
              statement: 'DELETE FROM app_settings WHERE key NOT IN (SELECT value FROM json_each(?))',
              values: [JSON.stringify(kept)],
            }
          : { statement: `DELETE FROM "${table}"` },
      ),
    ]);
    for (const table of restored) await fillTable(tools, source, table);
    await runBatch([
      ...guards.map(({ sql }) => ({ statement: sql })),
      restoredOrdersStatement(),
      ...rotateDataEpochStatements(epoch?.value ?? ''),
      settingUpsertStatement(RESTORED_KEY, '1'),
      TOLD_AGAIN,
    ]);
    await repairForeignKeysAfterRestore(tools, new Set(restored));
  });
}

/** Rows of tables that the file doesn't carry may have lost their parents. What can be let go is. */
export async function repairForeignKeysAfterRestore(
  { query, runBatch }: Tools,
  restored: ReadonlySet<string>,
): Promise<void> {
  for (let pass = 0; pass < MOST_REPAIRS; pass += 1) {
    const violations = await query<Violation>(
      `SELECT v."table", v.rowid AS row, v.parent, k."from" AS "column", c."notnull" AS isNeeded
       FROM pragma_foreign_key_check AS v
       LEFT JOIN pragma_foreign_key_list(v."table") AS k ON k.id = v.fkid
       LEFT JOIN pragma_table_info(v."table") AS c ON c.name = k."from"`,
    );
    if (violations.length === 0) return;
    await runBatch(violations.map((violation) => repairStatement(violation, restored)));
  }
  throw new GalatCadanganTakUtuh(
    'Cadangan tidak bisa dipulihkan: rujukan antartabel tidak bisa dirapikan. Data di tablet tidak diubah.',
  );
}

interface Violation {
  table: string;
  row: number | null;
  parent: string;
  column: string | null;
  isNeeded: number | null;
}

function repairStatement(
  { table, row, parent, column, isNeeded }: Violation,
  restored: ReadonlySet<string>,
): BatchStatement {
  if (row === null || column === null) {
    throw new GalatCadanganTakUtuh(
      `Cadangan tidak bisa dipulihkan: rujukan ${table} ke ${parent} tidak utuh. Data di tablet tidak diubah.`,
    );
  }
  if (!restored.has(table)) return { statement: `DELETE FROM "${table}" WHERE rowid = ?`, values: [row] };
  if (!restored.has(parent) && !isNeeded) {
    return { statement: `UPDATE "${table}" SET "${column}" = NULL WHERE rowid = ?`, values: [row] };
  }
  throw new GalatCadanganTakUtuh(
    `Cadangan tidak bisa dipulihkan: data ${table} merujuk ${parent} yang tidak ada di berkas. Data di tablet tidak diubah.`,
  );
}

async function fillTable({ query, runBatch }: Tools, source: BackupRows, table: string): Promise<void> {
  const known = new Set(
    (await query<{ name: string }>('SELECT name FROM pragma_table_info(?)', [table])).map(({ name }) => name),
  );
  let columns: string[] | undefined;
  for await (const { columns: named, filled, values } of piecesOf(source, table)) {
    if (named.length === 0) continue;
    // Columns that the table has no more go, and those it has got since take their defaults.
    columns ??= named.filter((name) => known.has(name));
    if (columns.length === 0) return;
    const selected = columns.map((name) => {
      const place = filled.indexOf(name);
      return place < 0 ? 'NULL' : `json_extract(value, '$[${place}]')`;
    });
    await runBatch([
      {
        // The rows as one text: binding them value by value takes twice as long, and so does finding each value by
        // its name. The limit keeps SQLite from reading a row's text anew for each of its columns.
        statement: `INSERT OR IGNORE INTO "${table}" (${columns.map((name) => `"${name}"`).join(', ')})
          SELECT ${selected.join(', ')} FROM (SELECT value FROM json_each(CAST(? AS TEXT)) LIMIT -1)`,
        values: [values],
      },
    ]);
  }
}

/** Each piece is read while the one before it is being written. */
async function* piecesOf(source: BackupRows, table: string): AsyncGenerator<RowsToFill> {
  let piece = source.read(table, null);
  for (;;) {
    const { rows, next } = await piece;
    if (next !== null) {
      piece = source.read(table, next);
      // Should the writing fail, nobody waits for this one any more.
      piece.catch(() => undefined);
    }
    yield rows;
    if (next === null) return;
  }
}
