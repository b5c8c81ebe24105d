/** `kode` orders versions, `nama` is shown to people. */
export const APP_VERSION = { kode: 129, nama: '1.9.111' } as const;

/** Sent with every request to the central server. */
export function headerVersiAplikasi(): Record<string, string> {
  return { 'X-App-Version': APP_VERSION.nama, 'X-App-Version-Code': String(APP_VERSION.kode) };
}
