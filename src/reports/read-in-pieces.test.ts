/*
 * Runs readInPieces over a year against a fake clock, with a made-up cost per question and per
 * hour of data. The hours read must add up to the whole year, in few enough pieces, none of which
 * takes much too long.
 */
import { expect, test, vi } from 'vitest';
import { openTestDatabase } from '#test/database';
import { readInPieces } from './read-in-pieces';

const HOUR_MS = 3_600_000;

test.each([
  ['on a slow tablet that needs long for any question, no piece is shorter than it has to be', 12, 0.01, 30],
  ['on a busy day, nobody waits long for a piece', 1, 2, 3000],
])('%s', async (_, atLeast, perHour, mostPieces) => {
  await openTestDatabase();
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  const pieces: [number, number][] = [];
  const read = readInPieces({ from: '2026-01-01', to: '2026-12-31' }, async (_read, from, before) => {
    const hours = (Date.parse(before) - Date.parse(from)) / HOUR_MS;
    const taken = atLeast + perHour * hours;
    // Moving the clock inside the read makes readInPieces measure exactly this cost, without any
    // real waiting.
    now += taken;
    pieces.push([hours, taken]);
    return [hours];
  });
  const hours = await read.finally(() => clock.mockRestore());
  expect(hours.reduce((sum, one) => sum + one)).toBe(365 * 24);
  expect(pieces.length).toBeLessThan(mostPieces);
  // The first one shows how busy it is.
  expect(Math.max(...pieces.slice(2).map(([, taken]) => taken))).toBeLessThan(atLeast + 12);
});
