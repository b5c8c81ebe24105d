/// <reference lib="webworker" />
import type { SheetRow } from '@/lib/csv';
import type { WorkerAnswer, WorkerCall } from '@/platform/worker-calls';
import { buildSheetFile, type SheetFormat } from './sheet-files';

export type SheetOperation = 'addRows' | 'build';

const scope = globalThis as unknown as DedicatedWorkerGlobalScope;
const sheets = new Map<string, { nama: string; baris: SheetRow[] }>();

const operations: Record<SheetOperation, (...args: never[]) => unknown> = {
  addRows(nama: string, rows: readonly SheetRow[]) {
    const sheet = sheets.get(nama) ?? { nama, baris: [] };
    sheets.set(nama, sheet);
    for (const row of rows) sheet.baris.push(row);
  },
  build(format: SheetFormat) {
    const whole = [...sheets.values()];
    sheets.clear();
    return buildSheetFile(whole, format);
  },
};

scope.onmessage = async ({ data: { id, operation, args } }: MessageEvent<WorkerCall>) => {
  try {
    const result = await operations[operation as SheetOperation](...(args as never[]));
    scope.postMessage({ id, result } satisfies WorkerAnswer);
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    scope.postMessage({ id, error: { name, message } } satisfies WorkerAnswer);
  }
};
