/*
 * Signs in against a test server that is opened before each test and closed after it. A test bends
 * that server through its business data, or through disturb with a path and a kind of trouble,
 * then compares the whole result object. Some tests also look at what reached the server, because
 * the service starts a revocation that its result doesn't show.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ALAMAT_SERVER_BAWAAN, PESAN_ALAMAT_SERVER } from '@/lib/web/alamat-server';
import { OUTLET_ID, TENANT_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import {
  checkServerCredentials,
  exchangeTabletCode,
  loginWithGoogleToken,
  requestServerLogin,
} from './masuk-server.service';

const LOGIN = '/api/v1/auth/login';
/**
 * The outer spaces matter: the service trims the e-mail but must send the password untouched.
 */
const SECRET = ' sandi dasbor ';
const UNREACHABLE = 'Tidak bisa menghubungi server. Periksa alamat server dan koneksi internet.';
let server: CentralServer;
/**
 * Slashes after the address and spaces around the e-mail are there to be trimmed away.
 */
const login = (password = SECRET) =>
  requestServerLogin(`${ALAMAT_SERVER_BAWAAN}//`, ' ibu@warung.id ', password);

beforeEach(async () => {
  server = await reachCentralServer();
});
afterEach(async () => {
  // Must also happen when the silent test fails half-way, or its fake timers would stay on for the
  // next test.
  vi.useRealTimers();
  await server.close();
});

test('an owner signs in with the password as typed, and leaves no lasting login behind', async () => {
  expect(await login()).toEqual({
    ok: true,
    token: expect.any(String),
    outlets: [{ id: OUTLET_ID, name: 'Pusat' }],
    outletTerbaca: true,
    namaUsaha: 'Warung Ibu',
    peran: 'owner',
    tenantId: TENANT_ID,
    pengguna: { id: 'ibu', email: 'ibu@warung.id', nama: 'Ibu Sari' },
  });
  // Polled, because the sign-in doesn't wait for the revocation it starts.
  await expect.poll(() => server.business.revokedTokens).toEqual(['segar-ibu']);
});

// The refusal's own message is shown; a 500 with HTML falls back to a fixed text. An answer that
// breaks off counts as unreadable, not as an unreachable server.
test.each<[string, Trouble, string]>([
  ['refuses', { status: 403, body: { error: 'Usaha ini dibekukan.' } }, 'Usaha ini dibekukan.'],
  ['fails', { status: 500, body: '<html>' }, 'Gagal masuk ke server.'],
  ['speaks no JSON', { body: 'halo' }, 'Jawaban server tidak dikenali.'],
  ['sends no token', { body: { data: {} } }, 'Server tidak mengirimkan token.'],
  ['breaks off', 'cut off', 'Jawaban server tidak dikenali.'],
])('a server that %s is told as it is', async (_, trouble, alasan) => {
  void server.disturb(LOGIN, trouble);
  expect(await login()).toEqual({ ok: false, alasan });
});

test('a server that says nothing is given up', async () => {
  // Just these two are faked, so that other kinds of timer keep running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const arrived = server.disturb(LOGIN, 'silent');
  const result = login();
  await arrived;
  // The same 30 seconds as SIGN_IN_MS; the clock moves only after the request has arrived, when
  // its time limit is already running.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await result).toEqual({ ok: false, alasan: UNREACHABLE });
});

test('no other address ever gets a password', async () => {
  // Begins with the permitted address, so a check that compared only the beginning would let it
  // through.
  const elsewhere = `${ALAMAT_SERVER_BAWAAN}.orang-lain.example`;
  expect(await requestServerLogin(elsewhere, 'ibu@warung.id', SECRET)).toEqual({
    ok: false,
    alasan: PESAN_ALAMAT_SERVER,
  });
  expect(await checkServerCredentials(elsewhere, 'ibu@warung.id', SECRET)).toEqual({
    hasil: 'tak-terjangkau',
  });
  expect(server.calls).toEqual([]);
});

test('outlets that can’t be read are not the same as none', async () => {
  // null is an answer that says there are none; the cut-off request below gives undefined, and
  // only that turns outletTerbaca false.
  server.business.outlets = null;
  expect(await login()).toMatchObject({ ok: true, outlets: [], outletTerbaca: true });
  void server.disturb('/api/v1/tenant/outlets', 'cut off');
  expect(await login()).toMatchObject({
    ok: true,
    outlets: [],
    outletTerbaca: false,
    namaUsaha: 'Warung Ibu',
  });
});

test('a tablet code works once', async () => {
  const exchange = () => exchangeTabletCode(ALAMAT_SERVER_BAWAAN, 'K7Q2M9');
  expect(await exchange()).toMatchObject({
    ok: true,
    tiketPin: 'tiket-ibu',
    punyaPin: false,
    outletDipilih: OUTLET_ID,
  });
  expect(await exchange()).toEqual({ ok: false, alasan: 'Kode sudah dipakai' });
});

test('a Google account without a business brings one', async () => {
  const asked = await loginWithGoogleToken(ALAMAT_SERVER_BAWAAN, 'google-baru');
  expect(asked).toMatchObject({ ok: false, butuhProfil: true, email: 'baru@warung.id' });
  // The name comes back trimmed, and a blank referral code is left out of the request.
  const profile = { namaUsaha: ' Kopi Baru ', namaPemilik: 'Budi', telepon: '0812', kodeReferal: ' ' };
  const signedIn = await loginWithGoogleToken(ALAMAT_SERVER_BAWAAN, 'google-baru', profile);
  expect(signedIn).toMatchObject({
    ok: true,
    namaUsaha: 'Kopi Baru',
    pengguna: { nama: 'Budi' },
    tiketPin: 'tiket-baru',
  });
});

describe('the silent check of a password', () => {
  const check = (password = SECRET) =>
    checkServerCredentials(ALAMAT_SERVER_BAWAAN, 'ibu@warung.id', password);

  // null leaves the server to answer by itself. 429 and a broken answer both end as 'ditolak',
  // since neither proves the password wrong.
  test.each<[string, Trouble | null, string, string]>([
    ['accepted', null, SECRET, 'cocok'],
    ['refused', null, 'salah', 'salah'],
    ['not looked at', { status: 429 }, SECRET, 'ditolak'],
    ['lost on the way', 'cut off', SECRET, 'ditolak'],
  ])('%s', async (_, trouble, password, hasil) => {
    if (trouble) void server.disturb(LOGIN, trouble);
    expect((await check(password)).hasil).toBe(hasil);
    // Revocations are left out, as they run unawaited. The one call that remains shows that the
    // check reads neither outlets nor business.
    expect(server.calls.filter(({ path }) => path !== '/api/v1/auth/revoke')).toHaveLength(1);
  });
});
