import {
  ALIGN_CENTER,
  ALIGN_LEFT,
  BOLD_OFF,
  BOLD_ON,
  CUT,
  GS,
  INIT,
  TEXT_SIZE_2X,
  TEXT_SIZE_NORMAL,
  concatBytes,
  encodeText,
} from '@/lib/escpos';

/** Only the double height: a line keeps its letters. */
export const TEXT_SIZE_TALL = Uint8Array.of(GS, 0x21, 0x01);

/** A printed line: a title, a large number, a centred or a plain line, or a mark to cut along. */
export interface StyledLine {
  teks: string;
  gaya: 'judul' | 'nomor' | 'tengah' | 'potong' | 'kiri';
}

/** The lines alone; the caller starts the printer and cuts the paper. */
export function styledLinesToEscPos(lines: readonly StyledLine[]): Uint8Array[] {
  return lines.flatMap(({ teks, gaya }) => {
    const line = encodeText(`${teks}\n`);
    if (gaya === 'judul') return [ALIGN_CENTER, BOLD_ON, line, BOLD_OFF];
    if (gaya === 'nomor') {
      return [ALIGN_CENTER, BOLD_ON, TEXT_SIZE_2X, line, TEXT_SIZE_NORMAL, BOLD_OFF];
    }
    return [gaya === 'tengah' ? ALIGN_CENTER : ALIGN_LEFT, line];
  });
}

/** A whole page that is torn off, such as a coupon. */
export function couponPageToEscPos(lines: readonly StyledLine[], autoCut: boolean): Uint8Array<ArrayBuffer> {
  const centred = lines.map((line) =>
    line.gaya === 'potong' ? ({ ...line, gaya: 'tengah' } as const) : line,
  );
  return concatBytes(INIT, ...styledLinesToEscPos(centred), ALIGN_LEFT, encodeText('\n\n'), CUT(autoCut));
}
