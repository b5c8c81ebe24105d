import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { toCsv } from '@/lib/csv';
import { saveCsvToDownload } from '@/reports/save-csv';
import { useAuthStore } from '@/stores/auth.store';
import { useCanExportData } from '@/stores/hak-akses';

/** Keeps the rows that are shown as a file, for whoever may take data out. */
export function CsvButton({ rows, name }: { rows: readonly object[] | undefined; name: string }) {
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
          showToast(`${name} tersimpan di folder Unduhan.`);
        })
      }
    >
      Export CSV
    </Button>
  );
}
