import { teksAmanPrinter } from '@/lib/escpos';
import { parseStoredTime } from '@/lib/time';

export type PaperWidth = 58 | 80;

/** Letters a line, by the width of the paper in mm. */
export const RECEIPT_COLUMNS = { 58: 32, 80: 48 } as const satisfies Record<PaperWidth, number>;

export function repeatChar(letter: string, count: number): string {
  return letter.repeat(Math.max(0, count));
}

/** Cut where it is too long, and not filled up on the right. */
export function centerReceiptText(text: string, width: number): string {
  const safe = teksAmanPrinter(text).slice(0, width);
  return repeatChar(' ', Math.floor((width - safe.length) / 2)) + safe;
}

/** Both texts on one line, the right one at the edge. It is the left one that gives way. */
export function receiptPairLine(left: string, right: string, width: number): string {
  const [name, value] = [teksAmanPrinter(left), teksAmanPrinter(right)];
  const room = Math.max(0, width - value.length - 1);
  const shown = name.length <= room ? name : room > 3 ? `${name.slice(0, room - 3)}...` : name.slice(0, room);
  return shown + repeatChar(' ', Math.max(1, width - shown.length - value.length)) + value;
}

/**
 * Lines of whole words; only a word that is longer than a line is cut. The first line begins with the lead,
 * every other one with the indent.
 */
export function wrapReceiptText(text: string, width: number, indent = '', lead = ''): string[] {
  const lines: string[] = [];
  let start = lead;
  let line = lead;
  const close = () => {
    lines.push(line);
    start = line = indent;
  };
  for (const word of teksAmanPrinter(text).split(/\s+/).filter(Boolean)) {
    const joined = line === start ? line + word : `${line} ${word}`;
    if (joined.length <= width) {
      line = joined;
      continue;
    }
    if (line !== start) close();
    let rest = word;
    while (start.length + rest.length > width) {
      const room = width - start.length;
      line = start + rest.slice(0, room);
      rest = rest.slice(room);
      close();
    }
    line = start + rest;
  }
  if (line !== start || lines.length === 0) lines.push(line);
  return lines;
}

export function centredLines(text: string, width: number): string[] {
  return wrapReceiptText(text, width).map((line) => centerReceiptText(line, width));
}

/** The amount stands at the right edge of the label's last line, or below it where that has no room. */
export function labelAndAmount(label: string, amount: string, width: number): string[] {
  const value = teksAmanPrinter(amount);
  const lines = wrapReceiptText(label, width, '  ');
  const last = lines.pop()!;
  return last.length + 1 + value.length <= width
    ? [...lines, receiptPairLine(last, value, width)]
    : [...lines, last, value.padStart(width)];
}

/** The value stands beside its label or, where both don't fit, below it. */
export function labelAboveValue(label: string, value: string, width: number, indent = ''): string[] {
  const both = teksAmanPrinter(`${label} ${value}`);
  if (both.length <= width) return [receiptPairLine(label, value, width)];
  const values = wrapReceiptText(value, width).map((line) => line.padStart(width));
  return [...wrapReceiptText(label, width, indent), ...values];
}

/** Whole, halves upward, in groups of three: "12.500". */
export function formatReceiptNumber(value: number): string {
  const whole = Number.isFinite(value) ? Math.round(value) + 0 : 0;
  const digits = String(Math.abs(whole)).replace(/\B(?=(\d{3})+$)/g, '.');
  return whole < 0 ? `-${digits}` : digits;
}

/** "Rp 12.500", with a space that every printer has. */
export function formatReceiptMoney(value: number): string {
  const text = formatReceiptNumber(value);
  return text.startsWith('-') ? `-Rp ${text.slice(1)}` : `Rp ${text}`;
}

const DAY = { day: '2-digit', month: '2-digit', year: 'numeric' } as const;
const CLOCK = { hour: '2-digit', minute: '2-digit' } as const;
const paperTime = {
  /** "23/12/2026, 09.41.05" */
  second: new Intl.DateTimeFormat('id-ID', { ...DAY, ...CLOCK, second: '2-digit' }),
  /** "23/12/2026, 09.41" */
  minute: new Intl.DateTimeFormat('id-ID', { ...DAY, ...CLOCK }),
  /** "23/12, 09.41" */
  today: new Intl.DateTimeFormat('id-ID', { ...DAY, ...CLOCK, year: undefined }),
};

/** In the tablet's own zone. */
export function formatPaperTime(time: Date | string | null, form: keyof typeof paperTime): string {
  const date = time instanceof Date ? time : parseStoredTime(time ?? '');
  return Number.isNaN(date.getTime()) ? '-' : paperTime[form].format(date);
}
