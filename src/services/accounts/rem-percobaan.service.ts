import { runBatch } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { jamMonoton } from '@/lib/web/ambil-berbatas';
import { parseObject } from '@/lib/parse-object';

/** Wrong tries in a row that lock a purpose, and for how long. */
export const ATTEMPT_LIMIT = 5;
export const ATTEMPT_LOCK_MS = 300_000;

/** Locks that run down while the app runs: on a clock that nobody can set. */
const countdowns = new Map<string, { mulai: number; sisaAwal: number }>();

interface Attempts {
  gagal: number;
  sisaMs: number;
}

/** What the database couldn't store: on a full disk, too, so many wrong tries lock. */
const unstored = new Map<string, Attempts>();

export function attemptLockKey(purpose: string): string {
  return `rem_percobaan:${purpose}`;
}

export function attemptLockMessage(ms: number): string {
  const minutes = Math.max(1, Math.ceil(ms / 60_000));
  return `Terlalu banyak percobaan yang salah. Coba lagi dalam ${minutes} menit.`;
}

/**
 * The one way to check a secret: a locked purpose is refused before anything is compared, a wrong
 * secret counts, a right one clears the count. Returns what to show, or null when it was right.
 */
export async function checkSecretWithLimit(
  purpose: string,
  compare: () => Promise<boolean>,
  wrong: string | (() => string | Promise<string>),
): Promise<string | null> {
  const locked = await remainingLockMs(purpose);
  if (locked > 0) return attemptLockMessage(locked);
  const [isRight, wrongTries] = await Promise.all([compare(), readSetting(attemptLockKey(purpose))]);
  if (isRight) {
    if (wrongTries !== null || unstored.has(purpose)) await clearAttempts(purpose);
    return null;
  }
  const text = typeof wrong === 'string' ? wrong : await wrong();
  return failedAttemptMessage(purpose, text);
}

export async function refuseWhileLocked(purpose: string): Promise<void> {
  const locked = await remainingLockMs(purpose);
  if (locked > 0) throw new Error(attemptLockMessage(locked));
}

/** Counts a wrong try and says what to show: the lock that it started, else the given text. */
export async function failedAttemptMessage(purpose: string, text: string): Promise<string> {
  const started = await registerFailedAttempt(purpose);
  return started > 0 ? attemptLockMessage(started) : text;
}

export async function readAttemptLock(purpose: string): Promise<Attempts> {
  const latest = unstored.get(purpose);
  if (latest) return latest;
  const record = parseObject(await readSetting(attemptLockKey(purpose))) ?? {};
  const count = typeof record.gagal === 'number' ? record.gagal : 0;
  if (record.sisaMs === undefined && typeof record.sampai === 'number') {
    // The older form held the end of the lock on the wall clock.
    const sisaMs = capped(record.sampai - Date.now());
    return { gagal: sisaMs > 0 ? 0 : count, sisaMs };
  }
  return { gagal: count, sisaMs: capped(Number(record.sisaMs) || 0) };
}

export async function remainingLockMs(purpose: string): Promise<number> {
  const { sisaMs } = await readAttemptLock(purpose);
  if (sisaMs === 0) {
    countdowns.delete(purpose);
    return 0;
  }
  const now = jamMonoton();
  const countdown = countdowns.get(purpose);
  if (!countdown) {
    countdowns.set(purpose, { mulai: now, sisaAwal: sisaMs });
    return sisaMs;
  }
  const left = Math.max(0, countdown.sisaAwal - (now - countdown.mulai));
  await keep(purpose, { gagal: 0, sisaMs: left });
  if (left === 0) countdowns.delete(purpose);
  else countdowns.set(purpose, { mulai: now, sisaAwal: left });
  return left;
}

/** The length of the lock that this try started, 0 when none did. */
export async function registerFailedAttempt(purpose: string): Promise<number> {
  const count = (await readAttemptLock(purpose)).gagal + 1;
  if (count < ATTEMPT_LIMIT) {
    await keep(purpose, { gagal: count, sisaMs: 0 });
    return 0;
  }
  await keep(purpose, { gagal: 0, sisaMs: ATTEMPT_LOCK_MS });
  countdowns.set(purpose, { mulai: jamMonoton(), sisaAwal: ATTEMPT_LOCK_MS });
  return ATTEMPT_LOCK_MS;
}

/** Never fails: on a full disk nobody could sign in or unlock who has once mistyped. */
export async function clearAttempts(purpose: string): Promise<void> {
  await keep(purpose, { gagal: 0, sisaMs: 0 }, deleteSettingStatement(attemptLockKey(purpose)));
}

async function keep(
  purpose: string,
  attempts: Attempts,
  change = settingUpsertStatement(attemptLockKey(purpose), JSON.stringify(attempts)),
): Promise<void> {
  await runBatch([change]).then(
    () => unstored.delete(purpose),
    () => unstored.set(purpose, attempts),
  );
}

function capped(ms: number): number {
  return Math.min(ATTEMPT_LOCK_MS, Math.max(0, ms));
}
