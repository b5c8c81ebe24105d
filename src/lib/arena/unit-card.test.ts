/*
 * Checks the texts on a table's card, the alarm of a package and the rows that explain the rent.
 * Cases place the clock some minutes after one fixed start and lay their changes over a free
 * table. The card's five texts are joined with bars, so one string shows the whole card.
 */
import { expect, test } from 'vitest';
import type { ArenaSession, ArenaUnit } from './records';
import { minimumNote, packageRow, rentRows } from './session-rent';
import { packageAlarm, unitCardTexts } from './unit-card';
import { arenaUnitState } from './unit-state';

const MINUTE_MS = 60_000;
const START = Date.parse('2026-03-02T10:00:00Z');
const at = (minutes: number) => new Date(START + minutes * MINUTE_MS).toISOString();
const FREE: ArenaUnit = { unit: { id: '3', nama: 'Meja 3', kelas: 'VIP' } };
/**
 * Played for 20 minutes but billed for 60, so that the note about the minimum has something to
 * say.
 */
const GAME: ArenaSession = {
  id: 'sesi',
  status: 'main',
  cara: 'menit',
  mulai: at(0),
  biaya_sewa: 20_000,
  tamu_nama: 'Budi',
  unit_nama: 'Meja 3',
  rincian: {
    per_menit: 20_000,
    menit_main: 20,
    menit_tagih: 60,
    bagian: [{ mulai: at(0), menit: 60, nama: 'Malam', per_jam: 20_000, biaya: 20_000 }],
  },
};
/**
 * It keeps the breakdown of `GAME`; the cards below show the package's own price of 28,000 all the
 * same.
 */
const PACKAGE: ArenaSession = {
  ...GAME,
  cara: 'paket',
  paket_nama: 'Paket 1 jam',
  paket_menit: 60,
  paket_harga: 28_000,
  biaya_sewa: 28_000,
};
const MATCH = { turnamen: 'Piala', pemain_a: 'Ani', pemain_b: 'Eko', skor_a: 2, skor_b: 1 };
const AWAITED = { order_id: 'o', menit_main: 65, selesai_pada: at(65), biaya_sewa: 30_000 };

// A match comes before a running session on the same table. Free time grows with the clock, 25,000
// at 75 minutes, but a pause at 66 holds it at 22,000. Where seconds are billed, 61.5 minutes of a
// 60-minute package are 90 seconds late, and 90 × 100 = 9,000. An unpaid bill shows the 65 minutes
// played although the clock stands at 90, and its end at 11:05 UTC reads 18.05 in WIB.
test.each<[string, Partial<ArenaUnit>, number, string]>([
  ['free', {}, 0, '--:--:--|Meja 3 kosong|Siap dipakai|Tarif|Rp 20.000/jam'],
  ['a match, also on a table in use', { laga: MATCH, sesi: GAME }, 0, '--:--:--|Ani vs Eko|Piala|Skor|2 - 1'],
  ['free time', { sesi: GAME }, 75, '01:15:00|Budi|Per jam · VIP|Berjalan|Rp 25.000'],
  [
    'a pause',
    { sesi: { ...GAME, dijeda: true, jeda_mulai: at(66) } },
    90,
    '01:06:00|Budi|Dijeda · Per jam · VIP|Berjalan|Rp 22.000',
  ],
  ['a package', { sesi: PACKAGE }, 50, '00:50:00|Budi|Paket 1 jam, sisa 10 mnt|Paket|Rp 28.000'],
  ['its end', { sesi: PACKAGE }, 63, '01:03:00|Budi|Paket 1 jam, lewat 3 mnt|Paket|Rp 28.000'],
  [
    'its end, where seconds are billed',
    { sesi: { ...PACKAGE, lewat_per_detik: 100 } },
    61.5,
    '+00:01:30|Budi|Rp 100/detik · Paket 1 jam|Lewat waktu|+Rp 9.000',
  ],
  ['a bill', { menunggu_bayar: AWAITED }, 90, '01:05:00|Tamu|Selesai 18.05|Menunggu bayar|Rp 30.000'],
])('the card of a table shows %s', (_case, changes, minutes, texts) => {
  const unit = { ...FREE, ...changes };
  const hall = {
    now: START + minutes * MINUTE_MS,
    ratePerHour: 20_000,
    minimumMinutes: 0,
    warningMinutes: 10,
  };
  const card = unitCardTexts(unit, arenaUnitState(unit, new Set()), false, hall);
  expect([card.timer, card.title, card.subtitle, card.label, card.value].join('|')).toBe(texts);
});

// The pause began at minute 10, which would leave 50 minutes and no alarm. The alarm follows the
// running clock instead: at minute 55 only 5 minutes are left, within the warning of 10. A match
// on the table silences it.
test('the alarm of a package goes on while it is paused', () => {
  const paused = { ...FREE, sesi: { ...PACKAGE, dijeda: true, jeda_mulai: at(10) } };
  const hall = { now: START + 55 * MINUTE_MS, ratePerHour: 0, minimumMinutes: 0, warningMinutes: 10 };
  expect([packageAlarm(paused, hall), packageAlarm({ ...paused, laga: MATCH }, hall)]).toEqual([
    'hampir',
    'aman',
  ]);
});

test('the rent tells what it is made of', () => {
  const clock = START + 63 * MINUTE_MS;
  expect(packageRow(PACKAGE, clock, true).detail).toBe(
    '1 jam belum dibayar · lewat 3 menit, ditagih per menit',
  );
  expect(packageRow({ ...PACKAGE, lewat_per_detik: 100 }, clock, false).detail).toBe(
    '1 jam dibayar di depan · lewat 00:03:00, Rp 100 per detik, sementara Rp 18.000',
  );
  // The start at 10:00 UTC reads 17.00 in WIB, and the tariff name "Malam" loses its capital
  // inside the sentence.
  expect(rentRows(GAME)).toEqual([
    { title: '1 jam · per menit', detail: '17.00 · tarif malam Rp 20.000 per jam', cost: 20_000 },
  ]);
  expect(minimumNote(GAME)).toBe('Main 20 menit, ditagih minimum 1 jam.');
});
