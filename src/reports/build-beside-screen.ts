import type { Sheet, SheetRow } from '@/lib/csv';
import { callsTo } from '@/platform/worker-calls';
import { buildSheetFile, type SheetFormat } from './sheet-files';
import type { SheetOperation } from './sheets.worker';

const ROWS_AT_ONCE = 250;
const FAILED = 'Berkas Excel gagal dibuat.';

/** Builds a file in a worker of its own, and hands the rows over a few at a time: the screen goes on meanwhile. */
export async function buildBesideScreen(sheets: readonly Sheet[], format: SheetFormat): Promise<Blob> {
  if (sheets.length === 0) throw new Error(FAILED);
  // Node has no such worker.
  if (typeof Worker === 'undefined') return buildSheetFile(sheets, format);
  const worker = new Worker(new URL('./sheets.worker.ts', import.meta.url), { type: 'module' });
  const { call, refuse } = callsTo<SheetOperation>(worker);
  worker.onerror = () => refuse(FAILED);
  try {
    for (const { nama, baris } of sheets) {
      let rows: SheetRow[] = [];
      for (const row of baris) {
        rows.push(row);
        if (rows.length < ROWS_AT_ONCE) continue;
        await call('addRows', nama, rows);
        rows = [];
      }
      await call('addRows', nama, rows);
    }
    return await call<Blob>('build', format);
  } finally {
    worker.terminate();
  }
}
