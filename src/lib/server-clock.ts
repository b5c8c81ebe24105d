import { parseObject } from '@/lib/parse-object';
import type { ServerTime } from '@/lib/server-time';
import { nowIso, parseStoredTime } from '@/lib/time';

/** How far the central server's clock is ahead of this tablet's, and when that was seen, by this tablet's own. */
export interface ClockLead {
  ms: number;
  seenAt: number;
}

/** What tablets may differ by without anybody's work being lost. */
const TOLERATED_MS = 2000;
const NO_LEAD: ClockLead = { ms: 0, seenAt: 0 };

export const CLOCK_LEAD_KEY = 'jam_pusat';
let lead = NO_LEAD;
/** Since the app was started. What was known before may be of a clock that has been set right since. */
let hasHeard = false;

/**
 * For what tablets compare with each other: the order of two moments counts there, and each of them may have been
 * noted by a clock that is wrong. What people read, and the day that it belongs to, goes by the tablet's own.
 */
export function serverNowIso(): string {
  return toServerTime(nowIso());
}

/** The same for a moment that this tablet's clock has told. */
export function toServerTime(time: string): string {
  return shifted(time, leadNow());
}

/** What this tablet's clock showed when that was noted: for people, who compare it with what the clock shows now. */
export function toOwnTime(time: string): string {
  return shifted(time, -leadNow());
}

function leadNow(): number {
  // Somebody has set the clock back since: as far as this tablet knows, it is right now.
  return Date.now() < lead.seenAt ? 0 : lead.ms;
}

function shifted(time: string, ms: number): string {
  if (ms === 0) return time;
  const at = parseStoredTime(time).getTime();
  return Number.isNaN(at) ? time : new Date(at + ms).toISOString();
}

/** The moment as the server has it, null where it hasn't told since the app was started or the clock set back. */
export function heardServerTime(): Date | null {
  const now = Date.now();
  return hasHeard && now >= lead.seenAt ? new Date(now + lead.ms) : null;
}

/** As it was stored: the tablet may have started without a network. */
export function recallClockLead(stored: string | null | undefined): void {
  const { ms, seenAt } = { ...NO_LEAD, ...parseObject(stored) };
  lead = { ms: Number(ms) || 0, seenAt: Number(seenAt) || 0 };
}

/**
 * Learns from an answer that began at this moment, so long after it was asked for. The server writes its time as it
 * likes: what can't be understood says nothing. Returns what to store, null where that stays as it is.
 */
export function learnClockLead(told: ServerTime | null, seenAt: number, tookMs: number): string | null {
  // Without its zone, it may be hours away.
  if (!told?.hasZone) return null;
  hasHeard = true;
  const atMost = told.time.getTime() - seenAt + tookMs;
  const middle = atMost - tookMs / 2;
  const hadNone = lead.ms === 0;
  // As long as it fits, what was known before stands, and else the tablet's own clock: a slow answer says less.
  const fits = (ms: number) => Math.abs(middle - ms) <= tookMs / 2 + TOLERATED_MS;
  lead = { ms: [lead.ms, 0].find(fits) ?? Math.round(middle), seenAt };
  return hadNone && lead.ms === 0 ? null : JSON.stringify(lead);
}
