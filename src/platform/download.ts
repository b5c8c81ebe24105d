/** Hands a file out of the browser, to where the person keeps downloads. */
export function offerDownload(name: string, data: Blob): void {
  const url = URL.createObjectURL(data);
  Object.assign(document.createElement('a'), { href: url, download: name }).click();
  // The browser reads the address a while after the click.
  setTimeout(() => URL.revokeObjectURL(url), 60_000);
}
