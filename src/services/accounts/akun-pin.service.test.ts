/*
 * Runs PIN changes against a test server and a fresh database, to pin down when a new PIN is
 * stored, where, and with which refusal text. Each test starts with the owner 'ibu', known to the
 * server, on a connected tablet. Most go through aturPinAkun and then read the users row, the
 * audit log or the calls that the server received. The last ones cover the tablet without a
 * registration and the first PIN set without a password.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { verifySecret } from '@/lib/people/secret';
import { addAccount, connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import {
  aturPinAkun,
  buktiYangDiminta,
  PESAN_PELAKU_BUKAN_PUSAT,
  PESAN_PIN_ATASAN_KEMBAR,
  PESAN_PIN_BUTUH_KONEKSI,
  PESAN_PIN_SINKRON_MATI,
  setelPinPemilikPusat,
} from './akun-pin.service';
import { replaceBuiltInCredentials } from './kredensial-bawaan.service';
import { editStaff, resetPin } from './staff.service';

/**
 * Has to equal the path that setPinAtServer posts to, or the troubles below would never meet the
 * call.
 */
const PIN_CALL = '/api/v1/mobile/akun/pin';
/**
 * The spaces at both ends belong to the password: the service sends it on as typed.
 */
const SECRET = ' sandi dasbor ';
const UNREADABLE = 'Jawaban pusat tidak terbaca';
let server: CentralServer;
const read = async (id = 'ibu') =>
  (await getFirst<Tables['users']>('SELECT * FROM users WHERE id = ?', [id]))!;
/**
 * The password is the default proof. While pin_versi is 0 it also skips the check that the new PIN
 * differs from the old one.
 */
const change = (pinBaru: string, proof: { pin?: string; sandi?: string } = { sandi: SECRET }) =>
  aturPinAkun({ sasaranId: 'ibu', pinBaru, bukti: { pelakuId: 'ibu', ...proof } });

beforeEach(async () => {
  server = await reachCentralServer();
  await openTestDatabase();
  await addAccount({ id: 'ibu', role: 'owner', pin: '739152', dikenal_pusat: 1 });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
});
// One test fakes setTimeout, so the real timers return before the server closes and the next test
// begins.
afterEach(async () => {
  vi.useRealTimers();
  await server.close();
});

test('the first PIN at the server is proved by the password and may be the old one, later ones by the PIN', async () => {
  expect(await buktiYangDiminta('ibu')).toBe('sandi');
  const before = await read();
  await change('739152');
  // updateQuietly stores what the server has just confirmed, so the row is neither marked dirty
  // nor given a new updated_at.
  expect(await read()).toMatchObject({ pin_versi: 1, is_dirty: 0, updated_at: before.updated_at });
  expect(server.business.accounts[0]).toMatchObject({ pin: '739152' });

  expect(await buktiYangDiminta('ibu')).toBe('pin');
  // The password is sent again, but pin_versi is 1 by now, so the comparison with the old PIN
  // applies.
  await expect(change('739152')).rejects.toThrow('harus berbeda');
  await change('284605', { pin: '739152' });
  expect(await verifySecret('284605', (await read()).pin_hash)).toBe(true);
  // The refused try in between left no entry: pin_diganti is logged only after the PIN is stored.
  expect(await query(`SELECT detail FROM audit_log WHERE action = 'pin_diganti' ORDER BY rowid`)).toEqual([
    { detail: '{"tempat":"pusat","pin_versi":1}' },
    { detail: '{"tempat":"pusat","pin_versi":2}' },
  ]);
});

test('a PIN changed elsewhere meanwhile is taken over, and the person told', async () => {
  // The tablet still sends version 0 while the server is at 4, which it answers as a conflict
  // along with its own hash and version.
  Object.assign(server.business.accounts[0]!, { pin: '582913', pinVersion: 4 });
  await expect(change('284605')).rejects.toThrow('baru saja diganti di tempat lain');
  expect(await read()).toMatchObject({ pin_versi: 4, is_dirty: 0 });
  expect(await verifySecret('582913', (await read()).pin_hash)).toBe(true);
});

// Null leaves the server to answer by itself. The last three cases give no usable hash with a
// version of at least 1, so the text must admit that the PIN may already be stored there.
test.each<[string, Trouble | null, string, string]>([
  ['a wrong password', null, 'salah', 'Sandi dashboard salah.'],
  [
    'a tablet that was removed',
    { status: 401, body: { message: 'token' } },
    SECRET,
    'Tablet ini ditolak pusat.',
  ],
  ['an older server', { status: 404 }, SECRET, 'Pusat belum mendukung'],
  ['too many tries', { status: 429, body: { message: 'rem_pin' } }, SECRET, '15 menit lagi'],
  [
    'a PIN the server dislikes',
    { status: 400, body: { message: 'pin_ditolak', error: 'PIN pernah dipakai' } },
    SECRET,
    'PIN pernah dipakai.',
  ],
  ['an answer that breaks off', 'cut off', SECRET, UNREADABLE],
  ['an answer of nothing', { body: 'null' }, SECRET, UNREADABLE],
  ['an answer without a version', { body: { data: { pin_hash: 'x', pin_versi: 0 } } }, SECRET, UNREADABLE],
])('%s leaves the old PIN', async (_, trouble, sandi, refusal) => {
  const before = await read();
  // Not awaited, since the call it waits for is only made by the next line.
  if (trouble) void server.disturb(PIN_CALL, trouble);
  await expect(change('284605', { sandi })).rejects.toThrow(refusal);
  expect(await read()).toEqual(before);
});

test('a silent server is given up', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const arrived = server.disturb(PIN_CALL, 'silent');
  // The expectation is attached before the clock moves, so the rejection finds a handler.
  const refused = expect(change('284605')).rejects.toThrow(PESAN_PIN_BUTUH_KONEKSI);
  await arrived;
  // Exactly the service's PIN_REQUEST_TIMEOUT_MS. The clock moves only once the call has arrived,
  // as the limit might not be running earlier.
  await vi.advanceTimersByTimeAsync(15_000);
  await refused;
});

test('an offline tablet asks the server only when told to', async () => {
  await connectTablet(ALAMAT_SERVER_BAWAAN, 'offline');
  await expect(change('284605')).rejects.toThrow(PESAN_PIN_SINKRON_MATI);
  // The refusal comes from the tablet itself, before anything is sent.
  expect(server.calls).toEqual([]);
  const bukti = { pelakuId: 'ibu', sandi: SECRET };
  await aturPinAkun({ sasaranId: 'ibu', pinBaru: '284605', bukti, walauOffline: true });
  expect(await read()).toMatchObject({ pin_versi: 1 });
});

test('who the server does not know can’t change its PINs, and superiors share none', async () => {
  // The account is inactive, yet its PIN stays taken: the search for twins doesn't look at
  // is_active.
  await addAccount({ id: 'lokal', role: 'owner', pin: '582913', is_active: 0 });
  const asked = aturPinAkun({
    sasaranId: 'ibu',
    pinBaru: '284605',
    bukti: { pelakuId: 'lokal', pin: '582913' },
  });
  // 284605 is nobody's PIN, so the request gets past the twin check and fails on who is acting.
  await expect(asked).rejects.toThrow(PESAN_PELAKU_BUKAN_PUSAT);
  await expect(change('582913')).rejects.toThrow(PESAN_PIN_ATASAN_KEMBAR);
});

test('who tries new PINs until one is another superior’s has five tries, wherever he types', async () => {
  await addAccount({ id: 'bos', role: 'owner', pin: '582913' });
  await addAccount({ id: 'manajer', role: 'manager', pin: '739153' });
  // Four entrances with one counter, as each ends in assertPinFree with 'bos' as the actor. The
  // first three hit his own PIN, the last that of 'ibu'.
  const tries = [
    () => aturPinAkun({ sasaranId: 'manajer', pinBaru: '582913', bukti: { pelakuId: 'bos' } }),
    () => editStaff('manajer', { role: 'manager', pin: '582913' }, 'bos'),
    () => replaceBuiltInCredentials('manajer', { pin: '582913' }, 'bos'),
    () => resetPin('manajer', '739152', 'bos'),
  ];
  for (const attempt of tries) await expect(attempt()).rejects.toThrow(PESAN_PIN_ATASAN_KEMBAR);
  // The fifth failure is answered with the waiting time.
  await expect(tries[0]!()).rejects.toThrow('dalam 5 menit');
  // Even a free PIN is refused now, because the lock is checked before the PIN is compared.
  await expect(resetPin('manajer', '284605', 'bos')).rejects.toThrow('dalam 5 menit');
  const traces = await query(
    `SELECT DISTINCT user_id, target_id FROM audit_log WHERE action = 'pin_change_failed'`,
  );
  expect(traces).toEqual([{ user_id: 'bos', target_id: 'manajer' }]);
  // The counter belongs to the actor, not the target, so 'ibu' can set the very PIN that 'bos' was
  // refused.
  await resetPin('manajer', '284605', 'ibu');
});

test('without a registration the PIN is the tablet’s own', async () => {
  // Without the token akunDikelolaPusat says no, although the account is known to the server. The
  // change then needs no proof and marks the row dirty.
  await run(`DELETE FROM app_settings WHERE key = 'device_token'`);
  await change('284605', {});
  expect(await read()).toMatchObject({ pin_versi: 0, is_dirty: 1 });
  expect(server.calls).toEqual([]);
});

test('an owner can start without the password, a manager can’t', async () => {
  await addAccount({ id: 'manajer', role: 'manager', dikenal_pusat: 1 });
  await setelPinPemilikPusat('ibu', '284605');
  expect(await read()).toMatchObject({ is_dirty: 0 });
  // The tablet is connected here; the missing password alone makes the service refuse a manager.
  await expect(setelPinPemilikPusat('manajer', '582913')).rejects.toThrow(PESAN_PIN_BUTUH_KONEKSI);
});
