import { vi } from 'vitest';
import { files } from '@/platform/files';

/** The device's files in memory, by path. A path put into `broken` can't be written. */
export function keepFilesInMemory(): { kept: Map<string, Blob | string>; broken: Set<string> } {
  const kept = new Map<string, Blob | string>();
  const broken = new Set<string>();
  vi.spyOn(files, 'write').mockImplementation(async (_place, path, data) => {
    if ([...broken].some((part) => path.includes(part))) throw new Error('Berkas tidak bisa ditulis.');
    kept.set(path, data);
    return path;
  });
  vi.spyOn(files, 'read').mockImplementation(async (_place, path) => {
    const data = kept.get(path);
    return data === undefined ? null : new Blob([data]);
  });
  vi.spyOn(files, 'remove').mockImplementation(async (_place, path) => void kept.delete(path));
  return { kept, broken };
}
