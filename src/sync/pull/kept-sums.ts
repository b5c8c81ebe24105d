import { query } from '@/db/background';
import { BATAS_TOLAK } from '@/db/refused-rows';
import type { PulledTables } from './statement';
import { unsentMove } from './stock';
import { UNSENT_INSTALMENT, UNSENT_PARTIAL_REFUND, UNSENT_VISIT } from './upsert';

/** What the server sums up, by which column a row is known here, and when its own sum counts for now. */
const SUMS = [
  ['receivables', 'id', `(${UNSENT_INSTALMENT} OR ${UNSENT_PARTIAL_REFUND})`],
  ['loyalty_members', 'id', UNSENT_VISIT],
  ['outlet_stocks', 'material_id', unsentMove('outlet_stocks.material_id')],
  [
    'dining_tables',
    'id',
    `EXISTS (SELECT 1 FROM orders WHERE table_id = dining_tables.id AND is_dirty = 1
       AND COALESCE(push_gagal, 0) < ${BATAS_TOLAK})`,
  ],
] as const;

/**
 * Whether a sum of the server was passed over, because rows of it are still to be sent from here. If the server has
 * them already, and only its answer was lost, it won't send the sum again by itself.
 */
export async function hasKeptSums(tables: PulledTables): Promise<boolean> {
  for (const [table, key, isKept] of SUMS) {
    const rows = tables[table] ?? [];
    if (rows.length === 0) continue;
    const kept = await query(
      `SELECT 1 FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?)) AND ${isKept} LIMIT 1`,
      [JSON.stringify(rows.map((row) => row[key]))],
    );
    if (kept.length > 0) return true;
  }
  return hasTableOfUnsentBill(tables);
}

/** Guests who were moved here may still sit at their old table in the server's eyes, or the other way round. */
async function hasTableOfUnsentBill({ dining_tables: rows = [] }: PulledTables): Promise<boolean> {
  const bills = rows.flatMap(({ current_order_id: bill }) => bill ?? []);
  if (bills.length === 0) return false;
  const unsent = await query(
    `SELECT 1 FROM orders WHERE id IN (SELECT value FROM json_each(?)) AND is_dirty = 1
       AND COALESCE(push_gagal, 0) < ${BATAS_TOLAK} LIMIT 1`,
    [JSON.stringify(bills)],
  );
  return unsent.length > 0;
}
