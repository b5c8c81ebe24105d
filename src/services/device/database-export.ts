import { logAction } from '@/db/audit';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { files } from '@/platform/files';
import { shareSheet } from '@/platform/share-sheet';
import { requireRight } from '@/services/accounts/rights/person';
import { timedFileName, type SavedFile } from './backup-folder';
import { madeBy, withDatabaseCopy } from './backup-worker';

const FOLDER = 'Sorvena-ekspor';

/** The database as a file that other programs can open, without what the tablet proves itself with. */
export async function exportDatabaseFile(userId: string): Promise<SavedFile> {
  if (!shareSheet.tersedia) throw new Error('Ekspor .db hanya tersedia di perangkat Android.');
  await requireRight(userId, isActiveOwner, 'Hanya owner yang bisa mengirim salinan database.');
  for (const { name } of await files.list('cache', FOLDER).catch(() => [])) {
    await files.remove('cache', `${FOLDER}/${name}`).catch(() => undefined);
  }
  const namaBerkas = timedFileName('sorvena', '.db');
  const filePath = `${FOLDER}/${namaBerkas}`;
  await withDatabaseCopy(async (worker) => {
    await worker.call('blankCredentials');
    await files.write('cache', filePath, madeBy(worker));
  });
  const ukuranBytes = (await files.read('cache', filePath).catch(() => null))?.size ?? 0;
  if (ukuranBytes === 0) throw new Error('Salinan database tidak tertulis. Coba sekali lagi.');
  void logAction({
    category: 'sync',
    action: 'ekspor_db',
    userId,
    detail: { namaBerkas, ukuranBytes },
  });
  return {
    namaBerkas,
    filePath,
    lokasi: 'folder sementara aplikasi',
    uri: await files.address('cache', filePath),
    ukuranBytes,
    direktori: 'cache',
  };
}
