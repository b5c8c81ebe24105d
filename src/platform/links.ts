/** Opens an address outside the app, or saves it under a name. */
export function openLink(url: string, download?: string): void {
  const link = Object.assign(document.createElement('a'), { href: url, target: '_blank', rel: 'noopener' });
  if (download !== undefined) link.download = download;
  link.click();
}
