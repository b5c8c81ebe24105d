import { teksAmanPrinter } from '@/lib/escpos';
import type { LabelUnit } from './label-units';
import { wrapReceiptText } from './receipt-lines';

export type LabelStyle = 'judul' | 'nama' | 'isi' | 'kaki';

export interface LabelLine {
  style: LabelStyle;
  text: string;
}

/** How much of each style fits: letters a line, and the height of a line in whatever the budget counts. */
export interface LabelRoom {
  widths: Record<LabelStyle, number>;
  heights: Record<LabelStyle, number>;
  budget: number;
}

/** What a sticker says, the most important first. */
export function layoutLabelText(unit: LabelUnit) {
  const { nomor, tanda, pelanggan, tempat, nama, pilihan, catatan, komponen, ke, dari, jam } = unit;
  return {
    title: `#${nomor}${tanda ? ` ${tanda}` : ''}`,
    info: pelanggan ? `${pelanggan} | ${tempat}` : tempat,
    name: nama.toUpperCase(),
    details: [
      pilihan.join(', '),
      catatan ? `>> ${catatan}` : '',
      komponen.length > 0 ? `Isi: ${komponen.join(', ')}` : '',
    ].filter(Boolean),
    footer: `${ke}/${dari}   ${jam}`,
  };
}

const NAME_LINES = 2;
/** Of a dish in several sizes, the one of this portion. What is longer tells what a bundle holds. */
const SIZE = / \([^()]{1,20}\)$/;
const LEAST_OF_NAME = 4;

/** The lines that a sticker has room for, its last one at the bottom. What is cut off says so. */
export function fitLabelLines(unit: LabelUnit, { widths, heights, budget }: LabelRoom): LabelLine[] {
  const { title, info, name, details, footer } = layoutLabelText(unit);
  const placed: LabelLine[] = [];
  let left = budget - heights.kaki;
  const linesOf = (text: string, style: LabelStyle, most = Infinity) => {
    const lines = wrapLabelText(text, widths[style]);
    const kept = lines.slice(0, most);
    if (kept.length < lines.length) kept.push(ellipsizeLabelText(kept.pop()!, widths[style]));
    return kept;
  };
  const place = (text: string, style: LabelStyle) => {
    if (heights[style] > left) return false;
    placed.push({ style, text });
    left -= heights[style];
    return true;
  };

  // What it is matters most. Whoever can't read that it repeats another sticker makes the dish twice.
  const placeAboveName = (text: string, style: LabelStyle) => {
    if (left - heights[style] >= heights.nama) place(text, style);
  };
  const [number, ...mark] = linesOf(title, 'judul', unit.tanda ? 2 : 1);
  place(number ?? '', 'judul');
  for (const text of mark) placeAboveName(text, 'judul');
  for (const text of linesOf(info, 'isi', 1)) placeAboveName(text, 'isi');
  for (const text of nameLines()) place(text, 'nama');
  placeDetails();
  return [...placed, { style: 'kaki', text: linesOf(footer, 'kaki')[0] ?? '' }];

  /** One line more than usual, if nothing else has to go for it, and in any case with the size. */
  function nameLines(): string[] {
    const below = details.flatMap((detail) => linesOf(detail, 'isi')).length * heights.isi;
    const hasRoom = left - below >= (NAME_LINES + 1) * heights.nama;
    const most = hasRoom ? NAME_LINES + 1 : NAME_LINES;
    const sized = (lines: number) =>
      withSize(name, widths.nama, Math.min(lines, Math.floor(left / heights.nama)));
    return sized(most) ?? sized(NAME_LINES + 1) ?? linesOf(name, 'nama', most);
  }

  function placeDetails(): void {
    for (const detail of details) {
      for (const [index, text] of linesOf(detail, 'isi').entries()) {
        if (place(text, 'isi')) continue;
        const last = placed.at(-1);
        if (index > 0 && last?.style === 'isi') last.text = ellipsizeLabelText(last.text, widths.isi);
        return;
      }
    }
  }
}

/** The name in so many lines, shortened before its size where it is too long; null where that doesn't do. */
function withSize(name: string, width: number, most: number): string[] | null {
  const size = SIZE.exec(name)?.[0];
  if (!size) return null;
  const dish = name.slice(0, -size.length);
  for (let kept = dish.length; kept >= LEAST_OF_NAME; kept -= 1) {
    const start = kept < dish.length ? `${dish.slice(0, kept).trimEnd()}...` : dish;
    const lines = wrapLabelText(start + size, width);
    if (lines.length <= most) return lines;
  }
  return null;
}

/** A line break in a note must not end the printer's command. */
export function labelSafeText(text: string): string {
  return teksAmanPrinter(text).replace(/[\r\n]/g, ' ');
}

function wrapLabelText(text: string, width: number): string[] {
  return wrapReceiptText(text, Math.max(1, Math.floor(width))).filter(Boolean);
}

function ellipsizeLabelText(text: string, width: number): string {
  const room = Math.max(4, Math.floor(width));
  return `${text.slice(0, room - 3)}...`;
}
