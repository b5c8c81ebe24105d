import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { verifySecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { addAccount, connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import {
  ambilAlihPemilikBawaan,
  KUNCI_CALON_PEMILIK,
  lupakanTolakanAkunBawaanSekali,
  nonaktifkanAkunBawaanLewatKode,
  pesanPemilikBawaanDiambilAlih,
  samarkanEmail,
  simpanCalonPemilikLewatKode,
  type TakeoverOutcome,
  verifyBusinessOwner,
} from './akun-bawaan.service';
import { PESAN_PIN_ATASAN_KEMBAR, setelPinPemilikPusat } from './akun-pin.service';
import { rapikanAkunBawaan } from './rapikan-akun-bawaan';
import { readUser } from './session';
import { unlockSession } from './sign-in';

const builtIn = Object.fromEntries(
  buildSettings.builtInAccounts.map((account) => [account.role, account]),
) as Record<'owner' | 'manager' | 'cashier', (typeof buildSettings.builtInAccounts)[number]>;
const user = (id: string) =>
  getFirst<{ password_hash: string; pin_hash: string; is_active: number }>(
    'SELECT * FROM users WHERE id = ?',
    [id],
  );
const nobody = { userId: () => null, alihkanSesi: async () => undefined };
const shift = (userId: string) =>
  runBatch([
    insertRow('outlets', { id: 'o', name: 'Warung', created_at: nowIso(), updated_at: nowIso() }),
    insertRow('shifts', {
      id: 's',
      outlet_id: 'o',
      user_id: userId,
      status: 'open',
      opened_at: nowIso(),
    }),
  ]);

/** A tablet whose people have used the built-in owner and made its secrets their own. */
async function usedTablet({ password = 'sandi-tablet', pin = '739152' } = {}): Promise<void> {
  await openTestDatabase();
  await addAccount({ id: 'bawaan', role: 'owner', email: builtIn.owner.email, password, pin });
  await addAccount({ id: 'kasir-bawaan', ...builtIn.cashier });
  await addAccount({ id: 'manajer-bawaan', ...builtIn.manager });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
}
const serverOwner = (id: string, secrets: { password?: string; pin?: string } = {}) =>
  addAccount({ id, role: 'owner', email: `${id}@warung.id`, dikenal_pusat: 1, ...secrets });

beforeEach(() => usedTablet());

test.each<[string, () => Promise<unknown>, TakeoverOutcome, Record<string, string>?]>([
  ['no server', () => run(`DELETE FROM app_settings WHERE key = 'server_url'`), 'belum-tersambung'],
  ['no owner from the server yet', async () => undefined, 'menunggu-akun-pusat'],
  ['one owner', () => serverOwner('ibu'), 'diambil-alih', { ke: 'ibu', sandi: 'tablet' }],
  [
    'two owners, one of them with a password',
    () => Promise.all([serverOwner('ibu'), serverOwner('ayah', { password: 'sandi-ayah' })]),
    'diambil-alih',
    { ke: 'ayah', sandi: 'dasbor' },
  ],
  ['two equal owners', () => Promise.all([serverOwner('ibu'), serverOwner('ayah')]), 'menunggu-akun-pusat'],
  ['an open drawer', () => Promise.all([serverOwner('ibu'), shift('bawaan')]), 'laci-terbuka'],
])('the built-in owner with %s', async (_, happens, outcome, record) => {
  await happens();
  expect(await rapikanAkunBawaan(nobody)).toBe(outcome);
  expect((await user('bawaan'))!.is_active).toBe(outcome === 'diambil-alih' ? 0 : 1);
  if (record) {
    const stored = await getFirst<{ value: string }>(
      `SELECT value FROM app_settings WHERE key = 'pemilik_bawaan_diambil_alih'`,
    );
    expect(JSON.parse(stored!.value)).toMatchObject({ dari: 'bawaan', ...record });
    expect(await rapikanAkunBawaan(nobody)).toBe('tanpa-pemilik-bawaan');
  }
});

test('an owner who connects the tablet amid a shift unlocks it with the old PIN and with the new one', async () => {
  await Promise.all([serverOwner('ibu', { pin: '284605' }), shift('bawaan')]);
  await simpanCalonPemilikLewatKode({ id: 'ibu', email: 'ibu@warung.id', nama: 'Ibu' });
  expect(await rapikanAkunBawaan(nobody)).toBe('laci-terbuka');
  const opens = async (userId: string, pin: string) =>
    (await unlockSession((await readUser(userId))!, pin)).ok;
  expect([await opens('bawaan', '739152'), await opens('bawaan', '284605')]).toEqual([true, true]);
  // Nobody else's does, not even another owner's whom the server doesn't know.
  await addAccount({ id: 'ayah', role: 'owner', email: 'ayah@warung.id', pin: '582913' });
  const others = [opens('ibu', '739152'), opens('manajer-bawaan', '284605'), opens('ayah', '284605')];
  expect(await Promise.all(others)).toEqual([false, false, false]);
});

describe('after the take-over', () => {
  test('the owner takes the PIN in use along to the server, where nobody else gets it', async () => {
    await Promise.all([serverOwner('ibu'), serverOwner('ayah')]);
    await simpanCalonPemilikLewatKode({ id: 'ibu', email: 'ibu@warung.id', nama: 'Ibu' });
    expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
    const setPin = (id: string) => setelPinPemilikPusat(id, '739152');
    await expect(setPin('ayah')).rejects.toThrow(PESAN_PIN_ATASAN_KEMBAR);
    await setPin('ibu');
  });

  test('the person works on under the own account, with the secrets used so far', async () => {
    const before = await user('bawaan');
    await serverOwner('ibu');
    const moves: string[][] = [];
    await rapikanAkunBawaan({
      userId: () => 'bawaan',
      alihkanSesi: async (...move) => void moves.push(move),
    });
    expect(moves).toEqual([['bawaan', 'ibu']]);
    expect(await user('ibu')).toMatchObject({
      password_hash: before!.password_hash,
      pin_hash: before!.pin_hash,
    });
    expect(await pesanPemilikBawaanDiambilAlih(builtIn.owner.email.toUpperCase())).toContain(
      'ib*@warung.id dan sandi tablet',
    );
  });

  test('a sync that comes right behind it takes the person along, instead of signing them out', async () => {
    await serverOwner('ibu');
    await ambilAlihPemilikBawaan();
    const moves: string[][] = [];
    const alihkanSesi = async (...move: string[]) => void moves.push(move);
    expect(await rapikanAkunBawaan({ userId: () => 'bawaan', alihkanSesi })).toBe('tanpa-pemilik-bawaan');
    expect(moves).toEqual([['bawaan', 'ibu']]);
  });

  test('the built-in accounts that have been replaced go, unless they hold a drawer', async () => {
    await serverOwner('ibu');
    await addAccount({ id: 'ani', role: 'cashier', dikenal_pusat: 1, pin: '582913' });
    await shift('kasir-bawaan');
    await rapikanAkunBawaan(nobody);
    expect(await user('manajer-bawaan')).toMatchObject({ is_active: 0 });
    expect(await user('kasir-bawaan')).toMatchObject({ is_active: 1 });
    await run(`UPDATE shifts SET status = 'closed'`);
    await rapikanAkunBawaan(nobody);
    expect(await user('kasir-bawaan')).toMatchObject({ is_active: 0 });
  });

  test('an owner who left gives the built-in one back, and the next one gets none of the secrets', async () => {
    await serverOwner('ibu');
    await ambilAlihPemilikBawaan();
    await run(`UPDATE users SET is_active = 0 WHERE id = 'ibu'`);
    await Promise.all([serverOwner('ayah'), serverOwner('paman')]);
    expect(await ambilAlihPemilikBawaan()).toBe('menunggu-akun-pusat');
    expect(await user('bawaan')).toMatchObject({ is_active: 1 });
    await run(`UPDATE users SET is_active = 0 WHERE id = 'paman'`);
    expect(await ambilAlihPemilikBawaan()).toBe('perlu-bukti');
    await run(`UPDATE users SET password_hash = 'dari dasbor' WHERE id = 'ayah'`);
    expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
    expect(await user('ayah')).toMatchObject({ password_hash: 'dari dasbor', pin_hash: null });
  });
});

test('a tablet connected by code needs a PIN that is nobody else’s', async () => {
  await usedTablet({ password: builtIn.owner.password, pin: builtIn.owner.pin });
  await serverOwner('ibu');
  await simpanCalonPemilikLewatKode({ id: 'ibu', email: 'ibu@warung.id', nama: 'Ibu' });
  expect(await ambilAlihPemilikBawaan()).toBe('perlu-bukti');
  await run(`UPDATE users SET pin_hash = 'dari pusat' WHERE id = 'ibu'`);
  expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
  expect(await user('ibu')).toMatchObject({ password_hash: null, pin_hash: 'dari pusat' });
  expect((await nonaktifkanAkunBawaanLewatKode()).toSorted()).toEqual(['kasir-bawaan', 'manajer-bawaan']);
});

describe('who owns the business', () => {
  let server: CentralServer;
  beforeEach(async () => {
    server = await reachCentralServer();
  });
  afterEach(() => server.close());

  test('is proved by the dashboard, whose password then opens the tablet', async () => {
    expect(await verifyBusinessOwner('ibu@warung.id', ' sandi dasbor ')).toEqual({ ok: true });
    await serverOwner('ibu', { password: 'lama' });
    await serverOwner('ayah', { password: 'sandi-ayah' });
    expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
    expect(await verifySecret('sandi dasbor', (await user('ibu'))!.password_hash)).toBe(true);
  });

  test.each([
    ['staff', () => (server.business.accounts[0]!.role = 'manager'), 'bukan akun owner usaha'],
    ['the owner of another business', () => (server.business.outlets = []), 'bukan owner usaha yang memakai'],
    [
      'clear before the outlets are read',
      () => void server.disturb('/api/v1/tenant/outlets', 'answer lost'),
      'Periksa koneksi internet lalu coba lagi.',
    ],
    ['a wrong password', () => (server.business.accounts[0]!.password = 'x'), 'Email atau sandi salah.'],
  ])('is not %s', async (_, happens, alasan) => {
    happens();
    const answer = await verifyBusinessOwner('ibu@warung.id', ' sandi dasbor ');
    expect(answer).toEqual({ ok: false, alasan: expect.stringContaining(alasan) });
    expect(await getFirst('SELECT 1 FROM app_settings WHERE key = ?', [KUNCI_CALON_PEMILIK])).toBeNull();
  });
});

test('a candidate whom the server does not know is forgotten', async () => {
  await runBatch([
    settingUpsertStatement(KUNCI_CALON_PEMILIK, JSON.stringify({ id: 'asing', sandi_hash: 'x' })),
  ]);
  await serverOwner('ibu');
  expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
  expect(await user('ibu')).not.toMatchObject({ password_hash: 'x' });
});

test('rows refused for their built-in author are sent again, once', async () => {
  await serverOwner('ibu');
  await shift('bawaan');
  const refuse = () =>
    runBatch([
      insertRow('tolakan_baris', { tabel: 'shifts', baris_id: 's', terakhir: nowIso() }),
      insertRow('tolakan_baris', { tabel: 'shifts', baris_id: 'lain', terakhir: nowIso() }),
    ]);
  await run('UPDATE shifts SET is_dirty = 1');
  await refuse();
  await lupakanTolakanAkunBawaanSekali();
  expect(await query('SELECT baris_id FROM tolakan_baris')).toEqual([{ baris_id: 'lain' }]);
  await run('DELETE FROM tolakan_baris');
  await refuse();
  await lupakanTolakanAkunBawaanSekali();
  expect(await query('SELECT baris_id FROM tolakan_baris')).toHaveLength(2);
});

test.each([
  ['budi@warung.id', 'bu**@warung.id'],
  ['a@warung.id', 'a*@warung.id'],
  ['tanpa-domain', 'tanpa-domain'],
])('%s is shown as %s', (email, shown) => {
  expect(samarkanEmail(email)).toBe(shown);
});
