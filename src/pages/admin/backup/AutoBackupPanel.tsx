import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { TimeField } from '@/components/ui/TimeField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { setAutoBackupSchedule, type AutoBackupSchedule } from '@/services/device/backup-files';
import { autoBackupQuery } from '@/services/device/backup.queries';

const SAID_MS = 2000;
const UNTIL_KNOWN: AutoBackupSchedule = { enabled: false, time: '02:00' };

export function AutoBackupPanel({ userId }: { userId: string }) {
  const stored = useQuery(autoBackupQuery).data ?? UNTIL_KNOWN;
  const [changes, setChanges] = useState<Partial<AutoBackupSchedule>>({});
  const [isSaid, setSaid] = useState(false);
  const { enabled, time } = { ...stored, ...changes };
  const save = async () => {
    try {
      await setAutoBackupSchedule(enabled, time, userId);
      setSaid(true);
      setTimeout(() => setSaid(false), SAID_MS);
    } catch (error) {
      showToast(messageOf(error), { failed: true });
    }
  };
  return (
    <Panel title="Auto Backup">
      <div className="flex flex-col gap-3">
        <ToggleSwitch
          label="Aktifkan auto backup harian"
          checked={enabled}
          onChange={(next) => setChanges({ ...changes, enabled: next })}
        />
        {enabled && (
          <TimeField
            label="Waktu backup:"
            className="max-w-50"
            value={time}
            onChange={(next) => setChanges({ ...changes, time: next })}
          />
        )}
        <p className="text-label text-tinta-2">
          Tujuh cadangan otomatis terakhir disimpan, yang lebih lama dihapus. Backup manual tidak ikut
          dihapus.
        </p>
        <Button className="self-start" onClick={() => void save()}>
          {isSaid ? 'Tersimpan ✓' : 'Simpan Pengaturan'}
        </Button>
      </div>
    </Panel>
  );
}
