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

  for (const text of linesOf(title, 'judul', 1)) place(text, 'judul');
  for (const text of linesOf(info, 'isi', 1)) {
    // Whose it is matters less than what it is.
    if (left - heights.isi >= heights.nama) place(text, 'isi');
  }
  for (const text of linesOf(name, 'nama', 2)) place(text, 'nama');
  placeDetails();
  return [...placed, { style: 'kaki', text: linesOf(footer, 'kaki')[0] ?? '' }];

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
