import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { shareSavedFile } from '@/services/device/backup-files';
import type { SavedFile } from '@/services/device/backup-folder';
import { importMode, pickImportFile, runImport, type ImportMode } from '@/services/import/import.service';
import type { ImportResult } from '@/services/import/result';
import type { ImportKind } from '@/services/import/specs';
import { downloadImportTemplate, type TemplateFormat } from '@/services/import/templates';
import { importFailure, rowErrorsDialog, type ImportErrorContent } from './import-errors';

const ARRIVAL_MS = 45_000;

interface ImportView {
  file: File | null;
  /** The last template, where the device keeps it. */
  template: SavedFile | null;
  step: 'pilih' | 'pratinjau' | 'selesai';
  result: ImportResult | null;
  /** Whether what was stored at the centre is on this tablet too; null while nobody knows. */
  arrived: boolean | null;
  mode: ImportMode | null;
  alert: ImportErrorContent | null;
  warning: string | null;
}

const START: ImportView = {
  file: null,
  template: null,
  step: 'pilih',
  result: null,
  arrived: null,
  mode: null,
  alert: null,
  warning: null,
};

/** The way of an import: a template, the filled file, its check, and only then the save. */
export function useImport(kind: ImportKind, userId: string) {
  const [view, setView] = useState(START);
  const change = (changes: Partial<ImportView>) => setView((before) => ({ ...before, ...changes }));
  const { data: mode = null } = useQuery({
    queryKey: ['mode-impor'],
    queryFn: importMode,
  });

  const { mutate, isPending, variables } = useMutation({
    mutationFn: ({ work }: { name: 'unduh' | 'bagikan' | 'periksa' | 'simpan'; work: () => Promise<void> }) =>
      work(),
    onMutate: () => change({ warning: null }),
    onError: (error) => {
      const { alert = null, warning = null, preview } = importFailure(error);
      change({ alert, warning, ...(preview && { result: preview, step: 'pratinjau' }) });
    },
  });

  return {
    ...view,
    mode: view.mode ?? mode,
    busy: isPending ? variables.name : null,
    understood: () => change({ alert: null }),
    download: (format: TemplateFormat) =>
      mutate({
        name: 'unduh',
        work: async () => change({ template: await downloadImportTemplate(kind, format) }),
      }),
    share: () => mutate({ name: 'bagikan', work: () => shareSavedFile(view.template!) }),
    pick: async () => {
      try {
        const file = await pickImportFile();
        if (file) change({ file, step: 'pilih', result: null, warning: null });
      } catch (error) {
        change({ file: null, step: 'pilih', result: null, warning: null, ...importFailure(error) });
      }
    },
    check: () =>
      mutate({
        name: 'periksa',
        work: async () => {
          const { result, mode: ranIn } = await runImport({ kind, file: view.file!, userId, save: false });
          const alert = result.galat > 0 ? rowErrorsDialog(result) : null;
          change({ result, mode: ranIn, step: 'pratinjau', alert });
        },
      }),
    save: () =>
      mutate({
        name: 'simpan',
        work: async () => {
          const { result, mode: ranIn } = await runImport({ kind, file: view.file!, userId, save: true });
          change({ result, mode: ranIn, step: 'selesai', arrived: null });
          if (ranIn === 'pusat') change({ arrived: await sinkronSegeraDanTunggu(ARRIVAL_MS) });
        },
      }),
  };
}
