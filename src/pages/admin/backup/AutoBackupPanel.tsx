import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { refusedEntry } from '@/components/ui/refused-entry';
import { TimeField } from '@/components/ui/TimeField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { setAutoBackupSchedule, type AutoBackupSchedule } from '@/services/device/backup-files';
import { autoBackupQuery } from '@/services/device/backup.queries';

const SAID_MS = 2000;

export function AutoBackupPanel({ userId }: { userId: string }) {
  const read = useQuery(autoBackupQuery);
  return (
    <Panel title="Auto Backup">
      <QueryView query={read} rows={1}>
        {(stored) => <Schedule stored={stored} userId={userId} />}
      </QueryView>
    </Panel>
  );
}

function Schedule({ stored, userId }: { stored: AutoBackupSchedule; userId: string }) {
  const [changes, setChanges] = useState<Partial<AutoBackupSchedule>>({});
  const [isSaid, setSaid] = useState(false);
  const { enabled, time } = { ...stored, ...changes };
  const save = async () => {
    const refused = refusedEntry();
    if (refused) return showToast(refused, { failed: true });
    try {
      await setAutoBackupSchedule(enabled, time, userId);
      setSaid(true);
      setTimeout(() => setSaid(false), SAID_MS);
    } catch (error) {
      showToast(messageOf(error), { failed: true });
    }
  };
  return (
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
        Dibuat saat seseorang pertama kali masuk atau membuka kunci tablet sesudah jam itu. Tujuh cadangan
        otomatis terakhir disimpan, yang lebih lama dihapus. Backup manual tidak ikut dihapus. Backup pertama
        tiap bulan juga masuk folder Unduhan: kirim ke ponsel atau komputer lain, supaya datanya tetap ada
        bila tablet hilang atau rusak.
      </p>
      <Button className="self-start" onClick={() => void save()}>
        {isSaid ? 'Tersimpan ✓' : 'Simpan Pengaturan'}
      </Button>
    </div>
  );
}
