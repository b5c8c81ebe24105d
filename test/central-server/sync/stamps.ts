import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import type { Habits } from '#test/central-server/habits';
import type { Row } from './records';
import { spelledRow, spelledTime, timeOf } from './spelling';
import { derived } from './sums';

/** A row as it comes in: some servers write down when that was. */
export function stamped(row: Row, { habits, sync }: Business): Row {
  return habits.stampsRows && row.updated_at ? { ...row, updated_at: sync.records.now() } : row;
}

/** What a tablet has sent, as far as it can be compared with what stands here. */
export function asStamped(sent: Row, stored: Row, { habits }: Business): Row {
  return habits.stampsRows ? { ...sent, updated_at: stored.updated_at } : sent;
}

export function isChangedAfter(stored: Row, sent: Row, { habits }: Business): boolean {
  const time = textOf(stored.updated_at);
  if (!time || !habits.stampsRows) return msOf(time) > msOf(sent.updated_at);
  const changedAt = msOf(stampOf(time, habits)) + (habits.stampsExactly ? 0.456 : 0);
  return changedAt > msOf(sent.updated_at);
}

/** As the tablets get it. */
export function shown({ habits, sync }: Business, table: string, row: Row): Row {
  const whole = spelledRow(derived(sync.records, table, row), habits);
  if (!habits.stampsRows || !row.updated_at) return whole;
  const stamp = spelledTime(stampOf(textOf(row.updated_at), habits), habits);
  return {
    ...whole,
    updated_at: habits.stampsExactly ? stamp.replace(/(\.\d{3})(000)?/, '$1456') : stamp.replace(/\.0+/, ''),
  };
}

/** Also of rows that nobody has changed since the server began to write such times. */
function stampOf(time: string, { stampsExactly }: Habits): string {
  return stampsExactly ? time : `${time.slice(0, 19).replace(' ', 'T')}+00:00`;
}

const msOf = (time: unknown) => timeOf(textOf(time)) || 0;
