const LETTERS = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
const PADDING = '='.charCodeAt(0);
const VALUES = new Uint8Array(256);
for (const [value, letter] of LETTERS.entries()) VALUES[letter] = value;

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

/**
 * Twice as fast, and for data under a seal, which tells whether they are right: what isn't base64 counts as zeros. So does
 * the padding, whose bytes come along.
 */
export function bytesOfLetters(text: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array((text.length / 4) * 3);
  for (let from = 0, to = 0; from < text.length; from += 4, to += 3) {
    const group =
      (VALUES[text[from]!]! << 18) |
      (VALUES[text[from + 1]!]! << 12) |
      (VALUES[text[from + 2]!]! << 6) |
      VALUES[text[from + 3]!]!;
    bytes[to] = group >> 16;
    bytes[to + 1] = group >> 8;
    bytes[to + 2] = group;
  }
  return bytes;
}

export function base64Text(bytes: Uint8Array): string {
  return new TextDecoder().decode(toBase64(bytes));
}
