import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { derivedId } from '@/lib/derived-id';
import { toServerTime } from '@/lib/server-clock';
import type { StoredBill, StoredLine } from '@/services/order/ground/stored-bill';

export interface LineCopy {
  id: string;
  orderId: string;
  quantity: number;
  subtotal: number;
  /** This copy's share of the portions that are made, where the line is divided. */
  made: { dibuat: number; diantar: number } | null;
}

/** What goes with the copies of an order's lines. */
export type LineBelongings = Pick<StoredBill, 'modifiers' | 'components' | 'discounts'>;

/** A line with its options, contents and discounts. */
export interface WholeLine {
  line: StoredLine;
  modifiers: Tables['order_item_modifiers'][];
  components: Tables['order_item_components'][];
  discounts: Tables['order_discounts'][];
}

/** A line's copy in the same or another order. One with a discount is never divided, so that goes along whole. */
export function copyLine(
  line: StoredLine,
  belongings: LineBelongings,
  copy: LineCopy,
  now: string,
): WholeLine {
  const fresh = { synced_at: null, versi_lokal: 0 };
  const own = <Row extends { id: string }>(row: Row) => ({
    ...row,
    ...fresh,
    id: derivedId(row.id, copy.id),
    order_item_id: copy.id,
  });
  const discounts = belongings.discounts.filter((row) => row.order_item_id === line.id);
  return {
    line: {
      ...line,
      ...fresh,
      id: copy.id,
      order_id: copy.orderId,
      quantity: copy.quantity,
      subtotal: copy.subtotal,
      cancelled: 0,
      cancel_reason: null,
      ...(copy.made ? kitchenState(line, copy.quantity, copy.made, now) : {}),
    },
    modifiers: (belongings.modifiers.get(line.id) ?? []).map(own),
    components: (belongings.components.get(line.id) ?? []).map(own),
    discounts: discounts.map((row) => ({ ...own(row), order_id: copy.orderId })),
  };
}

export function insertLineStatements({
  line,
  modifiers,
  components,
  discounts,
}: WholeLine): BatchStatement[] {
  return [
    insertRow('order_items', line),
    ...modifiers.map((row) => insertRow('order_item_modifiers', row)),
    ...components.map((row) => insertRow('order_item_components', row)),
    ...discounts.map((row) => insertRow('order_discounts', row)),
  ];
}

/** What a bill holds once the lines are there. */
export function withLines<Bill extends Pick<StoredBill, 'lines'> & LineBelongings>(
  bill: Bill,
  added: readonly WholeLine[],
): Bill {
  return {
    ...bill,
    lines: [...bill.lines, ...added.map(({ line }) => line)],
    modifiers: new Map([...bill.modifiers, ...added.map((one) => [one.line.id, one.modifiers] as const)]),
    components: new Map([...bill.components, ...added.map((one) => [one.line.id, one.components] as const)]),
    discounts: [...bill.discounts, ...added.flatMap((one) => one.discounts)],
  };
}

/** The whole line's copy takes all that the kitchen has printed, also what must still be called off there. */
export function moveKitchenMarksStatement(lineId: string, copy: StoredLine): BatchStatement {
  return {
    statement: 'UPDATE kot_tercetak SET order_item_id = ?, order_id = ? WHERE order_item_id = ?',
    values: [copy.id, copy.order_id, lineId],
  };
}

/**
 * What the kitchen has printed of a divided line counts as printed of the part that moves, up to its quantity, and
 * the rest of what stays: so that both together still owe just what the line did.
 */
export function splitKitchenMarksStatements(
  lineId: string,
  moved: StoredLine,
  left: StoredLine,
): BatchStatement[] {
  const share = ({ id, order_id }: StoredLine, of: (printed: string) => string) => ({
    statement: `INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda, dikirim, kiriman, dari_luar,
        updated_at)
      SELECT ?, tujuan, ?, nama, ${of('qty')}, tanda,
        CASE WHEN dikirim IS NOT NULL THEN (SELECT json_group_array(
          json_array(${of("json_extract(value, '$[0]')")}, json_extract(value, '$[1]'))) FROM json_each(dikirim)) END,
        kiriman, dari_luar, updated_at
      FROM kot_tercetak WHERE order_item_id = ?`,
    values: [id, order_id, moved.quantity, moved.quantity, lineId],
  });
  return [
    share(moved, (printed) => `MIN(${printed}, ?)`),
    share(left, (printed) => `MAX(${printed} - ?, 0)`),
    { statement: 'DELETE FROM kot_tercetak WHERE order_item_id = ?', values: [lineId] },
  ];
}

function kitchenState(
  { status, ready_at }: Tables['order_items'],
  quantity: number,
  { dibuat, diantar }: { dibuat: number; diantar: number },
  now: string,
): Partial<Tables['order_items']> {
  const reached = diantar >= quantity ? 'served' : dibuat >= quantity ? 'ready' : status;
  return {
    jumlah_dibuat: dibuat,
    jumlah_diantar: diantar,
    status: reached,
    ready_at: reached === status ? ready_at : ready_at || toServerTime(now),
  };
}
