import { ALREADY_MOVED } from '@/lib/order/move-reasons';
import type { Tables } from '@/db/rows';
import { textOf } from '@/lib/parse-object';
import type { readStates } from '@/services/order/bill/change-order';
import { NO_AMOUNTS } from '@/services/order/bill/totals-columns';
import type { PulledRow } from '@/sync/ground/statement';
import { isCalledOff, isUnpaid, type BillCopy } from './bill-copy';
import type { Receivers } from './endings';
import { isMoved, isTwinBill } from './line-reasons';
import type { Portion } from './portions';
import type { ToldBill } from './told-bills';

export interface BillsHere {
  local: Map<string, BillCopy>;
  told: Map<string, ToldBill>;
  portions: Portion[];
  /** What the server's payment of a bill had, where it refuses the one from here. */
  paidElsewhere: readonly Portion[];
  outlets: Map<unknown, Tables['outlets']>;
  /** Whose drawer a shift's money lies in. */
  drawers: ReadonlyMap<unknown, string>;
  /** Paid in several ways, one of them QRIS. */
  byQris: ReadonlySet<unknown>;
  /** What has gone back here of money from the phones of a bill's guests. */
  returned: ReadonlyMap<unknown, number>;
  released: ReadonlySet<string>;
  receivers: Receivers;
  /** What was taken off the bills that hold these portions, as a whole. */
  discounted: ReadonlyMap<unknown, number>;
  obstacles: Awaited<ReturnType<typeof readStates>>;
}

/** A bill on its way from what it was here to what it is now. */
export interface BillChange {
  before: BillCopy;
  /** The server's copy; none for a bill that only loses what stands elsewhere. */
  server: BillCopy | null;
  now: BillCopy;
}

export const unchanged = (bill: BillCopy | undefined): BillChange | undefined =>
  bill && { before: bill, server: null, now: bill };

export function changeLine(
  { line, order }: Portion,
  changed: PulledRow,
  changes: Map<string, BillChange>,
  local: BillsHere['local'],
  /** Whether the bill is over once nothing is left on it. */
  mayEnd = true,
): void {
  const id = textOf(order.id);
  const change = changes.get(id) ?? unchanged(local.get(id));
  if (!change) return;
  const lines = change.now.lines.map((one) => (one.id === line.id ? { ...one, ...changed } : one));
  const isEmpty = lines.every(isCalledOff);
  const stood = new Set(change.before.lines.filter((one) => !isCalledOff(one)).map((one) => one.id));
  const haveMoved = lines.every((one) => isMoved(one) || !stood.has(one.id));
  const { status, void_reason } = change.now.order;
  const ended =
    isEmpty && mayEnd && isUnpaid(change.now.order)
      ? {
          status: 'cancelled',
          void_reason: textOf(changed.cancel_reason) || ALREADY_MOVED,
          ...(haveMoved ? NO_AMOUNTS : {}),
        }
      : !isEmpty && isTwinBill(change.now.order)
        ? { status: 'open', void_reason: null }
        : { status, void_reason };
  changes.set(id, { ...change, now: { ...change.now, order: { ...change.now.order, ...ended }, lines } });
}
