/**
 * Writes sizes in steps of 1024: 1536 bytes become "1.5 KB".
 */
const KIB = 1024;

export function formatFileSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < KIB * KIB) return `${(bytes / KIB).toFixed(1)} KB`;
  return `${(bytes / KIB / KIB).toFixed(2)} MB`;
}
