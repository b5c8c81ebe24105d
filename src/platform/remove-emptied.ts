/**
 * Removes what access handles have written, in a worker. Chromium doesn't count what they write, yet takes off the size
 * of whatever is removed: below nothing, it takes 4 GB for used at the next start, and a small disk for full. Nothing is
 * taken off for an empty file.
 */
export async function removeEmptied(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  for await (const entry of folder.values()) {
    if (entry.name === name) await empty(entry);
  }
  await folder.removeEntry(name, { recursive: true });
}

async function empty(entry: FileSystemHandle): Promise<void> {
  if (entry.kind === 'directory') {
    for await (const inner of (entry as FileSystemDirectoryHandle).values()) await empty(inner);
    return;
  }
  // One that can't be emptied can still be removed.
  const file = await (entry as FileSystemFileHandle).createSyncAccessHandle().catch(() => null);
  file?.truncate(0);
  file?.close();
}
