import { openTestDatabase } from './database';
import { keepFilesInMemory } from './files';
import { openCounter } from './sale';
import { secrets } from './secure-store';
import './workers';

/** The sample business with an open shift, on a tablet whose files and secrets the test can read. */
export async function openTabletWithFiles() {
  secrets.clear();
  const device = keepFilesInMemory();
  await openTestDatabase({ sample: true });
  return { device, counter: await openCounter() };
}
