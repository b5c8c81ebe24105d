import type { LabelSize } from '@/printing/label-programs';
import { escaped } from './paper-picture';

/** Where a label printer is told to write, how high in dots, and what: in either language. */
const TEXT = /^TEXT (\d+),(\d+),"(\d)",0,1,1,"(.*)"\r$|^\^FO(\d+),(\d+)\^A0N,(\d+),\d+\^FD(.*)\^FS$/gm;
const FONT_HEIGHTS: Readonly<Record<string, number>> = { 2: 20, 3: 24, 4: 32 };

/** One sticker as it comes out of a label printer, to be looked at in a browser. */
export function drawSticker(program: Uint8Array, { lebarMm, tinggiMm, dpi }: LabelSize): string {
  const [width, height] = [lebarMm, tinggiMm].map((mm) => Math.round((mm * dpi) / 25.4));
  const texts = [...new TextDecoder().decode(program).matchAll(TEXT)].map((match) => {
    const [x, y, font, text] = match.slice(1).filter((part) => part !== undefined);
    const isFixed = match[3] !== undefined;
    const size = isFixed ? FONT_HEIGHTS[font!]! : Number(font);
    const family = isFixed ? 'DejaVu Sans Mono, monospace' : 'DejaVu Sans Condensed, sans-serif';
    return `<text x="${x}" y="${Number(y) + size * 0.8}" font-size="${size}" font-family="${family}">${Array.from(text!, escaped).join('')}</text>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${lebarMm * 8}" viewBox="0 0 ${width} ${height}">
    <rect width="100%" height="100%" rx="12" fill="#fff"/>${texts.join('')}</svg>`;
}
