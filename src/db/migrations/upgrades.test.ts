import { expect, test } from 'vitest';
import { databaseImage, openFileDatabase } from '#test/database';
import { query, run, runBatch } from '../database';
import { insertRow } from '../statements';

test('the member discount comes off older totals once, and never below zero', async () => {
  await openFileDatabase();
  const order = (id: string, total: number, loyalty_discount_amount: number | null) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      order_type: 'dine_in',
      total,
      loyalty_discount_amount,
    });
  await runBatch([order('a', 100_000, 10_000), order('b', 5000, 8000), order('c', 7000, null)]);
  await run(`DELETE FROM app_settings WHERE key = 'loyalty_total_migrated_v1'`);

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
  const roles = ['owner', 'manager', 'cashier'];
  await runBatch(
    roles.flatMap((role) => [
      insertRow('users', { id: role, name: role, role }),
      insertRow('user_permissions', { user_id: role }),
    ]),
  );
  // Only the second column is missing: the older version stopped between the two.
  await run('ALTER TABLE user_permissions DROP COLUMN can_view_audit_log');

  await openFileDatabase(databaseImage());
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
