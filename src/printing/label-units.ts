/*
 * Splits an order into stickers, one for each portion, and numbers them. For changes, the places
 * come from the sequence of all labelled lines, so that stickers printed at different times still
 * count up to one total. A reprint has no sequence and numbers just the entries that it is given.
 * Both build their stickers with buildLabelUnit, which also tidies the texts.
 */
import type { KitchenDiff, KitchenPortions, KitchenTicketHead } from './kitchen-ticket';
import { timesUnlessOne } from './receipt-items';

export type LabelMark = 'GANTI' | 'ULANG';

/** One sticker: one portion on its cup or box. */
export interface LabelUnit {
  nomor: string;
  tempat: string;
  pelanggan: string | null;
  nama: string;
  pilihan: string[];
  komponen: string[];
  catatan: string | null;
  /** Its place among all stickers of the order. */
  ke: number;
  dari: number;
  /** It replaces an earlier sticker, or repeats it. */
  tanda: LabelMark | null;
  jam: string;
}

/** The order's labelled lines, in their order, with their whole quantities. */
export type LabelSequence = readonly { id: string; qty: number }[];

type Portions = Pick<KitchenPortions, 'nama' | 'pilihan' | 'komponen' | 'catatan'>;

/**
 * Blank texts become null and blank options drop out, so the layout can leave out their lines by a
 * simple check.
 */
export function buildLabelUnit(
  head: KitchenTicketHead,
  { nama, pilihan, komponen, catatan }: Portions,
  ke: number,
  dari: number,
  tanda: LabelMark | null = null,
): LabelUnit {
  return {
    nomor: shortOrderNumber(head.nomor),
    tempat: head.tempat,
    pelanggan: head.pelanggan?.trim() || null,
    nama,
    pilihan: pilihan.map((option) => option.trim()).filter(Boolean),
    komponen: (komponen ?? []).map(({ name, quantity }) => name + timesUnlessOne(quantity)),
    catatan: catatan?.trim() || null,
    ke,
    dari,
    tanda,
    jam: labelClock(head.waktu),
  };
}

/** A sticker for each new portion, and one for each that is to be made differently. */
export function labelUnitsForChanges(
  head: KitchenTicketHead,
  { baru, ubah, ragu }: Pick<KitchenDiff, 'baru' | 'ubah' | 'ragu'>,
  sequence: LabelSequence,
): LabelUnit[] {
  const total = sequence.reduce((sum, { qty }) => sum + qty, 0);
  // How many stickers come before this line, and how many it has itself. A line that isn't in the
  // sequence is counted on its own, from 1.
  const placeOf = (id: string) => {
    const index = sequence.findIndex((line) => line.id === id);
    if (index < 0) return { before: 0, count: 0, isKnown: false };
    const before = sequence.slice(0, index).reduce((sum, { qty }) => sum + qty, 0);
    return { before, count: sequence[index]!.qty, isKnown: true };
  };
  // Portions take the last places of their line, in front of those that are newer still. With 2
  // stickers before a line of 3, one doubtful portion and two new ones get 3 and then 4 and 5. The
  // maximum keeps the first place from falling before the line's own start.
  const newest = (entry: KitchenPortions, newer: number, mark: LabelMark | null) => {
    const { before, count, isKnown } = placeOf(entry.id);
    const last = Math.max(entry.qty, count - newer);
    return range(before + last - entry.qty + 1, before + last).map((ke) =>
      buildLabelUnit(head, entry, ke, isKnown ? total : last, mark),
    );
  };
  return [
    ...ragu
      .filter(({ isBatal }) => !isBatal)
      .flatMap((entry) => newest(entry, baru.find(({ id }) => id === entry.id)?.qty ?? 0, 'ULANG')),
    ...baru.flatMap((entry) => newest(entry, 0, null)),
    ...ubah.flatMap((entry) => {
      // Portions to be made differently were sent earlier, so they count from the start of their
      // line, not from its end.
      const { before, isKnown } = placeOf(entry.id);
      return range(before + 1, before + entry.qty).map((ke) =>
        buildLabelUnit(head, entry, ke, isKnown ? total : entry.qty, 'GANTI'),
      );
    }),
  ];
}

export function labelUnitsForReprint(
  head: KitchenTicketHead,
  entries: readonly (Portions & { qty: number })[],
): LabelUnit[] {
  const all = entries.flatMap((entry) => range(1, entry.qty).map(() => entry));
  return all.map((entry, index) => buildLabelUnit(head, entry, index + 1, all.length, 'ULANG'));
}

/** "T1-20261223-0042" is "T1-0042" on a sticker: nobody looks for yesterday's cup. */
export function shortOrderNumber(number: string): string {
  // A number of another shape, such as "K1-0001", stays as it is.
  return number.replace(/^([^-]*)-\d{8}-([^-]*)$/, '$1-$2');
}

function labelClock(time: Date): string {
  return [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0')).join('.');
}

/**
 * Both ends are included. It is empty when the end lies before the start, as with a quantity of 0.
 */
function range(from: number, to: number): number[] {
  return Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index);
}
