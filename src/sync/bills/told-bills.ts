import type { BatchStatement, Query } from '@/db/database';
import { upsertQuietly } from '@/db/statements';
import { parseObject, textOf } from '@/lib/parse-object';
import { afterJoining, withBefore, type OwnChange, type OwnChanges } from '@/sync/ground/own-changes';
import type { Fact } from '@/sync/ground/server-values';
import type { PulledRow } from '@/sync/ground/statement';
import { givenIn, isSameFact, type BillFacts } from './bill-copy';

/**
 * What the server was last known to say of a bill. It is kept until the bill is paid: whoever joins its copies asks who
 * has called it off, and how often a dish was lacking.
 */
export interface ToldBill {
  isi: BillFacts;
  ubahan: OwnChanges<Fact>;
}

/**
 * Whoever changes the bill elsewhere so soon after the server has taken a change from here may not have heard of that: a
 * long list takes its time to come in.
 */
export const RUN_MS = 45_000;

export async function readToldBills(
  orderIds: readonly string[],
  read: Query,
): Promise<Map<string, ToldBill>> {
  const rows = await read<{ order_id: string; isi: string; ubahan: string }>(
    'SELECT * FROM nota_pusat WHERE order_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(orderIds)],
  );
  return new Map(
    rows.map(({ order_id, isi, ubahan }) => [
      order_id,
      { isi: parseObject(isi) as BillFacts, ubahan: parseObject(ubahan) as OwnChanges<Fact> },
    ]),
  );
}

export function rememberBillStatement(order_id: string, { isi, ubahan }: ToldBill): BatchStatement {
  const row = { order_id, isi: JSON.stringify(isi), ubahan: JSON.stringify(ubahan) };
  return upsertQuietly('nota_pusat', row, 'order_id');
}

/** Once it is paid, nobody changes it any more. */
export function forgetBillStatement(orderId: string): BatchStatement {
  return { statement: 'DELETE FROM nota_pusat WHERE order_id = ?', values: [orderId] };
}

/** The server has taken what was sent: another tablet may not have heard of it, and send what it had before. */
export function afterSending(told: ToldBill | undefined, sent: BillFacts, now: string): ToldBill {
  const ubahan: Record<string, OwnChange<Fact>> = { ...told?.ubahan };
  for (const [key, value] of Object.entries(sent)) {
    const before = told?.isi[key] ?? null;
    if (!told || isSameFact(key, before, value)) continue;
    ubahan[key] = withBefore(ubahan[key], [before], now);
  }
  return { isi: sent, ubahan };
}

/** The server has what was changed here, though its answer to that was lost. */
export function afterLostAnswer(told: ToldBill, here: BillFacts, there: BillFacts, at: string): ToldBill {
  const arrived = Object.entries(there).filter(([key, value]) => here[key] === value);
  const { ubahan } = afterSending(told, { ...told.isi, ...Object.fromEntries(arrived) }, at);
  return { isi: there, ubahan };
}

/** Both copies are joined; until then, the server had said what stands in `before`. */
export function withDoubts(
  { isi, ubahan }: ToldBill,
  before: BillFacts,
  { here, there, now }: Readonly<Record<'here' | 'there' | 'now', BillFacts>>,
  isOlder: boolean,
): ToldBill {
  const changes = Object.entries(ubahan).map(([key, own]): [string, OwnChange<Fact>] => {
    const [mine = null, theirs = null, told = null] = [here, there, before].map((facts) => facts[key]);
    const isSame = (one: Fact | undefined, other: Fact | undefined) => isSameFact(key, one, other);
    if (isSame(mine, theirs)) return [key, own];
    return [key, afterJoining(own, { mine, theirs, told, isOlder, isSame }, isSame(now[key], mine))];
  });
  return { isi, ubahan: Object.fromEntries(changes) };
}

/** Whoever has ended the bill tells of what is ordered for it since, and two would tell of the same dish. */
export function withoutEnding({ isi, ubahan }: ToldBill): ToldBill {
  const { status: _, ...others } = ubahan;
  return { isi, ubahan: others };
}

/** What has left here, and may have arrived. */
export function withUnanswered(told: ToldBill, sent: BillFacts, now: string): ToldBill {
  const ubahan: Record<string, OwnChange<Fact>> = { ...told.ubahan };
  for (const [key, value] of Object.entries(sent)) {
    const known = [told.isi[key], ...(ubahan[key]?.sebelum ?? [])];
    if (known.some((one) => isSameFact(key, one, value))) continue;
    ubahan[key] = { ...withBefore(ubahan[key], [value], now), ragu: false };
  }
  return { ...told, ubahan };
}

/** What staff had given before it was changed here, where whoever sent this copy can't have heard of that yet. */
export function givenBefore(told: ToldBill | undefined, { updated_at }: PulledRow): PulledRow[][] {
  const own = told?.ubahan.diskon;
  const isUnaware = own && Date.parse(textOf(updated_at)) - Date.parse(own.pada) < RUN_MS;
  return isUnaware ? own.sebelum.map(givenIn) : [];
}
