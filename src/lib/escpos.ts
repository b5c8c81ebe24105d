/** The few commands that every receipt printer knows, and text in the only letters that all of them have. */
export const ESC = 0x1b;
export const GS = 0x1d;
export const INIT = Uint8Array.of(ESC, 0x40);
export const CUT_PARTIAL = Uint8Array.of(GS, 0x56, 1);
export const FEED_3 = Uint8Array.of(ESC, 0x64, 3);
export const BOLD_ON = Uint8Array.of(ESC, 0x45, 1);
export const BOLD_OFF = Uint8Array.of(ESC, 0x45, 0);
export const ALIGN_LEFT = Uint8Array.of(ESC, 0x61, 0);
export const ALIGN_CENTER = Uint8Array.of(ESC, 0x61, 1);
export const TEXT_SIZE_NORMAL = Uint8Array.of(GS, 0x21, 0);
export const TEXT_SIZE_2X = Uint8Array.of(GS, 0x21, 0x11);

/** How a document ends: cut off, or fed far enough to be torn off. */
export function CUT(autoCut: boolean): Uint8Array {
  return autoCut ? CUT_PARTIAL : FEED_3;
}

export function concatBytes(...pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    joined.set(piece, at);
    at += piece.length;
  }
  return joined;
}

/** A black-and-white picture: rows from the top, the leftmost dot in the highest bit, 1 prints black. */
export function buildBitmapCommand(raster: Uint8Array, widthBytes: number, height: number): Uint8Array {
  const low = (value: number) => value & 0xff;
  const head = [GS, 0x76, 0x30, 0, low(widthBytes), widthBytes >> 8, low(height), height >> 8];
  return concatBytes(Uint8Array.from(head), raster);
}

/** What `buildBitmapCommand` was given. */
export function readBitmapCommand(command: Uint8Array) {
  const [widthLow, widthHigh, heightLow, heightHigh] = command.subarray(4, 8);
  return {
    widthBytes: widthLow! + widthHigh! * 256,
    height: heightLow! + heightHigh! * 256,
    raster: command.subarray(8),
  };
}

export function encodeText(text: string): Uint8Array {
  return Uint8Array.from(teksAmanPrinter(text), (letter) => letter.charCodeAt(0));
}

/**
 * The text as a plain printer can print it. Nothing that a person has typed can reach the printer as a
 * command: of the control characters only line ends are left.
 */
export function teksAmanPrinter(text: string): string {
  if (/^[\n\r\x20-\x7e]*$/.test(text)) return text;
  return Array.from(text.normalize('NFD'), printable).join('');
}

function printable(letter: string): string {
  if (/^[\n\r\x20-\x7e]$/.test(letter)) return letter;
  if (letter < '\x80') return ' ';
  // The map comes first: ©, ® and ™ count as pictographs too.
  const known = TYPOGRAPHIC.get(letter);
  if (known !== undefined) return known;
  return DROPPED.test(letter) ? '' : '?';
}

/** Accents (the base letter stays), pictographs with their skin tones and flags, and invisible joiners. */
const DROPPED = /^[\p{M}\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Regional_Indicator}\p{Cf}]$/u;

const TYPOGRAPHIC = new Map(
  (
    [
      ['\u00a0\u202f\u2007\u2009', ' '],
      ['…', '...'],
      ['\u2012\u2013\u2014\u2015\u2212', '-'],
      ['\u2018\u2019\u201a\u2032', "'"],
      ['\u201c\u201d\u201e\u2033', '"'],
      ['•', '*'],
      ['·', '.'],
      ['×', 'x'],
      ['÷', '/'],
      ['°', 'o'],
      ['©', '(c)'],
      ['®', '(R)'],
      ['™', 'TM'],
      ['«', '<<'],
      ['»', '>>'],
      ['½', '1/2'],
      ['¼', '1/4'],
      ['¾', '3/4'],
      ['æ', 'ae'],
      ['Æ', 'AE'],
      ['œ', 'oe'],
      ['Œ', 'OE'],
      ['ß', 'ss'],
      ['ø', 'o'],
      ['Ø', 'O'],
      ['ł', 'l'],
      ['Ł', 'L'],
      ['đ', 'd'],
      ['Đ', 'D'],
    ] as const
  ).flatMap(([letters, replacement]) => Array.from(letters, (letter) => [letter, replacement] as const)),
);
