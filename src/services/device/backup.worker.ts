import { isDeviceLocalSetting } from '@/lib/backup/device-local-settings';
import {
  checkInSteps,
  decryptLegacyBackup,
  openBackup,
  sealBackup,
  type BackupEnvelope,
  type ReadContent,
} from '@/lib/backup/backup-format';
import type { BackupKeyRecord } from '@/lib/backup/backup-key';
import {
  readPayload,
  readRows,
  toFill,
  writePayload,
  type Payload,
  type PayloadHead,
} from '@/lib/backup/payload';
import { lackOfRoom } from '@/platform/lack-of-room';
import { release } from '@/platform/release';
import {
  askForRoom,
  evenSizes,
  isDiskFull,
  removeScratchFolder,
  scratchDatabases,
  type ScratchDatabase,
  type ScratchDatabases,
} from '@/platform/scratch-databases';
import type { DatabaseFile } from '@/platform/sqlite-file';
import { answerCalls } from '@/platform/worker-calls';
import { AUDIT_ROWS, BACKUP_TABLES } from './backup-tables';
import type { BackupRows } from './restore-tables';

/* The heavy half of backups, beside the counter instead of in front of it, and without the whole history in memory. */

type Bytes = Uint8Array<ArrayBuffer>;

const PIECE_BYTES = 4 * 1024 * 1024;

let disk: ScratchDatabases;
/** The app's database as it was at one moment. */
let copy: ScratchDatabase;
/** What is under way, of which the page asks for one step after the other. */
let work: Iterator<unknown> | AsyncIterator<unknown>;
let opened: { payload: Payload; read: ReadContent };
let tell: (share: number) => void;

const operations = {
  askForRoom: (bytes: number) => askForRoom(evenSizes(bytes)),

  async beginCopy(room: number | null): Promise<void> {
    disk = await scratchDatabases(room);
    copy = disk.open('salinan');
  },

  /** The next bytes of the database's file. */
  async addToCopy(piece: Bytes, at: number): Promise<void> {
    // Without its log beside it, the file must not say that it has one.
    if (at === 0) piece.fill(1, 18, 20);
    try {
      copy.file.write(piece, at);
      // What gathers in the disk's cache would have to be written before the next sale is.
      copy.file.flush();
    } catch (error) {
      // The engine only says that it couldn't write.
      if (await isDiskFull(piece)) throw lackOfRoom();
      throw error;
    }
    release(piece);
  },

  hasLostCopy(): boolean {
    try {
      copy.file.size();
      return false;
    } catch {
      return true;
    }
  },

  removeCopy: () => disk?.remove(),

  removeLeftCopy: removeScratchFolder,

  /** Begins a backup with every row of the copy, encrypted. */
  seal(head: PayloadHead, key: BackupKeyRecord): void {
    work = sealBackup(writePayload(head, tablesOf(copy)), key);
  },

  /** Begins a copy for people who look for faults: whoever gets it must not be able to act as the tablet. */
  blankCredentials(): void {
    const clean = disk.open('bersih');
    copy.db.exec(
      "UPDATE app_settings SET value = '' WHERE key IN ('device_token', 'auth_token', 'calon_pemilik_pusat')",
    );
    // Written anew, since the old values would go on lying in the file's free room.
    copy.db.exec("VACUUM INTO '/bersih'");
    work = piecesOf(clean.file);
  },

  /** Begins to read a file, whose envelope is given at the end if all of it is right. */
  check(file: Blob, dek: Bytes): void {
    work = checkInSteps(file, dek, (share) => tell(share));
  },

  nextStep: async () => work.next(),

  /** What the file says of itself; its rows are fetched piece by piece. */
  async open(file: Blob, key: { envelope: BackupEnvelope; dek: Bytes } | CryptoKey): Promise<Payload> {
    if ('dek' in key) {
      const { envelope, dek } = key;
      const { found, read } = await openBackup(file, envelope, dek, readPayload, tell);
      opened = { payload: found, read };
    } else {
      const bytes = await decryptLegacyBackup(file, key, tell);
      opened = { payload: await readPayload([bytes]), read: async (from, to) => bytes.subarray(from, to) };
    }
    return opened.payload;
  },

  async rows(table: string, from: number | null): ReturnType<BackupRows['read']> {
    const { payload, read } = opened;
    const { rows, next } = await readRows(read, payload.tables!.get(table)!, from);
    return { rows: toFill(table, rows), next };
  },
};

export type BackupOperations = typeof operations;

answerCalls(operations, (report) => (tell = report));

function* piecesOf(file: DatabaseFile): Generator<Bytes> {
  for (let from = 0; ; from += PIECE_BYTES) {
    const piece = file.read(from, PIECE_BYTES);
    if (piece.length === 0) return;
    yield piece;
  }
}

function* tablesOf({ db, texts }: ScratchDatabase): Generator<[string, Iterable<Uint8Array>]> {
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
  function* counted(rows: Iterable<Uint8Array>): Generator<Uint8Array> {
    for (const row of rows) {
      done += 1;
      if (done % 5000 === 0) tell(done / total);
      yield row;
    }
  }
  for (const [table, from] of sources) {
    const columns = db.selectValues('SELECT name FROM pragma_table_info(?)', [table]) as string[];
    yield [table, counted(texts(rowsSql(columns, from)))];
  }
}

/** The rows as JSON. SQLite writes it ten times faster than it hands out the values. */
function rowsSql(columns: readonly string[], from: string): string {
  const whole = columns.map((name) => `'${name}', "${name}"`).join(', ');
  const filled = columns.map(
    (name) => `CASE WHEN "${name}" IS NOT NULL THEN ',"${name}":' || json_quote("${name}") END`,
  );
  // The first row names every column. In the others, what is empty would be half of the file.
  return `SELECT * FROM (SELECT json_object(${whole}) FROM ${from} LIMIT 1)
    UNION ALL SELECT '{' || SUBSTR(CONCAT(${filled.join(', ')}), 2) || '}' FROM (SELECT * FROM ${from} LIMIT -1 OFFSET 1)`;
}
