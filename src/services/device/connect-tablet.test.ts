import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { addAccount, approvalBy, OUTLET_ID, TENANT_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import '#test/local-storage';
import { readSetting, readSettings } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN as SERVER } from '@/lib/web/alamat-server';
import { setGoogleSignIn } from '@/platform/google-sign-in';
import { PESAN_USAHA_TANPA_OUTLET } from '@/services/accounts/masuk-server.service';
import { recordDeviceBusiness } from '@/services/central/device-business';
import {
  chooseConnectOutlet,
  connectWithGoogle,
  connectWithPairingCode,
  forgetPendingConnect,
  normalizePairingCode,
  ownerConsentNeeded,
  saveOwnerPinOnServer,
  signInWithGoogle,
  type ConnectStep,
} from './connect-tablet';

const CODE = 'K7Q2M9';
const BRANCH = { id: 'c3d1d3a0-0000-4000-8000-000000000002', name: 'Cabang' };
let server: CentralServer;
let steps: ConnectStep[];
const onStep = (step: ConnectStep) => steps.push(step);
const connect = (code = CODE, name = '') => connectWithPairingCode(code, name, onStep);

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  server = await reachCentralServer();
  steps = [];
  forgetPendingConnect();
});
afterEach(() => server.close());

test.each([
  [' k7q-2m9 ', CODE],
  ['SORVENA-Tablet:k7 q2m9', CODE],
  ['K7Q2MO', null],
  ['K7Q2M1', null],
  ['K7Q2M', null],
  ['K7Q2M99', null],
  ['https://sorvena.example/menu', null],
])('the text %s is the code %s', (text, code) => {
  expect(normalizePairingCode(text)).toBe(code);
});

test('a code connects the tablet to the only outlet, once', async () => {
  const result = await connect();
  expect(result).toEqual({
    ok: true,
    pengguna: { id: 'ibu', email: 'ibu@warung.id', nama: 'Ibu Sari' },
    namaUsaha: 'Warung Ibu',
    tiketPin: 'tiket-ibu',
    punyaPin: false,
  });
  expect(steps).toEqual(['masuk', 'daftar', 'selesai']);
  expect(server.business.devices.at(-1)).toMatchObject({ name: 'Kasir' });
  expect(await readSettings(['outlet_id', 'sync_server_ready'])).toEqual({
    outlet_id: OUTLET_ID,
    sync_server_ready: '1',
  });
  expect(await readSetting('calon_pemilik_pusat')).toContain('"lewat_kode":true');
  expect(await saveOwnerPinOnServer('tiket-ibu', '270915')).toBe('');
  expect(await saveOwnerPinOnServer('tiket-lama', '270915')).toBe('Tiket sudah tidak berlaku.');
  expect(await connect()).toEqual({ ok: false, pesan: 'Kode sudah dipakai' });
});

describe('the outlet', () => {
  beforeEach(() => {
    server.business.outlets!.push(BRANCH);
    server.business.preselectedOutlet = null;
  });

  test('is asked for where there are several, and must be one of them', async () => {
    expect(await connect()).toMatchObject({ perluOutlet: true, outlets: [{ name: 'Pusat' }, BRANCH] });
    expect(await chooseConnectOutlet('lain', '', onStep)).toMatchObject({
      pesan: 'Pilih outlet dari daftar.',
    });
    expect(await chooseConnectOutlet(BRANCH.id, 'Bar', onStep)).toMatchObject({ ok: true });
    expect(await readSetting('outlet_name')).toBe('Cabang');
    expect(await chooseConnectOutlet(BRANCH.id, 'Bar', onStep)).toMatchObject({
      pesan: expect.stringContaining('Waktu menghubungkan habis'),
    });
  });

  test('of a linked tablet stays, without a question', async () => {
    server.business.preselectedOutlet = BRANCH.id;
    server.business.tabletCodes.push('AAAAAA', 'BBBBBB');
    expect(await connect()).toMatchObject({ ok: true });
    server.business.preselectedOutlet = OUTLET_ID;
    expect(await connect('AAAAAA')).toMatchObject({ ok: true, tetapDi: 'Cabang' });
    expect(await readSetting('outlet_id')).toBe(BRANCH.id);
    server.business.outlets = [{ id: OUTLET_ID, name: 'Pusat' }];
    expect((await connect('BBBBBB')).ok).toBe(false);
    expect(await readSetting('outlet_id')).toBe(BRANCH.id);
  });
});

test.each([
  [
    'a manager',
    () => (server.business.accounts[0]!.role = 'manager'),
    'hanya bisa dihubungkan oleh akun owner',
  ],
  ['a business without an outlet', () => (server.business.outlets = []), PESAN_USAHA_TANPA_OUTLET],
  [
    'another business',
    () => recordDeviceBusiness('0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a99', 'Kopi Lain'),
    'masih terikat ke usaha Kopi Lain',
  ],
])('%s gets no tablet', async (_who, prepare, message) => {
  await prepare();
  expect(await connect()).toMatchObject({ ok: false, pesan: expect.stringContaining(message) });
  expect(server.business.devices).toHaveLength(1);
});

test('a café with an owner of its own isn’t taken by whoever has a code', async () => {
  expect(await ownerConsentNeeded(null)).toBe(false);
  await addAccount({ id: 'bu-rina', role: 'owner', pin: '270915' });
  await addAccount({ id: 'kasir', role: 'cashier', pin: '739152' });
  expect([await ownerConsentNeeded(null), await ownerConsentNeeded('kasir')]).toEqual([true, true]);
  expect(await connect()).toMatchObject({ ok: false, pesan: expect.stringContaining('Masukkan PIN owner') });
  expect(server.calls).toEqual([]);
  const approval = approvalBy('bu-rina');
  expect(await connectWithPairingCode(CODE, '', onStep, { approval })).toMatchObject({ ok: true });
  expect(await ownerConsentNeeded(null)).toBe(false);
});

describe('with Google', () => {
  const masuk = async () => ({ idToken: 'google-baru', email: 'baru@warung.id' });
  afterEach(() => setGoogleSignIn({ tersedia: false, masuk }));

  test.each([
    [masuk, { ok: true, idToken: 'google-baru', email: 'baru@warung.id', nama: '' }],
    [async () => ({}), { ok: false, pesan: 'Google tidak mengirimkan tanda masuk. Coba lagi.' }],
    [() => Promise.reject(Object.assign(new Error('x'), { code: 'batal' })), { batal: true, pesan: '' }],
    [
      () => Promise.reject(Object.assign(new Error('x'), { code: 'tanpa_akun' })),
      { batal: false, pesan: expect.stringContaining('Belum ada akun Google') },
    ],
    [() => Promise.reject(new Error('x')), { pesan: expect.stringContaining('Masuk dengan Google gagal') }],
  ])('the device answers', async (answer, expected) => {
    setGoogleSignIn({ tersedia: true, masuk: answer });
    expect(await signInWithGoogle(SERVER)).toMatchObject(expected);
  });

  test('only the native app signs in, and a new account first tells of its business', async () => {
    expect(await signInWithGoogle(SERVER)).toMatchObject({ pesan: expect.stringContaining('Android') });
    expect(await connectWithGoogle('google-baru', undefined, '', onStep)).toMatchObject({
      butuhProfil: true,
      email: 'baru@warung.id',
      pesan: 'Lengkapi data usaha Anda.',
    });
    const profile = { namaUsaha: 'Kopi Baru', namaPemilik: 'Budi', telepon: '0812' };
    expect(await connectWithGoogle('google-baru', profile, '', onStep)).toMatchObject({
      ok: true,
      namaUsaha: 'Kopi Baru',
    });
    expect(await readSetting('usaha_perangkat')).toContain(TENANT_ID);
  });
});
