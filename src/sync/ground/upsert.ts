import type { BatchStatement, SqlValue } from '@/db/database';
import { nowIso } from '@/lib/time';
import { MANAGED_OUTLET_COLUMNS } from '@/services/settings/outlet-settings.service';
import type { PulledColumns } from './pulled-columns';
import { storedValueOf } from './server-values';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { BATAS_TOLAK, isGivenUp, isGivenUpAsItStands, isOfGivenUpOrder } from '@/db/refused-rows';
import { HAS_KEPT_PROGRESS, KITCHEN_RULES } from './kitchen-progress';
import { DECISION_COLUMNS } from './row-parts';
import { conflictKeyOf, type PulledRow } from './statement';

export interface UpsertOptions {
  /** Values laid over the row. */
  overrides?: PulledRow;
  /** Without it nothing happens: no insert and no update. */
  insertCondition?: { syarat: string; nilai: readonly SqlValue[] };
  /** An expression with one question mark in the place of a column's value. */
  columnExpressions?: Readonly<Record<string, string>>;
  /** Which stored rows may be written over; it names the table. */
  updateCondition?: string;
  /** The row holds already what is to be kept of the stored one. */
  isJoined?: boolean;
}

/** What has changed here since is kept: the check runs with the statement, not when the list is made. */
export const ifClean = (table: string) => `COALESCE(${table}.is_dirty, 0) = 0`;

/** Until the server has refused the row too often: then its own copy counts. */
export const ifCleanOrGivenUp = (table: string) => `(${ifClean(table)} OR ${isGivenUp(table)})`;

const reported = new Set<string>();

/** Writes a pulled row over the stored one, or inserts it, as clean and as seen now. */
export function buildUpsert(
  columns: PulledColumns,
  table: string,
  row: PulledRow,
  {
    overrides,
    insertCondition,
    columnExpressions = {},
    updateCondition,
    isJoined = false,
  }: UpsertOptions = {},
): BatchStatement {
  const written: PulledRow = { ...row, synced_at: nowIso(), is_dirty: 0, ...overrides };
  const names = Object.keys(written).filter((column) => isKnown(columns, table, column));
  return {
    statement: upsertTextOf({
      table,
      names,
      marks: names.map((column) => columnExpressions[column] ?? '?').join(),
      condition: insertCondition?.syarat,
      updateCondition,
      isJoined,
    }),
    values: [
      ...names.map((column) => storedValueOf(table, column, written[column])),
      ...(insertCondition?.nilai ?? []),
    ],
  };
}

interface UpsertText {
  table: string;
  names: readonly string[];
  marks: string;
  condition?: string;
  updateCondition?: string;
  isJoined: boolean;
}

/** Thousands of rows come with the same columns. */
const texts = new Map<string, string>();

function upsertTextOf(upsert: UpsertText): string {
  const { table, names, marks, condition = '', updateCondition = '', isJoined } = upsert;
  const asked = `${table} ${names.join()} ${marks} ${condition} ${updateCondition} ${isJoined}`;
  const known = texts.get(asked);
  if (known !== undefined) return known;
  const source = condition ? `SELECT ${marks} WHERE ${condition}` : `VALUES (${marks})`;
  const text = `INSERT INTO ${table} (${names.join(', ')}) ${source} ${onConflict(upsert)}`;
  texts.set(asked, text);
  return text;
}

function onConflict({ table, names, isJoined, updateCondition }: UpsertText): string {
  const key = conflictKeyOf(table);
  const changes = names
    .filter((column) => !key.includes(column))
    .map((column) => (isJoined ? `${column} = excluded.${column}` : changeOf(table, column)));
  const where = updateCondition ? ` WHERE ${updateCondition}` : '';
  const action = changes.length === 0 ? 'NOTHING' : `UPDATE SET ${changes.join(', ')}${where}`;
  return `ON CONFLICT (${key.join(', ')}) DO ${action}`;
}

function isKnown(columns: PulledColumns, table: string, column: string): boolean {
  if (columns.get(table)?.has(column)) return true;
  const name = `${table}.${column}`;
  if (!reported.has(name)) {
    reported.add(name);
    console.info(`[sync] kolom ${name} dari server tidak dikenal perangkat ini — dilewati`);
  }
  return false;
}

function changeOf(table: string, column: string): string {
  const isUsed = IN_USE[table];
  if (isUsed && column === 'is_active') {
    return `is_active = CASE WHEN ${isUsed} THEN 1 ELSE excluded.is_active END`;
  }
  const keeps = KEPT_WHILE.get(`${table}.${column}`);
  const sent = `excluded.${column}${UNKNOWN_TO_SERVER[`${table}.${column}`] ?? ''}`;
  return keeps
    ? `${column} = CASE WHEN ${keeps} THEN ${table}.${column} ELSE ${sent} END`
    : `${column} = ${sent}`;
}

/** Whoever was told that a deposit is given back or kept can't be told otherwise, whichever copy is newer. */
const IS_DECIDED_HERE = '(dining_reservations.dp_nasib IS NOT NULL AND excluded.dp_nasib IS NULL)';
const IS_DECIDED_THERE = '(dining_reservations.dp_nasib IS NULL AND excluded.dp_nasib IS NOT NULL)';

/** The money is back in the drawer. */
const IS_CANCELLED_HERE = '(expenses.cancelled_at IS NOT NULL AND excluded.cancelled_at IS NULL)';

/** What the server doesn't know: sums lack for good what has been given up here. */
const UNKNOWN_TO_SERVER: Readonly<Record<string, string>> = {
  'loyalty_members.total_points': ` + COALESCE((SELECT SUM(points_delta) FROM loyalty_point_logs
    WHERE member_id = loyalty_members.id AND is_dirty = 1), 0)`,
  'receivables.paid_amount': ` + COALESCE((SELECT SUM(amount) FROM receivable_payments
    WHERE receivable_id = receivables.id AND is_dirty = 1), 0)`,
  // The server has to hear of it again.
  'dining_reservations.is_dirty': ` OR ${IS_DECIDED_HERE}`,
  'expenses.is_dirty': ` OR ${IS_CANCELLED_HERE}`,
  'order_items.is_dirty': ` OR (${HAS_KEPT_PROGRESS})`,
};

export const UNSENT_INSTALMENT = `EXISTS (SELECT 1 FROM receivable_payments AS cicilan
  WHERE cicilan.receivable_id = receivables.id AND cicilan.is_dirty = 1
    AND NOT ${isGivenUp('receivable_payments', 'cicilan')})`;
export const UNSENT_PARTIAL_REFUND = `EXISTS (SELECT 1 FROM refunds AS retur
  WHERE retur.order_id = receivables.order_id AND retur.jenis = 'sebagian' AND retur.is_dirty = 1
    AND NOT ${isGivenUp('refunds', 'retur')} AND NOT ${isOfGivenUpOrder('retur')})`;
const UNSENT_VISIT = `(EXISTS (SELECT 1 FROM orders WHERE loyalty_member_id = loyalty_members.id
    AND is_dirty = 1 AND push_gagal < ${BATAS_TOLAK})
  OR EXISTS (SELECT 1 FROM loyalty_point_logs AS catatan WHERE member_id = loyalty_members.id
    AND is_dirty = 1 AND NOT ${isGivenUp('loyalty_point_logs', 'catatan')}
    AND NOT ${isOfGivenUpOrder('catatan')}))`;

/** A place that the server has switched off stays open here until its guests have paid. */
const IN_USE: Readonly<Record<string, string>> = {
  dining_tables: `EXISTS (SELECT 1 FROM orders WHERE ${UNPAID_STATUS_SQL} AND table_id = dining_tables.id)`,
  dining_rooms: `EXISTS (SELECT 1 FROM orders JOIN dining_tables AS meja ON meja.id = orders.table_id
    WHERE orders.${UNPAID_STATUS_SQL} AND meja.room_id = dining_rooms.id)`,
};
/** The table's bill isn't known to the server as it stands here. */
const UNSENT_BILL = `EXISTS (SELECT 1 FROM orders WHERE id = dining_tables.current_order_id AND is_dirty = 1)
  OR (excluded.current_order_id IS NOT dining_tables.current_order_id AND EXISTS (
    SELECT 1 FROM orders WHERE id = excluded.current_order_id AND is_dirty = 1))`;

/** The server hears of the choice only once it has the photo. */
const NEW_CHOSEN_PHOTO = `EXISTS (SELECT 1 FROM menu_images AS baru
  WHERE baru.item_id = menu_images.item_id AND baru.is_dirty = 1 AND baru.is_primary = 1)`;

const UNSENT_RESERVATION = `COALESCE(dining_reservations.is_dirty, 0) = 1
  AND NOT ${isGivenUpAsItStands('dining_reservations')}`;

/** Columns that keep their local value as long as the condition holds. */
const COLUMN_CONFLICT_RULES: readonly (readonly [
  table: string,
  condition: string,
  columns: readonly string[],
])[] = [
  [
    'dining_reservations',
    `${IS_DECIDED_HERE} OR (${UNSENT_RESERVATION}) AND NOT ${IS_DECIDED_THERE}`,
    ['status', ...DECISION_COLUMNS],
  ],
  [
    'dining_reservations',
    UNSENT_RESERVATION,
    [
      'order_id',
      'customer_name',
      'customer_phone',
      'notes',
      'reservation_date',
      'arrival_time',
      'updated_at',
      'table_id',
      'party_size',
      'grace_period_minutes',
      'deposit_amount',
      'deposit_method',
      'is_dirty',
      'synced_at',
    ],
  ],
  ['expenses', IS_CANCELLED_HERE, ['cancelled_at', 'updated_at']],
  [
    'customers',
    'COALESCE(customers.is_dirty, 0) = 1',
    ['name', 'phone', 'address', 'notes', 'member_id', 'is_active', 'updated_at', 'is_dirty', 'synced_at'],
  ],
  ...KITCHEN_RULES,
  ['dining_tables', UNSENT_BILL, ['status', 'current_order_id']],
  ['receivables', UNSENT_INSTALMENT, ['paid_amount']],
  ['receivables', UNSENT_PARTIAL_REFUND, ['amount']],
  // Whether it is settled is still to be sent, too.
  ['receivables', `(${UNSENT_INSTALMENT} OR ${UNSENT_PARTIAL_REFUND})`, ['status', 'is_dirty']],
  ['menu_images', NEW_CHOSEN_PHOTO, ['is_primary']],
  [
    'users',
    `(excluded.role = 'owner' AND COALESCE(excluded.pin_hash, '') = '')
      OR COALESCE(users.pin_versi, 0) > COALESCE(excluded.pin_versi, 0)`,
    ['pin_hash', 'pin_versi'],
  ],
  [
    'loyalty_members',
    'COALESCE(loyalty_members.is_dirty, 0) = 1',
    ['name', 'nik', 'birth_date', 'is_active', 'is_dirty', 'synced_at'],
  ],
  [
    'loyalty_members',
    UNSENT_VISIT,
    ['tier_id', 'total_points', 'total_spend', 'visit_count', 'last_transaction_at'],
  ],
  // The year's discount goes on to another sale once its first one is undone, and never back.
  [
    'loyalty_birthday_claims',
    'loyalty_birthday_claims.claimed_at > excluded.claimed_at',
    ['order_id', 'claimed_at'],
  ],
];

const KEPT_WHILE: ReadonlyMap<string, string> = new Map([
  ...COLUMN_CONFLICT_RULES.flatMap(([table, condition, columns]) =>
    columns.map((column) => [`${table}.${column}`, condition] as const),
  ),
  ...MANAGED_OUTLET_COLUMNS.map((column) => [`outlets.${column}`, isPendingSql(column)] as const),
]);

/** Changed on this tablet and not sent yet. */
function isPendingSql(column: string): string {
  return `INSTR(',' || REPLACE(COALESCE(outlets.kolom_tertunda, ''), ' ', '') || ',', ',${column},') > 0`;
}
