/*
 * Collects the rows of each sheet in a worker's map, batch after batch, until build turns them all
 * into one file, so the batches have to arrive in row order.
 */
import type { SheetRow } from '@/lib/csv';
import { answerCalls } from '@/platform/worker-calls';
import { buildSheetFile, type SheetFormat } from './sheet-files';

export type SheetOperation = 'addRows' | 'build';

const sheets = new Map<string, { nama: string; baris: SheetRow[] }>();

const operations: Record<SheetOperation, (...args: never[]) => unknown> = {
  addRows(nama: string, rows: readonly SheetRow[]) {
    const sheet = sheets.get(nama) ?? { nama, baris: [] };
    sheets.set(nama, sheet);
    for (const row of rows) sheet.baris.push(row);
  },
  build(format: SheetFormat) {
    const whole = [...sheets.values()];
    // Emptied before the build, so the next file starts without sheets even if this one fails.
    sheets.clear();
    return buildSheetFile(whole, format);
  },
};

answerCalls(operations);
