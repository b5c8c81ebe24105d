/*
 * Compares saved cart lines with their rows in `order_items` and returns the ids of those that
 * still agree. One query fetches all rows, each with its modifier options packed into a JSON
 * array, and the comparison happens in memory.
 */
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { isSavedLine, type CartLine } from '@/lib/order/cart-line';
import { toMilli } from '@/lib/money/quantity';

/** The ids of the cart's lines that equal their stored row: their price stands, whatever the menu says now. */
export async function findUnchangedSavedLines(cart: readonly CartLine[]): Promise<Set<string>> {
  const saved = cart.filter(isSavedLine);
  if (saved.length === 0) return new Set();
  const ids = saved.map((line) => line.line_id);
  const rows = await query<Tables['order_items'] & { pilihan: string | null }>(
    `SELECT oi.*, (SELECT json_group_array(COALESCE(option_id, '')) FROM order_item_modifiers
       WHERE order_item_id = oi.id) AS pilihan
     FROM order_items AS oi WHERE oi.id IN (${marks(ids)})`,
    ids,
  );
  const byId = new Map(rows.map((row) => [row.id, row]));
  const unchanged = saved.filter((line) => {
    const row = byId.get(line.line_id);
    // The quantity may have gone down: 3 stored against 2 in the cart still counts as unchanged, 4
    // in the cart does not. Prices may differ by up to 0.01.
    return (
      row !== undefined &&
      row.cancelled !== 1 &&
      row.menu_item_id === line.menu_item_id &&
      (row.variant_id || null) === (line.variant_id || null) &&
      Math.abs(row.unit_price - line.unit_price) <= 0.01 &&
      toMilli(row.quantity) >= toMilli(line.quantity) &&
      sortedKey(JSON.parse(row.pilihan ?? '[]') as string[]) ===
        sortedKey(line.modifiers.map(({ option_id }) => option_id))
    );
  });
  return new Set(unchanged.map((line) => line.line_id));
}

/**
 * Sorting makes the order of choosing irrelevant: b, a and a, b both become "a|b". `toSorted`
 * leaves the caller's array alone.
 */
function sortedKey(ids: readonly string[]): string {
  return ids.toSorted().join('|');
}
