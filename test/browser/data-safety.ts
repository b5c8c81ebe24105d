import { getFirst, query, run, runBatch } from '@/db/database';
import { readSetting } from '@/db/settings';
import { checkBackup, parseBackupEnvelope } from '@/lib/backup/backup-format';
import { unwrapBackupKey } from '@/lib/backup/backup-key';
import { files, type FilePlace } from '@/platform/files';
import { SCRATCH_FOLDER } from '@/platform/scratch-folder';
import { readOutletResetCounter } from '@/services/central/reset-counter';
import { listBackupFiles, setAutoBackupSchedule, type BackupFileEntry } from '@/services/device/backup-files';
import { setBackupPassword } from '@/services/device/backup-keys';
import { createBackup } from '@/services/device/backup.service';
import { clearOutletData } from '@/services/device/outlet-clearing';
import { restoreBackup } from '@/services/device/restore.service';

export type Act = 'backUp' | 'backUpByNight' | 'changePassword' | 'restore' | 'empty';

/** Two backups of different sales, by the letter that these begin with. */
export type Kept = Record<'a' | 'b', string>;

export interface Look {
  integrity: string;
  orphans: number;
  triggers: number;
  /** Whole orders by their letter. */
  orders: Record<string, number>;
  torn: number;
  quarantined: number;
  counter: number;
  /** Half files, and readable copies of the data. */
  left: string[];
  /** Which of the passwords opens each backup; null when none does. */
  files: Record<string, string | null>;
}

const LINES = 2;
/** With a few small files it takes a second. */
const REWRITE_MS = 120_000;
/** The app does it right after the unlocking. */
const TIDY_MS = 30_000;

/** As at the beginning of each round: one kind of sales, both backups, and nothing else. */
export async function prepare(
  orders: number,
  passwords: readonly string[],
  known?: Kept,
): Promise<Look & { kept: Kept }> {
  const kept = known ?? (await makeBackups(orders, passwords[0]!));
  for (const { fileName, filePath, direktori } of await listBackupFiles()) {
    if (!Object.values(kept).includes(fileName)) await files.remove(direktori as FilePlace, filePath);
  }
  await run('DELETE FROM karantina_kosong');
  if (!(await getFirst('SELECT 1 FROM orders'))) await sell('a', orders);
  return { ...(await look(passwords)), kept };
}

export async function perform(task: { act: Act; kept: Kept; pin: string; password: string }): Promise<void> {
  const { outletId, userId } = await whereAndWho();
  const { act, kept, pin } = task;
  if (act === 'backUp') await createBackup(outletId, userId);
  if (act === 'backUpByNight') {
    await createBackup(outletId, userId, undefined, { isNightly: true, quiet: true });
  }
  if (act === 'changePassword') {
    await setBackupPassword({ outletId, userId, sandiBaru: task.password, bukti: pin });
  }
  if (act === 'restore') {
    const [order] = await query<{ id: string }>('SELECT id FROM orders LIMIT 1');
    const name = order!.id.startsWith('a') ? kept.b : kept.a;
    const file = (await listBackupFiles()).find(({ fileName }) => fileName === name)!;
    await restoreBackup(file, outletId, userId, { pinPemilik: pin, cadangkanDulu: true });
  }
  if (act === 'empty') {
    const kosongKe = ((await readOutletResetCounter(outletId)) ?? 0) + 1;
    await clearOutletData({ outletId, kosongKe, userId: null, asal: 'pusat' });
  }
}

export async function look(passwords: readonly string[]): Promise<Look> {
  const { outletId } = await whereAndWho();
  const count = async (rows: string) =>
    (await getFirst<{ n: number }>(`SELECT COUNT(*) AS n FROM ${rows}`))!.n;
  const lines = '(SELECT COUNT(*) FROM order_items WHERE order_id = orders.id)';
  const orders = await query<{ letter: string; n: number }>(
    `SELECT SUBSTR(id, 1, 1) AS letter, COUNT(*) AS n FROM orders WHERE ${lines} = ${LINES} GROUP BY letter`,
  );
  const integrity = await query<{ integrity_check: string }>('PRAGMA integrity_check');
  // Until then the app goes on with what a change of the password has left.
  for (
    const end = Date.now() + REWRITE_MS;
    (await readSetting('cadangan_lama_selesai')) !== '1';
    await wait(100)
  ) {
    if (Date.now() > end) throw new Error('A broken-off change of the backup password is never finished.');
  }
  let left = await leftBehind();
  for (const end = Date.now() + TIDY_MS; left.length > 0 && Date.now() < end; left = await leftBehind()) {
    await wait(100);
  }
  const opened: Look['files'] = {};
  for (const file of await listBackupFiles()) opened[file.fileName] = await passwordOf(file, passwords);
  return {
    integrity: integrity.map((row) => row.integrity_check).join('; '),
    orphans: (await query('PRAGMA foreign_key_check')).length,
    triggers: await count("sqlite_schema WHERE type = 'trigger'"),
    orders: Object.fromEntries(orders.map(({ letter, n }) => [letter, n])),
    torn: await count(`orders WHERE ${lines} <> ${LINES}`),
    quarantined: await count("karantina_kosong WHERE tabel IN ('orders', 'order_items')"),
    counter: (await readOutletResetCounter(outletId)) ?? 0,
    left,
    files: opened,
  };
}

async function leftBehind(): Promise<string[]> {
  const root = await navigator.storage.getDirectory();
  const isCopied = await root.getDirectoryHandle(SCRATCH_FOLDER).catch(() => null);
  const places = ['app', 'cache', 'documents'] as const;
  const kept = (await Promise.all(places.map((place) => files.list(place, '')))).flat();
  const half = kept.filter(({ name, size }) => size === 0 || /-baru\.svbackup$|\.crswap$|\.db$/.test(name));
  return [...half.map(({ name }) => name), ...(isCopied ? [SCRATCH_FOLDER] : [])];
}

async function makeBackups(orders: number, password: string): Promise<Kept> {
  const { outletId, userId } = await whereAndWho();
  await setBackupPassword({ outletId, userId, sandiBaru: password });
  await setAutoBackupSchedule(false, '02:00', userId);
  const made: string[] = [];
  for (const letter of ['a', 'b']) {
    await runBatch([{ statement: 'DELETE FROM order_items' }, { statement: 'DELETE FROM orders' }]);
    await sell(letter, orders);
    made.push((await createBackup(outletId, userId)).namaBerkas);
    // Their names tell them apart by the second.
    await wait(1000);
  }
  return { a: made[0]!, b: made[1]! };
}

/** None of it is sent yet. */
async function sell(letter: string, orders: number): Promise<void> {
  const each = 'WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ?1)';
  await runBatch([
    {
      statement: `${each} INSERT INTO orders
          (id, local_order_number, outlet_id, order_type, total, status, created_at, is_dirty)
        SELECT ?2 || n, ?2 || n, (SELECT id FROM outlets), 'takeaway', 10000, 'paid', ?3, 1 FROM urutan`,
      values: [orders, letter, new Date().toISOString()],
    },
    ...Array.from({ length: LINES }, (_, line) => ({
      statement: `${each} INSERT INTO order_items
          (id, order_id, menu_item_id, name, unit_price, quantity, subtotal, is_dirty)
        SELECT ?2 || n || '-' || ?3, ?2 || n, (SELECT id FROM menu_items WHERE is_bundle = 0), 'Kopi', 5000, 1, 5000, 1
        FROM urutan`,
      values: [orders, letter, line],
    })),
  ]);
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function whereAndWho(): Promise<{ outletId: string; userId: string }> {
  const [outlet] = await query<{ id: string }>('SELECT id FROM outlets');
  const [owner] = await query<{ id: string }>("SELECT id FROM users WHERE role = 'owner' AND is_active = 1");
  return { outletId: outlet!.id, userId: owner!.id };
}

async function passwordOf(
  { filePath, direktori }: BackupFileEntry,
  passwords: readonly string[],
): Promise<string | null> {
  const file = (await files.read(direktori as FilePlace, filePath))!;
  const envelope = await parseBackupEnvelope(file);
  for (const password of envelope ? passwords.toReversed() : []) {
    const dek = await unwrapBackupKey(envelope!.bungkus, password).catch(() => null);
    if (dek && (await checkBackup(file, dek).catch(() => null))) return password;
  }
  return null;
}
