/*
 * Checks what staff see and are told about a table: its state on the plan, warnings, questions and
 * countdowns. Most cases build a table by spreading over one free table and pass it with a fixed
 * evening moment, so booked times read as minutes before or after 18.00. The countdown cases work
 * on the device's clock instead.
 */
import { describe, expect, test } from 'vitest';
import {
  clockAfterMinutes,
  formatClockText,
  formatMealDuration,
  mealTimeAdvice,
  mealTimeLine,
} from './clock';
import { isPastArrivalGrace, reservationCountdown } from './reservation-times';
import {
  bookedTableQuestion,
  bookedTableText,
  floorTableStatusOf,
  payingGuestsQuestion,
  seatedGuestWarning,
  tableStateTexts,
  type FloorTableStatus,
  type PlanTable,
} from './table-status';

/** 18.00 in WIB. */
const NOW = Date.parse('2026-12-23T11:00:00Z');
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();
/**
 * Shared by the cases below, which spread it into a new object and never change it.
 */
const FREE: PlanTable = {
  status: 'available',
  status_denah: null,
  reservasi_berikut: null,
  reservasi_menunggu: [],
  open_order: null,
};
const guests = (time: string, grace = 15) => ({
  arrival_time: time,
  customer_name: 'Sari',
  party_size: 4,
  grace_period_minutes: grace,
});
/**
 * Fills both fields because the code under test reads different ones: the plan state and the
 * booked-table text take the next guests, while the warning and the question search the waiting
 * list.
 */
const next = (time: string, grace?: number): PlanTable => ({
  ...FREE,
  reservasi_berikut: guests(time, grace),
  reservasi_menunggu: [guests(time, grace)],
});
const TAKEN: PlanTable = { ...FREE, status: 'occupied', open_order: { created_at: ago(65) } };
const HOLD = { jam: '20:15' };

test('others are served only after a question where a guest pays for a first order by phone', () => {
  const paying = { ...FREE, table_number: '7', status_denah: 'menunggu_bayar' };
  expect(payingGuestsQuestion(paying)?.message).toContain('Tamu di meja 7 sedang membayar');
  // An occupied table ends the question even though the payment state is still set.
  expect(payingGuestsQuestion({ ...paying, status: 'occupied' })).toBeNull();
});

describe('the plan shows a table as', () => {
  // The rows also fix which state wins: occupied, then a phone payment, then a booking within 60
  // minutes, then a deposit, then a later booking. 19:00 is exactly 60 minutes ahead and counts as
  // booked; 19:01 is 61 and gives only a ribbon. With 15 minutes of grace, 17:45 is still expected
  // and 17:44 is late.
  test.each<[string, PlanTable, typeof HOLD | null, FloorTableStatus]>([
    ['free', FREE, null, { kode: 'kosong', label: '' }],
    ['booked in an hour', next('19:00:00'), null, { kode: 'dipesan', label: '19.00 Sari (4)' }],
    ['booked later', next('19:01'), null, { kode: 'nanti', label: '', pita: '19.01' }],
    [
      'booked later, and a deposit is coming',
      next('19:01'),
      HOLD,
      { kode: 'menunggu_dp', label: 'DP 20.15' },
    ],
    [
      'booked soon, and a deposit is coming',
      next('18:30'),
      HOLD,
      { kode: 'dipesan', label: '18.30 Sari (4)' },
    ],
    ['not late yet', next('17:45'), null, { kode: 'dipesan', label: '17.45 Sari (4)' }],
    ['late', next('17:44'), null, { kode: 'telat', label: 'Telat 16m' }],
    ['late without any grace', next('17:59', 0), null, { kode: 'telat', label: 'Telat 1m' }],
    ['booked for no time', next('sore'), null, { kode: 'kosong', label: '' }],
    ['set aside', { ...FREE, status: 'reserved' }, null, { kode: 'dipesan', label: 'Reservasi' }],
    ['taken', { ...TAKEN, status_denah: 'menunggu_bayar' }, HOLD, { kode: 'terisi', label: '1j 5m' }],
    ['taken without a bill', { ...FREE, status: 'occupied' }, null, { kode: 'terisi', label: '' }],
    [
      'being paid from a phone',
      { ...next('18:30'), status_denah: 'menunggu_bayar' },
      null,
      { kode: 'menunggu_bayar', label: 'Bayar di HP' },
    ],
    [
      'waiting for a deposit, as the server says',
      { ...FREE, status_denah: 'menunggu_dp' },
      null,
      { kode: 'menunggu_dp', label: 'Menunggu DP' },
    ],
  ])('%s', (_, table, hold, expected) => {
    expect(floorTableStatusOf(table, NOW, hold)).toEqual(expected);
  });
});

// With a meal time of 120 minutes, 100 minutes seated is `segera` and 130 is `lewat`. Guests at
// 18:45 less a 15 minute gap give 18.30 as the end; for 18:10 that end, 17.55, has gone by, so no
// hour is named. 19:01 lies beyond the 60 minute window and warns nobody.
test.each([
  ['18:45', 100, 'segera', '18.45 (Sari, 4 orang) akan datang. Tamu sekarang perlu selesai pukul 18.30.'],
  ['18:10', 100, 'segera', '18.10 (Sari, 4 orang) akan datang. Tamu sekarang perlu segera selesai.'],
  ['18:45', 130, 'lewat', '18.45 (Sari, 4 orang) akan datang, tamu sekarang sudah lewat waktu makan.'],
  [
    '17:50',
    130,
    'lewat',
    '17.50 (Sari, 4 orang) sudah waktunya datang, tamu sekarang sudah lewat waktu makan.',
  ],
  ['19:01', 130, undefined, ''],
])('guests booked for %s warn those who sit there for %i minutes', (time, minutes, level, message) => {
  const table = { ...next(time), table_number: 'T3', open_order: { created_at: ago(minutes) } };
  const warning = seatedGuestWarning(table, { lamaMakanMenit: 120, jedaMenit: 15 }, NOW);
  expect(warning?.level).toBe(level);
  // An empty message stays empty here, to match the fallback for no warning.
  expect(warning?.message ?? '').toBe(message && `Meja T3: tamu reservasi pukul ${message}`);
});

// The window is the meal plus the gap, 120 + 15 = 135 minutes, so 20:15 is the last time asked
// about. Both ends count: guests due right now are asked about, those due a minute ago aren't.
test.each([
  ['20:15', true],
  ['20:16', false],
  ['18:00', true],
  ['17:59', false],
])('whoever sits down now is told of guests at %s: %s', (time, isAsked) => {
  const question = bookedTableQuestion(
    { ...next(time), table_number: 'T3' },
    { lamaMakanMenit: 120, jedaMenit: 15 },
    NOW,
  );
  expect(question !== null).toBe(isAsked);
});

// The question takes the first guests not yet due, the warning the last ones due within 60
// minutes. Both land on 18:45 only because the waiting list runs from early to late.
test("lunch guests who never came don't hide those of the evening", () => {
  const table = {
    ...next('12:00'),
    reservasi_menunggu: [guests('12:00'), guests('18:45'), guests('22:00')],
    table_number: 'T3',
  };
  const times = { lamaMakanMenit: 120, jedaMenit: 15 };
  expect(bookedTableQuestion(table, times, NOW)).toContain('jam 18.45');
  const seated = { ...table, open_order: { created_at: ago(10) } };
  expect(seatedGuestWarning(seated, times, NOW)?.message).toContain('pukul 18.45');
});

// Times wrap around midnight in both directions, text that is no time comes back unchanged, and a
// negative duration reads as zero.
test('times of day and durations read as people say them', () => {
  expect([clockAfterMinutes('22:30', 120), clockAfterMinutes('0:10', -15), clockAfterMinutes('', 5)]).toEqual(
    ['00.30', '23.55', ''],
  );
  expect([formatClockText('7.05'), formatClockText('sore')]).toEqual(['07.05', 'sore']);
  expect([45, 60, 90, -10].map(formatMealDuration)).toEqual([
    '45 menit',
    '1 jam',
    '1 jam 30 menit',
    '0 menit',
  ]);
  expect(mealTimeLine('19:00', 90, 120)).toBe('Lama makan 1 jam 30 menit, sampai 20.30');
  expect(mealTimeAdvice('', 120)).toBe('Lama makan 2 jam. Beri tahu tamu batas waktu makannya.');
});

// At exactly 60 minutes ahead the level is already `near` and the label stays in minutes. Grace
// counts down to 0m and still holds there; after it, lateness counts from the booked time, so 35
// minutes reads 35 and not 20.
test.each([
  [-270, 'far', '4j 30m lagi'],
  [-61, 'soon', '1j 1m lagi'],
  [-60, 'near', '60m lagi'],
  [0, 'grace', 'Grace 15m'],
  [15, 'grace', 'Grace 0m'],
  [35, 'late', 'Telat 35m'],
])('%i minutes after the booked time the countdown is %s: %s', (minutes, level, label) => {
  const booked = { reservation_date: '2026-12-23', arrival_time: '19:00', grace_period_minutes: 15 };
  // Has no offset, as the code under test also reads the booked time on the device's clock.
  const now = new Date('2026-12-23T19:00:00').getTime() + minutes * 60_000;
  expect(reservationCountdown(booked, now)).toEqual({ level, label });
  expect(isPastArrivalGrace(booked, now)).toBe(level === 'late');
});

// A word that already begins the label isn't said twice, and an empty label is dropped.
test.each<[FloorTableStatus, string]>([
  [{ kode: 'kosong', label: '' }, 'Kosong'],
  [{ kode: 'nanti', label: '', pita: '22.36' }, 'Kosong, reservasi 22.36'],
  [{ kode: 'telat', label: 'Telat 16m' }, 'Telat 16m'],
  [{ kode: 'menunggu_dp', label: 'DP 20.15' }, 'Menunggu DP, DP 20.15'],
])('the state %o is told as "%s"', (status, text) => {
  expect(tableStateTexts(status).join(', ')).toBe(text);
});

// 22:36 less the 15 minute gap gives 22.21; once the booked time has passed, no end is named.
test.each([
  ['22:36', 'Sari (4 orang) datang pukul 22.36. Tamu lain harus selesai pukul 22.21.'],
  ['17:45', 'Sari (4 orang) ditunggu sejak pukul 17.45.'],
])('whoever wants a table booked for %s is told who comes', (time, text) => {
  expect(bookedTableText(next(time), { lamaMakanMenit: 120, jedaMenit: 15 }, NOW)).toBe(text);
});
