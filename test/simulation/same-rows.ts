import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { MASTER_TABLES, TRANSACTION_TABLES } from '#test/central-server/sync/pull';
import { bare, keyOf, ORDER_CHILDREN, type Records, type Row } from '#test/central-server/sync/records';
import { isForOutlet } from '#test/central-server/sync/outlets';
import { timeOf } from '#test/central-server/sync/spelling';
import { derived } from '#test/central-server/sync/sums';
import type { Counters } from './counters';

/** The owner looks at changes of these before they count. */
const MASTERS: readonly string[] = MASTER_TABLES;
const TABLES = ['outlets', ...MASTERS, ...TRANSACTION_TABLES, ...ORDER_CHILDREN];

/** What a tablet keeps for itself, or writes anew each time. */
const NOT_COMPARED: Readonly<Record<string, readonly string[]>> = {
  // Each tablet reckons from the sums whether a debt is paid.
  receivables: ['status'],
  // Whoever joins a bill writes its time a moment later.
  orders: ['shift_id_asal', 'pembayaran', 'jumlah_barang', 'potongan_dilepas', 'updated_at'],
  // Whatever comes from the server is marked so.
  users: ['dikenal_pusat'],
  inventory_materials: ['dikenal_pusat'],
  item_recipes: ['outlet_id', 'created_at', 'updated_at'],
  outlet_stocks: ['id', 'last_synced_qty'],
  loyalty_birthday_claims: ['id', 'order_id', 'claimed_at'],
};

/** Whoever joins by password keeps it on that tablet: the server tells nobody. */
const TYPED_WHEN_JOINING: readonly string[] = ['password_hash', 'credentials_updated_at'];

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

const OWNERS: Readonly<Record<string, readonly string[]>> = {
  outlet_stocks: ['material_id'],
  user_permissions: ['user_id'],
  reservasi_barang: ['id', 'reservation_id'],
};

/** What a tablet has of outlets that it had before it was connected. */
const OF_TRANSFERS: readonly string[] = ['outlets', 'outlet_stocks', 'stock_mutations'];

/** Every row that a tablet and the server share says the same on both sides, in all that both know of it. */
export function differingRows(
  { habits, sync: { records }, resetCounters }: Business,
  { tablet: { database }, cashier, joins }: Counters,
  listed: ReadonlySet<unknown>,
): string[] {
  const linesThere = [...listed].flatMap((id) => records.under('order_items', id).map(({ data }) => data.id));
  const disputed = new Set([...listed, ...linesThere]);
  const outletId = cashier.counter.outlet.id;
  return TABLES.flatMap((table) => {
    const owners = OWNERS[table] ?? BELONGS_TO;
    const isDisputed = (row: Row) => owners.some((column) => disputed.has(row[column]));
    const byKey = (rows: readonly Row[]) => new Map(rows.map((row) => [keyIn(table, row), row]));
    // The app's examples stay where they were made.
    const isReal = (row: Row) => !joins || row.is_dirty !== 0 || row.synced_at !== null;
    const here = byKey(database.selectObjects(`SELECT * FROM ${table}`).filter(isReal));
    const isOwn = (row: Row) => isForOutlet(records, table, row, outletId);
    // The outlet that was given the goods has been emptied since.
    const isGone = (row: Row) => !isOwn(row) && Boolean(resetCounters[textOf(row.outlet_id)]);
    const known = records
      .rows(table)
      .filter((row) => isOwn(row) || (table === 'stock_mutations' && here.has(keyIn(table, row))));
    const there = byKey(known.map((row) => derived(records, table, row)));
    return [...new Set([...here.keys(), ...there.keys()])].flatMap((key) => {
      const [local, stored] = [here.get(key), there.get(key)];
      if (local && !isOwn(local) && !OF_TRANSFERS.includes(table))
        return [`${table} ${key} is another outlet's`];
      const both = [local, stored].filter((row) => row !== undefined);
      if (
        both.some((row) => isDisputed(row) || isGone(row)) ||
        !both.some((row) => isShared(table, row, records, outletId))
      )
        return [];
      if (!local || !stored) return [`${table} ${key} is only ${local ? 'here' : 'there'}`];
      return (
        Object.keys(bare(local))
          .filter((column) => column in stored && !NOT_COMPARED[table]?.includes(column))
          // A copy that comes twice keeps its own time on the tablet, and has the first one's here.
          .filter((column) => column !== 'updated_at' || !habits.stampsRows)
          .filter((column) => !joins || !TYPED_WHEN_JOINING.includes(column))
          .map((column) => [column, plain(localValue(table, local, column)), plain(stored[column])] as const)
          .filter(([column, mine, theirs]) => mine !== theirs && !isOfUnknown(table, column, theirs, records))
          .map(([column, mine, theirs]) => `${table} ${key}: ${column} is ${mine} here, ${theirs} there`)
      );
    });
  });
}

/** What it names was refused by the server itself or waits for the owner, so that no other tablet can know it. */
function isOfUnknown(table: string, column: string, id: string, records: Records): boolean {
  const named = NAMES[`${table}.${column}`] ?? NAMES[column];
  return named !== undefined && id !== '' && !records.find(named, id);
}

const NAMES: Readonly<Record<string, string>> = {
  shift_id: 'shifts',
  purchase_order_id: 'purchase_orders',
  loyalty_member_id: 'loyalty_members',
  user_id: 'users',
  voided_by: 'users',
  price_level_id: 'price_levels',
  menu_item_id: 'menu_items',
  child_item_id: 'menu_items',
  variant_id: 'item_variants',
  option_id: 'modifier_options',
  material_id: 'inventory_materials',
  supplier_id: 'suppliers',
  delivery_partner_id: 'delivery_partners',
  'expenses.category_id': 'expense_categories',
};

/** Tablets number the stock of a material as they like, and two may give the same birthday's discount. */
const KEYS: Readonly<Record<string, readonly string[]>> = {
  outlet_stocks: ['outlet_id', 'material_id'],
  item_recipes: ['item_id', 'material_id'],
  loyalty_birthday_claims: ['member_id', 'claim_year'],
  loyalty_programs: ['outlet_id'],
  loyalty_tiers: ['outlet_id', 'tier_order'],
};

function keyIn(table: string, row: Row): string {
  return KEYS[table]?.map((column) => textOf(row[column])).join('~') ?? keyOf(table, row);
}

/** The drawer of an order may be another tablet's, and not be known yet. */
function localValue(table: string, row: Row, column: string): unknown {
  return table === 'orders' && column === 'shift_id' ? (row.shift_id ?? row.shift_id_asal) : row[column];
}

/**
 * Nothing, no and zero are the same: the server leaves out what it doesn't know. A moment is the same in whichever form a
 * tablet had sent it.
 */
function plain(value: unknown): string {
  if (value === 0 || value === false) return '';
  const text = textOf(value === true ? 1 : value);
  return /^\d{4}-\d\d-\d\d[T ]\d\d:/.test(text) ? new Date(timeOf(text)).toISOString() : text;
}

/** Without it, other tablets can't take the row in: the server has refused it, or the owner has yet to look at it. */
const NEEDS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  attendances: { user_id: 'users' },
  user_permissions: { user_id: 'users' },
  item_modifiers: { item_id: 'menu_items', modifier_id: 'modifiers' },
  item_recipes: { item_id: 'menu_items', material_id: 'inventory_materials' },
  item_variants: { item_id: 'menu_items' },
  menu_images: { item_id: 'menu_items' },
  menu_item_components: { parent_item_id: 'menu_items', child_item_id: 'menu_items' },
  modifier_options: { modifier_id: 'modifiers' },
  price_level_prices: { item_id: 'menu_items', level_id: 'price_levels' },
  outlet_stocks: { material_id: 'inventory_materials' },
  loyalty_point_logs: { member_id: 'loyalty_members' },
  loyalty_birthday_claims: { member_id: 'loyalty_members' },
};

/** Not what has gone on one side, and is only switched off on the other. */
function isShared(table: string, row: Row, records: Records, outletId: string): boolean {
  if (!isForOutlet(records, table, row, outletId)) return table === 'stock_mutations';
  const isKnown = ([column, needed]: [string, string]) => records.find(needed, row[column]) !== undefined;
  if (!Object.entries(NEEDS[table] ?? {}).every(isKnown)) return false;
  // Where nothing has moved, the server has no stock to tell of.
  if (table === 'outlet_stocks') return row.quantity !== 0;
  if (MASTERS.includes(table)) return row.is_active !== 0;
  return table !== 'receivables' || isOwed(row, records);
}

/** Tablets forget what nobody owes any more, for its order was called off before anything was paid. */
function isOwed({ order_id, paid_amount }: Row, records: Records): boolean {
  const order = records.find('orders', order_id)?.data;
  const isCalledOff = order?.refunded_at || ['voided', 'cancelled'].includes(textOf(order?.status));
  return Number(paid_amount) > 0 || !isCalledOff;
}
