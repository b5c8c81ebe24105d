const nobody = new MessageChannel();
nobody.port2.close();

/** Gives back the memory of bytes that nobody needs any more. By itself, the browser lets a hundred MB of it gather. */
export function release({ buffer }: Uint8Array<ArrayBuffer>): void {
  // Whoever got them may have handed them on.
  if (buffer.byteLength > 0) nobody.port1.postMessage(null, [buffer]);
}
