import type { Database } from '@sqlite.org/sqlite-wasm';
import { isDeviceLocalSetting } from '@/lib/backup/device-local-settings';
import { decryptLegacyBackup, openBackup, sealBackup, type BackupEnvelope } from '@/lib/backup/backup-format';
import type { BackupKeyRecord } from '@/lib/backup/backup-key';
import { readPayload, readRows, writePayload, type Payload, type PayloadHead } from '@/lib/backup/payload';
import { stagesOf } from '@/lib/stages';
import { exportSqliteImage, openSqliteImage } from '@/platform/sqlite-module';
import { answerCalls } from '@/platform/worker-calls';
import { AUDIT_ROWS, BACKUP_TABLES } from './backup-tables';

/* The heavy half of backups, beside the counter instead of in front of it. */

let opened: { bytes: Uint8Array<ArrayBuffer>; payload: Payload } | undefined;
let tell: (share: number) => void;

const operations = {
  /** Every row of a database file, encrypted: the finished backup. */
  async seal(image: Uint8Array, head: PayloadHead, key: BackupKeyRecord): Promise<Blob> {
    const db = await openSqliteImage(image);
    try {
      const stage = stagesOf(tell);
      const payload = await writePayload(head, tablesOf(db, stage(0.7)));
      return await sealBackup(payload, key, stage(1));
    } finally {
      db.close();
    }
  },

  /** A copy for people who look for faults: whoever gets it must not be able to act as the tablet. */
  async blankCredentials(image: Uint8Array): Promise<Uint8Array> {
    const db = await openSqliteImage(image);
    try {
      // Without the clean-up the old values would go on lying in the file's free room.
      db.exec(`UPDATE app_settings SET value = '' WHERE key IN ('device_token', 'auth_token', 'calon_pemilik_pusat');
        VACUUM`);
      return await exportSqliteImage(db);
    } finally {
      db.close();
    }
  },

  /** What the file says of itself; its rows are fetched piece by piece. */
  async open(file: Blob, key: { envelope: BackupEnvelope; dek: Uint8Array<ArrayBuffer> } | CryptoKey) {
    const bytes =
      'dek' in key
        ? await openBackup(file, key.envelope, key.dek, tell)
        : await decryptLegacyBackup(file, key, tell);
    const payload = readPayload(bytes);
    opened = { bytes, payload };
    return { ...payload, size: bytes.length };
  },

  rows(table: string, from: number | null, count: number) {
    const span = opened?.payload.tables?.get(table);
    return span ? readRows(opened!.bytes, span, from, count) : { rows: [], next: null };
  },
};

export type BackupOperations = typeof operations;

answerCalls(operations, (report) => (tell = report));

function* tablesOf(db: Database, onProgress: (share: number) => void): Generator<[string, Iterable<string>]> {
  // The copy is the worker's own: what belongs to the device alone needn't be passed over, it can go.
  const local = (db.selectValues('SELECT key FROM app_settings') as string[]).filter(isDeviceLocalSetting);
  db.exec({
    sql: 'DELETE FROM app_settings WHERE key IN (SELECT value FROM json_each(?))',
    bind: [JSON.stringify(local)],
  });
  const sources = [
    ...BACKUP_TABLES.map((table) => [table, `"${table}"`] as const),
    ['audit_log', `(SELECT * FROM audit_log ORDER BY created_at DESC LIMIT ${AUDIT_ROWS})`] as const,
  ];
  const counts = sources.map(([, from]) => Number(db.selectValue(`SELECT COUNT(*) FROM ${from}`)));
  const total = counts.reduce((sum, count) => sum + count, 0);
  let done = 0;
  const countRow = () => {
    done += 1;
    if (done % 5000 === 0) onProgress(done / total);
  };
  for (const [table, from] of sources) yield [table, rowsOf(db, table, from, countRow)];
}

/** The rows as JSON. SQLite writes it ten times faster than it hands out the values. */
function* rowsOf(db: Database, table: string, from: string, countRow: () => void): Generator<string> {
  const columns = db.selectValues('SELECT name FROM pragma_table_info(?)', [table]) as string[];
  const whole = columns.map((name) => `'${name}', "${name}"`).join(', ');
  const filled = columns.map(
    (name) => `CASE WHEN "${name}" IS NOT NULL THEN ',"${name}":' || json_quote("${name}") END`,
  );
  // The first row names every column. In the others, what is empty would be half of the file.
  for (const select of [
    `SELECT json_object(${whole}) FROM ${from} LIMIT 1`,
    `SELECT '{' || SUBSTR(CONCAT(${filled.join(', ')}), 2) || '}' FROM ${from} LIMIT -1 OFFSET 1`,
  ]) {
    const selected = db.prepare(select);
    try {
      while (selected.step()) {
        countRow();
        yield selected.getString(0)!;
      }
    } finally {
      selected.finalize();
    }
  }
}
