import { offerDownload } from './download';

export interface ShareRequest {
  title?: string;
  text?: string;
  files?: File[];
}

/**
 * Opens the device's share sheet. False when the person closed it. Where the browser has none, the
 * files become downloads and the text goes to the clipboard.
 */
export async function share({ title, text, files = [] }: ShareRequest): Promise<boolean> {
  const request = { title, text, ...(files.length > 0 && { files }) };
  if (navigator.canShare?.(request)) {
    try {
      await navigator.share(request);
      return true;
    } catch (error) {
      const reason = error instanceof DOMException ? error.name : '';
      if (reason === 'AbortError') return false;
      // Refused when the tap lies too far back, for example after drawing a long receipt.
      if (reason !== 'NotAllowedError') throw error;
    }
  }
  for (const file of files) offerDownload(file.name, file);
  if (text) await navigator.clipboard.writeText(text);
  return true;
}
