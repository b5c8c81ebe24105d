import { factsOf } from '@/db/tables';
import type { TableName } from '@/db/written-tables';

export interface ClearStep {
  table: TableName;
  /** Which rows belong to the outlet, whose id is the first value. */
  where: string;
  /** Sent to the server one day: unsent ones would be lost, and the server may have refused some. */
  isSent: boolean;
}

/** In this order: the conditions look at parents that go later. */
export const CLEARED_TABLES = [
  'inventory_postings',
  'loyalty_birthday_claims',
  'loyalty_point_logs',
  'voucher_usages',
  'order_item_modifiers',
  'order_item_components',
  'order_discounts',
  'potongan_dilepas',
  'nota_pusat',
  'meja_lama',
  'nota_tamu_lain',
  'order_payments',
  'refund_items',
  'order_items',
  'receivable_payments',
  'refunds',
  'receivables',
  'cash_mutations',
  'expenses',
  'supplier_payments',
  'purchase_order_items',
  'production_items',
  'productions',
  'stock_mutations',
  'outlet_stocks',
  'attendances',
  'reservasi_barang',
  'tamu_duduk',
  'dining_reservations',
  'hitungan_stok',
  'laci_terbuka_pusat',
  'sync_log',
  'purchase_orders',
  'orders',
  'shifts',
] as const satisfies readonly TableName[];

/** Everything that a clearing deletes. */
export function outletClearSteps(isOwnOutlet: boolean): ClearStep[] {
  // What names no outlet was made before there were several, here.
  const outlet = isOwnOutlet ? '(outlet_id = ?1 OR outlet_id IS NULL)' : 'outlet_id = ?1';
  return CLEARED_TABLES.map((table) => ({
    table,
    where: [rowsOfOutlet(table, outlet), ...(isOwnOutlet ? aheadOfParent(table) : [])].join(' OR '),
    isSent: factsOf(table).sent !== undefined,
  }));
}

/** The rows that name the outlet, and those that are part of such a row. */
function rowsOfOutlet(table: TableName, outlet: string): string {
  const { ofOutlet, partOf: [column, parent] = [] } = factsOf(table);
  const ways = [
    ...(ofOutlet ? [outlet] : []),
    ...(parent ? [`${column} IN (SELECT id FROM ${parent} WHERE ${rowsOfOutlet(parent, outlet)})`] : []),
  ];
  return ways.join(' OR ');
}

/** Points may come from the server before their order. It only sends what belongs to the tablet's own outlet. */
function aheadOfParent(table: TableName): string[] {
  const { partOf: [column] = [], refers = {}, needs = [] } = factsOf(table);
  if (!column || !(column in refers) || needs.includes(column)) return [];
  return [`${column} IS NULL AND id IN (SELECT baris FROM tarikan_tertunda WHERE tabel = '${table}')`];
}
