import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { toCsv } from '@/lib/csv';
import { saveCsvToDownload } from '@/reports/save-csv';
import { useAuthStore } from '@/stores/auth.store';
import { useCanExportData } from '@/stores/hak-akses';

/** Keeps the rows that are shown as a file, for whoever may take data out. */
export function CsvButton({
  rows,
  name,
  most = Infinity,
}: {
  rows: readonly object[] | undefined;
  name: string;
  /** The list ends after so many, and so does the file. */
  most?: number;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const mayExport = useCanExportData();
  const { act, busy } = useAct({ fallback: 'Gagal ekspor.' });
  if (!mayExport) return null;
  return (
    <Button
      size="sedang"
      disabled={!rows}
      busy={busy && 'Mengekspor…'}
      onClick={() =>
        act(async () => {
          await saveCsvToDownload(toCsv((rows ?? []) as Record<string, unknown>[]), name, userId);
          const saved = `${name} tersimpan di folder Unduhan.`;
          const isCut = (rows?.length ?? 0) >= most;
          showToast(isCut ? `${saved} Isinya hanya ${most} baris terbaru.` : saved);
        })
      }
    >
      Export CSV
    </Button>
  );
}
