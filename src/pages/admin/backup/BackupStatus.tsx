/*
 * Shows at the top of the page whether a backup was made today and when the last one was. Two
 * queries are waited for together, and `Known` turns their answers into one notice: good, warning
 * or danger. A placeholder block holds the place while they load.
 */
import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Notice } from '@/components/ui/Notice';
import { formatDateTime } from '@/lib/time';
import { backupTodayQuery, lastBackupQuery } from '@/services/device/backup.queries';

/** Whether the data is safe, before anything else. */
export function BackupStatus() {
  const today = useQuery(backupTodayQuery);
  const last = useQuery(lastBackupQuery);
  return (
    <QueryView
      query={[today, last]}
      loading={<div aria-busy aria-label="Memuat" className="h-18 shrink-0 rounded-tombol bg-baki" />}
    >
      {([isDone, known]) => <Known isDone={isDone} {...known} />}
    </QueryView>
  );
}

function Known({
  isDone,
  last,
  isOld,
}: {
  isDone: boolean;
  last: { created_at: string | null } | null;
  isOld: boolean;
}) {
  // Missing when there is no last backup and also when its record has no date; both read as never
  // backed up unless today's is done.
  const time = last?.created_at;
  if (isDone) {
    return (
      <Notice tone="baik">
        Backup hari ini sudah dilakukan
        {time && <p className="font-normal">{formatDateTime(time)}</p>}
      </Notice>
    );
  }
  // With a last backup from yesterday and `isOld` false, this is a warning with its time; with
  // `isOld` true it turns to danger and the advice to back up now comes before the time.
  return (
    <Notice tone={isOld ? 'bahaya' : 'awas'}>
      {time ? 'Belum backup hari ini' : 'Belum pernah backup'}
      <p className="font-normal">
        {time
          ? `${isOld ? 'Backup terakhir lebih dari 3 hari lalu. Disarankan backup sekarang. ' : ''}Terakhir: ${formatDateTime(time)}`
          : 'Data berisiko jika terjadi error! Segera buat backup untuk keamanan data.'}
      </p>
    </Notice>
  );
}
