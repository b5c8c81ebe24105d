/*
 * Turns typed stock counts into rows, totals, an error message and the items to post.
 * buildOpnameRows sets each count beside the recorded quantity, and the summary, check, search and
 * posting all read those rows without changing them. Ask opnameInputError before opnamePostItems,
 * which drops unreadable counts silently.
 */
import { formatQty, parseDecimal, subtractQty, toMilli } from '@/lib/money/quantity';

/** A physical count beside what the stock says, in thousandths as they are shown. */

export const OPNAME_QTY_LIMIT = 10_000_000;

export interface StockOpnameRow {
  material_id: string;
  nama: string;
  satuan: string;
  tercatat: number;
  /** Null: not counted. */
  fisik: number | null | 'invalid';
  /**
   * Counted minus recorded, so negative when stock is short; null when there is no readable count.
   */
  selisih: number | null;
}

export interface OpnameItem {
  materialId: string;
  /** What the stock said when it was counted. */
  qtySistem: number;
  qtyFisik: number;
}

/** Recorded figures changed since the count: the sales of that time must not be wiped out. */
export class StokBergerak extends Error {
  override readonly name = 'StokBergerak';
  constructor(readonly bahan: { materialId: string; qtySekarang: number }[]) {
    super(
      'Stok beberapa bahan berubah sejak layar ini dibuka. Angka tercatatnya sudah diperbarui, periksa lagi lalu posting.',
    );
  }
}

export function round3(quantity: number): number {
  return toMilli(quantity) / 1000;
}

/**
 * Blank means not counted, unlike a typed 0. Four digits after a point or comma are refused rather
 * than rounded, so even '1.0000' is invalid.
 */
export function parseOpnameCount(typed: string): number | null | 'invalid' {
  if (!typed.trim()) return null;
  return /[.,]\d{4}/.test(typed) ? 'invalid' : (parseDecimal(typed) ?? 'invalid');
}

export function buildOpnameRows(
  stocks: readonly { id: string; name: string; unit: string; quantity: number }[],
  typed: Readonly<Record<string, string>>,
): StockOpnameRow[] {
  return stocks.map(({ id, name, unit, quantity }) => {
    // Rounded before subtracting, so that the difference agrees with the recorded figure in the
    // row.
    const tercatat = round3(quantity);
    const fisik = parseOpnameCount(typed[id] ?? '');
    const selisih = typeof fisik === 'number' ? subtractQty(fisik, tercatat) : null;
    return { material_id: id, nama: name, satuan: unit, tercatat, fisik, selisih };
  });
}

export function summarizeOpname(rows: readonly StockOpnameRow[]) {
  // Null drops out but 0 stays: differences of 2, 0, -1 and null give dihitung 3, berbeda 2, lebih
  // 1 and kurang 1.
  const differences = rows.flatMap(({ selisih }) => selisih ?? []);
  const lebih = differences.filter((difference) => difference > 0).length;
  const kurang = differences.filter((difference) => difference < 0).length;
  return { dihitung: differences.length, berbeda: lebih + kurang, lebih, kurang };
}

export function opnameInputError(rows: readonly StockOpnameRow[]): string | null {
  const unclear = rows.find(({ fisik }) => fisik === 'invalid');
  if (unclear) return `Hasil hitung ${unclear.nama} harus angka, paling banyak tiga angka di belakang koma.`;
  // A count of 0 is enough here, as only null means not counted.
  return rows.some(({ fisik }) => fisik !== null) ? null : 'Isi hasil hitung paling sedikit satu bahan.';
}

export function opnamePostItems(rows: readonly StockOpnameRow[]): OpnameItem[] {
  return rows.flatMap(({ material_id: materialId, tercatat, fisik }) =>
    typeof fisik === 'number' ? [{ materialId, qtySistem: tercatat, qtyFisik: fisik }] : [],
  );
}

/**
 * A blank search gives back the same array, not a copy.
 */
export function filterOpnameRows(rows: readonly StockOpnameRow[], search: string): readonly StockOpnameRow[] {
  const sought = search.trim().toLowerCase();
  return sought ? rows.filter(({ nama }) => nama.toLowerCase().includes(sought)) : rows;
}

/** For the screen, with the minus of print. */
export function formatQtyId(quantity: number): string {
  return formatQty(quantity).replace('-', '−');
}

export function opnameMutationNote(recorded: number, counted: number, note?: string | null): string {
  const figures = `Stok opname: tercatat ${formatQty(recorded)}, dihitung ${formatQty(counted)}`;
  return note?.trim() ? `${figures}. ${note.trim()}` : figures;
}
