/*
 * Fills the log past its limit, then checks that one call of logDirection trims it to the newest
 * entries.
 */
import { expect, test } from 'vitest';
import { execute, getFirst } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { logDirection } from './sync-log';

test('the history of a year with a run every minute stays short', async () => {
  await openTestDatabase({ sample: true });
  await execute(`INSERT INTO sync_log (id, direction, status)
    WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 12000) SELECT i, 'pull', 'success' FROM n`);
  // With 12001 as its highest rowid, rows up to 2001 go.
  await logDirection('outlet', 'push', 7);
  expect(await getFirst('SELECT COUNT(*) AS entries, MAX(records_pushed) AS newest FROM sync_log')).toEqual({
    entries: 10_000,
    newest: 7,
  });
});
