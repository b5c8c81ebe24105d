import { useQuery, useQueryClient } from '@tanstack/react-query';
import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Panel } from '@/components/ui/Panel';
import { showToast } from '@/components/ui/Toast';
import { formatFileSize } from '@/lib/file-size';
import { messageOf } from '@/lib/message-of';
import { formatDateTime } from '@/lib/time';
import {
  canShareFiles,
  deleteBackupFile,
  pickBackupFile,
  shareSavedFile,
  type BackupFileEntry,
} from '@/services/device/backup-files';
import { backupFilesQuery } from '@/services/device/backup.queries';

/** What lies on this device, and the way in for a backup of another one. */
export function BackupFileList({
  userId,
  onRestore,
}: {
  userId: string;
  onRestore: (file: BackupFileEntry) => void;
}) {
  const cache = useQueryClient();
  const files = useQuery(backupFilesQuery);
  const [deleting, setDeleting] = useState<BackupFileEntry | null>(null);
  const reload = () => cache.invalidateQueries(backupFilesQuery);
  /** What goes wrong is said, and the list is true again either way. */
  const act = (action: Promise<unknown>, before = '') =>
    action.catch((error: unknown) => showToast(before + messageOf(error), { failed: true })).finally(reload);

  return (
    <Panel flush title="Riwayat Backup">
      <QueryView
        query={files}
        rows={3}
        empty={<p className="px-4 pb-2 text-tinta-2">Belum ada file backup.</p>}
      >
        {(rows) => (
          <ul>
            {rows.map((file) => (
              <li
                key={`${file.direktori}/${file.fileName}`}
                className="flex flex-wrap items-center gap-x-3 gap-y-1 border-t border-garis px-4 py-2"
              >
                <div className="min-w-50 flex-1">
                  <p className="truncate font-tegas">{file.fileName}</p>
                  <p className="text-label text-tinta-2">
                    {file.createdAt && `${formatDateTime(file.createdAt)} • `}
                    {formatFileSize(file.fileSizeBytes)}
                  </p>
                </div>
                <div className="flex gap-2">
                  {file.uri && canShareFiles() && (
                    <Button
                      size="sedang"
                      onClick={() =>
                        void act(
                          shareSavedFile({ uri: file.uri, namaBerkas: file.fileName }),
                          'Gagal mengirim berkas: ',
                        )
                      }
                    >
                      Kirim
                    </Button>
                  )}
                  <Button size="sedang" onClick={() => onRestore(file)}>
                    Restore
                  </Button>
                  <Button size="sedang" kind="polos" onClick={() => setDeleting(file)}>
                    Hapus
                  </Button>
                </div>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      <div className="border-t border-garis px-4 py-3">
        <Button
          size="sedang"
          icon={<FolderOpen className="size-5" />}
          onClick={() => void act(pickBackupFile())}
        >
          Ambil cadangan dari tempat lain
        </Button>
      </div>
      {deleting && (
        <ConfirmDialog
          danger
          title="Hapus file backup"
          message={`Hapus file backup "${deleting.fileName}"?`}
          confirmLabel="Ya, hapus"
          onCancel={() => setDeleting(null)}
          onConfirm={() => {
            setDeleting(null);
            void act(deleteBackupFile(deleting, userId));
          }}
        />
      )}
    </Panel>
  );
}
