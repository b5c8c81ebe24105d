import { offerDownload } from './download';
import { files as fileStore } from './files';
import { openShareSheet, shareSheet } from './share-sheet';

export interface ShareRequest {
  title: string;
  text: string;
  /** Above the list of apps, where the device has one. */
  dialogTitle: string;
  file?: File;
}

/** `kept` where nothing can share: then the file is a download and the text is on the clipboard. */
export type ShareOutcome = 'shared' | 'closed' | 'kept';

/** What was shared last. Another app may still be reading it, so only the next one takes its place. */
const FOLDER = 'struk-dibagikan';

/** Opens the device's share sheet. */
export async function share(request: ShareRequest): Promise<ShareOutcome> {
  const { title, text, file } = request;
  const shared = { title, text, ...(file && { files: [file] }) };
  if (navigator.canShare?.(shared)) {
    try {
      await navigator.share(shared);
      return 'shared';
    } catch (error) {
      const reason = error instanceof DOMException ? error.name : '';
      if (reason === 'AbortError') return 'closed';
      // Refused when the tap lies too far back, for example after drawing a long receipt.
      if (reason !== 'NotAllowedError') throw error;
    }
  }
  // The web view of the native shell may have no share sheet of its own.
  if (shareSheet.tersedia) return shareFromShell(request);
  if (file) offerDownload(file.name, file);
  // Where a file was asked for, that is enough: so long after the tap, some browsers don't let a text be copied.
  if (text) {
    await navigator.clipboard.writeText(text).catch((error: unknown) => {
      if (!file) throw error;
    });
  }
  return 'kept';
}

async function shareFromShell({ file, ...request }: ShareRequest): Promise<ShareOutcome> {
  const url = file && (await fileStore.address('cache', await keepShared(file)));
  return (await openShareSheet({ ...request, url })) ? 'shared' : 'closed';
}

async function keepShared(file: File): Promise<string> {
  for (const { name } of await fileStore.list('cache', FOLDER).catch(() => [])) {
    await fileStore.remove('cache', `${FOLDER}/${name}`).catch(() => undefined);
  }
  const path = await fileStore.write('cache', `${FOLDER}/${file.name}`, file);
  if (!(await fileStore.read('cache', path))?.size) {
    throw new Error('Gambar struk gagal disimpan di perangkat.');
  }
  return path;
}
