import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import type { Row } from './records';
import { derived } from './sums';

/** A row as it comes in: some servers write down when that was. */
export function stamped(row: Row, { habits, sync }: Business): Row {
  return habits.stampsRows && row.updated_at ? { ...row, updated_at: sync.records.now() } : row;
}

/** What a tablet has sent, as far as it can be compared with what stands here. */
export function asStamped(sent: Row, stored: Row, { habits }: Business): Row {
  return habits.stampsRows ? { ...sent, updated_at: stored.updated_at } : sent;
}

export function isChangedAfter(stored: Row, sent: Row, business: Business): boolean {
  return timeOf(timeShown(stored, business)) > timeOf(sent.updated_at);
}

/** As the tablets get it. */
export function shown(business: Business, table: string, row: Row): Row {
  const whole = derived(business.sync.records, table, row);
  return business.habits.stampsRows && row.updated_at
    ? { ...whole, updated_at: timeShown(row, business) }
    : whole;
}

function timeShown({ updated_at }: Row, { habits }: Business): unknown {
  return habits.stampsRows ? `${textOf(updated_at).slice(0, 19).replace(' ', 'T')}+00:00` : updated_at;
}

const timeOf = (time: unknown) => Date.parse(textOf(time)) || 0;
