import {
  ALIGN_CENTER,
  ALIGN_LEFT,
  BOLD_OFF,
  BOLD_ON,
  CUT,
  FEED_3,
  GS,
  INIT,
  TEXT_SIZE_2X,
  TEXT_SIZE_NORMAL,
  concatBytes,
  encodeText,
  teksAmanPrinter,
} from '@/lib/escpos';

/** Only the double height: a line keeps its letters. */
export const TEXT_SIZE_TALL = Uint8Array.of(GS, 0x21, 0x01);

/** One line of anything that is printed, already as wide as the paper allows. */
export interface StyledLine {
  text: string;
  /** A plain line at the left edge has none. */
  look?: PaperLook;
}

/** `tall` is read from two steps away: what to pay, what to cook. `number` is a code that people type. */
export type PaperLook = 'title' | 'number' | 'centre' | 'tall';

const LOOKS = {
  title: { align: ALIGN_CENTER, on: [BOLD_ON], off: [BOLD_OFF] },
  number: { align: ALIGN_CENTER, on: [BOLD_ON, TEXT_SIZE_2X], off: [TEXT_SIZE_NORMAL, BOLD_OFF] },
  centre: { align: ALIGN_CENTER, on: [], off: [] },
  tall: { align: ALIGN_LEFT, on: [TEXT_SIZE_TALL, BOLD_ON], off: [BOLD_OFF, TEXT_SIZE_NORMAL] },
} as const satisfies Record<PaperLook, object>;
const PLAIN = { align: ALIGN_LEFT, on: [], off: [] };

export const plainLines = (texts: readonly string[]): StyledLine[] => texts.map((text) => ({ text }));

/** The lines as text, to be read on a screen or sent to somebody. */
export function paperText(lines: readonly StyledLine[]): string {
  return teksAmanPrinter(lines.map(({ text }) => `${text}\n`).join(''));
}

/** The lines alone; the caller starts the printer and cuts the paper. */
export function styledLinesToEscPos(lines: readonly StyledLine[]): Uint8Array[] {
  let aligned: Uint8Array | null = null;
  return lines.flatMap(({ text, look }) => {
    const { align, on, off } = look ? LOOKS[look] : PLAIN;
    // Said once for the lines that share it: a slow printer takes every byte in small bites.
    const turn = align === aligned ? [] : [align];
    aligned = align;
    return [...turn, ...on, encodeText(`${text}\n`), ...off];
  });
}

/** A whole page that is torn off. */
export function couponPageToEscPos(lines: readonly StyledLine[], autoCut: boolean): Uint8Array<ArrayBuffer> {
  return documentBytes(autoCut, ...styledLinesToEscPos(lines));
}

/**
 * One sheet, from its first line to where it is torn or cut off. The blade stands above the last lines: they
 * have to be fed past it, or they would come out on the next sheet.
 */
export function documentBytes(autoCut: boolean, ...pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return concatBytes(INIT, ...pieces, ...(autoCut ? [FEED_3] : []), CUT(autoCut));
}
