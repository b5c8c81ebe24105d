import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject, textOf } from '@/lib/parse-object';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { unsentMove, unsentSale } from './stock';
import { TRANSACTION_TABLE_SET } from './transaction-tables';
import { UNSENT_INSTALMENT, UNSENT_PARTIAL_REFUND, UNSENT_VISIT } from '@/sync/ground/upsert';

const KEY = 'pull_jumlah_terlewat';

const isUnsentBill = (condition: string) => `EXISTS (SELECT 1 FROM orders
  WHERE ${condition} AND is_dirty = 1 AND COALESCE(push_gagal, 0) < ${BATAS_TOLAK})`;

/** What the server sums up, by which column a row is known here, and when the sum here counts for now. */
const SUMS = [
  ['receivables', 'id', `(${UNSENT_INSTALMENT} OR ${UNSENT_PARTIAL_REFUND})`],
  ['loyalty_members', 'id', UNSENT_VISIT],
  [
    'outlet_stocks',
    'material_id',
    `(${unsentMove('outlet_stocks.material_id')} OR ${unsentSale('outlet_stocks.material_id')})`,
  ],
  // Guests who were moved here may still sit at their old table in the server's eyes, or the other way round.
  [
    'dining_tables',
    'id',
    `(${isUnsentBill('table_id = dining_tables.id')} OR ${isUnsentBill("id = json_extract(baris.value, '$[1]')")})`,
  ],
] as const;

/**
 * The lists of an answer, with the sums that earlier ones had brought too soon. If the server had what was still to be
 * sent from here, and only its answer was lost, it won't send them again by itself.
 */
export async function withKeptSums(tables: PulledTables, isRest: boolean): Promise<PulledTables> {
  const lists = { ...tables };
  for (const [table, rows] of Object.entries(await readKept())) {
    if (isRest && isMaster(table)) continue;
    const sent = tables[table];
    // Master data comes whole: what isn't in the list is gone.
    if (sent && isMaster(table)) continue;
    const ids = new Set(sent?.map(({ id }) => id));
    lists[table] = [...(sent ?? []), ...rows.filter(({ id }) => !ids.has(id))];
  }
  return lists;
}

/** Keeps the rows whose sum was passed over, because rows of it are still to be sent from here. */
export async function keptSumsStatements(lists: PulledTables, isRest: boolean): Promise<BatchStatement[]> {
  const before = await readKept();
  const kept: Record<string, PulledRow[]> = isRest
    ? Object.fromEntries(Object.entries(before).filter(([table]) => isMaster(table)))
    : {};
  for (const [table, key, isKept] of SUMS) {
    const rows = lists[table] ?? [];
    if (rows.length === 0) continue;
    const found = await query<{ kunci: string }>(
      `SELECT ${table}.${key} AS kunci FROM json_each(?) AS baris
       CROSS JOIN ${table} ON ${table}.${key} = json_extract(baris.value, '$[0]') WHERE ${isKept}`,
      [JSON.stringify(rows.map((row) => [row[key], row.current_order_id ?? null]))],
    );
    const keys = new Set(found.map(({ kunci }) => kunci));
    if (keys.size > 0) kept[table] = rows.filter((row) => keys.has(textOf(row[key])));
  }
  if (Object.keys(kept).length > 0) return [settingUpsertStatement(KEY, JSON.stringify(kept))];
  return Object.keys(before).length > 0 ? [deleteSettingStatement(KEY)] : [];
}

/** They wait for the next list: what was sent from here since this one began isn't in its sums. */
const isMaster = (table: string) => !TRANSACTION_TABLE_SET.has(table);

async function readKept(): Promise<Record<string, PulledRow[]>> {
  return (parseObject(await readSetting(KEY, query)) ?? {}) as Record<string, PulledRow[]>;
}
