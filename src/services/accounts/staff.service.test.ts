import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query } from '@/db/database';
import { muatPelakuStaf } from './rights/person';
import { grantedPermissionKeys, ROLE_DEFAULTS } from '@/lib/people/hak-akses';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { verifySecret } from '@/lib/people/secret';
import { addAccount, connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import {
  createStaff,
  editStaff,
  PESAN_MANAJER_DARI_DASHBOARD,
  PESAN_STAF_DARI_DASHBOARD,
  resetPassword,
  toggleStaff,
  updatePermissions,
  updateStaff,
} from './staff.service';

const newCashier = {
  name: 'Ani',
  email: 'Ani@Warung.id ',
  password: 'rahasia-ani',
  pin: '582913',
  role: 'cashier' as const,
};
const rightsOf = async (id: string) => grantedPermissionKeys((await muatPelakuStaf(id))?.permissions);

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'owner', role: 'owner', email: 'owner@warung.id', pin: '739152' });
});

test('a manager hires with no more than his own rights', async () => {
  await addAccount({
    id: 'manajer',
    role: 'manager',
    rights: ['can_manage_staff', 'can_take_order', 'can_reprint'],
  });
  const id = await createStaff(newCashier, 'manajer');
  expect(await rightsOf(id)).toEqual(['can_reprint', 'can_take_order']);
  const user = await getFirst<{ password_hash: string; email: string }>('SELECT * FROM users WHERE id = ?', [
    id,
  ]);
  expect(user).toMatchObject({ email: 'Ani@Warung.id', is_dirty: 1 });
  expect(await verifySecret('rahasia-ani', user!.password_hash)).toBe(true);
});

test.each([
  ['an e-mail spelt otherwise', { email: 'OWNER@warung.id' }, 'Email sudah digunakan'],
  ['a password of blanks', { password: '          ' }, 'Password minimal 8 karakter.'],
  ['a weak PIN', { pin: '456789' }, 'terlalu mudah ditebak'],
  ['a superior with the PIN of another', { role: 'owner' as const, pin: '739152' }, 'sudah dipakai owner'],
])('no account comes from %s', async (_, change, refusal) => {
  await expect(createStaff({ ...newCashier, ...change }, 'owner')).rejects.toThrow(refusal);
  expect(await query('SELECT id FROM users')).toEqual([{ id: 'owner' }]);
});

describe('an account without a row of permissions', () => {
  beforeEach(() => addAccount({ id: 'ani', role: 'waiter' }).then(() => undefined));

  test('gets only the flag that it is given', async () => {
    await updatePermissions('ani', { can_reprint: 1 }, 'owner');
    expect(await rightsOf('ani')).toEqual(['can_reprint']);
  });

  test('gets the rights of its new role', async () => {
    await updateStaff('ani', { role: 'cashier' }, 'owner');
    expect(await rightsOf('ani')).toEqual(grantedPermissionKeys(ROLE_DEFAULTS.cashier));
  });
});

test('an unchanged role keeps the rights, and a refused one changes nothing at all', async () => {
  await addAccount({ id: 'manajer', role: 'manager', rights: ['can_manage_staff'] });
  await addAccount({ id: 'ani', role: 'waiter', rights: ['can_export_csv'] });
  await updateStaff('ani', { name: 'Ani', role: 'waiter' }, 'owner');
  expect(await rightsOf('ani')).toEqual(['can_export_csv']);

  const promotion = updateStaff('ani', { name: 'Bos', role: 'manager' }, 'manajer');
  await expect(promotion).rejects.toThrow('Hanya owner yang bisa memberi peran');
  expect(await getFirst('SELECT name, role FROM users WHERE id = ?', ['ani'])).toEqual({
    name: 'Ani',
    role: 'waiter',
  });
  await expect
    .poll(() => query('SELECT action, user_id FROM audit_log WHERE action = ?', ['staff_denied']))
    .toEqual([{ action: 'staff_denied', user_id: 'manajer' }]);
});

test.each([
  ['a weak PIN', { pin: '123456' }, 'terlalu mudah ditebak'],
  ['a password of blanks', { password: '         ', pin: '284605' }, 'Password minimal'],
  [
    'the PIN of an owner for the new manager',
    { role: 'manager' as const, pin: '739152' },
    'sudah dipakai owner',
  ],
  ['the e-mail of another', { email: 'OWNER@warung.id' }, 'Email sudah digunakan'],
])('an edit refused for %s leaves name, password and PIN as they were', async (_, change, refusal) => {
  await addAccount({ id: 'ani', role: 'cashier', password: 'sandi-ani', pin: '582913' });
  const account = () => query("SELECT * FROM users WHERE id = 'ani'");
  const before = await account();
  const edit = { name: 'Ani B', email: 'ani@warung.id', password: 'sandi-baru', ...change };
  await expect(editStaff('ani', edit, 'owner')).rejects.toThrow(refusal);
  expect(await account()).toEqual(before);
  await editStaff('ani', { name: 'Ani B', password: 'sandi-baru', pin: '284605' }, 'owner');
  expect(await account()).toMatchObject([{ name: 'Ani B', is_dirty: 1 }]);
});

test('what the dashboard manages is left to it, except lost secrets', async () => {
  await addAccount({ id: 'ani', role: 'cashier', dikenal_pusat: 1, rights: [] });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await expect(toggleStaff('ani', 'owner')).rejects.toThrow(PESAN_STAF_DARI_DASHBOARD);
  await expect(updatePermissions('ani', { can_reprint: 1 }, 'owner')).rejects.toThrow(
    PESAN_STAF_DARI_DASHBOARD,
  );
  const manager = createStaff({ ...newCashier, role: 'manager' }, 'owner');
  await expect(manager).rejects.toThrow(PESAN_MANAJER_DARI_DASHBOARD);
  await resetPassword('ani', 'sandi-baru', 'owner');
  expect(await getFirst('SELECT is_dirty FROM users WHERE id = ?', ['ani'])).toEqual({ is_dirty: 0 });
});
