import { CUT, FEED_3, INIT, concatBytes } from '@/lib/escpos';

/**
 * One sheet, from its first line to where it is torn or cut off. The blade stands above the last lines: they
 * have to be fed past it, or they would come out on the next sheet.
 */
export function documentBytes(autoCut: boolean, ...pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return concatBytes(INIT, ...pieces, ...(autoCut ? [FEED_3] : []), CUT(autoCut));
}
