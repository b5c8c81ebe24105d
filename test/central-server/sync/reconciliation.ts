import type { Business, ServerDevice } from '#test/central-server/business';
import { isOrderChild } from './orders';
import type { PushRecord, Result } from './push';
import type { Row } from './records';

/** What the server goes on refusing of a tablet. */
export interface Refusal {
  table: string;
  id: string;
  device: ServerDevice;
  /** What it came with last. */
  records: readonly PushRecord[];
  /** As if these had come just now. */
  takeIn: (records: PushRecord[]) => Result[];
  version: number;
  times: number;
}

const SETTLED_BY_HAND: readonly string[] = [
  'orders',
  'refunds',
  'cash_mutations',
  'expenses',
  'receivable_payments',
  'supplier_payments',
];
/** The code of a decision by which the server's copy counts. */
export const TURNED_DOWN = 'versi_pusat';
/** Tablets stop trying then. */
const MOST_TRIES = 3;

export function noteRefusals(
  records: readonly PushRecord[],
  results: readonly Result[],
  { sync }: Business,
  device: ServerDevice,
  takeIn: Refusal['takeIn'],
): void {
  for (const [index, { table, id, status, kode }] of results.entries()) {
    if (!SETTLED_BY_HAND.includes(table)) continue;
    const key = `${device.id}:${table}:${id}`;
    const times = (sync.refusals.get(key)?.times ?? 0) + (kode === 'uang_ganda' ? MOST_TRIES : 1);
    const version = Number(records[index]!.data.versi_lokal ?? 0);
    if (status === 'ok') sync.refusals.delete(key);
    else if (kode !== 'basi') sync.refusals.set(key, { table, id, device, records, takeIn, version, times });
  }
}

/** Those that wait for the owner. */
export function heldRefusals({ sync }: Business): Refusal[] {
  return [...sync.refusals.values()].filter(({ times }) => times >= MOST_TRIES);
}

/**
 * The owner takes in by hand what the server can take at all. Where it can't, the copy here counts, and comes to the
 * tablets once more. Returns whether it was taken in.
 */
export function settleByHand({ sync }: Business, refusal: Refusal): boolean {
  const { table, id, takeIn } = refusal;
  const { overrule } = sync;
  delete sync.overrule;
  const results = takeIn(wholeOf(refusal));
  if (overrule) sync.overrule = overrule;
  const isTaken = results.find((result) => result.table === table)?.status === 'ok';
  if (!isTaken) {
    sync.records.change(table, id, {});
    for (const { data } of sync.records.under('order_items', id)) {
      sync.records.change('order_items', data.id, {});
    }
    // A tablet that has called the order off has forgotten who owes it.
    for (const debt of sync.records.rows('receivables').filter(({ order_id }) => order_id === id)) {
      sync.records.change('receivables', debt.id, {});
    }
  }
  noteDecision(sync, refusal, isTaken ? 'diterima' : TURNED_DOWN);
  return isTaken;
}

/** Guests have really paid twice, for two meals: the owner makes a sale of its own out of the refused payment. */
export function takeInAsOwnSale({ sync }: Business, refusal: Refusal): string {
  const { records } = sync;
  const sent = wholeOf(refusal).filter(({ table }) => table === 'orders' || isOrderChild(table));
  const ids = new Map(sent.map(({ data }) => [data.id, records.newId()]));
  for (const { table, data } of sent) {
    const renamed = Object.entries(data).map(([column, value]) => [column, ids.get(value) ?? value]);
    records.store(table, Object.fromEntries(renamed) as Row);
  }
  const sale = ids.get(refusal.id)!;
  records.change('orders', sale, { local_order_number: `P-${sale.slice(0, 6)}`, updated_at: records.now() });
  records.change('orders', refusal.id, {});
  noteDecision(sync, refusal, 'diterima');
  return sale;
}

/** An order with what belongs to it. */
function wholeOf({ table, id, records }: Refusal): PushRecord[] {
  const isPart = (owner: unknown) => owner === id;
  const lines = records.filter(({ data }) => isPart(data.order_id)).map(({ data }) => data.id);
  return records.filter(
    ({ table: of, data }) =>
      (of === table && isPart(data.id)) ||
      (table === 'orders' && (isPart(data.order_id) || lines.includes(data.order_item_id))),
  );
}

function noteDecision(sync: Business['sync'], { table, id, device, version }: Refusal, kode: string): void {
  sync.refusals.delete(`${device.id}:${table}:${id}`);
  sync.settledByOwner.push({
    tabel: table,
    baris_id: id,
    versi_diputuskan: version,
    kode,
    device: device.id,
    at: sync.records.now(),
  });
}
