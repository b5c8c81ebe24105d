import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Save } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { wayOn } from '@/components/ui/WayOn';
import { useSave } from '@/components/use-save';
import { backupStatusQuery } from '@/services/device/backup.queries';
import { createBackup } from '@/services/device/backup.service';
import { NoRoomForBackup } from '@/services/device/no-room-for-backup';

const DONE_SHOWN_MS = 1500;
const FAILURE_SHOWN_MS = 2000;
const NO_PASSWORD =
  'Backup belum bisa dibuat karena sandi cadangan belum disetel. Owner bisa menyetelnya di menu Backup & Restore.';

/** After the last sale of the day is the moment to keep a copy of it. */
export function BackupSuggestion({
  outletId,
  userId,
  onClose,
}: {
  outletId: string;
  userId: string;
  onClose: () => void;
}) {
  const advice = useQuery(backupStatusQuery).data?.sandiTersetel
    ? 'Disarankan backup sekarang untuk melindungi data transaksi hari ini.'
    : NO_PASSWORD;
  const [share, setShare] = useState(0);
  const backup = useSave(
    async () => {
      try {
        await createBackup(outletId, userId, setShare);
        setTimeout(onClose, DONE_SHOWN_MS);
      } catch (error) {
        // What can be deleted takes longer to read.
        if (!(error instanceof NoRoomForBackup)) setTimeout(onClose, FAILURE_SHOWN_MS);
        throw error;
      }
    },
    { fallback: 'Coba lagi dari menu Backup & Restore.' },
  );
  return (
    <ModalDialog
      title="Backup Disarankan"
      message={
        <>
          Shift sudah ditutup. Belum ada backup hari ini.
          <br />
          {advice}
        </>
      }
      onClose={backup.done ? undefined : onClose}
      closeLabel="Nanti Saja"
      busy={backup.busy}
      footer={
        wayOn(backup.error ?? advice) ??
        (!backup.done && !backup.error && (
          <Button
            kind="aksi"
            icon={<Save className="size-5" />}
            busy={backup.busy && 'Menyimpan backup...'}
            onClick={() => backup.save()}
          >
            Backup Sekarang
          </Button>
        ))
      }
    >
      {backup.busy && <ProgressBar label="Menyimpan backup..." share={share} />}
      {backup.done && <p className="font-tegas text-baik">Backup berhasil ✅</p>}
      {backup.error && <p className="font-tegas text-bahaya">Gagal backup: {backup.error}</p>}
    </ModalDialog>
  );
}
