/*
 * Pins down the pure helpers for start times, rent, packages, unit names and table links by
 * feeding them fixed inputs and comparing the Indonesian texts or rupiah sums that come back. No
 * case reads the real clock: each one passes in its own `now`. The session cases start at epoch 0,
 * so a minute count times `MINUTE_MS` is both the current time and the time played. Variants are
 * spread copies of `GAME`, which leaves the shared fixture unchanged between cases.
 */
import { expect, test } from 'vitest';
import { clockSpanMinutes, formatPlayDuration, parseArenaStartTime } from './play-time';
import { describeArenaPackage, describeArenaRate } from './rate-texts';
import type { ArenaSession } from './records';
import { arenaRentalCost, packageMinutesLeft, packageTimeState } from './session-clock';
import { nounInSentence, unitBadgeText } from './unit-names';
import { unitQrUrl } from './unit-state';

/**
 * Months count from 0, so the 2 is March. The date is built in local time because the parser sets
 * the typed hour in local time too.
 */
const at = (hour: number, minute: number) => new Date(2026, 2, 2, hour, minute);

// A start later than now is taken as yesterday's: 23:30 seen at 01:00 is 90 minutes ago. By the
// same step 10.01 seen at 10:00 becomes 1439 minutes, over the 360 allowed, and is refused as
// lying ahead. Exactly 360 minutes still passes; 03.00 is 420 back and gets the other refusal.
// "9.5" fails because the minutes need two digits.
test.each([
  [at(10, 0), '9.30', 30],
  [at(10, 0), '04:00', 360],
  [at(1, 0), '23:30', 90],
  [at(10, 0), '10.01', 'Jam mulai tidak boleh melewati jam sekarang.'],
  [at(10, 0), '03.00', 'Jam mulai paling jauh 6 jam ke belakang.'],
  [at(10, 0), '24.00', 'Isi jam mulai, misalnya 13.00.'],
  [at(10, 0), '9.5', 'Isi jam mulai, misalnya 13.00.'],
  [at(10, 0), '', 'Isi jam mulai, misalnya 13.00.'],
])('a start typed at %s as "%s": %s', (now, typed, expected) => {
  const start = parseArenaStartTime(typed, now);
  if (typeof expected === 'string') return expect(start).toBe(expected);
  const mulaiSejak = new Date(now.getTime() - expected * 60_000).toISOString();
  expect(start).toEqual({ mulaiSejak, minutes: expected });
});

const MINUTE_MS = 60_000;
const GAME: ArenaSession = {
  id: 'sesi',
  status: 'main',
  cara: 'menit',
  mulai: new Date(0).toISOString(),
  biaya_sewa: 20_000,
  unit_nama: 'Meja 1',
  rincian: {
    per_menit: 20_000,
    menit_main: 60,
    menit_tagih: 60,
    bagian: [{ mulai: new Date(0).toISOString(), menit: 60, per_jam: 20_000, biaya: 20_000 }],
  },
};
/**
 * A `detik_tagih` above 0 switches the rent to billing by seconds; the last stretch then needs its
 * length in `detik` as well.
 */
const BY_SECOND: ArenaSession = {
  ...GAME,
  rincian: {
    ...GAME.rincian!,
    detik_tagih: 3600,
    bagian: [{ ...GAME.rincian!.bagian[0]!, detik: 3600 }],
  },
};

// Only time beyond what is billed already adds rent. At 75 minutes the stretch grows from 60 to
// 75, so 20,000 × 75 / 60 = 25,000. With 61 played and a minimum of 90, it grows to 90 and costs
// 30,000. The pause freezes the clock at 66 minutes. By seconds, 20,000 × 3630 / 3600 is
// 20,166.67, which rounds to 20,167.
test.each<[string, ArenaSession, number, number, number]>([
  ['the last stretch grows', GAME, 75, 0, 25_000],
  ['the minimum is paid already', GAME, 30, 60, 20_000],
  ['the minimum is more than was played', GAME, 61, 90, 30_000],
  [
    'it stands still in a pause',
    { ...GAME, dijeda: true, jeda_mulai: new Date(66 * MINUTE_MS).toISOString() },
    90,
    0,
    22_000,
  ],
  ['seconds count where they are billed', BY_SECOND, 60.5, 0, 20_167],
  ['without a breakdown, the server’s sum holds', { ...GAME, rincian: null }, 500, 0, 20_000],
])('rent: %s', (_case, game, minutes, minimum, cost) => {
  // The 99,000 is the fallback rate, and it must not show in a result: the last stretch brings its
  // own `per_jam`.
  expect(arenaRentalCost(game, minutes * MINUTE_MS, 99_000, minimum)).toBe(cost);
});

test('a package is flagged before its end, and counts down in whole minutes', () => {
  const game: ArenaSession = { ...GAME, cara: 'paket', paket_menit: 60 };
  const stateAt = (minutes: number) => packageTimeState(game, minutes * MINUTE_MS, 10);
  // With a warning of 10 minutes, both edges belong to "hampir": exactly 10 minutes left and
  // exactly 0 left.
  expect([49.9, 50, 60, 60.1].map(stateAt)).toEqual(['aman', 'hampir', 'hampir', 'lewat']);
  // Rounding goes down on both sides of the end, so 59.5 minutes left reads 59 and half a minute
  // late reads -1.
  expect([0.5, 60.5].map((minutes) => packageMinutesLeft(game, minutes * MINUTE_MS))).toEqual([59, -1]);
});

test('durations, rates and packages read as people say them', () => {
  // The arrow keeps the index of `map` away from the second parameter, `short`; otherwise 85 would
  // end in "mnt".
  expect([0, 60, 85].map((minutes) => formatPlayDuration(minutes))).toEqual([
    '0 menit',
    '1 jam',
    '1 jam 25 menit',
  ]);
  expect(clockSpanMinutes('22.00', '02.00')).toBe(240);
  // Equal times span a whole day, not 0 minutes.
  expect(clockSpanMinutes('10:00', '10.00')).toBe(1440);
  expect(describeArenaRate(25_000, 'menit')).toBe('Rp 416,67 per menit · Rp 25.000 per jam');
  const day = {
    id: '',
    nama: '',
    harga: 90_000,
    menit: 180,
    sepuasnya: true,
    jam_mulai: '10.00',
    jam_selesai: '16.00',
  };
  expect(describeArenaPackage(day)).toBe('Sepuasnya 10.00 sampai 16.00, maksimal 3 jam · Rp 90.000');
  // The window is 360 minutes long. A limit of 180 cuts it short and is named, while one of 360
  // adds nothing and is left out.
  expect(describeArenaPackage({ ...day, menit: 360 })).toBe('Sepuasnya 10.00 sampai 16.00 · Rp 90.000');
  expect(describeArenaPackage({ ...day, sepuasnya: false })).toBe('3 jam · Rp 90.000 · 10.00 sampai 16.00');
});

test.each([
  ['Meja 12', 'billiard', '12'],
  ['Lapangan Utama', 'futsal', 'LU'],
  ['Court b', 'padel', 'B'],
  ['Court b', 'billiard', 'CB'],
  ['Unit 20261', undefined, '202'],
])('the badge of %s (%s) says %s', (name, kind, text) => {
  expect(unitBadgeText(name, kind)).toBe(text);
});

test('a noun in a sentence keeps only the capitals of abbreviations', () => {
  expect(['Meja', ' VIP  Room', 'PS5', 'A1 Lapangan', ''].map(nounInSentence)).toEqual([
    'meja',
    'VIP room',
    'PS5',
    'A1 lapangan',
    '',
  ]);
});

test('the code on a table lets its players order only while they play', () => {
  const unit = { unit: { id: '1', nama: 'Meja 1' }, kode_qr: 'abc', kode_akses: '42', sesi: GAME };
  // The slash at the end of the origin must not be doubled. The access code sits behind the #, a
  // part that browsers don't send to the server.
  expect(unitQrUrl('https://pusat.example/', unit)).toBe('https://pusat.example/main/abc/pesan#akses=42');
  expect(unitQrUrl('https://pusat.example', unit, false)).toBe('https://pusat.example/main/abc');
  expect(unitQrUrl('https://pusat.example', { ...unit, kode_qr: undefined })).toBeNull();
});
