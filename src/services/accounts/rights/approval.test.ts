/*
 * Tests approval by PIN together with the lock on wrong tries, against a real test database and a
 * clock that the tests push forward. Each test starts with one owner and one manager who may only
 * refund. The tests read the count and the lock back from the same module that approveWithPin
 * uses, so they see what each answer cost.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { execute, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { approveWithPin, PESAN_PIN_BAWAAN } from './approval';
import {
  attemptLockKey,
  ATTEMPT_LOCK_MS,
  readAttemptLock,
  remainingLockMs,
} from '@/services/accounts/rem-percobaan.service';

/**
 * Five minutes is ATTEMPT_LOCK_MS: 300,000 ms divided by 60,000.
 */
const LOCKED = 'Terlalu banyak percobaan yang salah. Coba lagi dalam 5 menit.';
/**
 * Taken before the spy is set, or the mock would call itself without end.
 */
const realClock = performance.now.bind(performance);
/**
 * Never set back, so the clock only moves forward. The lock module keeps its countdowns in memory
 * from one test to the next.
 */
let ahead = 0;
const later = (ms: number) => (ahead += ms);
const count = async () => (await readAttemptLock('persetujuan')).gagal;

beforeEach(async () => {
  // Moves only the monotonic clock; Date stays as it is.
  vi.spyOn(performance, 'now').mockImplementation(() => realClock() + ahead);
  await openTestDatabase();
  await addAccount({ id: 'owner', role: 'owner', email: 'o@warung.id', pin: '739152' });
  await addAccount({
    id: 'manajer',
    role: 'manager',
    email: 'm@warung.id',
    pin: '284605',
    rights: ['can_refund'],
  });
});

test('the fifth wrong PIN locks all approvals, for as long as the app runs and no wall clock can shorten', async () => {
  const answers = [];
  // One after another, because each try must see the count that the one before left.
  for (let time = 0; time < 5; time += 1) answers.push(await approveWithPin('111222'));
  expect(answers.map((answer) => !answer.ok && answer.galat)).toEqual([
    ...Array<string>(4).fill('PIN tidak cocok untuk manager/owner aktif.'),
    LOCKED,
  ]);
  // Even the right PIN is refused while the lock runs.
  expect(await approveWithPin('739152')).toEqual({ ok: false, galat: LOCKED });

  // Leaves just under 60,000 ms of the 300,000, which rounds up to one minute.
  later(ATTEMPT_LOCK_MS - 60_000);
  expect(await approveWithPin('739152')).toMatchObject({ galat: expect.stringContaining('dalam 1 menit') });
  later(60_000);
  expect(await approveWithPin('739152')).toEqual({ ok: true, approverUserId: 'owner' });
  // A success deletes the setting instead of storing zeros.
  expect(await readSetting(attemptLockKey('persetujuan'))).toBeNull();
});

test('wrong PINs lock also where the tablet has no room left to count them', async () => {
  const full = "BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END";
  // Counting writes a row and clearing deletes one, so both have to fail.
  await execute(`CREATE TRIGGER penuh BEFORE INSERT ON app_settings ${full};
    CREATE TRIGGER penuh_hapus BEFORE DELETE ON app_settings ${full}`);
  const answers = async (...pins: string[]) => {
    const given = [];
    for (const pin of pins) given.push((await approveWithPin(pin)).ok);
    return given;
  };
  // The right PIN is accepted although its clearing can't be stored either.
  expect(await answers('111222', '111222', '739152')).toEqual([false, false, true]);
  expect(await answers(...Array<string>(5).fill('111222'), '739152')).toEqual(Array(6).fill(false));
  await execute('DROP TRIGGER penuh; DROP TRIGGER penuh_hapus');
  // The lock was held in memory and runs out there as usual, now that the database can be written
  // again.
  later(ATTEMPT_LOCK_MS);
  expect(await answers('739152')).toEqual([true]);
});

// The last value is the number of tries counted: a PIN without the authority costs one, half a PIN
// none.
test.each([
  ['a manager where he may', '284605', { hak: 'can_refund' }, { ok: true, approverUserId: 'manajer' }, 0],
  ['a manager where he may not', '284605', ['can_refund', 'can_void_order'], 'tidak berwenang', 1],
  ['a manager in place of the owner', '284605', { hanyaPemilik: true }, 'bukan milik owner', 1],
  ['an owner without any flag', '739152', 'can_void_order', { ok: true, approverUserId: 'owner' }, 0],
  ['half a PIN', '739', {}, 'minimal 4 digit', 0],
] as const)('approval by %s', async (_, pin, options, expected, tries) => {
  const answer = await approveWithPin(pin, options);
  if (typeof expected === 'string')
    expect(answer).toMatchObject({ ok: false, galat: expect.stringContaining(expected) });
  else expect(answer).toEqual(expected);
  expect(await count()).toBe(tries);
});

test('a PIN that every tablet knows approves nothing, not even by way of a nameless account', async () => {
  const [builtIn] = buildSettings.builtInAccounts;
  // Both accounts share the PIN, yet the answer is a refusal and not a choice of names, because
  // built-in PINs drop out first.
  await addAccount({ id: 'bawaan', role: 'owner', email: builtIn!.email, pin: builtIn!.pin });
  await addAccount({ id: 'tanpa-email', role: 'owner', pin: builtIn!.pin });
  expect(await approveWithPin(builtIn!.pin)).toEqual({ ok: false, galat: PESAN_PIN_BAWAAN });
  // A space after it doesn't turn it into an ordinary wrong PIN, which would have been counted.
  expect(await approveWithPin(`${builtIn!.pin} `)).toEqual({ ok: false, galat: PESAN_PIN_BAWAAN });
  expect(await count()).toBe(0);
});

test('two people with one PIN say who they are', async () => {
  // One wrong try beforehand shows what becomes of the count: it stays 1 while the name is asked
  // for and drops to 0 after the choice.
  await approveWithPin('111222');
  await addAccount({ id: 'wakil', role: 'owner', email: 'w@warung.id', pin: '739152' });
  const asked = await approveWithPin('739152');
  expect(asked).toMatchObject({ ok: false, pilihan: [{ id: 'owner' }, { id: 'wakil' }] });
  expect(await count()).toBe(1);
  expect(await approveWithPin('739152', { pilihId: 'wakil' })).toEqual({ ok: true, approverUserId: 'wakil' });
  expect(await count()).toBe(0);
});

test('a lock goes on after a restart from what was left', async () => {
  const stored = JSON.stringify({ gagal: 0, sisaMs: 120_000 });
  await runBatch([settingUpsertStatement(attemptLockKey('pin:ani'), stored)]);
  // The first look only starts the countdown and returns the stored rest, so nothing is written
  // yet.
  expect(await remainingLockMs('pin:ani')).toBe(120_000);
  expect(await readSetting(attemptLockKey('pin:ani'))).toBe(stored);
  later(30_000);
  const left = await remainingLockMs('pin:ani');
  // At most 120,000 less 30,000; real time passes as well, so the exact value varies.
  expect(left).toBeLessThanOrEqual(90_000);
  expect(await readAttemptLock('pin:ani')).toEqual({ gagal: 0, sisaMs: left });
});

// sampai is the older form, an end on the wall clock: one long past keeps the count, one an hour
// ahead is cut to five minutes and drops it. Values of a wrong type, negative rests and text that
// can't be parsed become 0.
test.each([
  ['{"gagal":3,"sampai":1}', { gagal: 3, sisaMs: 0 }],
  [`{"gagal":3,"sampai":${Date.now() + 3_600_000}}`, { gagal: 0, sisaMs: ATTEMPT_LOCK_MS }],
  ['{"gagal":"x","sisaMs":9999999}', { gagal: 0, sisaMs: ATTEMPT_LOCK_MS }],
  ['{"gagal":2,"sisaMs":-5}', { gagal: 2, sisaMs: 0 }],
  ['rusak', { gagal: 0, sisaMs: 0 }],
])('the stored count %s is read safely', async (stored, expected) => {
  await runBatch([settingUpsertStatement(attemptLockKey('x'), stored)]);
  expect(await readAttemptLock('x')).toEqual(expected);
});
