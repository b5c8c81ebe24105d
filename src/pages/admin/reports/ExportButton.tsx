import { Download } from 'lucide-react';
import { useState } from 'react';
import { ActionMenu } from '@/components/ui/ActionMenu';
import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import type { SavedFile } from '@/services/device/backup-folder';
import { useCanExportData } from '@/stores/hak-akses';

export type ExportKind = 'excel' | 'csv';

const SHOWN_MS = 3000;

/** Saves the report that is on the screen, as a workbook or as text. Only for whoever may take data out. */
export function ExportButton({
  kinds = ['excel', 'csv'],
  disabled,
  note,
  save,
}: {
  kinds?: readonly ExportKind[];
  disabled?: boolean;
  /** What whoever adds the file up must know. */
  note?: string;
  /** Returns where the device keeps the file; null where the browser has downloaded it. */
  save: (kind: ExportKind) => Promise<SavedFile | null | void>;
}) {
  const mayExport = useCanExportData();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const { run, busy: isBusy } = useTask(save, {
    onDone: (file) => {
      const told = file ? 'File tersimpan di folder Documents/Sorvena' : 'File diunduh.';
      showToast(note ? `${told} ${note}` : told, { ms: SHOWN_MS });
    },
    onFailed: (text, kind) =>
      showToast(text || (kind === 'csv' ? 'Gagal export' : 'Gagal export Excel'), { failed: true }),
  });
  if (!mayExport) return null;
  const choose = (kind: ExportKind) => {
    setAnchor(null);
    run(kind);
  };
  const labels = { excel: 'Excel', csv: 'CSV' };
  return (
    <>
      <Button
        size="sedang"
        icon={<Download className="size-5" aria-hidden />}
        disabled={disabled}
        busy={isBusy && 'Menyimpan...'}
        aria-haspopup="menu"
        onClick={(event) => (kinds.length > 1 ? setAnchor(event.currentTarget) : run(kinds[0]!))}
      >
        Ekspor
      </Button>
      {anchor && (
        <ActionMenu
          label="Ekspor"
          anchor={anchor}
          groups={[kinds.map((kind) => ({ id: kind, label: labels[kind], onSelect: () => choose(kind) }))]}
          onClose={() => setAnchor(null)}
        />
      )}
    </>
  );
}
