import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { run } from '@/db/database';
import { learnClockLead, recallClockLead } from '@/lib/server-clock';
import { openTestDatabase } from '#test/database';
import { findWrongDate, forgetWrongDate } from './wrong-date';

const SOLD_AT = Date.parse('2026-03-02T10:00:00Z');

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await run(`INSERT INTO orders (id, local_order_number, order_type, status, created_at)
    VALUES ('nota', 'K1-1', 'takeaway', 'paid', '2026-03-02T10:00:00.000Z')`);
  vi.useFakeTimers({ now: SOLD_AT, toFake: ['Date'] });
  // The clock has been set back since the server was last heard.
  recallClockLead(JSON.stringify({ ms: 0, seenAt: Date.parse('2030-01-01') }));
});
afterEach(() => {
  vi.useRealTimers();
  recallClockLead(null);
});

test.each([
  ['2016-01-01T03:00:00Z', true],
  ['2026-03-02T05:00:00Z', true],
  // The time zone may be another one.
  ['2026-03-02T08:00:00Z', false],
  ['2026-03-09T08:00:00Z', false],
])(
  'without the server, a tablet that says %s beside a later sale is told of once: %s',
  async (now, isWrong) => {
    vi.setSystemTime(now);
    const found = await findWrongDate();
    expect(found !== null).toBe(isWrong);
    if (!found) return;
    await forgetWrongDate(found);
    expect(await findWrongDate()).toBeNull();
  },
);

test.each([
  [-30 * 24, true],
  [4, true],
  [2, false],
])(
  'once the server has said that it is %i hours from here, that alone counts: %s',
  async (hours, isWrong) => {
    const now = Date.parse('2016-01-01T03:00:00Z');
    vi.setSystemTime(now);
    learnClockLead({ time: new Date(now + hours * 3_600_000), hasZone: true }, now, 0);
    const found = await findWrongDate();
    expect(found !== null).toBe(isWrong);
    if (found) await forgetWrongDate(found);
    expect((await findWrongDate()) !== null).toBe(isWrong);
  },
);
