import type { BatchStatement, Query } from '@/db/database';
import { upsertQuietly } from '@/db/statements';
import { parseObject } from '@/lib/parse-object';
import type { Fact } from '@/sync/ground/server-values';
import type { BillFacts } from './bill-copy';

/** What this tablet has changed, as it had been before, and when the server took the change. */
export type OwnChanges = Readonly<Record<string, { sebelum: readonly Fact[]; pada: string }>>;

/** What the server was last known to say of a bill. */
export interface ToldBill {
  isi: BillFacts;
  ubahan: OwnChanges;
}

/** Two tablets that remember different things would contradict each other without end. */
export const MOST_REPEATS = 3;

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
      { isi: parseObject(isi) as BillFacts, ubahan: parseObject(ubahan) as OwnChanges },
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
  const ubahan: Record<string, OwnChanges[string]> = { ...told?.ubahan };
  for (const [key, value] of Object.entries(sent)) {
    const before = told?.isi[key] ?? null;
    if (!told || before === value) continue;
    ubahan[key] = { sebelum: [...(ubahan[key]?.sebelum ?? []), before], pada: now };
  }
  return { isi: sent, ubahan };
}

/** The server has what was changed here, though its answer to that was lost. */
export function afterLostAnswer(told: ToldBill, here: BillFacts, there: BillFacts, at: string): ToldBill {
  const arrived = Object.entries(there).filter(([key, value]) => here[key] === value);
  const { ubahan } = afterSending(told, { ...told.isi, ...Object.fromEntries(arrived) }, at);
  return { isi: there, ubahan };
}

/** What has left here, and may have arrived. */
export function withUnanswered(told: ToldBill, sent: BillFacts, now: string): ToldBill {
  const ubahan: Record<string, OwnChanges[string]> = { ...told.ubahan };
  for (const [key, value] of Object.entries(sent)) {
    const { sebelum = [] } = ubahan[key] ?? {};
    if (value === (told.isi[key] ?? null) || sebelum.includes(value)) continue;
    ubahan[key] = { sebelum: [...sebelum, value], pada: now };
  }
  return { ...told, ubahan };
}
