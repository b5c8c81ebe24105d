import { queryOptions } from '@tanstack/react-query';
import { query, runBatch } from '@/db/background';
import { BATAS_TOLAK, isGivenUp } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { deleteSettingStatement, readSetting, readSettings } from '@/db/settings';
import { totalOf } from '@/lib/counts';
import { sinkronSedangBerjalan } from '@/lib/sync-request';
import { CUT_OFF_KEY, cutOffStep, RUN_KEYS } from './cut-off-run';
import { seldomCounted } from './ground/seldom-counted';

export interface SyncStatus {
  /** When everything was sent and fetched last. */
  lastSyncAt: string | null;
  pendingCount: number;
  /** Rows that the server hasn't accepted yet, by table; only tables that have any. */
  pendingBreakdown: Record<string, number>;
  isRunning: boolean;
}

// The plus makes SQLite look among the unsent rows, not among all of the outlet.
const IN_OUTLET = '+outlet_id = ?1';
/** Orders that the server refuses stand on the list of refused data, with all that belongs to them. */
const SENT_ORDER = `orders.outlet_id = ?1 AND push_gagal < ${BATAS_TOLAK}`;
// Looked up for the few changed rows; a list of all orders would be long.
const inSentOrder = (table: string) =>
  `EXISTS (SELECT 1 FROM orders WHERE orders.id = ${table}.order_id AND ${SENT_ORDER})`;

/** What is counted, and on which conditions besides being changed here. Master data counts for every outlet. */
const PENDING = {
  menu_items: '',
  menu_categories: '',
  promotions: '',
  vouchers: '',
  price_levels: '',
  price_level_prices: '',
  inventory_materials: '',
  modifiers: '',
  modifier_options: '',
  item_variants: '',
  orders: SENT_ORDER,
  order_items: inSentOrder('order_items'),
  order_item_components: `EXISTS (SELECT 1 FROM order_items AS baris
    WHERE baris.id = order_item_components.order_item_id AND ${inSentOrder('baris')})`,
  order_discounts: inSentOrder('order_discounts'),
  shifts: IN_OUTLET,
  cash_mutations: `EXISTS (SELECT 1 FROM shifts WHERE id = shift_id AND ${IN_OUTLET})
    AND NOT ${isGivenUp('cash_mutations')}`,
  refunds: IN_OUTLET,
  stock_mutations: IN_OUTLET,
  stock_transfers: '?1 IN (from_outlet_id, to_outlet_id)',
  customers: IN_OUTLET,
  receivables: IN_OUTLET,
  receivable_payments: `EXISTS (SELECT 1 FROM receivables WHERE id = receivable_id AND ${IN_OUTLET})`,
  supplier_payments: IN_OUTLET,
  // Those that were entered here name no outlet.
  purchase_orders: `(${IN_OUTLET} OR outlet_id IS NULL)`,
  expenses: IN_OUTLET,
  productions: IN_OUTLET,
  attendances: IN_OUTLET,
  dining_reservations: IN_OUTLET,
  loyalty_members: IN_OUTLET,
  loyalty_programs: IN_OUTLET,
  loyalty_tiers: IN_OUTLET,
  suppliers: '',
  item_recipes: '',
  material_categories: '',
  material_units: '',
  kitchens: '',
  expense_categories: '',
  delivery_partners: '',
  payment_methods: '',
  cash_denominations: '',
} satisfies Partial<Record<keyof Tables, string>>;

/** Who deletes data counts more of them, with `countUnsentByTable`. */
export const PENDING_COUNT_TABLES = Object.keys(PENDING) as (keyof typeof PENDING)[];

const countOf = (table: string, condition: string) =>
  `(SELECT COUNT(*) FROM ${table} WHERE is_dirty = 1${condition && ` AND (${condition})`})`;

/** Each sale leaves several, nearly always all in one outlet: then their index counts them, without a look at each. */
const COUNT_MOVES = `IIF(?1 = (SELECT MIN(outlet_id) FROM stock_mutations) AND ?1 = (SELECT MAX(outlet_id) FROM stock_mutations),
  ${countOf('stock_mutations', '')}, ${countOf('stock_mutations', PENDING.stock_mutations)})`;

const COUNT_ALL = Object.entries(PENDING)
  .map(([table, condition]) => {
    const count = table === 'stock_mutations' ? COUNT_MOVES : countOf(table, condition);
    return `SELECT '${table}' AS tabel, ${count} AS jumlah`;
  })
  .join(' UNION ALL ');

export const syncStatusQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['status-sinkron', outletId],
    queryFn: () => getSyncStatus(outletId),
  });

export const countPendingRows = seldomCounted(async (outletId): Promise<Record<string, number>> => {
  const counts = await query<{ tabel: string; jumlah: number }>(COUNT_ALL, [outletId]);
  return Object.fromEntries(counts.filter(({ jumlah }) => jumlah > 0).map((one) => [one.tabel, one.jumlah]));
}, totalOf);

export async function getSyncStatus(outletId: string): Promise<SyncStatus> {
  const pendingBreakdown = await countPendingRows(outletId);
  return {
    lastSyncAt: await readSetting('last_sync_at', query),
    pendingCount: totalOf(pendingBreakdown),
    pendingBreakdown,
    isRunning: sinkronSedangBerjalan(),
  };
}

export const unfinishedRunQuery = queryOptions({
  queryKey: ['sinkron-terputus'],
  queryFn: readUnfinishedRun,
});

/** How far a run had come that never ended: the last one, or the one before this start of the app. */
async function readUnfinishedRun(): Promise<{ label: string; at: string } | null> {
  const stored = await readSettings([CUT_OFF_KEY, ...RUN_KEYS], query);
  const step = stored[CUT_OFF_KEY] ?? (sinkronSedangBerjalan() ? null : cutOffStep(stored));
  if (!step) return null;
  const [, label = '', at = ''] = step.split('|');
  return { label, at };
}

/** It has been read. */
export function forgetUnfinishedRun(): Promise<void> {
  return runBatch([deleteSettingStatement(CUT_OFF_KEY), deleteSettingStatement('sync_tahap_terakhir')]);
}
