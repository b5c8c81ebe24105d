import { parseBackupEnvelope } from '@/lib/backup/backup-format';
import type { BackupKeyRecord } from '@/lib/backup/backup-key';
import { files } from '@/platform/files';
import { isInUse, type BackupFolderFile } from './backup-folder';
import { checkedBy, hasRoom, withBackupWorker } from './backup-worker';
import { KEPT_WHOLE, nightlyCopies, removeNightly } from './nightly-copies';
import { NoRoomForBackup } from './no-room-for-backup';

/**
 * Where only room is missing, the work is done anew, each time with one more of the oldest nightly copies gone. None goes
 * where the browser knows that all of them together wouldn't be enough.
 */
export async function makingRoom<Result>(key: BackupKeyRecord, work: () => Promise<Result>): Promise<Result> {
  let spare: BackupFolderFile[] | undefined;
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof NoRoomForBackup)) throw error;
      if (!spare) {
        spare = await spareCopies(key);
        const missing = error.needed - spare.reduce((room, { size }) => room + size, 0);
        if (missing > 0 && !(await hasRoom(missing))) throw error;
      }
      if (!(await removeOneOf(spare))) throw error;
    }
  }
}

/**
 * In the order in which they go: what was left half, then what no longer opens, then the oldest. Reading fails for other
 * reasons, too: what has an end goes only where enough others have just been opened.
 */
async function spareCopies(key: BackupKeyRecord): Promise<BackupFolderFile[]> {
  const half: BackupFolderFile[] = [];
  const unopened: BackupFolderFile[] = [];
  const older: BackupFolderFile[] = [];
  let whole = 0;
  for (const copy of (await nightlyCopies()).toReversed()) {
    if (isInUse(copy)) continue;
    const file = await files.read(copy.directory, copy.path);
    if (!file || !(await parseBackupEnvelope(file))) half.push(copy);
    else if (whole === KEPT_WHOLE) older.unshift(copy);
    else if (await opens(file, key)) whole += 1;
    else unopened.push(copy);
  }
  return whole === KEPT_WHOLE ? [...half, ...unopened, ...older] : half;
}

function opens(file: Blob, { dek }: BackupKeyRecord): Promise<boolean> {
  return withBackupWorker((worker) => checkedBy(worker, file, dek)).then(
    () => true,
    () => false,
  );
}

async function removeOneOf(spare: BackupFolderFile[]): Promise<boolean> {
  for (let next = spare.shift(); next; next = spare.shift()) {
    if (await removeNightly(next)) return true;
  }
  return false;
}
