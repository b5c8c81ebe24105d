import { isSppDeviceId } from './printer-device';

export type PrintJob<T = void> = () => Promise<T>;

/** The end of what each printer still has to do. It never rejects: a failed job must not stop those behind it. */
const ends = new Map<string, Promise<unknown>>();
let endOfAll: Promise<unknown> = Promise.resolve();

/**
 * Runs the job when all that was asked of its printer before has ended, and returns its outcome. So a printer
 * that doesn't answer keeps only its own paper waiting. A job that names no printer has all of them to itself.
 */
export function enqueuePrint<T>(job: PrintJob<T>, deviceId?: string): Promise<T> {
  // Classic printers share one link.
  const printer = deviceId && isSppDeviceId(deviceId) ? 'spp' : deviceId;
  const before = printer ? (ends.get(printer) ?? endOfAll) : Promise.all([...ends.values(), endOfAll]);
  const turn = Promise.all([before, endOfAll]).then(job);
  const end = turn.then(settled, settled);
  if (printer) ends.set(printer, end);
  else endOfAll = end;
  return turn;
}

function settled(): void {}
