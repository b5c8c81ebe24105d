import type { Page, Worker } from 'playwright-core';

/** Before version 26, pages can't write files. Holds from the next load on. */
export function forbidPageToWrite(page: Page): Promise<unknown> {
  return page.addInitScript(() => Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable'));
}

/** Returns the engine whose files are closed now for good, as Safari does in the background. */
export async function closeFiles(page: Page): Promise<Worker> {
  const engine = page.workers().find((worker) => worker.url().includes('sqlite'))!;
  await engine.evaluate(() => {
    const files = FileSystemSyncAccessHandle.prototype;
    for (const act of ['read', 'write', 'getSize', 'truncate', 'flush'] as const) {
      files[act] = () => {
        throw new DOMException('The object is in an invalid state.', 'InvalidStateError');
      };
    }
  });
  return engine;
}
