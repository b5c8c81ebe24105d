import type { BatchStatement } from '@/db/database';

/**
 * The central server sends its lists whole, and knows no removal from here: it would bring the row back for good. One
 * that it has is switched off instead, which its owner can agree to.
 */
export function removalStatements(
  table: 'item_variants' | 'kitchens' | 'payment_methods' | 'price_levels',
  id: string,
): BatchStatement[] {
  return [
    { statement: `DELETE FROM ${table} WHERE id = ? AND synced_at IS NULL`, values: [id] },
    { statement: `UPDATE ${table} SET is_active = 0, is_dirty = 1 WHERE id = ?`, values: [id] },
  ];
}
