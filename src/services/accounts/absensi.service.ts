import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { serverNowIso } from '@/lib/server-clock';
import { formatClock, formatDateTime, nowIso, todayWib, wibDate } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';

type Attendance = Tables['attendances'];

export interface AttendanceSummary {
  user_id: string;
  user_name: string;
  days_present: number;
  total_minutes: number;
  open_count: number;
}

const OPEN_SQL = `SELECT * FROM attendances WHERE outlet_id = ? AND user_id = ? AND clock_out IS NULL
  ORDER BY clock_in DESC LIMIT 1`;

export function findOpenAttendance(outletId: string, userId: string): Promise<Attendance | null> {
  return getFirst(OPEN_SQL, [outletId, userId]);
}

export async function clockIn(outletId: string, userId: string, notes?: string): Promise<string> {
  await hearNewsFirst();
  const id = newId();
  const now = nowIso();
  const values = [outletId, userId];
  await writeChecked(
    (read) => read<Attendance>(OPEN_SQL, values),
    ([open]) => {
      if (open) throw new Error('Masih ada absensi yang belum ditutup. Absen pulang dulu.');
      const statements = [
        insertRow('attendances', {
          id,
          outlet_id: outletId,
          user_id: userId,
          work_date: todayWib(),
          clock_in: now,
          notes: notes?.trim() || null,
          created_at: serverNowIso(),
        }),
      ];
      return { obstacles: [{ condition: `EXISTS (${OPEN_SQL})`, values }], statements, result: null };
    },
  );
  await logAttendance('attendance_in', userId, id);
  return id;
}

export async function clockOut(outletId: string, userId: string, notes?: string): Promise<void> {
  const open = await findOpenAttendance(outletId, userId);
  if (!open) throw new Error('Belum ada absensi masuk yang terbuka.');
  const now = nowIso();
  const changes = { clock_out: now, notes: notes?.trim() || open.notes };
  await runBatch([updateRow('attendances', open.id, changes)]);
  await logAttendance('attendance_out', userId, open.id);
}

/**
 * Each record is brought to whole minutes before they are added: a day's fraction isn't exact. One that
 * ends before it begins, since the clock was set back, counts nothing.
 */
export function summarizeAttendance(
  outletId: string,
  from: string,
  to: string,
): Promise<AttendanceSummary[]> {
  return query(
    `SELECT a.user_id, COALESCE(users.name, '(staf terhapus)') AS user_name,
       COUNT(DISTINCT a.work_date) AS days_present,
       CAST(SUM(MAX(0, COALESCE(ROUND((julianday(a.clock_out) - julianday(a.clock_in)) * 1440), 0))) AS INTEGER)
         AS total_minutes,
       SUM(a.clock_out IS NULL) AS open_count
     FROM attendances AS a LEFT JOIN users ON users.id = a.user_id
     WHERE a.outlet_id = ? AND a.work_date BETWEEN ? AND ?
     GROUP BY a.user_id ORDER BY total_minutes DESC`,
    [outletId, from, to],
  );
}

export function listAttendance(
  outletId: string,
  from: string,
  to: string,
): Promise<(Attendance & { user_name: string | null })[]> {
  return query(
    `SELECT a.*, users.name AS user_name FROM attendances AS a LEFT JOIN users ON users.id = a.user_id
     WHERE a.outlet_id = ? AND a.work_date BETWEEN ? AND ? ORDER BY a.work_date DESC, a.clock_in DESC`,
    [outletId, from, to],
  );
}

export function formatWorkMinutes(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  const [hours, rest] = [Math.floor(whole / 60), whole % 60];
  if (hours === 0) return `${rest}m`;
  return rest === 0 ? `${hours}j` : `${hours}j ${rest}m`;
}

/** Nobody works on end for so long: they have forgotten to clock out. */
const TOO_LONG_MS = 16 * 60 * 60_000;

export function isTooLong({ clock_in, clock_out }: Pick<Attendance, 'clock_in' | 'clock_out'>): boolean {
  const end = clock_out ? Date.parse(clock_out) : Date.now();
  return end - Date.parse(clock_in) > TOO_LONG_MS;
}

/** With the day where the clock alone would hide why somebody's hours are so many. */
export function formatClockOut(stay: { clock_in: string; clock_out: string }): string {
  return (isTooLong(stay) ? formatDateTime : formatClockTime)(stay.clock_out);
}

export function todayWibPlusDays(days = 0): string {
  return wibDate(new Date(Date.now() + days * 86_400_000));
}

export function formatClockTime(time: string | null | undefined): string {
  if (!time) return '—';
  return formatClock(new Date(time));
}

function logAttendance(action: string, userId: string, targetId: string): Promise<void> {
  return logAction({ category: 'setting', action, userId, targetId, targetType: 'attendance' });
}
