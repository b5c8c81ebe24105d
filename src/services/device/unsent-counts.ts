import { bacaSerentak, type Query } from '@/db/database';
import { BATAS_TOLAK, isGivenUp } from '@/db/refused-rows';
import { readTableColumns } from '@/db/table-columns';
import { factsOf } from '@/db/tables';
import type { TableName } from '@/db/written-tables';
import { totalOf } from '@/lib/counts';
import { EMAIL_BAWAAN } from '@/services/accounts/akun-bawaan';

export interface UnsentCounts {
  total: number;
  /** Only tables that have any. */
  perTabel: Record<string, number>;
}

export interface OutletUnsentCounts extends UnsentCounts {
  /** Refused so often that the tablet has given up sending them. */
  ditolakPusat: number;
  outletLain: number;
}

/** What the tablet knows of files and syncs: true no more once other data takes its place. */
export const FILE_AND_SYNC_TABLES = [
  'backup_log',
  'sync_log',
  'potongan_dilepas',
  'nota_pusat',
  'meja_lama',
  'nota_tamu_lain',
  'baris_pusat',
  'hitungan_stok',
  'tarikan_datang',
] as const satisfies readonly TableName[];

/** What goes when the tablet's own data is deleted: every row, of every outlet. */
export const LOCAL_DATA_TABLES = [
  ...FILE_AND_SYNC_TABLES,
  'order_item_modifiers',
  'order_discounts',
  'order_payments',
  'order_items',
  'refund_items',
  'refunds',
  'receivable_payments',
  'receivables',
  'voucher_usages',
  'orders',
  'cash_mutations',
  'expenses',
  'supplier_payments',
  'shifts',
  'stock_mutations',
] as const satisfies readonly TableName[];

/** What may be lost then, if the server doesn't have it. */
const UNSENT_CHECK_TABLES: readonly TableName[] = [
  ...LOCAL_DATA_TABLES,
  'order_item_components',
  'menu_items',
  'menu_categories',
  'promotions',
  'vouchers',
  'price_levels',
  'price_level_prices',
  'inventory_materials',
  'modifiers',
  'modifier_options',
  'item_variants',
  'stock_transfers',
  'customers',
  'purchase_orders',
  'productions',
  'attendances',
];

/** Everything on this tablet that no server has, whatever the outlet. */
export function hitungBelumTerkirim(): Promise<UnsentCounts> {
  // The accounts that every tablet starts with are nobody's data.
  const builtIn = `SELECT id FROM users WHERE dikenal_pusat = 0
    AND LOWER(email) IN (SELECT value FROM json_each(?1))`;
  const own: Record<string, string> = {
    users: `is_dirty = 1 AND id NOT IN (${builtIn})`,
    user_permissions: `is_dirty = 1 AND user_id NOT IN (${builtIn})`,
  };
  return bacaSerentak(async (read) => {
    const tables = [...(await readTableColumns(read))]
      .filter(([table, columns]) => columns.has('is_dirty') && isAwaited(table))
      .map(([table]) => ({ table, where: own[table] ?? 'is_dirty = 1' }));
    // Every row of it is a wish that the server hasn't heard yet.
    const counts = await countRows(read, [...tables, { table: 'gambar_antrian', where: '1' }]);
    return { total: totalOf(counts), perTabel: counts };
  });
}

export function countUnsentByTable(outletId: string): Promise<OutletUnsentCounts> {
  return bacaSerentak(async (read) => {
    const columns = await readTableColumns(read);
    const tables = UNSENT_CHECK_TABLES.filter((table) => columns.get(table)?.has('is_dirty'));
    const perTabel = await countRows(
      read,
      tables.map((table) => ({ table, where: 'is_dirty = 1' })),
    );
    const unsent = Object.keys(perTabel);
    const givenUp = unsent.map((table) => ({
      table,
      where: `is_dirty = 1 AND ${table === 'orders' ? `push_gagal >= ${BATAS_TOLAK}` : isGivenUp(table)}`,
    }));
    const elsewhere = unsent
      .filter((table) => columns.get(table)?.has('outlet_id'))
      .map((table) => ({ table, where: 'is_dirty = 1 AND outlet_id <> ?1' }));
    return {
      total: totalOf(perTabel),
      perTabel,
      ditolakPusat: totalOf(await countRows(read, givenUp)),
      outletLain: totalOf(await countRows(read, elsewhere, outletId)),
    };
  });
}

export function unsentDataMessage({ total, perTabel, ditolakPusat, outletLain }: OutletUnsentCounts): string {
  const list = Object.entries(perTabel).map(([table, count]) => {
    const { label = table, unsentLabel = label } = factsOf(table);
    return `${count} ${unsentLabel}`;
  });
  const hints = [
    ...(ditolakPusat > 0
      ? [
          `${ditolakPusat} di antaranya ditolak pusat berulang kali dan berhenti dikirim — buka daftar "berhenti dikirim ke pusat" di layar ini, ketuk Coba Kirim Lagi, atau selesaikan penyebabnya bersama pusat.`,
        ]
      : []),
    ...(outletLain > 0
      ? [`${outletLain} di antaranya milik outlet lain di perangkat ini — pilih outlet itu lalu sinkronkan.`]
      : []),
  ];
  const advice = hints.length > 0 ? hints.join(' ') : 'Sinkronkan dulu.';
  return `Masih ada ${total} data yang belum terkirim ke pusat (${list.join(', ')}). ${advice} Kalau dihapus sekarang, data itu tidak ada di mana pun lagi.`;
}

/** What no server is ever told can't wait for it. Photos of the menu go there by a way of their own. */
function isAwaited(table: string): boolean {
  return table === 'menu_images' || (table !== 'audit_log' && factsOf(table).sent !== undefined);
}

async function countRows(
  read: Query,
  tables: { table: string; where: string }[],
  outletId?: string,
): Promise<Record<string, number>> {
  const counts: Record<string, number> = {};
  for (const { table, where } of tables) {
    const value = outletId ?? JSON.stringify(EMAIL_BAWAAN);
    const [row] = await read<{ n: number }>(
      `SELECT COUNT(*) AS n FROM "${table}" WHERE ${where}`,
      where.includes('?1') ? [value] : [],
    );
    if (row && row.n > 0) counts[table] = row.n;
  }
  return counts;
}
