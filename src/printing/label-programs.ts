/*
 * Turns label units into bytes for a printer that speaks ESC/POS, TSPL or ZPL. For TSPL and ZPL
 * the sticker's size goes from mm to dots, the fonts tell how many letters and lines that holds,
 * fitLabelLines picks the text, and placedLines gives each line its height on the sticker. ESC/POS
 * has no fixed height here, so its lines simply follow one another down the roll. A printer's
 * stored settings become a setup first, with impossible sizes replaced.
 */
import type { Tables } from '@/db/rows';
import {
  ALIGN_LEFT,
  BOLD_OFF,
  BOLD_ON,
  CUT_PARTIAL,
  FEED_3,
  INIT,
  TEXT_SIZE_2X,
  TEXT_SIZE_NORMAL,
  concatBytes,
  encodeText,
} from '@/lib/escpos';
import type { LabelLanguage } from '@/lib/printer-roles';
import { fitLabelLines, labelSafeText, type LabelRoom, type LabelStyle } from './label-layout';
import { buildLabelUnit, type LabelUnit } from './label-units';
import { cutsPaper, paperWidth } from './printer-configs';
import { RECEIPT_COLUMNS, type PaperWidth } from './receipt-lines';
import { TEXT_SIZE_TALL } from './styled-line';

export interface LabelSize {
  lebarMm: number;
  tinggiMm: number;
  /** Between two stickers. */
  celahMm: number;
  dpi: 203 | 300;
}

export interface LabelSetup {
  bahasa: LabelLanguage;
  lebarKertas: PaperWidth;
  potong: boolean;
  ukuran: LabelSize;
}

export const DEFAULT_LABEL_SIZE: LabelSize = { lebarMm: 40, tinggiMm: 30, celahMm: 2, dpi: 203 };
export const LABEL_SIZE_LIMITS = { lebarMm: [25, 110], tinggiMm: [15, 150], celahMm: [0, 10] } as const;
export const LABEL_SIZE_PRESETS = [
  { lebarMm: 40, tinggiMm: 30 },
  { lebarMm: 50, tinggiMm: 30 },
  { lebarMm: 50, tinggiMm: 40 },
  { lebarMm: 58, tinggiMm: 40 },
  { lebarMm: 60, tinggiMm: 40 },
] as const;

/**
 * roomOn builds its records from this list and casts the result. A style that is added to
 * LabelStyle but not here would compile, and then have no width or height.
 */
const STYLES = ['judul', 'nama', 'isi', 'kaki'] as const satisfies readonly LabelStyle[];
const MM_PER_INCH = 25.4;
const MARGIN_MM = 1.5;
const LINE_GAP_MM = 0.5;
/** Width and height of a letter in dots, by the printer's name of the font. */
const TSPL_FONT_CELLS = { '2': [12, 20], '3': [16, 24], '4': [24, 32] } as const;
/**
 * These fonts have a fixed size in dots, so the denser printer takes the next larger one to keep
 * letters readable: 24 dots at 203 dpi are 3 mm high, 32 dots at 300 dpi are 2.7 mm.
 */
const TSPL_FONTS = {
  203: { judul: '3', nama: '3', isi: '2', kaki: '2' },
  300: { judul: '4', nama: '4', isi: '3', kaki: '3' },
} as const;
/** The height in mm, and how much narrower than high a letter is. */
const ZPL_FONTS = { judul: [3.4, 0.8], nama: [3, 0.8], isi: [2.4, 0.65], kaki: [2.4, 0.65] } as const;

export function renderLabelProgram(units: readonly LabelUnit[], setup: LabelSetup): Uint8Array<ArrayBuffer> {
  if (setup.bahasa === 'tspl') return renderTsplLabels(units, setup.ukuran);
  if (setup.bahasa === 'zpl') return renderZplLabels(units, setup.ukuran);
  return renderEscposLabels(units, setup.lebarKertas, setup.potong);
}

export function labelSetupFromPrinter(printer: Omit<Tables['printer_configs'], 'type'>): LabelSetup {
  return {
    bahasa: printer.label_bahasa ?? 'escpos',
    lebarKertas: paperWidth(printer),
    potong: cutsPaper(printer),
    ukuran: normalizeLabelSize({
      lebarMm: printer.label_lebar_mm,
      tinggiMm: printer.label_tinggi_mm,
      celahMm: printer.label_celah_mm,
      dpi: printer.label_dpi,
    }),
  };
}

/** What can't be the size of a sticker becomes the usual one, each value by itself. */
export function normalizeLabelSize(size: { [Key in keyof LabelSize]?: number | null }): LabelSize {
  const within = (key: keyof typeof LABEL_SIZE_LIMITS) => {
    // A missing value becomes NaN, which fails both comparisons below and so ends up as the
    // default.
    const value = size[key] ?? Number.NaN;
    const [least, most] = LABEL_SIZE_LIMITS[key];
    return value >= least && value <= most ? value : DEFAULT_LABEL_SIZE[key];
  };
  // Rounding comes after the check and can't leave the limits, as those are whole numbers: 57.6
  // becomes 58. The gap keeps its fraction. A dpi other than 300 counts as 203, so TSPL_FONTS has
  // an entry for it.
  return {
    lebarMm: Math.round(within('lebarMm')),
    tinggiMm: Math.round(within('tinggiMm')),
    celahMm: within('celahMm'),
    dpi: size.dpi === 300 ? 300 : 203,
  };
}

/** A receipt printer with a roll of sticker paper: as long as the text. */
export function renderEscposLabels(
  units: readonly LabelUnit[],
  widthMm: PaperWidth,
  autoCut: boolean,
): Uint8Array<ArrayBuffer> {
  const columns = RECEIPT_COLUMNS[widthMm];
  // With an endless budget no line is dropped for want of height. What still shortens a text is
  // the number of lines that fitLabelLines allows it, three for a name.
  const room: LabelRoom = {
    // The title prints twice as wide.
    widths: { judul: Math.floor(columns / 2), nama: columns, isi: columns, kaki: columns },
    heights: { judul: 1, nama: 1, isi: 1, kaki: 1 },
    budget: Infinity,
  };
  // Size and bold stay on until they are changed, so plain lines have to switch them off after a
  // bold one.
  const plain = [TEXT_SIZE_NORMAL, BOLD_OFF];
  const styles = {
    judul: [TEXT_SIZE_2X, BOLD_ON],
    nama: [TEXT_SIZE_TALL, BOLD_ON],
    isi: plain,
    kaki: plain,
  };
  return concatBytes(
    INIT,
    ...units.flatMap((unit) => [
      ALIGN_LEFT,
      ...fitLabelLines(unit, room).flatMap(({ style, text }) => [...styles[style], encodeText(`${text}\n`)]),
      ...plain,
      FEED_3,
      ...(autoCut ? [CUT_PARTIAL] : []),
    ]),
  );
}

/** Label printers that feel the gap between two stickers. */
export function renderTsplLabels(units: readonly LabelUnit[], size: LabelSize): Uint8Array<ArrayBuffer> {
  const { lebarMm, tinggiMm, celahMm, dpi } = normalizeLabelSize(size);
  const sheet = sheetOf(lebarMm, tinggiMm, dpi);
  const fonts = TSPL_FONTS[dpi];
  const room = roomOn(sheet, (style) => TSPL_FONT_CELLS[fonts[style]]);
  // The four lines of setup hold for the whole job. CLS empties the image before each sticker, or
  // the text of the one before would print again. Quotes and backslashes in a text become
  // apostrophes, since a quote would end the string; one letter replaces one, so the line still
  // fits.
  const lines = [
    `SIZE ${lebarMm} mm,${tinggiMm} mm`,
    `GAP ${celahMm} mm,0 mm`,
    'DIRECTION 1,0',
    'REFERENCE 0,0',
    ...units.flatMap((unit) => [
      'CLS',
      ...placedLines(unit, sheet, room).map(
        ({ style, text, y }) =>
          `TEXT ${sheet.margin},${y},"${fonts[style]}",0,1,1,"${labelSafeText(text).replace(/["\\]/g, "'")}"`,
      ),
      'PRINT 1,1',
    ]),
  ];
  return concatBytes(encodeText(lines.map((line) => `${line}\r\n`).join('')));
}

export function renderZplLabels(units: readonly LabelUnit[], size: LabelSize): Uint8Array<ArrayBuffer> {
  const { lebarMm, tinggiMm, dpi } = normalizeLabelSize(size);
  const sheet = sheetOf(lebarMm, tinggiMm, dpi);
  const heightOf = (style: LabelStyle) => Math.round(ZPL_FONTS[style][0] * (dpi / MM_PER_INCH));
  // The second number in ZPL_FONTS only estimates how many letters fit; the command itself asks
  // for equal height and width. A name at 203 dpi is 24 dots high and counts 19.2 a letter, so 296
  // dots hold 15.
  const room = roomOn(sheet, (style) => [heightOf(style) * ZPL_FONTS[style][1], heightOf(style)]);
  const lines = units.flatMap((unit) => [
    '^XA',
    `^PW${sheet.width}`,
    `^LL${sheet.height}`,
    '^LH0,0',
    ...placedLines(unit, sheet, room).map(({ style, text, y }) => {
      const height = heightOf(style);
      // Both characters start a command in ZPL, even in the middle of a text.
      const safe = labelSafeText(text).replace(/[~^]/g, '-');
      return `^FO${sheet.margin},${y}^A0N,${height},${height}^FD${safe}^FS`;
    }),
    '^PQ1',
    '^XZ',
  ]);
  return concatBytes(encodeText(lines.map((line) => `${line}\n`).join('')));
}

/** The sticker that a new label printer is tried with. */
export function sampleLabelUnit(time: Date): LabelUnit {
  const head = { nomor: 'K1-0001', tempat: 'Bawa Pulang', pelanggan: 'Contoh', waktu: time };
  const drink = {
    nama: 'Es Kopi Susu Gula Aren',
    pilihan: ['Large', 'Less sugar', 'Less ice'],
    komponen: null,
    catatan: 'Extra shot',
  };
  return buildLabelUnit(head, drink, 1, 2);
}

/** A sticker in dots. */
interface Sheet {
  width: number;
  height: number;
  margin: number;
  gap: number;
}

function sheetOf(widthMm: number, heightMm: number, dpi: number): Sheet {
  const dots = (mm: number) => Math.round((mm * dpi) / MM_PER_INCH);
  return { width: dots(widthMm), height: dots(heightMm), margin: dots(MARGIN_MM), gap: dots(LINE_GAP_MM) };
}

/**
 * A sticker of 40 x 30 mm at 203 dpi has 320 x 240 dots and margins of 12. That leaves 296 across,
 * which is 18 letters of 16 dots, and a budget of 216 down, where a line of 24 dots takes 28 with
 * its gap.
 */
function roomOn(
  { width, height, margin, gap }: Sheet,
  letterOf: (style: LabelStyle) => readonly [number, number],
): LabelRoom {
  const each = (valueOf: (style: LabelStyle) => number) =>
    Object.fromEntries(STYLES.map((style) => [style, valueOf(style)])) as Record<LabelStyle, number>;
  return {
    widths: each((style) => Math.floor((width - 2 * margin) / letterOf(style)[0])),
    heights: each((style) => letterOf(style)[1] + gap),
    budget: height - 2 * margin,
  };
}

/** The footer keeps to the lower edge, whatever stands above it. */
function placedLines(unit: LabelUnit, { height, margin }: Sheet, room: LabelRoom) {
  let next = margin;
  return fitLabelLines(unit, room).map((line) => {
    const own = room.heights[line.style];
    // fitLabelLines has set this line's height aside from the budget, so the lines above can't run
    // into it.
    const y = line.style === 'kaki' ? height - margin - own : next;
    next += own;
    return { ...line, y };
  });
}
