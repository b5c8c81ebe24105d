/** Behind the name of what isn't written whole yet. A browser that is ended leaves it there, and lists it. */
export const UNFINISHED = '.crswap';

/** A folder of the browser's private file system. */
export async function openFolder(
  path: readonly string[],
  create: boolean,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of ['berkas', ...path]) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}
