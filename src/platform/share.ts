import { openLink } from './links';

export interface ShareRequest {
  title?: string;
  text?: string;
  files?: File[];
}

/**
 * Opens the device's share sheet. False when the person closed it. A browser without one gets the
 * files as downloads, and the text in the clipboard.
 */
export async function share({ title, text, files = [] }: ShareRequest): Promise<boolean> {
  const request = { title, text, ...(files.length > 0 && { files }) };
  if (navigator.canShare?.(request)) {
    try {
      await navigator.share(request);
      return true;
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') return false;
      throw error;
    }
  }
  for (const file of files) openLink(URL.createObjectURL(file), file.name);
  if (text) await navigator.clipboard.writeText(text);
  return true;
}
