import type { Approval } from '@/lib/people/approval';
import { priceTimesQty, subtractQty, toMilli } from '@/lib/money/quantity';

export interface ChosenModifier {
  modifier_id: string;
  option_id: string;
  option_name: string;
  price: number;
}

/** A discount on one line or on the whole order. */
export interface AppliedDiscount {
  source: 'manual' | 'promo' | 'voucher';
  value_type: 'percent' | 'nominal';
  value: number;
  /** In rupiah, for the whole line or order. */
  amount: number;
  label: string;
  promotion_id: string | null;
  voucher_id: string | null;
  approved_by: Approval | null;
  /** Who allowed it, up to which amount, and of how much; a stored one no longer knows of how much. */
  approval?: { by: Approval; amount: number; of?: number };
}

export interface CartLine {
  /** Of a saved line, the id of its row. */
  line_id: string;
  menu_item_id: string;
  variant_id: string | null;
  name: string;
  /** Before modifiers: the variant's price, else the price level's, else the item's own. */
  base_unit_price: number;
  unit_price: number;
  quantity: number;
  /** The unit of a line sold by measure. */
  satuan: string | null;
  modifiers: ChosenModifier[];
  notes: string | null;
  discount: AppliedDiscount | null;
  is_taxable: number;
  is_service_charged: number;
  /** The promotion that gives this line away. */
  added_by_promo: string | null;
  /** The kitchen has taken this saved line. */
  diproses?: true;
  /** The quantity stored for a saved line; a new line has none. */
  jumlah_tersimpan?: number;
  /** When a saved line was ordered. */
  ordered_at?: string;
  teknisi_id: string | null;
  /** A gift that was withdrawn and has come back. */
  dipulihkan?: true;
}

export function unitPriceWithModifiers(basePrice: number, modifiers: readonly { price: number }[]): number {
  return modifiers.reduce((sum, { price }) => sum + price, basePrice);
}

export function isSavedLine(line: CartLine): boolean {
  return line.jumlah_tersimpan !== undefined;
}

export function unsavedCartLines(lines: readonly CartLine[]): CartLine[] {
  return lines.filter((line) => !isSavedLine(line));
}

export function newUnitsByMenuItem(lines: readonly CartLine[]): Map<string, number> {
  const units = new Map<string, number>();
  for (const line of newPaidLines(lines)) {
    const sum = (units.get(line.menu_item_id) ?? 0) + line.quantity;
    units.set(line.menu_item_id, toMilli(sum) / 1000);
  }
  return units;
}

export function countNewCartUnits(lines: readonly CartLine[]): number {
  return countCartUnits(newPaidLines(lines));
}

export function cartHasUnsavedChanges(lines: readonly CartLine[]): boolean {
  const raised = (line: CartLine) =>
    line.jumlah_tersimpan !== undefined && !line.added_by_promo && line.quantity > line.jumlah_tersimpan;
  return countNewCartUnits(lines) > 0 || lines.some(raised);
}

/** A line sold by measure counts as one unit, whatever it weighs. */
export function countCartUnits(lines: readonly CartLine[]): number {
  return lines.reduce((sum, line) => sum + (line.satuan ? 1 : line.quantity), 0);
}

/** Before any discount. What screens show has been priced by the cart's store. */
export function cartSubtotal(lines: readonly CartLine[]): number {
  return lines.reduce((sum, line) => sum + priceTimesQty(line.unit_price, line.quantity), 0);
}

/** What the dishes cost that no stored bill has, less the discounts on them. */
export function unsavedSubtotal(lines: readonly CartLine[]): number {
  return lines.reduce((sum, { unit_price, quantity, jumlah_tersimpan = 0, discount }) => {
    const added = Math.max(0, subtractQty(quantity, jumlah_tersimpan));
    const net = priceTimesQty(unit_price, quantity) - discountAmountOf(discount);
    return sum + (added === quantity ? net : Math.round((net * added) / quantity));
  }, 0);
}

export function discountAmountOf(discount: AppliedDiscount | null | undefined): number {
  return Math.max(0, discount?.amount ?? 0);
}

function newPaidLines(lines: readonly CartLine[]): CartLine[] {
  return unsavedCartLines(lines).filter((line) => !line.added_by_promo);
}
