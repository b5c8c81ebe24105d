import { vi } from 'vitest';
import { files, wholeOf, type FilePlace } from '@/platform/files';
import { lackOfRoom } from '@/platform/lack-of-room';

/**
 * The device's files in memory, by path; those outside of the app's own folder begin with the name of their place.
 * A path put into `broken` can't be written, and nothing that `disk` has no room for.
 */
export function keepFilesInMemory() {
  const kept = new Map<string, Blob | string>();
  const broken = new Set<string>();
  const disk = {
    size: Infinity,
    used: () => [...kept.values()].reduce((sum, data) => sum + sizeOf(data), 0),
  };
  const keyOf = (place: FilePlace, path: string) => (place === 'app' ? path : `${place}/${path}`);
  vi.spyOn(files, 'write').mockImplementation(async (place, path, data) => {
    const key = keyOf(place, path);
    if ([...broken].some((part) => key.includes(part))) throw new Error('Berkas tidak bisa ditulis.');
    const whole = typeof data === 'string' || data instanceof Blob ? data : await wholeOf(data);
    // What it replaces goes only once it is there.
    if (disk.used() + sizeOf(whole) > disk.size) throw lackOfRoom();
    kept.set(key, whole);
    return path;
  });
  vi.spyOn(files, 'read').mockImplementation(async (place, path) => {
    const data = kept.get(keyOf(place, path));
    return data === undefined ? null : new Blob([data]);
  });
  vi.spyOn(files, 'remove').mockImplementation(async (place, path) => void kept.delete(keyOf(place, path)));
  vi.spyOn(files, 'handOut').mockResolvedValue();
  vi.spyOn(files, 'list').mockImplementation(async (place, folder) => {
    const start = keyOf(place, folder && `${folder}/`);
    const isElsewhere = (key: string) => place === 'app' && /^(cache|documents|download)\//.test(key);
    return [...kept]
      .filter(([key]) => key.startsWith(start) && !isElsewhere(key))
      .map(([key, data]) => ({
        name: key.slice(start.length),
        size: sizeOf(data),
        changedAt: data instanceof File ? data.lastModified : 0,
      }));
  });
  return { kept, broken, disk };
}

const sizeOf = (data: Blob | string) => new Blob([data]).size;
