import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { KOT_WINDOW_MS } from './whose-paper';

/*
 * Two tablets have taken money for a bill, and the payment from here stands until the owner has decided. What only the
 * other one was for can't come in before that, though its guest waits for it and this tablet prints it.
 */

const KEY = 'menu_dibayar_lain';

/** Orders for which the kitchen has to make such dishes. */
export const WITH_PAID_ELSEWHERE_SQL = `SELECT value ->> 'order_id'
  FROM json_each((SELECT value FROM app_settings WHERE key = '${KEY}'))`;

/** A line as the kitchen needs it, with the names of its options and what it is made up of as lists in JSON. */
export type LineToMake = Pick<
  Tables['order_items'],
  | 'id'
  | 'order_id'
  | 'name'
  | 'quantity'
  | 'satuan'
  | 'notes'
  | 'variant_name'
  | 'cancelled'
  | 'cancel_reason'
  | 'created_at'
> & { menu_item_id: string | null; pilihan: string; komponen: string; returned: number };

export type MenuOfLine = Pick<Tables['menu_items'], 'category_id' | 'jenis_item'>;

export const readAllPaidElsewhere = async (read: Query) =>
  JSON.parse((await readSetting(KEY, read)) ?? '[]') as LineToMake[];

/** Until the server's copy of their order has come in, and tells of them itself. */
export async function readPaidElsewhere(
  read: Query,
  orderIds: readonly string[],
): Promise<(LineToMake & MenuOfLine)[]> {
  const lines = (await readAllPaidElsewhere(read)).filter(
    ({ order_id: id }) => id !== null && orderIds.includes(id),
  );
  if (lines.length === 0) return [];
  const rows = await read<MenuOfLine & { line: string }>(
    `SELECT baris.value AS line, category_id, jenis_item FROM json_each(?) AS baris
     LEFT JOIN menu_items ON menu_items.id = baris.value ->> 'menu_item_id'
     WHERE NOT EXISTS (SELECT 1 FROM order_items WHERE id = baris.value ->> 'id')`,
    [JSON.stringify(lines)],
  );
  return rows.map(({ line, ...menu }) => ({ ...(JSON.parse(line) as LineToMake), ...menu }));
}

/** Beside those that the kitchen may still hear of. */
export function paidElsewhereStatements(
  known: readonly LineToMake[],
  lines: readonly LineToMake[],
): BatchStatement[] {
  if (lines.length === 0) return [];
  const since = new Date(Date.now() - KOT_WINDOW_MS).toISOString();
  const young = known.filter(({ created_at: at }) => (at ?? '') >= since);
  return [settingUpsertStatement(KEY, JSON.stringify([...young, ...lines]))];
}
