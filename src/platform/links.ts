/** Opens an address outside the app, which stays where it is. */
export function openLink(url: string): void {
  Object.assign(document.createElement('a'), { href: url, target: '_blank', rel: 'noopener' }).click();
}
