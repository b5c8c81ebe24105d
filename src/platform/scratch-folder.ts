/** Apart from the engine, which the page needn't load for it. */
export const SCRATCH_FOLDER = 'sorvena-salinan';

/** What an app has left there that was ended. */
export async function emptyScratchFolder(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  await root.removeEntry(SCRATCH_FOLDER, { recursive: true });
}
