/** A workbook is a zip file, and a small one can swell to gigabytes. Nothing unpacks it before this has looked. */
export const ZIP_MAX_ENTRIES = 10_000;
export const ZIP_ENTRY_MAX_BYTES = 16 * 1024 * 1024;
export const ZIP_TOTAL_MAX_BYTES = 64 * 1024 * 1024;

interface ZipEntry {
  /** 0: stored as it is, 8: deflated. */
  method: number;
  compressedSize: number;
  /** What the file claims. */
  size: number;
  headerOffset: number;
}

const END_OF_DIRECTORY = 0x06054b50;
const DIRECTORY_ENTRY = 0x02014b50;
const LOCAL_HEADER = 0x04034b50;
const END_RECORD_BYTES = 22;
const MAX_COMMENT_BYTES = 65_535;

/** Whether the file stays inside the limits, by what it claims and by what it really holds. */
export async function checkXlsxLimits(bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
  const entries = readZipDirectory(bytes);
  if (!entries) return false;
  let claimed = 0;
  for (const { method, size } of entries) {
    claimed += size;
    if ((method !== 0 && method !== 8) || size > ZIP_ENTRY_MAX_BYTES || claimed > ZIP_TOTAL_MAX_BYTES)
      return false;
  }
  if (!canInflate()) return true;
  let total = 0;
  for (const entry of entries) {
    const data = entryData(bytes, entry);
    if (!data) return false;
    const size = entry.method === 0 ? data.length : await countInflatedBytes(data, ZIP_ENTRY_MAX_BYTES);
    total += size;
    if (size > ZIP_ENTRY_MAX_BYTES || total > ZIP_TOTAL_MAX_BYTES) return false;
  }
  return true;
}

/** null when the directory can't be read, or names more than is allowed. */
export function readZipDirectory(bytes: Uint8Array<ArrayBuffer>): ZipEntry[] | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndRecord(view);
  if (end === null) return null;
  const count = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  // The highest values mean that the true ones stand elsewhere, in the format for very large files.
  if (count === 0xffff || at === 0xffffffff || count > ZIP_MAX_ENTRIES) return null;
  const entries: ZipEntry[] = [];
  for (let entry = 0; entry < count; entry += 1) {
    if (at + 46 > bytes.length || view.getUint32(at, true) !== DIRECTORY_ENTRY) return null;
    entries.push({
      method: view.getUint16(at + 10, true),
      compressedSize: view.getUint32(at + 20, true),
      size: view.getUint32(at + 24, true),
      headerOffset: view.getUint32(at + 42, true),
    });
    at += 46 + view.getUint16(at + 28, true) + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  return entries;
}

/** How large the data gets, or a little more than the limit; infinite when it is damaged. */
export async function countInflatedBytes(data: Uint8Array<ArrayBuffer>, limit: number): Promise<number> {
  const reader = new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  let size = 0;
  try {
    while (size <= limit) {
      const { done, value } = await reader.read();
      if (done) return size;
      size += value.length;
    }
  } catch {
    return Number.POSITIVE_INFINITY;
  }
  reader.cancel().catch(() => undefined);
  return size;
}

function findEndRecord(view: DataView): number | null {
  const last = view.byteLength - END_RECORD_BYTES;
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT_BYTES); at -= 1) {
    if (view.getUint32(at, true) === END_OF_DIRECTORY) return at;
  }
  return null;
}

function entryData(bytes: Uint8Array<ArrayBuffer>, entry: ZipEntry): Uint8Array<ArrayBuffer> | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const at = entry.headerOffset;
  if (at + 30 > bytes.length || view.getUint32(at, true) !== LOCAL_HEADER) return null;
  const start = at + 30 + view.getUint16(at + 26, true) + view.getUint16(at + 28, true);
  return bytes.subarray(start, start + entry.compressedSize);
}

/** Older web views have no such stream, or one that knows only other formats. */
function canInflate(): boolean {
  try {
    return Boolean(new DecompressionStream('deflate-raw'));
  } catch {
    return false;
  }
}
