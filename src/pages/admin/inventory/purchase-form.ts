import { validateExpenseDate } from '@/lib/cash/expense-date';
import { parseDecimal } from '@/lib/money/quantity';
import { todayWib, wibDate } from '@/lib/time';
import type { PurchaseOrderInput } from '@/services/stock/purchases';
import { newMaterialLine, readMaterialLines, type MaterialLine } from './material-lines';

export interface PurchaseLine extends MaterialLine {
  /** Whole rupiah, digits alone. */
  unitCost: string;
}

export interface PurchaseForm {
  supplierId: string;
  purchaseDate: string;
  invoiceNumber: string;
  notes: string;
  lines: PurchaseLine[];
}

export function newPurchaseLine(): PurchaseLine {
  return { ...newMaterialLine(), unitCost: '' };
}

export function purchaseLineTotal({ qty, unitCost }: PurchaseLine): number {
  return (parseDecimal(qty) ?? 0) * Number(unitCost);
}

export function purchaseTotal(lines: readonly PurchaseLine[]): number {
  return lines.reduce((sum, line) => sum + purchaseLineTotal(line), 0);
}

/**
 * The materials of a purchase that is entered days late, and that were counted since it was made: what lay on the shelf
 * by then is in the stock already.
 */
export function countedSince(
  { purchaseDate, lines }: PurchaseForm,
  counts: ReadonlyMap<string, string>,
  today: string,
): string[] {
  if (!purchaseDate || purchaseDate >= today) return [];
  const ids = new Set(lines.map(({ materialId }) => materialId));
  return [...ids].filter((id) => counts.has(id) && wibDate(counts.get(id)!) >= purchaseDate);
}

/** What will be stored, or the sentence that says what is missing. Only empty lines are left out. */
export function purchaseInputOf(form: PurchaseForm, userId: string, isOwner: boolean): PurchaseOrderInput {
  const { supplierId, purchaseDate } = form;
  if (!supplierId) throw new Error('Pilih supplier terlebih dahulu.');
  if (!purchaseDate) throw new Error('Pilih tanggal pembelian.');
  const refusal = validateExpenseDate(purchaseDate, todayWib(), isOwner);
  if (refusal) throw new Error(refusal);
  const lines = readMaterialLines(form.lines, ({ unitCost }) => unitCost !== '');
  if (lines.length === 0) throw new Error('Tambahkan minimal 1 item dengan qty dan harga > 0.');
  return {
    supplierId,
    purchaseDate,
    invoiceNumber: form.invoiceNumber.trim() || null,
    notes: form.notes.trim() || null,
    items: lines.map(({ materialId, quantity, unitCost }) => ({
      materialId,
      quantity,
      unitCost: Number(unitCost),
    })),
    createdBy: userId,
  };
}
