import { beforeEach, expect, test, vi } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { formatDateTime } from '@/lib/time';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import {
  clockIn,
  clockOut,
  formatClockOut,
  formatClockTime,
  formatWorkMinutes,
  listAttendance,
  summarizeAttendance,
} from './absensi.service';

beforeEach(async () => {
  await openTestDatabase();
  await run(`INSERT INTO outlets (id, name) VALUES ('o', 'Warung'), ('p', 'Cabang')`);
  await addAccount({ id: 'ani', role: 'cashier', name: 'Ani' });
});

test('a night shift belongs to the day on which it began, once per outlet at a time', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-01T22:00:00+07:00'), toFake: ['Date'] });
  await clockIn('o', 'ani', ' malam ');
  await expect(clockIn('o', 'ani')).rejects.toThrow('Absen pulang dulu.');
  await clockIn('p', 'ani');
  vi.setSystemTime(new Date('2026-12-02T02:00:00+07:00'));
  await clockOut('o', 'ani');
  vi.useRealTimers();
  await expect(clockOut('o', 'ani')).rejects.toThrow('Belum ada absensi masuk');
  expect(await listAttendance('o', '2026-12-01', '2026-12-01')).toMatchObject([
    { work_date: '2026-12-01', notes: 'malam', user_name: 'Ani', is_dirty: 1 },
  ]);
  expect(await summarizeAttendance('o', '2026-12-01', '2026-12-01')).toMatchObject([{ total_minutes: 240 }]);
  expect(await query('SELECT id FROM attendances WHERE clock_out IS NULL')).toHaveLength(1);
});

test('who taps twice comes once', async () => {
  const taps = await Promise.allSettled([clockIn('o', 'ani'), clockIn('o', 'ani')]);
  expect(taps.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  expect(await query('SELECT id FROM attendances')).toHaveLength(1);
});

test('each stay counts in whole minutes, one that ended before it began counts none', async () => {
  const stay = (id: string, out: string | null) =>
    insertRow('attendances', {
      id,
      outlet_id: 'o',
      user_id: 'ani',
      work_date: '2026-12-01',
      clock_in: '2026-12-01T01:00:00.000Z',
      clock_out: out && `2026-12-01T${out}.000Z`,
      created_at: '',
      updated_at: '',
    });
  await runBatch([
    stay('1', '01:01:29'),
    stay('2', '01:01:31'),
    stay('3', '05:00:00'),
    stay('4', null),
    stay('5', '00:10:00'),
  ]);
  expect(await summarizeAttendance('o', '2026-11-30', '2026-12-01')).toEqual([
    { user_id: 'ani', user_name: 'Ani', days_present: 1, total_minutes: 243, open_count: 1 },
  ]);
});

test.each([
  ['the same night', '2026-12-01T19:10:00.000Z', formatClockTime],
  ['the next evening, when it was noticed', '2026-12-02T14:30:00.000Z', formatDateTime],
])('who came in the evening and left %s is listed so', (_, clock_out, format) => {
  expect(formatClockOut({ clock_in: '2026-12-01T14:30:00.000Z', clock_out })).toBe(format(clock_out));
});

test.each([
  [-3, '0m'],
  [45, '45m'],
  [120, '2j'],
  [125.4, '2j 5m'],
])('%d minutes read %s', (minutes, text) => {
  expect(formatWorkMinutes(minutes)).toBe(text);
});
