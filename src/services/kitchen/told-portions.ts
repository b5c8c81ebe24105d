import { subtractQty } from '@/lib/money/quantity';
import type { PrintedRecord } from './kitchen-diff';

/** A line that has portions of a dish now. */
export interface PaperPlace {
  id: string;
  orderId: string;
  portions: number;
}

/**
 * What a destination was told of a dish goes along with its portions: `held` by the lines that have them now, as far as
 * there is room, and `left` on those where they stood.
 */
export function followPortions(
  records: readonly PrintedRecord[],
  places: readonly PaperPlace[],
): { held: Map<string, PrintedRecord>; left: PrintedRecord[] } {
  const held = new Map<string, PrintedRecord>();
  const room = new Map(places.map(({ id, portions }) => [id, portions]));
  for (const record of records) {
    const portions = room.get(record.order_item_id);
    if (portions !== undefined) held.set(record.order_item_id, atMost(record, portions));
  }
  const left = records.map((record) => {
    let more = moreThan(record, room.get(record.order_item_id) ?? 0);
    for (const { id, orderId, portions } of places) {
      const there = held.get(id);
      const free = subtractQty(portions, there ? toldPortions(there) : 0);
      if (free <= 0 || toldPortions(more) <= 0) continue;
      const moved = { ...atMost(more, free), order_item_id: id, order_id: orderId };
      held.set(id, there ? joined(there, moved) : moved);
      more = moreThan(more, free);
    }
    return more;
  });
  return { held, left: left.filter((record) => toldPortions(record) > 0) };
}

/** What the destination knows once it has read everything that was sent there. */
export function toldPortions(record: PrintedRecord): number {
  return toldSince(record).at(-1)?.[0] ?? record.qty;
}

/** What went to a printer without an answer since the record was last sure, in this order. */
export function toldSince(record: PrintedRecord | undefined): [qty: number, mark: string][] {
  return record?.dikirim ? (JSON.parse(record.dikirim) as [number, string][]) : [];
}

export const withMorePortions = (record: PrintedRecord, quantity: number) =>
  eachTime(record, (qty) => Math.max(0, subtractQty(qty, -quantity)));

export const atMost = (record: PrintedRecord, portions: number) =>
  eachTime(record, (qty) => Math.min(qty, portions));

export const moreThan = (record: PrintedRecord, portions: number) => withMorePortions(record, -portions);

/** What these records tell of a dish as one, or so many portions of it; none where that is nothing. */
export function together(records: readonly PrintedRecord[], portions = Infinity): PrintedRecord[] {
  const told = records.filter((record) => toldPortions(record) > 0);
  if (told.length === 0 || portions <= 0) return [];
  return [atMost(told.reduce(joined), portions)];
}

/** Paper that may be out or not is shared like what has printed. */
function eachTime(record: PrintedRecord, share: (qty: number) => number): PrintedRecord {
  const sent = toldSince(record).map(([qty, mark]) => [share(qty), mark]);
  return {
    ...record,
    qty: share(record.qty),
    dikirim: sent.length > 0 ? JSON.stringify(sent) : null,
  };
}

function joined(one: PrintedRecord, other: PrintedRecord): PrintedRecord {
  const [older, newer] = toldSince(one).length > toldSince(other).length ? [other, one] : [one, other];
  return withMorePortions(newer, toldPortions(older));
}
