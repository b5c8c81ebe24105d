import { expect, test } from 'vitest';
import { databaseImage, growTestDatabase, openFileDatabase } from '#test/database';
import { dalamTransaksiTanpaKunciAsing, query, run, runBatch } from './database';
import { readSteps, runMigrations, splitSqlStatements } from './migrations';
import { insertRow, updateQuietly, updateRow } from './statements';

async function contents(): Promise<string> {
  const tables = await query<{ name: string }>(`SELECT name FROM sqlite_schema WHERE type = 'table'`);
  const rows = [];
  for (const { name } of tables) rows.push([name, await query(`SELECT * FROM ${name}`)]);
  return JSON.stringify([await query('SELECT name, sql FROM sqlite_schema ORDER BY name'), rows]);
}

test('the schema is complete, and a new database starts with the one that migrations grow', async () => {
  await openFileDatabase();
  const [counted] = await query(`SELECT
    (SELECT COUNT(*) FROM sqlite_schema WHERE type = 'table') AS tables,
    (SELECT COUNT(*) FROM sqlite_schema WHERE type = 'trigger') AS triggers,
    (SELECT COUNT(*) FROM sqlite_schema AS t WHERE type = 'table'
      AND EXISTS (SELECT 1 FROM pragma_table_info(t.name) WHERE name = 'versi_lokal')) AS versioned`);
  expect(counted).toEqual({ tables: 91, triggers: 81, versioned: 63 });
  await run('UPDATE app_settings SET updated_at = NULL');
  const fresh = await contents();
  await growTestDatabase();
  await run('UPDATE app_settings SET updated_at = NULL');
  expect(await contents()).toEqual(fresh);
});

test('an old database is repaired once; further starts change nothing', async () => {
  await openFileDatabase();
  const at = '2026-01-02T03:04:05.000Z';
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: at }),
    insertRow('users', { id: 'm', name: 'Manajer', role: 'manager' }),
    insertRow('user_permissions', { user_id: 'm', can_view_audit_log: 0, can_pay_supplier: 0 }),
    insertRow('inventory_materials', { id: 'kopi', name: 'Kopi', unit: 'gram' }),
    ...['o', 'p'].map((id) =>
      insertRow('orders', {
        id,
        local_order_number: `T1-${id}`,
        order_type: 'dine_in',
        outlet_id: 'pusat',
        status: 'refunded' as 'paid',
        total: 9000,
        loyalty_discount_amount: 1000,
        created_at: at,
        voided_at: at,
        voided_by: 'm',
      }),
    ),
  ]);
  await run('DROP INDEX idx_outlet_stocks_unique');
  await run('DROP INDEX idx_refunds_order_penuh');
  const leftovers = [
    insertRow('outlet_stocks', { id: 's1', material_id: 'kopi', quantity: 40 }),
    insertRow('outlet_stocks', { id: 's2', material_id: 'kopi', quantity: 30, outlet_id: 'pusat' }),
    ...['r1', 'r2'].map((id) =>
      insertRow('refunds', {
        id,
        order_id: 'o',
        outlet_id: 'pusat',
        refund_at: at,
        method: 'cash',
        amount: 9000,
        created_at: at,
      }),
    ),
    // A user who is gone must not keep the refund of an old order, or the app, from opening.
    updateRow('orders', 'p', { voided_by: 'sudah-dihapus' }),
  ];
  await dalamTransaksiTanpaKunciAsing((old) => old.runBatch(leftovers));

  await openFileDatabase(databaseImage());
  expect(await query('SELECT id, outlet_id, quantity FROM outlet_stocks')).toEqual([
    { id: 's1', outlet_id: 'pusat', quantity: 70 },
  ]);
  expect(await query('SELECT id, jenis, approved_by FROM refunds ORDER BY id')).toEqual([
    { id: 'migrated-p', jenis: 'penuh', approved_by: null },
    { id: 'r1', jenis: 'penuh', approved_by: null },
    { id: 'r2', jenis: 'sebagian', approved_by: null },
  ]);
  expect(await query('SELECT DISTINCT status, refunded_at, total FROM orders')).toEqual([
    { status: 'paid', refunded_at: at, total: 9000 },
  ]);
  // Rights that the owner has withdrawn stay withdrawn.
  expect(await query('SELECT can_view_audit_log, can_pay_supplier FROM user_permissions')).toEqual([
    { can_view_audit_log: 0, can_pay_supplier: 0 },
  ]);

  const before = await contents();
  await openFileDatabase(databaseImage());
  expect(await contents()).toBe(before);
});

test('a tablet without room for a new index sells without it, until a later start finds room', async () => {
  const db = await growTestDatabase();
  const indexes = async () =>
    (await db.query(`SELECT name FROM sqlite_schema WHERE name = 'idx_orders_kotor'`)).length;
  await db.execute(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
    INSERT INTO orders (id, local_order_number, order_type, is_dirty) SELECT 'o' || i, i, 'dine_in', 1 FROM n`);
  await db.execute('DROP INDEX idx_orders_kotor');
  await db.execute('VACUUM', false);
  const [size] = await db.query('PRAGMA page_count');
  await db.execute(`PRAGMA max_page_count = ${Number(size!.page_count) + 10}`, false);
  await runMigrations(db);
  expect(await indexes()).toBe(0);
  await db.execute(`UPDATE orders SET notes = 'terjual' WHERE id = 'o1'`);

  await db.execute('PRAGMA max_page_count = 1000000', false);
  await runMigrations(db);
  expect(await indexes()).toBe(1);
  expect(await db.query('SELECT COUNT(*) AS orders FROM orders')).toEqual([{ orders: 5000 }]);
});

test('no start looks through all the orders that a tablet long offline has still to send', async () => {
  await openFileDatabase();
  const scripts = import.meta.glob<string>('./migrations/*.sql', {
    query: '?raw',
    import: 'default',
    eager: true,
  });
  const changes = Object.values(scripts)
    .flatMap(splitSqlStatements)
    .filter((statement) => /^UPDATE orders\b/i.test(statement));
  const plans = await Promise.all(
    changes.map((change) => query<{ detail: string }>(`EXPLAIN QUERY PLAN ${change}`)),
  );
  const steps = plans.flat().map(({ detail }) => detail);
  expect(steps).not.toEqual([]);
  expect(steps.filter((step) => step.endsWith('idx_orders_is_dirty (is_dirty=?)'))).toEqual([]);
});

test('what waits to be sent counts its versions', async () => {
  await openFileDatabase();
  const version = async () => (await query('SELECT versi_lokal FROM orders'))[0]!.versi_lokal;
  await runBatch([insertRow('orders', { id: 'o', local_order_number: '1', order_type: 'dine_in' })]);
  expect(await version()).toBe(1);
  await runBatch([updateRow('orders', 'o', { notes: 'tanpa gula' })]);
  expect(await version()).toBe(2);
  await runBatch([updateQuietly('orders', 'o', { is_dirty: 0 })]);
  expect(await version()).toBe(2);
});

test.each([
  ['a trigger body stays whole', 'CREATE TRIGGER t BEGIN SELECT 1; SELECT 2; END; SELECT 3', 2],
  ['semicolons in quotes do not split', `SELECT 'a;''b;' ; ;`, 1],
  ['words that only contain the keywords do not count', 'SELECT begin_at, weekend; SELECT 2', 2],
  ['whole-line comments vanish', "-- it's; here\nSELECT 1;\n  -- and here", 1],
])('%s', (_, script, count) => {
  expect(splitSqlStatements(script)).toHaveLength(count);
});

test('a block marked atomic ends at its mark', () => {
  const steps = readSteps('SELECT 1;\n-- @atomic unless t.c\nSELECT 2; SELECT 3;\n-- @end\nSELECT 4;');
  expect(steps.map(({ statements, atomic, unless }) => [statements.length, atomic, unless])).toEqual([
    [1, false, undefined],
    [2, true, 't.c'],
    [1, false, undefined],
  ]);
});
