import { teksAmanPrinter } from '@/lib/escpos';
import { formatQtyTimes } from '@/lib/money/quantity';
import type { KitchenDestination, KitchenStation } from '@/lib/printer-roles';
import { collapseSpaces } from '@/lib/text';
import { plainLines, type StyledLine } from './styled-line';
import { timesUnlessOne } from './receipt-items';
import {
  RECEIPT_COLUMNS,
  centerReceiptText,
  formatPaperTime,
  repeatChar,
  wrapReceiptText,
  type PaperWidth,
} from './receipt-lines';

export interface KitchenTicketHead {
  nomor: string;
  tempat: string;
  pelanggan: string | null;
  /** When it is printed, not when it was ordered. */
  waktu: Date;
}

/** Portions of one line, with how they are to be made. */
export interface KitchenPortions {
  id: string;
  nama: string;
  qty: number;
  satuan: string | null;
  catatan: string | null;
  pilihan: readonly string[];
  komponen: readonly { name: string; quantity: number }[] | null;
}

/** What a destination doesn't know of an order yet. */
export interface KitchenDiff {
  baru: KitchenPortions[];
  /** Not to be made any more. */
  batal: { id: string; nama: string; qty: number; satuan?: string | null }[];
  /** Sent before, to be made differently now. */
  ubah: KitchenPortions[];
  /** Told before without an answer from the printer. Whoever has that paper does nothing more for these. */
  ragu: (KitchenPortions & { isBatal: boolean })[];
  /** What the destination knows once the paper is out. */
  catat: { order_item_id: string; nama: string; qty: number; tanda: string }[];
  /** It has had paper of this order before. */
  pernahCetak: boolean;
}

const MAY_BE_PRINTED = 'MUNGKIN SUDAH TERCETAK';

interface TicketOptions {
  /** A copy of what was printed before. */
  salinan?: boolean;
}

export function kotDiffHasChanges({ baru, batal, ubah, ragu }: KitchenDiff): boolean {
  return baru.length + batal.length + ubah.length + ragu.length > 0;
}

/** The ticket, null when there is nothing to tell. A cook reads its tall lines from the stove. */
export function renderKitchenTicket(
  destination: KitchenDestination,
  head: KitchenTicketHead,
  diff: KitchenDiff,
  widthMm: PaperWidth = 58,
  options: TicketOptions = {},
): StyledLine[] | null {
  if (!kotDiffHasChanges(diff)) return null;
  const width = RECEIPT_COLUMNS[widthMm];
  return ticketLines(destination, head, diff, width, options).flatMap((line) => fittedLines(line, width));
}

/** A short notice about an order that the kitchen has already. */
export function renderKitchenInfoTicket(
  destination: KitchenStation,
  title: string,
  orderNumber: string,
  infoLines: readonly string[],
  time: Date,
  widthMm: PaperWidth = 58,
): StyledLine[] {
  const width = RECEIPT_COLUMNS[widthMm];
  const rule = repeatChar('=', width);
  const centred = (text: string) => centerReceiptText(collapseSpaces(text), width);
  const about = [`#${orderNumber}`, ...infoLines, formatPaperTime(time, 'today')]
    .flatMap((text) => wrapReceiptText(collapseSpaces(text), width))
    .map(centred);
  const station = centred(`INFO ${destination === 'bar' ? 'BAR' : 'DAPUR'}`);
  return plainLines(['', rule, station, centred(title), rule, ...about, rule, '']);
}

function ticketLines(
  destination: KitchenDestination,
  head: KitchenTicketHead,
  diff: KitchenDiff,
  width: number,
  options: TicketOptions,
): StyledLine[] {
  const { baru, batal, ubah, ragu } = diff;
  const isAllTold = baru.length + batal.length + ubah.length === 0;
  const rule = { text: repeatChar('=', width) };
  const thinRule = { text: repeatChar('-', width) };
  const centred = (text: string | null): StyledLine[] => {
    const line = collapseSpaces(text ?? '');
    return line ? [{ text: centerReceiptText(line, width) }] : [];
  };
  const [place] = centred(head.tempat);
  return [
    { text: '' },
    rule,
    ...centred(destination === 'bar' ? 'PESANAN BAR' : 'PESANAN DAPUR'),
    ...centred(subtitle(diff, options)),
    rule,
    ...centred(`#${head.nomor}`),
    ...(place ? [{ ...place, look: 'tall' } as const] : []),
    ...centred(head.pelanggan),
    ...centred(formatPaperTime(head.waktu, 'today')),
    thinRule,
    // First, since what follows counts on it.
    ...(ragu.length > 0 && !isAllTold ? centred(`*** ${MAY_BE_PRINTED} ***`) : []),
    ...ragu.flatMap((entry) => [
      portionLine(entry, entry.isBatal ? 'BATAL ' : ''),
      ...(entry.isBatal ? [] : detailLines(entry)),
    ]),
    ...(ragu.length > 0 && !isAllTold ? [thinRule] : []),
    ...(batal.length > 0 ? [...centred('*** BATAL, JANGAN DIBUAT ***')] : []),
    ...batal.map((entry) => portionLine(entry, 'BATAL ')),
    ...(batal.length > 0 ? [thinRule] : []),
    ...(ubah.length > 0 ? [...centred('*** UBAH CARA BUAT ***')] : []),
    ...ubah.flatMap((entry) => [
      portionLine(entry, 'UBAH '),
      ...detailLines(entry),
      ...(hasWishes(entry) ? [] : [{ text: '  >> tanpa catatan' }]),
    ]),
    ...(ubah.length > 0 ? [thinRule] : []),
    ...baru.flatMap((entry) => [portionLine(entry), ...detailLines(entry)]),
    rule,
    { text: '' },
  ];
}

function subtitle(
  { baru, batal, ubah, pernahCetak }: KitchenDiff,
  { salinan }: TicketOptions,
): string | null {
  if (salinan) return 'SALINAN';
  if (baru.length > 0) return pernahCetak ? 'TAMBAHAN' : null;
  if (ubah.length > 0) return 'PERUBAHAN';
  return batal.length > 0 ? 'PEMBATALAN' : MAY_BE_PRINTED;
}

function portionLine(
  { qty, satuan, nama }: { qty: number; satuan?: string | null; nama: string },
  lead = '',
): StyledLine {
  return {
    text: `${lead}${formatQtyTimes(qty, satuan)} ${collapseSpaces(nama).toUpperCase()}`,
    look: 'tall',
  };
}

/** What guests have written stays on its own line: it must not look like a line of the kitchen's own. */
function detailLines({ pilihan, komponen, catatan }: KitchenPortions): StyledLine[] {
  return [
    ...pilihan.map((option) => option.trim() && `  + ${collapseSpaces(option)}`),
    ...(komponen ?? []).map(({ name, quantity }) => `  - ${collapseSpaces(name)}${timesUnlessOne(quantity)}`),
    catatan?.trim() && `  >> ${collapseSpaces(catatan)}`,
  ].flatMap((text) => (text ? [{ text }] : []));
}

function hasWishes({ pilihan, catatan }: KitchenPortions): boolean {
  return Boolean(catatan?.trim()) || pilihan.some((option) => option.trim());
}

/** What doesn't fit goes on below by whole words; the printer would break them anywhere. */
function fittedLines(line: StyledLine, width: number): StyledLine[] {
  const { text } = line;
  if (teksAmanPrinter(text).length <= width) return [line];
  const lead = /^ */.exec(text)![0];
  return wrapReceiptText(text.trim(), width, '     ', lead).map((part) => ({ ...line, text: part }));
}
