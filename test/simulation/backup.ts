import { toFill } from '@/lib/backup/payload';
import type { Row } from '@/platform/sqlite';
import type { Tablet } from './tablet';

/** What a tablet held at some moment, by table. */
export type Backup = ReadonlyMap<string, Row[]>;

export function backUp({ app, database }: Tablet): Backup {
  return new Map(
    app.BACKUP_TABLES.map((table) => [table, database.selectObjects(`SELECT * FROM ${table}`) as Row[]]),
  );
}

/** Puts it in the place of everything since, of which the server must know. The tablet has to be started again. */
export async function restore({ app }: Tablet, backup: Backup): Promise<boolean> {
  if (app.sinkronSedangBerjalan() || (await app.hitungBelumTerkirim()).total > 0) return false;
  await app.replaceTablesFromBackup({
    tables: new Set(backup.keys()),
    async read(table) {
      const rows = backup.get(table)!;
      // Earlier versions take the rows themselves.
      return { rows: Object.assign([...rows], toFill(table, rows)), next: null };
    },
  });
  return true;
}
