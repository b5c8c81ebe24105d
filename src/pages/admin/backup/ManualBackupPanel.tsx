/*
 * Makes a backup on request, shows its progress and offers to send the file that came out of it.
 * The status query decides whether the button may be pressed, since a backup needs the backup
 * password. `createBackup` reports its progress into `share`, and its result goes into `made`,
 * which feeds both the success line and the send button.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { ResultLine } from '@/components/ui/ResultLine';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { formatFileSize } from '@/lib/file-size';
import { messageOf } from '@/lib/message-of';
import { formatDateTime } from '@/lib/time';
import { canShareFiles, shareSavedFile } from '@/services/device/backup-files';
import { createBackup } from '@/services/device/backup.service';
import { backupFilesQuery, backupStatusQuery, lastBackupQuery } from '@/services/device/backup.queries';

export function ManualBackupPanel({ userId, outletId }: { userId: string; outletId: string | undefined }) {
  const cache = useQueryClient();
  // False while the status is still loading as well, so the button stays disabled until a password
  // is known to be set.
  const hasPassword = useQuery(backupStatusQuery).data?.sandiTersetel ?? false;
  const last = useQuery(lastBackupQuery).data?.last;
  const [share, setShare] = useState(0);
  // The finished backup of this visit, null before the first one and during a new run. Sharing
  // takes this very object, so the file sent is the one just reported.
  const [made, setMade] = useState<Awaited<ReturnType<typeof createBackup>> | null>(null);
  // The `!` on the outlet id below rests on the button being disabled without an outlet. Because
  // `finally` waits for the promise it gets back, the save stays busy until the file list has been
  // refetched, whether the backup succeeded or failed.
  const { save, busy, error } = useSave(
    () => {
      // Takes away the previous success line and send button, so that a failed run can't leave an
      // older file on offer as if it were new.
      setMade(null);
      // The bar would otherwise start at the end of the previous run.
      setShare(0);
      // Older ones may have made room, also for one that then failed.
      return createBackup(outletId!, userId, setShare).finally(() =>
        cache.invalidateQueries(backupFilesQuery),
      );
    },
    { onDone: setMade },
  );
  return (
    <Panel title="Backup Manual">
      <div className="flex flex-col gap-3">
        {last && (
          <p className="text-label wrap-anywhere text-tinta-2">
            Terakhir: {formatDateTime(last.created_at)} • {last.file_name}
          </p>
        )}
        {busy && <ProgressBar share={share} label="Membuat backup" />}
        <div className="flex flex-wrap gap-3">
          <Button
            kind={hasPassword ? 'aksi' : 'garis'}
            disabled={!outletId || !hasPassword}
            busy={busy && 'Membuat backup...'}
            onClick={() => save()}
          >
            Buat Backup Sekarang
          </Button>
          {made && canShareFiles() && (
            <Button
              onClick={() =>
                shareSavedFile(made).catch((failure) => showToast(messageOf(failure), { failed: true }))
              }
            >
              Kirim Berkas Backup
            </Button>
          )}
        </div>
        {!hasPassword && (
          <p className="text-label text-tinta-2">Setel sandi cadangan dulu untuk membuat backup.</p>
        )}
        <ResultLine
          error={error && `❌ Gagal: ${error}`}
          success={made !== null && `✅ Tersimpan di ${made.lokasi} (${formatFileSize(made.ukuranBytes)})`}
        />
      </div>
    </Panel>
  );
}
