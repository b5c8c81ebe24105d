/*
 * Builds databases as an older version could have left them and checks what the upgrade makes of
 * their rows. A test opens a fresh database, writes rows and, where the upgrade would otherwise
 * find nothing to do, takes away a column, an index or a mark. Opening the image from
 * `databaseImage()` then runs the upgrade over that state, so whatever a case needs must be
 * written before this second opening. The queries after it read the upgraded database.
 */
import { expect, test } from 'vitest';
import { databaseImage, openFileDatabase } from '#test/database';
import { auditStatement } from '@/db/audit';
import { query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertQuietly, insertRow } from '@/db/statements';

test('the member discount comes off older totals once, and never below zero', async () => {
  await openFileDatabase();
  const order = (id: string, total: number, loyalty_discount_amount: number) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      order_type: 'dine_in',
      total,
      loyalty_discount_amount,
    });
  // Worked through: 100 000 less 10 000 leaves 90 000; 5000 less 8000 would be -3000 and is held
  // at 0; a missing discount leaves 7000 as it is. The cast lets NULL past the helper's number
  // type.
  await runBatch([
    order('a', 100_000, 10_000),
    order('b', 5000, 8000),
    order('c', 7000, null as unknown as number),
  ]);
  // Without this mark the next opening takes the totals as not yet reduced.
  await run(`DELETE FROM app_settings WHERE key = 'loyalty_total_migrated_v1'`);

  // The second round opens what the first one left. Were the discount taken off again, order a
  // would fall to 80 000.
  for (const start of ['first', 'second']) {
    await openFileDatabase(databaseImage());
    const totals = await query('SELECT id, total FROM orders ORDER BY id');
    expect(totals, `${start} start`).toEqual([
      { id: 'a', total: 90_000 },
      { id: 'b', total: 0 },
      { id: 'c', total: 7000 },
    ]);
  }
});

test('owners and managers get the new rights with the columns, also after an interrupted upgrade', async () => {
  await openFileDatabase();
  const roles = ['owner', 'manager', 'cashier'] as const;
  // The rights aren't named here, so each row begins with the defaults of its columns. The user
  // goes in before the row that refers to it.
  await runBatch(
    roles.flatMap((role) => [
      insertRow('users', { id: role, name: role, role }),
      insertRow('user_permissions', { user_id: role }),
    ]),
  );
  // Only the second column is missing: the older version stopped between the two.
  await run('ALTER TABLE user_permissions DROP COLUMN can_view_audit_log');

  await openFileDatabase(databaseImage());
  // `can_manage_promo` was there all along and still has to turn to 1 for owner and manager: the
  // rights may not depend on that column having just been added.
  expect(
    await query(
      'SELECT user_id, can_manage_promo, can_view_audit_log FROM user_permissions ORDER BY user_id',
    ),
  ).toEqual([
    { user_id: 'cashier', can_manage_promo: 0, can_view_audit_log: 0 },
    { user_id: 'manager', can_manage_promo: 1, can_view_audit_log: 1 },
    { user_id: 'owner', can_manage_promo: 1, can_view_audit_log: 1 },
  ]);
});

// Each case gives the end of the test's title, the outlet's name, what differs in its row or
// settings, and the head expected after the upgrade. A null head means that the outlet has none of
// its own.
test.each([
  ['of an outlet renamed before goes by its name', 'Kopi Senja', {}, null],
  ['of the example stays', 'Sorvena Cafe Pusat', {}, 'Sorvena Café'],
  [
    'that somebody has typed stays',
    'Kopi Senja',
    { kolom_tertunda: 'receipt_business_name' },
    'Sorvena Café',
  ],
  ['of a connected outlet is the server’s', 'Kopi Senja', { isLinked: true }, 'Sorvena Café'],
])('the head of the receipts %s', async (_case, name, { isLinked, ...row }: Heading, expected) => {
  await openFileDatabase();
  // `isLinked` is no column of `outlets`, so it is taken out of the row and becomes a setting; the
  // rest of the case is spread over the row.
  await runBatch([
    insertQuietly('outlets', { id: 'o', name, receipt_business_name: 'Sorvena Café', is_dirty: 0, ...row }),
    ...(isLinked ? [settingUpsertStatement('sync_server_ready', '1')] : []),
  ]);
  await openFileDatabase(databaseImage());
  const heads = await query('SELECT receipt_business_name AS head, is_dirty FROM outlets');
  // `is_dirty` must stay 0 even where the head is emptied: the upgrade's own correction doesn't
  // count as a change made on this tablet.
  expect(heads).toEqual([{ head: expected, is_dirty: 0 }]);
});

interface Heading {
  isLinked?: boolean;
  kolom_tertunda?: string;
}

test('an upgrade that a failing disk ends says so', async () => {
  await openFileDatabase();
  await runBatch([
    insertRow('users', { id: 'm', name: 'Manajer', role: 'manager' }),
    insertRow('user_permissions', { user_id: 'm' }),
  ]);
  // Gives the upgrade a reason to write to `user_permissions`, which sets off the trigger below.
  await run('ALTER TABLE user_permissions DROP COLUMN can_pay_supplier');
  // As after a failed write, SQLite itself takes the whole transaction back.
  await run(`CREATE TRIGGER rusak BEFORE UPDATE ON user_permissions
    BEGIN SELECT RAISE(ROLLBACK, 'disk I/O error'); END`);
  // RAISE(ROLLBACK) has already ended the transaction, so another rollback would fail with an
  // error of its own. The message must still carry the first cause.
  await expect(openFileDatabase(databaseImage())).rejects.toThrow(
    /^Migrasi database gagal: .*disk I\/O error/,
  );
});

test('a stock count that an older version posted twice keeps its first movement, and no quantity changes', async () => {
  await openFileDatabase();
  // The unique index would refuse the double postings that this test needs.
  await run('DROP INDEX idx_stock_mutations_sesi_opname');
  const movement = (id: string, material_id: string, quantity: number, reference_type = 'opname') =>
    insertRow('stock_mutations', {
      id,
      material_id,
      type: 'opname',
      quantity,
      reference_id: 'hitung-1',
      reference_type,
    });
  // Rows a, b and c are one count of the same material, b with the same quantity and c with
  // another. Row d is another material of that count, while e and f share everything but their id
  // and belong to an order.
  await runBatch([
    ...['kopi', 'susu'].map((id) => insertRow('inventory_materials', { id, name: id, unit: 'g' })),
    movement('a', 'kopi', -5),
    movement('b', 'kopi', -5),
    movement('c', 'kopi', -7),
    movement('d', 'susu', 2),
    movement('e', 'kopi', 1, 'order'),
    movement('f', 'kopi', 1, 'order'),
  ]);

  await openFileDatabase(databaseImage());
  const movements = await query<{ id: string; reference_id: string | null; quantity: number }>(
    'SELECT id, reference_id, quantity FROM stock_mutations ORDER BY id',
  );
  // Later postings lose only their reference. The sum for kopi stays -5 - 5 - 7 + 1 + 1 = -15, and
  // the two order movements keep theirs, as the rule is for counts alone.
  expect(movements.map((row) => [row.id, row.reference_id, row.quantity])).toEqual([
    ['a', 'hitung-1', -5],
    ['b', null, -5],
    ['c', null, -7],
    ['d', 'hitung-1', 2],
    ['e', 'hitung-1', 1],
    ['f', 'hitung-1', 1],
  ]);
  // From now on the database itself refuses a second posting.
  await expect(runBatch([movement('g', 'susu', 2)])).rejects.toThrow(/UNIQUE/);
});

test('passwords that were typed as e-mail addresses vanish from the log and the settings', async () => {
  await openFileDatabase();
  // Both texts contain an @, but only the second is expected to pass for an address. Each leaves a
  // trace in the settings and one in the log.
  const traces = ['kopi@susu-123', 'x@warung.id'].flatMap((typed) => [
    settingUpsertStatement(`rem_percobaan:masuk:${typed}`, '{"gagal":1,"sisaMs":0}'),
    auditStatement({
      category: 'auth',
      action: 'login_email_failed',
      userId: null,
      targetId: typed,
      detail: { email: typed, reason: 'user_not_found' },
    }),
  ]);
  await runBatch(traces);
  await openFileDatabase(databaseImage());
  expect(await query("SELECT key FROM app_settings WHERE key LIKE 'rem_%'")).toEqual([
    { key: 'rem_percobaan:masuk:x@warung.id' },
  ]);
  // Sorted by target, the kopi entry comes first. It loses the typed text but keeps the reason.
  expect(await query('SELECT detail FROM audit_log ORDER BY target_id')).toEqual([
    { detail: '{"reason":"user_not_found"}' },
    { detail: '{"email":"x@warung.id","reason":"user_not_found"}' },
  ]);
});

test('a bill that another tablet has called off before the upgrade isn’t called off here as well', async () => {
  await openFileDatabase();
  // Id, status and owning device; this tablet is `ini`. Only the first bill is both cancelled and
  // held elsewhere, so only its printed line should go.
  const bills = [
    ['theirs', 'cancelled', 'lain'],
    ['own', 'cancelled', 'ini'],
    ['open', 'open', 'lain'],
  ] as const;
  await runBatch([
    settingUpsertStatement('device_id', 'ini'),
    ...bills.flatMap(([id, status, owner_device_id]) => [
      insertRow('orders', { id, local_order_number: id, order_type: 'takeaway', status, owner_device_id }),
      insertQuietly('kot_tercetak', {
        order_item_id: id,
        tujuan: 'dapur',
        order_id: id,
        nama: 'Kopi',
        qty: 1,
      }),
    ]),
  ]);
  // With the column gone, the upgrade meets the table in its older shape.
  await run('ALTER TABLE kot_tercetak DROP COLUMN dari_luar');
  await openFileDatabase(databaseImage());
  const told = await query('SELECT order_id AS bill FROM kot_tercetak ORDER BY order_id');
  expect(told).toEqual([{ bill: 'open' }, { bill: 'own' }]);
});

test('whoever was served beside seated guests before the upgrade isn’t taken for them after it', async () => {
  await openFileDatabase();
  // The reservation's date and the orders' time are built from the same UTC day, so they agree
  // whatever the local time zone.
  const today = new Date().toISOString().slice(0, 10);
  const order = (id: string, table_id: string) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      order_type: 'dine_in',
      created_at: `${today}T12:00:00.000Z`,
      table_id,
    });
  // The sequence matters: `others` and `new` differ only in their id and in standing before or
  // after the `tamu_duduk` setting. `elsewhere` is early too, but at another table.
  await runBatch([
    insertRow('dining_rooms', { id: 'ruang', name: 'Dalam' }),
    ...['meja', 'teras'].map((id) => insertRow('dining_tables', { id, room_id: 'ruang', table_number: id })),
    insertRow('dining_reservations', {
      id: 'dewi',
      customer_name: 'Dewi',
      table_id: 'meja',
      status: 'seated',
      reservation_date: today,
      arrival_time: '12:00',
    }),
    order('others', 'meja'),
    order('elsewhere', 'teras'),
    settingUpsertStatement('tamu_duduk:dewi', '2'),
    order('new', 'meja'),
  ]);
  await openFileDatabase(databaseImage());
  expect(await query('SELECT * FROM nota_tamu_lain')).toEqual([
    { order_id: 'others', reservation_id: 'dewi' },
  ]);
  // The old setting is used up once the row in `nota_tamu_lain` has taken its place.
  expect(await query("SELECT 1 FROM app_settings WHERE key LIKE 'tamu_duduk:%'")).toEqual([]);
});
