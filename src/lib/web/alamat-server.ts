import { buildSettings } from '@/config/build-settings';

/** The one origin that the tablet may talk to. */
export const ALAMAT_SERVER_BAWAAN = buildSettings.serverOrigin;

export const PESAN_ALAMAT_SERVER = `Alamat server harus ${ALAMAT_SERVER_BAWAAN}.`;

/** The bare origin of an address; null for anything that carries more than one. */
export function asalServer(address: string | null | undefined): string | null {
  const text = address?.trim();
  if (!text || /[?#]/.test(text) || !URL.canParse(text)) return null;
  const url = new URL(text);
  const bare = /^\/*$/.test(url.pathname) && !url.username && !url.password;
  return bare && ['https:', 'http:'].includes(url.protocol) ? url.origin : null;
}

export function alamatServerDiizinkan(address: string | null | undefined): boolean {
  return asalServer(address) === ALAMAT_SERVER_BAWAAN;
}

export function wajibAlamatServerDiizinkan(address: string): string {
  if (!alamatServerDiizinkan(address)) throw new Error(PESAN_ALAMAT_SERVER);
  return ALAMAT_SERVER_BAWAAN;
}
