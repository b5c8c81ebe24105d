/*
 * Creates, changes and switches off the rooms and tables in the local database. Each edit passes
 * `assertRoomsTablesEditable` before it writes, either directly or through `change`. Where new
 * rows or a refusal depend on stored rows, `createRoom`, `deleteTable` and `autoGenerateTables`
 * read and write through `writeChecked`; the other edits use `runBatch`. Deleting only sets
 * `is_active` to 0, so the row itself stays. The log entry follows the write, so an edit that
 * throws leaves none.
 */
import { buildSettings } from '@/config/build-settings';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { query, runBatch, type Query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { insertQuietly, updateQuietly } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { readServerConnection } from '@/services/central/server-connection';

/** Rooms and tables of a tablet that stands alone. `daftarMejaPilihan` lists them. */

export const PESAN_MEJA_DARI_PUSAT = `Tablet ini tersambung ke pusat. Ruangan dan meja diatur dari dashboard ${buildSettings.dashboardUrl} di halaman Meja, lalu ikut ke semua tablet.`;
const TABLE_HAS_GUESTS = 'Meja ini punya order aktif. Selesaikan atau batalkan order dulu.';

type Table = Tables['dining_tables'];

/** Once connected, the dashboard owns them. */
export async function assertRoomsTablesEditable(): Promise<void> {
  if ((await readServerConnection()).tersambung) throw new Error(PESAN_MEJA_DARI_PUSAT);
}

export async function createRoom(outletId: string, name: string, userId: string): Promise<string> {
  await assertRoomsTablesEditable();
  const id = newId();
  // The next position is one past the highest, and rooms that were switched off count too, as the
  // query doesn't filter them. Positions 0, 1 and 4 give 5; an outlet without rooms gives -1 + 1 =
  // 0. An aggregate without GROUP BY returns one row even then, which is why `last!` holds.
  await writeChecked(
    (read) =>
      read<{ next: number }>(
        'SELECT COALESCE(MAX(sort_order), -1) + 1 AS next FROM dining_rooms WHERE outlet_id = ?',
        [outletId],
      ),
    ([last]) => ({
      // The server is offered what it has never had.
      statements: [
        insertQuietly('dining_rooms', {
          id,
          outlet_id: outletId,
          name,
          sort_order: last!.next,
          is_active: 1,
        }),
      ],
      result: undefined,
    }),
  );
  log('room_create', 'room', id, userId, { name });
  return id;
}

export async function renameRoom(roomId: string, name: string, userId: string): Promise<void> {
  // The connection is checked inside `change`, and a refusal there also skips the log line.
  await change('dining_rooms', roomId, { name });
  log('room_update', 'room', roomId, userId, { name });
}

export async function deleteRoom(roomId: string, userId: string): Promise<void> {
  await assertRoomsTablesEditable();
  // Only active tables hold a room back; those switched off earlier are not in this list.
  const tables = await numbersIn(query, roomId);
  if (tables.length > 0) {
    throw new Error(`Ruangan ini masih memiliki ${tables.length} meja aktif. Hapus meja dulu.`);
  }
  await runBatch([updateQuietly('dining_rooms', roomId, { is_active: 0 })]);
  log('room_delete', 'room', roomId, userId);
}

export async function createTable(
  roomId: string,
  tableNumber: string,
  capacity: number,
  userId: string,
): Promise<string> {
  await assertRoomsTablesEditable();
  // The id is made before the insert, so it can be logged and returned without reading the row
  // back.
  const table = newTable(roomId, tableNumber, capacity);
  await runBatch([insertQuietly('dining_tables', table)]);
  log('table_create', 'table', table.id, userId, { roomId, tableNumber, capacity });
  return table.id;
}

/** A table keeps its number when the new one is blank, and has one seat at least. */
export async function updateTable(
  tableId: string,
  { table_number, capacity }: Partial<Pick<Table, 'table_number' | 'capacity'>>,
  userId: string,
): Promise<void> {
  // A column is in the patch only when there is something to write. ' B2 ' becomes 'B2', while a
  // missing or blank number adds no key. Capacity is tested by type and not by truth, so that 0
  // counts as given and becomes 1.
  const patch = {
    ...(table_number?.trim() && { table_number: table_number.trim() }),
    ...(typeof capacity === 'number' && { capacity: Math.max(1, capacity) }),
  };
  await assertRoomsTablesEditable();
  // An empty patch is neither written nor logged. The connection check comes first, so a connected
  // tablet hears of the refusal even when nothing would change.
  if (Object.keys(patch).length === 0) return;
  await change('dining_tables', tableId, patch);
  log('table_update', 'table', tableId, userId, patch);
}

export async function deleteTable(tableId: string, userId: string): Promise<void> {
  await assertRoomsTablesEditable();
  // The orders themselves are asked, not the table's `current_order_id`, which may name another
  // bill or none. The condition is used twice: in the reading that gives the guests' message, and
  // as an obstacle that goes along with the write.
  const guests = {
    condition: `EXISTS (SELECT 1 FROM orders WHERE table_id = ? AND ${UNPAID_STATUS_SQL})`,
    values: [tableId],
  };
  await writeChecked(
    (read) => read(`SELECT 1 WHERE ${guests.condition}`, guests.values),
    (found) => {
      if (found.length > 0) throw new Error(TABLE_HAS_GUESTS);
      const statements = [updateQuietly('dining_tables', tableId, { is_active: 0 })];
      return { obstacles: [guests], statements, result: undefined };
    },
  );
  log('table_delete', 'table', tableId, userId);
}

/** T1, T2, T3 … in one step. Returns how many there are now. */
export async function autoGenerateTables(
  { roomId, prefix, count, capacity }: { roomId: string; prefix: string; count: number; capacity: number },
  userId: string,
): Promise<number> {
  await assertRoomsTablesEditable();
  // Numbering starts at 1, whatever the room already holds: prefix 'T' with count 3 gives T1, T2,
  // T3. A count of 0 gives an empty list and no inserts.
  const numbers = Array.from({ length: count }, (_, index) => `${prefix}${index + 1}`);
  await writeChecked(
    (read) => numbersIn(read, roomId),
    (known) => {
      // All clashes are gathered before refusing, so the message names them together. Numbers are
      // compared exactly, so 't1' doesn't clash with 'T1'.
      const taken = numbers.filter((number) => known.includes(number));
      if (taken.length > 0) {
        throw new Error(`Nomor meja sudah ada: ${taken.join(', ')}. Ubah prefix atau mulai dari nomor lain.`);
      }
      const tables = numbers.map((number) => newTable(roomId, number, capacity));
      return { statements: tables.map((table) => insertQuietly('dining_tables', table)), result: undefined };
    },
  );
  // One entry for the whole batch, against the room and not against its tables.
  log('tables_auto_generate', 'room', roomId, userId, { prefix, count, capacity });
  return count;
}

/**
 * Both ways of making a table pass through here, so the minimum of one seat holds for single and
 * generated tables alike.
 */
function newTable(roomId: string, tableNumber: string, capacity: number): Partial<Table> & { id: string } {
  return {
    id: newId(),
    room_id: roomId,
    table_number: tableNumber,
    capacity: Math.max(1, capacity),
    status: 'available',
    is_active: 1,
  };
}

async function numbersIn(read: Query, roomId: string): Promise<string[]> {
  // The number of a table that was switched off is free to use again. The reader is a parameter so
  // that `writeChecked` can pass its own, while `deleteRoom` passes plain `query`.
  const tables = await read<Pick<Table, 'table_number'>>(
    'SELECT table_number FROM dining_tables WHERE room_id = ? AND is_active = 1',
    [roomId],
  );
  return tables.map(({ table_number }) => table_number);
}

/**
 * The type parameter ties the columns to the table, so a column of the other table doesn't
 * compile.
 */
async function change<Name extends 'dining_rooms' | 'dining_tables'>(
  table: Name,
  id: string,
  columns: Partial<Tables[Name]>,
): Promise<void> {
  await assertRoomsTablesEditable();
  await runBatch([updateQuietly(table, id, columns)]);
}

function log(
  action: string,
  targetType: 'room' | 'table',
  targetId: string,
  userId: string,
  data?: object,
): void {
  const detail = data && { data: JSON.stringify(data) };
  // Not awaited: the edit is already written and returns without waiting for its log entry.
  void logAction({ category: 'setting', action, userId, targetType, targetId, detail });
}
