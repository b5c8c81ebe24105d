import { derivedId, relatedId } from '@/lib/derived-id';
import { splitNote } from '@/lib/order/bill-notes';
import type { Line } from '@/lib/order/moved-lines';
import { portionId } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import { NO_AMOUNTS } from '@/services/order/bill/totals-columns';
import type { PulledRow } from '@/sync/ground/statement';
import { changeLine, type BillChange, type BillsHere } from './bill-change';
import { GONE_ALONG, isCalledOff, isOffBill, isUnpaid, type BillCopy } from './bill-copy';
import { opened } from './bill-status';
import { FOUND_ELSEWHERE } from './line-reasons';
import type { ToldBill } from './told-bills';

/** Each bill has its own. */
const OF_THE_BILL = {
  server_order_number: null,
  owner_device_id: null,
  batal_disetujui_oleh: null,
  batal_disetujui_pada: null,
  synced_at: null,
  push_alasan: null,
  asal_pusat: 0,
  push_gagal: 0,
  versi_lokal: 0,
};

/**
 * A bill that has ended isn't opened again, since the server may keep it closed. What is due anew after it, because of
 * what became of another bill, stands on one that follows from both: each tablet that finds it writes the same.
 */
export function billAfter(
  ended: PulledRow,
  cause: PulledRow,
  changes: ReadonlyMap<string, BillChange>,
): BillChange {
  const id = derivedId(textOf(ended.id), textOf(cause.id));
  const number = textOf(ended.local_order_number);
  const order = {
    ...opened(ended),
    ...NO_AMOUNTS,
    ...OF_THE_BILL,
    id,
    local_order_number: `${number}-2`,
    notes: splitNote(number),
  };
  const empty = { order, lines: [], modifiers: [], components: [], discounts: [] };
  return changes.get(id) ?? { before: empty, server: null, now: empty };
}

/** The bill with this dish of another one, and with all that belongs to the dish. */
export function withDishOf(
  from: BillCopy,
  line: PulledRow,
  bill: BillCopy,
  /** All rows that the dish stands in, or more. */
  known: readonly Line[],
): BillCopy {
  const order_id = bill.order.id;
  const id = portionId(line, known, textOf(order_id));
  const fresh = { synced_at: null, versi_lokal: 0 };
  const own = (row: PulledRow) => ({
    ...row,
    ...fresh,
    id: derivedId(textOf(row.id), id),
    order_item_id: id,
  });
  const ofLine = (rows: readonly PulledRow[]) =>
    rows.filter(({ order_item_id }) => order_item_id === line.id).map(own);
  return {
    ...bill,
    lines: [...bill.lines, { ...line, ...fresh, id, order_id }],
    modifiers: [...bill.modifiers, ...ofLine(from.modifiers)],
    components: [...bill.components, ...ofLine(from.components)],
    discounts: [...bill.discounts, ...ofLine(from.discounts).map((row) => ({ ...row, order_id }))],
  };
}

/**
 * A bill that was opened again here, and that the server keeps closed all the same: it would never take what is due on it.
 * All of that goes to the next one, with what was given on it.
 */
export function leaveClosedBills(
  changes: Map<string, BillChange>,
  { local, told, portions }: BillsHere,
): void {
  for (const [id, change] of changes) {
    if (!isKeptClosed(change, told.get(id))) continue;
    const { now } = change;
    const due = now.lines
      .filter((line) => !isCalledOff(line))
      .toSorted((one, other) => (textOf(one.id) < textOf(other.id) ? -1 : 1));
    const [first] = due;
    if (!first) continue;
    // What is due on it at another time, once more, gets a bill of its own.
    const next = billAfter(now.order, first, changes);
    const known = [...portions.map(({ line }) => line), ...now.lines];
    const bill = due.reduce<BillCopy>((taking, line) => withDishOf(now, line, taking, known), next.now);
    const order_id = bill.order.id;
    const given = now.discounts.filter(isOffBill).map((row) => ({
      ...row,
      id: relatedId(textOf(row.id), textOf(order_id)),
      order_id,
      synced_at: null,
    }));
    const goneAlong = Object.fromEntries(GONE_ALONG.map((column) => [column, now.order[column]]));
    const order = { ...bill.order, ...goneAlong };
    const discounts = [...bill.discounts, ...given];
    changes.set(textOf(order_id), { ...next, now: { ...bill, order, discounts } });
    changes.set(id, { ...change, now: { ...now, discounts: [] } });
    for (const line of due) changeLine({ line, order: now.order }, FOUND_ELSEWHERE, changes, local);
  }
}

/** It was sent as an open one since the server had said that it is over, and still is. */
const isKeptClosed = ({ before, server, now }: BillChange, told: ToldBill | undefined) =>
  isUnpaid(now.order) &&
  isUnpaid(before.order) &&
  before.order.is_dirty !== 1 &&
  told?.isi.status === 'cancelled' &&
  server?.order.status === 'cancelled';
