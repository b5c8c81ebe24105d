import { offerDownload } from './download';

export interface ShareRequest {
  title?: string;
  text?: string;
  files?: File[];
}

/** `kept` where the browser has no share sheet: then the files are downloads and the text is on the clipboard. */
export type ShareOutcome = 'shared' | 'closed' | 'kept';

/** Opens the device's share sheet. */
export async function share({ title, text, files = [] }: ShareRequest): Promise<ShareOutcome> {
  const request = { title, text, ...(files.length > 0 && { files }) };
  if (navigator.canShare?.(request)) {
    try {
      await navigator.share(request);
      return 'shared';
    } catch (error) {
      const reason = error instanceof DOMException ? error.name : '';
      if (reason === 'AbortError') return 'closed';
      // Refused when the tap lies too far back, for example after drawing a long receipt.
      if (reason !== 'NotAllowedError') throw error;
    }
  }
  for (const file of files) offerDownload(file.name, file);
  if (text) await navigator.clipboard.writeText(text);
  return 'kept';
}
