import { openLink } from '@/platform/links';

/** Opens a web page, a download or a chat outside the app. Addresses come from servers, so not all may run. */
export function openExternalLink(url: string): void {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (!['https:', 'http:'].includes(scheme)) throw new Error('Alamat tautan tidak sah.');
  openLink(url);
}
