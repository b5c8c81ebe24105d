/*
 * Feeds pulled users to resolvePulledUserEmails, writes its result to a real test database and
 * checks who ends up with each e-mail and who had to let go. The last test covers the map that
 * remembers withheld e-mails.
 */
import { beforeEach, expect, test } from 'vitest';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { query, runBatch } from '@/db/database';
import {
  buildHeldEmailMap,
  resolvePulledUserEmails,
  userIdsWithoutEmail,
  type PulledUser,
} from './email-akun';
import { updateQuietly } from '@/db/statements';

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'a', role: 'cashier', email: 'satu@x.id' });
  await addAccount({ id: 'b', role: 'cashier', email: 'dua@x.id' });
  await addAccount({ id: 'lokal', role: 'owner', email: 'Ibu@x.id' });
  await addAccount({ id: 'c', role: 'cashier' });
});

// Each case gives the pulled records, the e-mails expected afterwards and the ids that lost
// theirs. With two newcomers the smaller id wins, so 'b' beats 'c' although 'c' comes first.
test.each<[string, PulledUser[], Record<string, string | null>, string[]]>([
  [
    'two accounts that swap them',
    [
      { id: 'a', email: 'dua@x.id' },
      { id: 'b', email: 'satu@x.id' },
    ],
    { a: 'dua@x.id', b: 'satu@x.id' },
    [],
  ],
  ['an account outside the pull', [{ id: 'a', email: ' ibu@X.id' }], { a: null, lokal: 'Ibu@x.id' }, ['a']],
  [
    'a rival who has it already',
    [
      { id: 'a', email: 'dua@x.id' },
      { id: 'b', email: 'dua@x.id' },
    ],
    { a: null, b: 'dua@x.id' },
    ['a'],
  ],
  [
    'two who ask for a new one',
    [
      { id: 'c', email: 'baru@x.id' },
      { id: 'b', email: 'Baru@x.id' },
    ],
    { b: 'Baru@x.id', c: null },
    ['c'],
  ],
  ['a record that names none', [{ id: 'a' }], { a: 'satu@x.id' }, []],
])('e-mails stay unique with %s', async (_, incoming, expected, released) => {
  const { baris, sebelum, dilepas } = await resolvePulledUserEmails(incoming);
  const writes = baris.map(({ id, email }) =>
    updateQuietly('users', id, { email: email as string | null, is_dirty: 0 }),
  );
  await runBatch([...sebelum, ...writes]);
  const rows = await query<{ id: string; email: string | null }>('SELECT id, email FROM users');
  expect(Object.fromEntries(rows.map(({ id, email }) => [id, email]))).toMatchObject(expected);
  expect(dilepas.map(({ id }) => id)).toEqual(released);
});

test('a held e-mail is remembered until the account has one again', async () => {
  const released = [{ id: 'c', email: 'dua@x.id', pemegang: 'b' }];
  const held = buildHeldEmailMap(released, { a: 'lama@x.id' }, await userIdsWithoutEmail());
  // 'a' drops out because it has an e-mail of its own in the database.
  expect(held).toEqual({ c: 'dua@x.id' });
});
