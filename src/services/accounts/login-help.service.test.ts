import { beforeEach, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { logAction } from '@/db/audit';
import { run } from '@/db/database';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { hasServerOwnerWithPin, readFirstUseHint } from './login-help.service';

const [owner] = buildSettings.builtInAccounts;

beforeEach(() => openTestDatabase({ sample: true }));

test('a fresh tablet tells how to get in', async () => {
  expect(await readFirstUseHint()).toEqual({
    email: owner!.email,
    password: owner!.password,
    tersambung: false,
  });
});

test.each([
  ['somebody has signed in', () => logAction({ category: 'auth', action: 'login_pin', userId: null })],
  ['the owner has an own password', () => run(`UPDATE users SET password_hash = 'x' WHERE role = 'owner'`)],
])('the built-in password is not shown once %s', async (_, happens) => {
  await happens();
  expect(await readFirstUseHint()).toBeNull();
});

test('only an owner of the server with a PIN makes the PIN the usual way in', async () => {
  expect(await hasServerOwnerWithPin()).toBe(false);
  await addAccount({ id: 'ibu', role: 'owner', dikenal_pusat: 1, pin: '739152' });
  expect(await hasServerOwnerWithPin()).toBe(true);
});
