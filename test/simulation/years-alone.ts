import type { Database } from '@sqlite.org/sqlite-wasm';

/** So often the shop has sold the same before, a day earlier each time. */
const DAYS = 25;

/** A shop that was set up a moment ago has sold for weeks: all of it waits when it joins its business. */
export function addYearsAlone(database: Database): void {
  const before = (time: string) => `strftime('%Y-%m-%dT%H:%M:%fZ', ${time}, '-' || hari.n || ' days')`;
  const id = (row: string, kind: string) =>
    `printf('%08x-%04x-4${kind}-8000-%012x', ${row}.rowid, hari.n, ${row}.rowid)`;
  const sold = "SELECT id FROM orders WHERE status = 'paid' AND payment_method = 'cash'";
  copy(database, 'orders', `WHERE asal.id IN (${sold}) AND asal.id NOT LIKE '________-____-4aaa%'`, {
    id: id('asal', 'aaa'),
    local_order_number: "'L' || hari.n || '-' || asal.local_order_number",
    created_at: before('asal.created_at'),
    updated_at: before('asal.created_at'),
    struk_kode: "'l' || hari.n || asal.struk_kode",
    // That money was counted long ago.
    shift_id: 'NULL',
    table_id: 'NULL',
    loyalty_member_id: 'NULL',
    reservation_id: 'NULL',
  });
  copy(
    database,
    'order_items',
    `JOIN orders AS nota ON nota.id = asal.order_id WHERE nota.id IN (${sold})
      AND nota.id NOT LIKE '________-____-4aaa%' AND asal.cancelled = 0`,
    {
      id: id('asal', 'bbb'),
      order_id: id('nota', 'aaa'),
      created_at: before('asal.created_at'),
    },
  );
}

function copy(database: Database, table: string, which: string, changes: Record<string, string>): void {
  const columns = database.selectValues(`SELECT name FROM pragma_table_info('${table}')`).map(String);
  database.exec(`WITH RECURSIVE hari (n) AS (SELECT 4 UNION ALL SELECT n + 1 FROM hari WHERE n < ${DAYS})
    INSERT INTO ${table} (${columns.join()})
    SELECT ${columns.map((column) => changes[column] ?? `asal.${column}`).join()}
    FROM hari CROSS JOIN ${table} AS asal ${which}`);
}
