/// <reference lib="webworker" />
import { messageOf } from '@/lib/message-of';
import { GalatFormatImpor, type FormatDetails } from './format-error';
import { readGuardedImportFile } from './read-file';
import type { ImportRow } from './rows';
import { IMPORT_SPECS, type ImportKind } from './specs';

export interface ReadCall {
  bytes: Uint8Array<ArrayBuffer>;
  kind: ImportKind;
}
/**
 * The three shapes are told apart by their key. An answer carries no mark of the call it belongs
 * to.
 */
export type ReadAnswer = { rows: ImportRow[] } | { refused: FormatDetails } | { failed: string };

const scope = globalThis as unknown as DedicatedWorkerGlobalScope;

scope.onmessage = async ({ data }: MessageEvent<ReadCall>) => {
  scope.postMessage(await answer(data));
};

async function answer({ bytes, kind }: ReadCall): Promise<ReadAnswer> {
  try {
    // The await has to stay: without it a rejected read would leave the try block uncaught.
    return { rows: await readGuardedImportFile(bytes, IMPORT_SPECS[kind]) };
  } catch (error) {
    // Sent as plain data, because an error posted between threads loses its class and its rincian.
    if (error instanceof GalatFormatImpor) return { refused: error.rincian };
    return { failed: messageOf(error) };
  }
}
