/*
 * Prepares collected records for a push by taking out local accounts and private columns, and then
 * deals with rows that name a local account as author. With a known owner those names are
 * replaced; without one the rows are held, together with their shift, its bills and whatever
 * belongs to the same unit. The records passed in are not changed.
 */
import { AUTHOR_COLUMNS } from '@/services/accounts/akun-bawaan.service';
import { unitHeadOf, unitKey } from '@/sync/ground/whole-units';
import type { PushRecord } from './units';

type Row = PushRecord['data'];

const PRIVATE_COLUMNS = ['password_hash', 'security_question', 'security_answer_hash', 'pin_versi'];
/** Here `user_id` says whose row it is, not who made it. */
const PERSONAL_TABLES = ['shifts', 'attendances', 'audit_log'];

/**
 * The central server never learns of accounts that exist on this tablet alone. What they have made goes in the
 * name of the business's owner and, while the tablet knows none, waits with everything that hangs on it.
 */
export function filterPushForLocalAccounts(
  records: readonly PushRecord[],
  localIds: ReadonlySet<string>,
  successor: string | null,
): PushRecord[] {
  // This comes before the early return below, because secrets must be removed even where no local
  // account exists.
  const known = records
    .filter(({ table, data }) => !isAccountOf(table, data, localIds))
    .map((record) => (record.table === 'users' ? { ...record, data: withoutSecrets(record.data) } : record));
  if (localIds.size === 0) return known;
  const named = ({ table, data }: PushRecord) => namedAccounts(table, data, localIds);
  if (!successor) return withoutHeld(known, localIds, (record) => named(record).length > 0);
  return known.map((record) => {
    const columns = named(record).map((column) => [column, successor]);
    return columns.length === 0
      ? record
      : { ...record, data: { ...record.data, ...Object.fromEntries(columns) } };
  });
}

function isAccountOf(table: string, data: Row, localIds: ReadonlySet<string>): boolean {
  if (table === 'users') return localIds.has(String(data.id));
  return table === 'user_permissions' && localIds.has(String(data.user_id ?? data.id));
}

function withoutSecrets(user: Row): Row {
  // The PIN goes along only until the server knows the user.
  const secrets = user.dikenal_pusat === 1 ? [...PRIVATE_COLUMNS, 'pin_hash'] : PRIVATE_COLUMNS;
  return Object.fromEntries(Object.entries(user).filter(([column]) => !secrets.includes(column)));
}

function namedAccounts(table: string, data: Row, localIds: ReadonlySet<string>): string[] {
  return AUTHOR_COLUMNS.filter(
    (column) =>
      localIds.has(String(data[column])) && !(column === 'user_id' && PERSONAL_TABLES.includes(table)),
  );
}

/** An order can't go without its shift, nor a shift without its orders: what is held spreads until it stands still. */
function withoutHeld(
  records: readonly PushRecord[],
  localIds: ReadonlySet<string>,
  namesLocal: (record: PushRecord) => boolean,
): PushRecord[] {
  const orders = new Set<unknown>();
  const shifts = new Set<unknown>();
  const held = new Set<PushRecord>();
  // Empty ids are skipped: an undefined shift in the set would hold every bill that has no shift.
  const add = (set: Set<unknown>, id: unknown) => typeof id === 'string' && id !== '' && set.add(id);
  // The first pass finds the starting points: shifts of local accounts, and rows that name one,
  // with the bill and shift they point to.
  for (const record of records) {
    const { table, data } = record;
    if (table === 'shifts') {
      if (localIds.has(String(data.user_id))) shifts.add(data.id);
    } else if (namesLocal(record)) {
      if (table === 'orders') orders.add(data.id);
      else {
        held.add(record);
        add(orders, data.order_id);
      }
      add(shifts, data.shift_id);
    }
  }
  // The sets only grow and the records are limited, so this ends. Points for a bill hold that
  // bill, the bill holds its shift, and the next round catches bills of that shift that stood
  // earlier in the list.
  for (let before = -1; before !== orders.size + shifts.size + held.size;) {
    before = orders.size + shifts.size + held.size;
    for (const record of records) {
      const { table, data } = record;
      if (table === 'orders') {
        if (shifts.has(data.shift_id)) orders.add(data.id);
        if (orders.has(data.id)) add(shifts, data.shift_id);
      } else if (table !== 'shifts' && shifts.has(data.shift_id)) held.add(record);
    }
  }
  // A row below an order line may know only the line, so this leads from there to the order.
  const orderOfLine = new Map(
    records.filter(({ table }) => table === 'order_items').map(({ data }) => [data.id, data.order_id]),
  );
  const keyOf = ({ table, data }: PushRecord) => {
    const head = unitHeadOf(table, data, orderOfLine);
    return head && unitKey(head);
  };
  const heldUnits = new Set(
    records.filter((record) => held.has(record) || orders.has(record.data.id)).map(keyOf),
  );
  return records.filter((record) => {
    const { table, data } = record;
    const unit = keyOf(record);
    // Records without a unit share an undefined key, which must not make them count as held
    // together.
    if (unit && heldUnits.has(unit)) return false;
    if (table === 'shifts') return !shifts.has(data.id);
    return !orders.has(data.order_id) && !held.has(record);
  });
}
