import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { ORDER_CHILDREN } from '#test/central-server/sync/orders';
import { MASTER_TABLES, TRANSACTION_TABLES } from '#test/central-server/sync/pull';
import { bare, keyOf, type Records, type Row } from '#test/central-server/sync/records';
import { derived } from '#test/central-server/sync/sums';
import type { Tablet } from './tablet';

/** The owner looks at changes of these before they count. */
const MASTERS: readonly string[] = MASTER_TABLES;
const TABLES = ['outlets', ...MASTERS, ...TRANSACTION_TABLES, ...ORDER_CHILDREN];

/** What a tablet keeps for itself, or writes anew each time. */
const NOT_COMPARED: Readonly<Record<string, readonly string[]>> = {
  orders: ['shift_id_asal', 'pembayaran', 'jumlah_barang', 'potongan_dilepas'],
  item_recipes: ['created_at', 'updated_at'],
  outlet_stocks: ['id', 'last_synced_qty'],
  loyalty_birthday_claims: ['id', 'order_id', 'claimed_at'],
};

/** By which columns a row belongs to something that is disputed. */
const BELONGS_TO = [
  'id',
  'order_id',
  'order_item_id',
  'purchase_order_id',
  'receivable_id',
  'refund_id',
  'production_id',
  'transfer_id',
  'item_id',
  'parent_item_id',
  'current_order_id',
  'reference_id',
];

/** Every row that a tablet and the server share says the same on both sides, in all that both know of it. */
export function differingRows(
  { sync: { records } }: Business,
  { database }: Tablet,
  listed: ReadonlySet<unknown>,
): string[] {
  const linesThere = [...listed].flatMap((id) => records.under('order_items', id).map(({ data }) => data.id));
  const disputed = new Set([...listed, ...linesThere]);
  return TABLES.flatMap((table) => {
    const owners = table === 'outlet_stocks' ? ['material_id'] : BELONGS_TO;
    const isDisputed = (row: Row) => owners.some((column) => disputed.has(row[column]));
    const byKey = (rows: readonly Row[]) => new Map(rows.map((row) => [keyIn(table, row), row]));
    const here = byKey(database.selectObjects(`SELECT * FROM ${table}`));
    const there = byKey(records.rows(table).map((row) => derived(records, table, row)));
    return [...new Set([...here.keys(), ...there.keys()])].flatMap((key) => {
      const [local, stored] = [here.get(key), there.get(key)];
      const known = [local, stored].filter((row) => row !== undefined);
      if (known.some(isDisputed) || !known.some((row) => isShared(table, row, records))) return [];
      if (!local || !stored) return [`${table} ${key} is only ${local ? 'here' : 'there'}`];
      return Object.keys(bare(local))
        .filter((column) => column in stored && !NOT_COMPARED[table]?.includes(column))
        .map((column) => [column, plain(localValue(table, local, column)), plain(stored[column])] as const)
        .filter(([column, mine, theirs]) => mine !== theirs && !isOfUnknown(column, theirs, records))
        .map(([column, mine, theirs]) => `${table} ${key}: ${column} is ${mine} here, ${theirs} there`);
    });
  });
}

/** What it names was refused by the server itself, so that no other tablet can know it. */
function isOfUnknown(column: string, id: string, records: Records): boolean {
  const table = {
    shift_id: 'shifts',
    purchase_order_id: 'purchase_orders',
    loyalty_member_id: 'loyalty_members',
  }[column];
  return table !== undefined && id !== '' && !records.find(table, id);
}

/** Tablets number the stock of a material as they like, and two may give the same birthday's discount. */
const KEYS: Readonly<Record<string, readonly string[]>> = {
  outlet_stocks: ['outlet_id', 'material_id'],
  loyalty_birthday_claims: ['member_id', 'claim_year'],
};

function keyIn(table: string, row: Row): string {
  return KEYS[table]?.map((column) => textOf(row[column])).join('~') ?? keyOf(table, row);
}

/** The drawer of an order may be another tablet's, and not be known yet. */
function localValue(table: string, row: Row, column: string): unknown {
  return table === 'orders' && column === 'shift_id' ? (row.shift_id ?? row.shift_id_asal) : row[column];
}

/** Nothing, no and zero are the same: the server leaves out what it doesn't know. */
function plain(value: unknown): string {
  return value === 0 || value === false ? '' : textOf(value === true ? 1 : value);
}

/** Not what has gone on one side, and is only switched off on the other. */
function isShared(table: string, row: Row, records: Records): boolean {
  if ((table === 'outlets' ? row.id : row.outlet_id) === 'cabang') return table === 'stock_mutations';
  if (MASTERS.includes(table)) return row.is_active !== 0;
  if (table.startsWith('loyalty_') && !records.find('loyalty_members', row.member_id)) return false;
  return table !== 'receivables' || isOwed(row, records);
}

/** Tablets forget what nobody owes any more, for its order was called off before anything was paid. */
function isOwed({ order_id, paid_amount }: Row, records: Records): boolean {
  const order = records.find('orders', order_id)?.data;
  const isCalledOff = order?.refunded_at || ['voided', 'cancelled'].includes(textOf(order?.status));
  return Number(paid_amount) > 0 || !isCalledOff;
}
