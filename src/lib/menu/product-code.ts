const MAX_LENGTH = 64;

/** The code as it is stored: nothing for an empty one. */
export function trimSku(code: string | null | undefined): string | null {
  return code?.trim() || null;
}

/** Codes are compared like this; scanners and people differ in capitals. */
export function skuKey(code: string): string {
  return code.trim().toLowerCase();
}

/** Why a trimmed code can't be a product code, or nothing. */
export function skuRefusal(code: string): string | null {
  if (code.length > MAX_LENGTH) return `Kode barang paling panjang ${MAX_LENGTH} huruf.`;
  return /\s/.test(code) ? 'Kode barang tidak boleh memuat spasi.' : null;
}
