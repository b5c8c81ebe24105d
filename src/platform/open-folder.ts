/** A folder of the browser's private file system. */
export async function openFolder(
  path: readonly string[],
  create: boolean,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of ['berkas', ...path]) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}
