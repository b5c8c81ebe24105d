/*
 * Checks how the tablet learns the server's lead from an answer, shifts times by it, and stores
 * and recalls it. The lead is module state, so it is cleared around each test, and fake timers fix
 * the tablet's clock at NOW.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toOwnTime, learnClockLead, recallClockLead, serverNowIso } from './server-clock';
import { readServerTime } from './server-time';

const NOW = Date.parse('2026-03-02T10:00:00Z');

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  recallClockLead(null);
});
afterEach(() => {
  vi.useRealTimers();
  recallClockLead(null);
});

// The server's time is taken to be from the middle of the wait: 09:10:00 after 400 ms gives
// 09:10:00.200. A lead of zero stays if it is within half the wait plus two seconds: 09:59:53
// after 8000 ms is 3 s off, and 6 s are allowed.
test.each([
  { text: '2026-03-02T09:10:00.000Z', tookMs: 400, taken: '2026-03-02T09:10:00.200Z' },
  { text: '2026-03-02T16:50:00+07:00', tookMs: 0, taken: '2026-03-02T09:50:00.000Z' },
  { text: '2026-03-02 16:50:00.000000+07', tookMs: 0, taken: '2026-03-02T09:50:00.000Z' },
  { text: '2026-03-02T09:10:00.000Z', tookMs: 30_000, taken: '2026-03-02T09:10:15.000Z' },
  // The difference may lie in the way of the answer.
  { text: '2026-03-02T09:59:53.000Z', tookMs: 8000, taken: '2026-03-02T10:00:00.000Z' },
  { text: '2026-03-02T09:59:58.500Z', tookMs: 0, taken: '2026-03-02T10:00:00.000Z' },
  // Whose clock that is, or when, can't be said.
  { text: '2026-03-02 17:00:00', tookMs: 0, taken: '2026-03-02T10:00:00.000Z' },
  { text: '2026-03-02T09:10:00.000Z~4~halaman', tookMs: 0, taken: '2026-03-02T10:00:00.000Z' },
  { text: '418822', tookMs: 0, taken: '2026-03-02T10:00:00.000Z' },
])('a server that says $text after $tookMs ms', ({ text, tookMs, taken }) => {
  learnClockLead(readServerTime(text), NOW, tookMs);
  expect(serverNowIso()).toBe(taken);
});

test('what was learnt holds after a restart without a network, until the clock is set back', () => {
  const stored = learnClockLead(readServerTime('2026-03-02T09:10:00.000Z'), NOW, 0);
  // Forgetting the lead first proves that the next line restores it from the stored text alone.
  recallClockLead(null);
  recallClockLead(stored);
  vi.setSystemTime(NOW + 60_000);
  expect(serverNowIso()).toBe('2026-03-02T09:11:00.000Z');
  // 09:11 is earlier than the moment the lead was seen, so no lead applies and the tablet's own
  // time comes out.
  vi.setSystemTime(NOW - 49 * 60_000);
  expect(serverNowIso()).toBe('2026-03-02T09:11:00.000Z');
});

test('people read the hour that the tablet itself showed', () => {
  learnClockLead(readServerTime('2026-03-02T09:50:00.000Z'), NOW, 0);
  expect(toOwnTime(serverNowIso())).toBe('2026-03-02T10:00:00.000Z');
  expect(toOwnTime('2026-03-02 08:00:00')).toBe('2026-03-02T08:10:00.000Z');
});

test('a tablet whose clock is right again says so once, and then has nothing more to store', () => {
  learnClockLead(readServerTime('2026-03-02T09:10:00.000Z'), NOW, 0);
  vi.setSystemTime(NOW - 50 * 60_000);
  // The first answer replaces a lead of minus 50 minutes with zero, which must be stored; the
  // second finds zero already there.
  const answers = [0, 1].map(() => learnClockLead(readServerTime('2026-03-02T09:10:00.000Z'), Date.now(), 0));
  expect(answers).toEqual([JSON.stringify({ ms: 0, seenAt: Date.now() }), null]);
});
