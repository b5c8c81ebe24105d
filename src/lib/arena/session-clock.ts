import type { ArenaSession } from './records';

/** Between two looks at the server, these go on by the tablet's clock, kept in step with the server's. */

const MINUTE_MS = 60_000;

/** A paused game stands still. */
export function arenaEffectiveNow({ dijeda, jeda_mulai }: ArenaSession, now: number): number {
  return dijeda && jeda_mulai ? Math.min(now, Date.parse(jeda_mulai)) : now;
}

/** Rounded down; below 0 after the end. */
export function packageMinutesLeft(session: ArenaSession, now: number): number {
  return Math.floor((packageEnd(session) - now) / MINUTE_MS);
}

export function packageTimeState(
  session: ArenaSession,
  now: number,
  warningMinutes: number,
): 'aman' | 'hampir' | 'lewat' {
  if (session.cara !== 'paket') return 'aman';
  const left = packageEnd(session) - now;
  if (left < 0) return 'lewat';
  return warningMinutes > 0 && left <= warningMinutes * MINUTE_MS ? 'hampir' : 'aman';
}

export function overtimeSeconds(session: ArenaSession, now: number): number {
  return Math.max(0, Math.floor((now - packageEnd(session)) / 1000));
}

export function overtimeCost(session: ArenaSession, now: number): number {
  return overtimeSeconds(session, now) * (session.lewat_per_detik ?? 0);
}

/** Never less than the server has last said: only the last stretch of the rent grows on. */
export function arenaRentalCost(
  session: ArenaSession,
  now: number,
  ratePerHour: number,
  minimumMinutes: number,
): number {
  const { rincian: rent } = session;
  if (!rent) return session.biaya_sewa;
  if (session.cara === 'paket') return rent.per_menit;
  const elapsed = Math.max(
    0,
    Math.floor((arenaEffectiveNow(session, now) - Date.parse(session.mulai)) / 1000),
  );
  const last = rent.bagian.at(-1);
  const rate = last?.per_jam ?? ratePerHour;
  const closed = rent.per_menit - (last?.biaya ?? 0);
  const billedSeconds = rent.detik_tagih ?? 0;
  const isBySecond = billedSeconds > 0;
  const extra = isBySecond
    ? Math.max(elapsed, minimumMinutes * 60) - billedSeconds
    : Math.max(Math.floor(elapsed / 60), minimumMinutes) - rent.menit_tagih;
  if (extra <= 0) return rent.per_menit;
  const length = (isBySecond ? last?.detik : last?.menit) ?? 0;
  const grown = roundedDivision(rate * (length + extra), isBySecond ? 3600 : 60);
  return Math.max(rent.per_menit, closed + grown);
}

/** Halves go up. */
export function roundedDivision(a: number, b: number): number {
  return Math.floor((2 * a + b) / (2 * b));
}

function packageEnd({ mulai, paket_menit = 0 }: ArenaSession): number {
  return Date.parse(mulai) + paket_menit * MINUTE_MS;
}
