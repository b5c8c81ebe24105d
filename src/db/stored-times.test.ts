/*
 * Checks that times stored in several spellings read alike once the database is opened again from
 * its image. Rows are inserted exactly as given, and what no time can be read from must come
 * through unchanged.
 */
import { expect, test } from 'vitest';
import { databaseImage, openFileDatabase, openTestDatabase } from '#test/database';
import { query, runBatch } from './database';
import { insertQuietly } from './statements';

test('times that an older version took over as the server had them are told apart no more', async () => {
  await openTestDatabase();
  const sale = { order_type: 'takeaway', is_dirty: 0 } as const;
  const times = { created_at: '2026-12-29T18:30:00.5+07:00', updated_at: '2026-12-29 11:30:00' };
  const expense = { outlet_id: 'o', description: 'Es', amount: 1, payment_source: 'bank' } as const;
  // The shift is needed: `respellStoredTimes` looks at `opened_at` first and leaves all tables
  // alone if no recent one differs.
  await runBatch([
    insertQuietly('shifts', { id: 'pagi', opened_at: '2026-12-29T08:00:00+07:00', is_dirty: 0 }),
    insertQuietly('orders', {
      ...sale,
      ...times,
      id: 'a',
      local_order_number: 'K1-1',
      notes: '2026-12-29 18:30:00',
    }),
    insertQuietly('orders', { ...sale, id: 'b', local_order_number: 'K1-2', created_at: 'kemarin' }),
    ...['2026-12-28T17:00:00.000Z', '2026-12-29T00:00:00+00:00', '2026-12-29'].map((expense_date, n) =>
      insertQuietly('expenses', { ...expense, id: `biaya-${n}`, expense_date }),
    ),
  ]);
  await openFileDatabase(databaseImage());
  expect(await query('SELECT opened_at FROM shifts')).toEqual([{ opened_at: '2026-12-29T01:00:00.000Z' }]);
  expect(await query('SELECT created_at, updated_at, notes FROM orders ORDER BY id')).toEqual([
    {
      created_at: '2026-12-29T11:30:00.500Z',
      updated_at: '2026-12-29T11:30:00.000Z',
      notes: '2026-12-29 18:30:00',
    },
    { created_at: 'kemarin', updated_at: null, notes: null },
  ]);
  // 17:00 UTC on the 28th is midnight in Jakarta, so seven hours are added and it becomes the
  // 29th; the other two just keep their first ten characters.
  expect(await query('SELECT DISTINCT expense_date FROM expenses')).toEqual([{ expense_date: '2026-12-29' }]);
});
