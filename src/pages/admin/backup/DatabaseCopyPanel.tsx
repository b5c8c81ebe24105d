/*
 * Exports the whole database as an unencrypted .db file and opens sharing for it at once. One
 * press runs both steps through `useSave`, and the size of the exported copy doubles as the sign
 * that it is ready. Where files can't be shared, a line of text takes the place of the button.
 */
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { formatFileSize } from '@/lib/file-size';
import { canShareFiles, shareSavedFile } from '@/services/device/backup-files';
import { exportDatabaseFile } from '@/services/device/database-export';

/** For those who look for a fault in the data. */
export function DatabaseCopyPanel({ userId }: { userId: string }) {
  const [size, setSize] = useState<number | null>(null);
  const { save, busy, error } = useSave(async () => {
    // Removes the success line of an earlier copy, so that it can't be taken for the new one.
    setSize(null);
    const copy = await exportDatabaseFile(userId);
    // Set before sharing, because the copy exists from here on. If sharing then fails, the size
    // stays on screen beside the error.
    setSize(copy.ukuranBytes);
    await shareSavedFile(copy);
  });
  return (
    <Panel title="Kirim Salinan Database (.db)">
      <div className="flex flex-col gap-3">
        <p className="text-label text-tinta-2">
          Salinan .db bisa dibuka dengan DB Browser for SQLite atau aplikasi SQLite viewer lainnya. Salinan
          ini tidak terenkripsi dan memuat seluruh data termasuk data pelanggan. Kirim hanya ke tempat yang
          Anda percaya.
        </p>
        {canShareFiles() ? (
          <Button className="self-start" busy={busy && 'Menyiapkan...'} onClick={() => save()}>
            Kirim Salinan .db
          </Button>
        ) : (
          <p className="font-tegas">Hanya tersedia di perangkat Android</p>
        )}
        <ResultLine
          error={error && `❌ ${error}`}
          success={size !== null && `✅ Salinan siap dikirim (${formatFileSize(size)})`}
        />
      </div>
    </Panel>
  );
}
