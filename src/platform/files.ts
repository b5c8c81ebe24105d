/**
 * The three places where the app keeps files. The browser keeps the app's own in its private file
 * system, and hands those meant for people out as downloads.
 */
export type FilePlace = 'app' | 'documents' | 'download';

export interface StoredFile {
  name: string;
  size: number;
}

export interface FileStore {
  /** Writes the whole file, replacing an older one, and returns the path to read it by. */
  write: (place: FilePlace, path: string, data: Blob | string) => Promise<string>;
  /** null when there is no such file. */
  read: (place: FilePlace, path: string) => Promise<Blob | null>;
  remove: (place: FilePlace, path: string) => Promise<void>;
  list: (place: FilePlace, folder: string) => Promise<StoredFile[]>;
}

export const files: FileStore = {
  async write(place, path, data) {
    const [folder, name] = await locate(place, path, true);
    const handle = await folder.getFileHandle(name, { create: true });
    const stream = await handle.createWritable();
    // The new content takes the old one's place only when it is complete.
    await stream.write(data);
    await stream.close();
    if (place !== 'app') offerDownload(name, data instanceof Blob ? data : new Blob([data]));
    return path;
  },
  async read(place, path) {
    try {
      const [folder, name] = await locate(place, path, false);
      return await (await folder.getFileHandle(name)).getFile();
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  },
  async remove(place, path) {
    try {
      const [folder, name] = await locate(place, path, false);
      await folder.removeEntry(name);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
  },
  async list(place, folder) {
    const found: StoredFile[] = [];
    try {
      const [directory] = await locate(place, `${folder}/x`, false);
      for await (const entry of directory.values()) {
        if (entry.kind === 'file')
          found.push({ name: entry.name, size: (await (entry as FileSystemFileHandle).getFile()).size });
      }
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
    return found.sort((a, b) => a.name.localeCompare(b.name));
  },
};

async function locate(
  place: FilePlace,
  path: string,
  create: boolean,
): Promise<[FileSystemDirectoryHandle, string]> {
  const parts = path.split('/').filter((part) => part !== '');
  const name = parts.pop();
  if (!name || [...parts, name].some((part) => part === '.' || part === '..')) {
    throw new Error(`Nama berkas tidak sah: ${path}`);
  }
  let folder = await navigator.storage.getDirectory();
  for (const part of ['berkas', place, ...parts]) folder = await folder.getDirectoryHandle(part, { create });
  return [folder, name];
}

function isMissing(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'NotFoundError';
}

function offerDownload(name: string, data: Blob): void {
  const url = URL.createObjectURL(data);
  Object.assign(document.createElement('a'), { href: url, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(url), 60_000);
}
