/** Apart from the engine, which the page needn't load for it. */
export const SCRATCH_FOLDER = 'sorvena-salinan';

/** An app that was ended has left it there. */
export async function isScratchFolderLeft(): Promise<boolean> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(SCRATCH_FOLDER).then(
    () => true,
    () => false,
  );
}
