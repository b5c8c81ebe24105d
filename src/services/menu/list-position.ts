import { getFirst } from '@/db/database';

/** Behind all others of the table, those switched off included. */
export async function nextPosition(
  table: 'menu_categories' | 'menu_items' | 'price_levels' | 'payment_methods' | 'kitchens',
): Promise<number> {
  const last = await getFirst<{ position: number | null }>(
    `SELECT MAX(sort_order) AS position FROM ${table}`,
  );
  return (last?.position ?? -1) + 1;
}
