import { beforeEach, describe, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { getFirst, query, runBatch } from '@/db/database';
import { HELD_EMAILS_KEY } from './email-akun';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { isWeakPin } from '@/lib/people/pin-lemah';
import { verifySecret } from '@/lib/people/secret';
import { addAccount, connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { PESAN_PIN_ATASAN_KEMBAR } from './akun-pin.service';
import { listAccountsOnBuiltInCredentials, readCredentialStatus, usesBuiltInPin } from './akun-bawaan';
import { deactivateBuiltInAccount, replaceBuiltInCredentials } from './kredensial-bawaan.service';
import {
  changePassword,
  changePin,
  PESAN_PIN_DIATUR_PUSAT,
  PESAN_NAMA_ORANG_LAIN,
  resetPinBySecurityAnswer,
  saveDisplayName,
  setSecurityQuestion,
} from './kredensial.service';

const [ownerSeed, cashierSeed, managerSeed] = buildSettings.builtInAccounts;
const read = async (id: string) =>
  (await getFirst<Tables['users']>('SELECT * FROM users WHERE id = ?', [id]))!;

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'ani', role: 'cashier', password: 'sandi-ani', pin: '582913' });
});

describe('an own password', () => {
  test.each([
    ['with the wrong old one', 'salah', 'sandi-baru', 'Password lama salah.'],
    ['that is too short', 'sandi-ani', 'baru', 'Password baru minimal 6 karakter.'],
    ['of blanks alone', 'sandi-ani', '       ', 'Password baru minimal 6 karakter.'],
    ['that is the old one', 'sandi-ani', 'sandi-ani', 'harus berbeda'],
  ])('is not changed to one %s', async (_, currentPassword, newPassword, refusal) => {
    await expect(changePassword({ userId: 'ani', currentPassword, newPassword })).rejects.toThrow(refusal);
    expect(await verifySecret('sandi-ani', (await read('ani')).password_hash)).toBe(true);
  });

  test('is sent to the server only where the server does not manage it', async () => {
    await changePassword({ userId: 'ani', currentPassword: 'sandi-ani', newPassword: 'sandi-baru' });
    expect(await read('ani')).toMatchObject({ is_dirty: 1 });
    await addAccount({ id: 'budi', role: 'manager', password: 'sandi-budi', dikenal_pusat: 1 });
    await connectTablet(ALAMAT_SERVER_BAWAAN);
    await changePassword({ userId: 'budi', currentPassword: 'sandi-budi', newPassword: 'sandi-baru' });
    expect(await read('budi')).toMatchObject({ is_dirty: 0 });
  });
});

test('nobody works under the name of a colleague, and the log tells who was called what', async () => {
  await addAccount({ id: 'budi', role: 'cashier', name: 'Budi  Santoso' });
  await expect(saveDisplayName('ani', ' budi santoso')).rejects.toThrow(PESAN_NAMA_ORANG_LAIN);
  await saveDisplayName('ani', 'Ani');
  expect(await query('SELECT user_name, detail FROM audit_log')).toEqual([
    { user_name: 'ani', detail: JSON.stringify({ sebelum: 'ani', sesudah: 'Ani' }) },
  ]);
});

test('a forgotten PIN comes back with the answer, however it is written', async () => {
  const question = { userId: 'ani', question: ' Kota lahir? ', answer: ' Bandar  LAMPUNG' };
  // The PIN is what a cashier knows, whatever password the account may have.
  await setSecurityQuestion({ ...question, currentSecret: '582913' });
  await resetPinBySecurityAnswer({ userId: 'ani', answer: 'bandar lampung ', newPin: '739152' });
  const user = await read('ani');
  expect(user).toMatchObject({ security_question: 'Kota lahir?', is_dirty: 1 });
  expect(await verifySecret('739152', user.pin_hash)).toBe(true);

  const wrong = () => resetPinBySecurityAnswer({ userId: 'ani', answer: 'metro', newPin: '582913' });
  for (let time = 0; time < 4; time += 1) await expect(wrong()).rejects.toThrow('Jawaban tidak cocok.');
  await expect(wrong()).rejects.toThrow('Terlalu banyak percobaan');
  const right = resetPinBySecurityAnswer({ userId: 'ani', answer: 'bandar lampung', newPin: '582913' });
  await expect(right).rejects.toThrow('Terlalu banyak percobaan');
});

test('the server’s PIN can’t be reset by an answer', async () => {
  await addAccount({ id: 'budi', role: 'cashier', pin: '284605', dikenal_pusat: 1 });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  const reset = resetPinBySecurityAnswer({ userId: 'budi', answer: 'x', newPin: '739152' });
  await expect(reset).rejects.toThrow(PESAN_PIN_DIATUR_PUSAT);
});

test.each<[string, (secret: string) => Promise<void>, string, string]>([
  [
    'to change the password',
    (currentPassword) => changePassword({ userId: 'ani', currentPassword, newPassword: 'sandi-baru' }),
    'Password lama salah.',
    'password_change_failed',
  ],
  [
    'to set the question for a forgotten PIN',
    (currentSecret) =>
      setSecurityQuestion({ userId: 'ani', currentSecret, question: 'Kota?', answer: 'Metro' }),
    'Password/PIN salah.',
    'security_question_failed',
  ],
])('who guesses the secret of somebody who is away %s has five tries', async (_, guess, wrong, action) => {
  for (let time = 0; time < 4; time += 1) await expect(guess('tebakan')).rejects.toThrow(wrong);
  await expect(guess('tebakan')).rejects.toThrow('Terlalu banyak percobaan');
  await expect(guess('sandi-ani')).rejects.toThrow('Terlalu banyak percobaan');
  const traces = await getFirst('SELECT COUNT(*) AS n FROM audit_log WHERE action = ?', [action]);
  expect(traces).toEqual({ n: 5 });
});

test('the old PIN is asked for, and five wrong ones stop the asking', async () => {
  const change = (currentPin: string, newPin = '739152') => changePin({ userId: 'ani', currentPin, newPin });
  for (let time = 0; time < 3; time += 1) await expect(change('111222')).rejects.toThrow('PIN lama salah.');
  // A refused new PIN doesn't clear the count.
  await expect(change('582913', '123456')).rejects.toThrow('terlalu mudah ditebak');
  await expect(change('111222')).rejects.toThrow('PIN lama salah.');
  await expect(change('111222')).rejects.toThrow('dalam 5 menit');
  await expect(change('582913')).rejects.toThrow('dalam 5 menit');
});

describe('built-in credentials', () => {
  beforeEach(async () => {
    await addAccount({ id: 'owner', ...ownerSeed! });
    await addAccount({ id: 'kasir', ...cashierSeed! });
    await addAccount({ id: 'manajer', ...managerSeed! });
  });

  test('end for an owner with both secrets, for a cashier with the PIN', async () => {
    await replaceBuiltInCredentials('owner', { pin: '739152' }, 'owner');
    await replaceBuiltInCredentials('kasir', { pin: '284605' }, 'owner');
    const status = await readCredentialStatus('owner');
    expect(status).toMatchObject({ sendiri: { sandi: true, pin: false }, perluBukti: false });
    expect(status!.lain.map(({ user }) => user.id)).toEqual(['manajer']);
    // Nobody may use the cashier's old password as a second door.
    expect(await verifySecret(cashierSeed!.password, (await read('kasir')).password_hash)).toBe(false);

    await replaceBuiltInCredentials('owner', { sandi: '  sandi-ibu ' }, 'owner');
    await deactivateBuiltInAccount('manajer', 'owner');
    expect(await listAccountsOnBuiltInCredentials()).toEqual([]);
    expect(await verifySecret('sandi-ibu', (await read('owner')).password_hash)).toBe(true);
  });

  test.each([
    [{ sandi: ' 1234 ' }, 'Sandi baru minimal 6 karakter.'],
    [{ sandi: managerSeed!.password }, 'sama dengan sandi bawaan'],
    [{ pin: '12345' }, 'PIN harus 6 angka.'],
    [{ pin: managerSeed!.pin }, 'terlalu mudah ditebak'],
  ])('are not replaced by %o', async (values, refusal) => {
    await expect(replaceBuiltInCredentials('owner', values, 'owner')).rejects.toThrow(refusal);
  });

  test('are given by an owner, to a cashier or manager only their own', async () => {
    for (const actor of ['kasir', 'manajer', 'siapa']) {
      const taken = replaceBuiltInCredentials('owner', { sandi: 'milik-saya', pin: '739152' }, actor);
      await expect(taken).rejects.toThrow('Hanya owner yang bisa mengganti');
      await expect(deactivateBuiltInAccount('owner', actor)).rejects.toThrow('Hanya owner yang bisa');
    }
    expect(await readCredentialStatus('owner')).toMatchObject({ sendiri: { sandi: true, pin: true } });
    await replaceBuiltInCredentials('kasir', { pin: '284605' }, 'kasir');
  });

  test('give no superior the PIN of another, whose approval it would pass for', async () => {
    await replaceBuiltInCredentials('owner', { sandi: 'sandi-ibu', pin: '739152' }, 'owner');
    const twin = replaceBuiltInCredentials('manajer', { sandi: 'sandi-baru', pin: '739152' }, 'manajer');
    await expect(twin).rejects.toThrow(PESAN_PIN_ATASAN_KEMBAR);
    expect((await listAccountsOnBuiltInCredentials()).map(({ status }) => status)).toContainEqual({
      sandi: true,
      pin: true,
    });
  });

  test('can be replaced on a tablet that has lost its server', async () => {
    await addAccount({ id: 'ibu', role: 'owner', dikenal_pusat: 1, pin: ownerSeed!.pin });
    await replaceBuiltInCredentials('ibu', { pin: '739152' }, 'ibu');
    expect(await verifySecret('739152', (await read('ibu')).pin_hash)).toBe(true);
  });

  test('are recognised after the server gave the e-mail to another account', async () => {
    const held = settingUpsertStatement(HELD_EMAILS_KEY, JSON.stringify({ kasir: cashierSeed!.email }));
    await runBatch([held, { statement: `UPDATE users SET email = NULL WHERE id = 'kasir'`, values: [] }]);
    expect((await listAccountsOnBuiltInCredentials()).map(({ user }) => user.id)).toContain('kasir');
    expect(await usesBuiltInPin(await read('kasir'))).toBe(true);
  });
});

test.each([
  ['777777', true],
  ['345678', true],
  ['876543', true],
  ['890123', false],
  ['582913', false],
  [ownerSeed!.pin, true],
])('%s is weak: %s', (pin, weak) => {
  expect(isWeakPin(pin)).toBe(weak);
});
