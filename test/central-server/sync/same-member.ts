import type { PushRecord, Verdict } from './push';
import type { Row } from './records';
import type { SyncState } from './state';

const NAMED_IN = {
  orders: 'loyalty_member_id',
  loyalty_point_logs: 'member_id',
  loyalty_birthday_claims: 'member_id',
  receivables: 'member_id',
  customers: 'member_id',
} as const;

/** Two tablets may have met the same person before they heard of each other: the phone number tells. */
export function joinMember(sent: Row, { records, sameMembers }: SyncState): Verdict | undefined {
  const known = records
    .rows('loyalty_members')
    .find(
      ({ id, outlet_id, phone }) => id !== sent.id && outlet_id === sent.outlet_id && phone === sent.phone,
    );
  if (!known || records.find('loyalty_members', sent.id)) return undefined;
  sameMembers.set(sent.id, known.id);
  for (const [table, column] of Object.entries(NAMED_IN)) {
    for (const row of records.rows(table)) {
      if (row[column] === sent.id) records.change(table, row.id, { [column]: known.id });
    }
  }
  // The tablet learns the id by which everybody knows the member.
  records.change('loyalty_members', known.id, {});
  return { status: 'ok' };
}

/** What still names the other id. */
export function withKnownMember({ table, data }: PushRecord, { sameMembers }: SyncState): PushRecord {
  const column = table in NAMED_IN ? NAMED_IN[table as keyof typeof NAMED_IN] : undefined;
  const known = column && sameMembers.get(data[column]);
  return { table, data: known ? { ...data, [column]: known } : data };
}
