/*
 * Tests the marker that rememberAccounts keeps beside the database, by trying to open images of it
 * taken before and after a person got an account. An image without own accounts opens only as long
 * as no marker was written.
 */
import { beforeEach, expect, test } from 'vitest';
import { databaseImage, openFileDatabase, openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { execute, query, run } from './database';
import { forgetAccounts, rememberAccounts } from './remembered-accounts';

beforeEach(async () => {
  keepFilesInMemory();
  await openTestDatabase({ sample: true });
});

test('a tablet whose people have accounts refuses a database without them, unless it was emptied on purpose', async () => {
  const untouched = databaseImage();
  await rememberAccounts(query);
  await openFileDatabase(untouched);

  // An `updated_at` that differs from `created_at` is what makes OWN_ACCOUNT count this row,
  // though its email is still a built-in one.
  await run(`UPDATE users SET pin_hash = 'baru', updated_at = '2099-01-01' WHERE role = 'owner'`);
  await rememberAccounts(query);
  const own = databaseImage();
  await expect(openFileDatabase(untouched)).rejects.toThrow('jangan hapus data browser');
  await expect(openFileDatabase()).rejects.toThrow('jangan hapus data browser');

  await openFileDatabase(own);
  await forgetAccounts();
  await execute('DELETE FROM user_permissions; DELETE FROM users');
  await openFileDatabase();
});
