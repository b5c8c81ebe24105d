import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { IS_GIVEN_UP_ORDER } from '@/db/refused-rows';
import type { PulledTables } from '@/sync/ground/statement';

/**
 * A server may take no sale of a dish before the owner has let that in. Once it brings the dish, such sales go by
 * themselves, as if somebody had asked for it. They are found by the proposal, which ends now: so they go once.
 */
export async function salesOfApprovedStatements({
  menu_items = [],
  item_variants = [],
  modifier_options = [],
}: PulledTables): Promise<BatchStatement[]> {
  const parked = await query<{ id: string; proposal: string }>(
    `SELECT DISTINCT orders.id, usulan.baris_id AS proposal FROM orders
       JOIN order_items AS baris ON baris.order_id = orders.id
       LEFT JOIN order_item_modifiers AS opsi ON opsi.order_item_id = baris.id
       LEFT JOIN order_item_components AS isi ON isi.order_item_id = baris.id
       JOIN usulan_tertunda AS usulan ON usulan.status = 'menunggu'
         AND usulan.baris_id IN (baris.menu_item_id, baris.variant_id, opsi.option_id, isi.child_item_id)
     WHERE orders.is_dirty = 1 AND ${IS_GIVEN_UP_ORDER}`,
  );
  const known = new Set([...menu_items, ...item_variants, ...modifier_options].map(({ id }) => id));
  const ready = parked.filter(({ proposal }) => known.has(proposal)).map(({ id }) => id);
  if (ready.length === 0) return [];
  return [
    {
      statement: 'UPDATE orders SET push_gagal = 0 WHERE id IN (SELECT value FROM json_each(?))',
      values: [JSON.stringify(ready)],
    },
  ];
}
