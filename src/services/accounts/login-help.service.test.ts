import { beforeEach, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { logAction } from '@/db/audit';
import { run } from '@/db/database';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { openCounter } from '#test/sale';
import {
  hasServerOwnerWithPin,
  isPinUsual,
  readFirstUseHint,
  readGivenOwnerEmail,
} from './login-help.service';

const [owner] = buildSettings.builtInAccounts;

beforeEach(() => openTestDatabase({ sample: true }));

const signIn = () => logAction({ category: 'auth', action: 'login_email', userId: null });

test.each([
  ['a fresh tablet', async () => undefined],
  ['a tablet whose owner was called away before choosing a password', signIn],
])('%s tells how to get in', async (_, happens) => {
  await happens();
  expect(await readFirstUseHint()).toEqual({
    email: owner!.email,
    password: owner!.password,
    tersambung: false,
  });
});

test.each([
  ['a drawer was opened', openCounter],
  ['the owner has an own password', () => run(`UPDATE users SET password_hash = 'x' WHERE role = 'owner'`)],
])('the built-in password is not shown once %s', async (_, happens) => {
  await happens();
  expect(await readFirstUseHint()).toBeNull();
});

test('an owner who never chose an e-mail need not know it, until there is another owner', async () => {
  await run(`UPDATE users SET password_hash = 'x' WHERE role = 'owner'`);
  expect(await readGivenOwnerEmail()).toBe(owner!.email);
  await addAccount({ id: 'ibu', role: 'owner', email: 'ibu@warung.id' });
  expect(await readGivenOwnerEmail()).toBe('');
  await run('UPDATE users SET is_active = 0 WHERE email = ?', [owner!.email]);
  expect(await readGivenOwnerEmail()).toBe('');
});

test('an owner of the server with a PIN makes the PIN the usual way in', async () => {
  expect([await hasServerOwnerWithPin(), await isPinUsual()]).toEqual([false, false]);
  await addAccount({ id: 'ibu', role: 'owner', dikenal_pusat: 1, pin: '739152' });
  expect([await hasServerOwnerWithPin(), await isPinUsual()]).toEqual([true, true]);
});

test('so does a cashier with an own PIN, while the built-in ones count for nothing', async () => {
  await signIn();
  expect(await isPinUsual()).toBe(false);
  await addAccount({ id: 'sari', role: 'cashier', pin: '739152' });
  expect(await isPinUsual()).toBe(true);
});
