const LETTERS = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
const PADDING = '='.charCodeAt(0);

/** Both work on pieces of any size: a multiple of 3 bytes, or of 4 letters, can be joined to the next. */
export function toBase64(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  for (let from = 0, to = 0; from < bytes.length; from += 3, to += 4) {
    const group = (bytes[from]! << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
    text[to] = LETTERS[group >> 18]!;
    text[to + 1] = LETTERS[(group >> 12) & 63]!;
    text[to + 2] = from + 1 < bytes.length ? LETTERS[(group >> 6) & 63]! : PADDING;
    text[to + 3] = from + 2 < bytes.length ? LETTERS[group & 63]! : PADDING;
  }
  return text;
}

/** Fails for what isn't base64. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let at = 0; at < letters.length; at += 1) bytes[at] = letters.charCodeAt(at);
  return bytes;
}

export function base64Text(bytes: Uint8Array): string {
  return new TextDecoder().decode(toBase64(bytes));
}
