import { subtractQty, toMilli } from '@/lib/money/quantity';
import { newId } from '@/lib/uuid';
import { isSavedLine, type CartLine } from './cart-line';

/**
 * More of a dish that is on the bill already is a new order of it: at the price of now, with its own way through
 * the kitchen. What is weighed stays one piece.
 */
export function raisedLinesApart(items: readonly CartLine[]): readonly CartLine[] {
  let lines = items;
  for (const line of items) {
    const saved = line.jumlah_tersimpan;
    if (
      saved === undefined ||
      line.satuan ||
      line.added_by_promo ||
      toMilli(line.quantity) <= toMilli(saved)
    ) {
      continue;
    }
    const quantity = subtractQty(line.quantity, saved);
    const same = lines.find((other) => !isSavedLine(other) && isSameDish(other, line));
    const kept = lines.map((other) => {
      if (other === line) return { ...line, quantity: saved };
      return other === same ? { ...same, quantity: same.quantity + quantity } : other;
    });
    lines = same ? kept : [...kept, orderedAnew(line, quantity)];
  }
  return lines;
}

export function isSameDish(one: CartLine, other: CartLine): boolean {
  return (
    one.menu_item_id === other.menu_item_id &&
    one.variant_id === other.variant_id &&
    one.notes === other.notes &&
    one.teknisi_id === other.teknisi_id &&
    !one.satuan &&
    !other.satuan &&
    !one.added_by_promo &&
    !other.added_by_promo &&
    optionKey(one) === optionKey(other)
  );
}

function orderedAnew(line: CartLine, quantity: number): CartLine {
  const { diproses: _, jumlah_tersimpan: __, ordered_at: ___, ...dish } = line;
  return { ...dish, line_id: newId(), quantity, discount: null };
}

function optionKey({ modifiers }: CartLine): string {
  return modifiers
    .map(({ option_id }) => option_id)
    .toSorted()
    .join('|');
}
