import type { Query } from '@/db/database';
import { familySql, inFamilySql } from '@/db/families';
import type { Tables } from '@/db/rows';
import { toMilli } from '@/lib/money/quantity';
import { isSavedLine, type CartLine } from '@/lib/order/cart-line';
import { COUNTED_DEPOSIT_SQL, HAS_DEPOSIT_SQL } from './deposit';
import { readLineChildren, type LineChildren } from './line-children';
import { belumLunas, type OrderRow } from './order-row';
import { isHeldElsewhere } from './order-holder';

export type StoredLine = Tables['order_items'];

/** An order as it is stored now, with all that the checks of a change ask about. */
export interface StoredBill {
  order: OrderRow;
  /** In the order in which they were added, cancelled ones too. */
  lines: readonly StoredLine[];
  modifiers: LineChildren<'order_item_modifiers'>;
  components: LineChildren<'order_item_components'>;
  discounts: readonly Tables['order_discounts'][];
  /** Whose bill it is, or the pre-order that it came from. */
  reservation: Tables['dining_reservations'] | null;
  hasDeposit: boolean;
  /** Another tablet works on it. */
  isElsewhere: boolean;
}

/** A bill of which portions leave: what was ordered of a dish is told by all of its rows, wherever they stand. */
export interface DivisibleBill extends StoredBill {
  portions: readonly Pick<
    StoredLine,
    'id' | 'quantity' | 'satuan' | 'order_id' | 'cancelled' | 'cancel_reason'
  >[];
}

export async function readDivisibleBill(
  read: Query,
  orderId: string,
  missing?: string,
): Promise<DivisibleBill> {
  const [bill, portions] = await Promise.all([
    readStoredBill(read, orderId, missing),
    readPortions(read, orderId),
  ]);
  return { ...bill, portions };
}

export function readPortions(read: Query, orderId: string): Promise<DivisibleBill['portions']> {
  return read(
    `SELECT baris.id, baris.quantity, baris.satuan, baris.order_id, baris.cancelled, baris.cancel_reason
     FROM order_items AS menu
     CROSS JOIN order_items AS baris ON ${inFamilySql('baris.id', familySql('menu.id'))} WHERE menu.order_id = ?`,
    [orderId],
  );
}

export async function readStoredBill(
  read: Query,
  orderId: string,
  missing = 'Order tidak ditemukan.',
): Promise<StoredBill> {
  const [[stored], lines, modifiers, components, discounts, [reservation = null], isElsewhere] =
    await Promise.all([
      read<OrderRow & { dp: number; hasDeposit: number }>(
        `SELECT o.*, ${COUNTED_DEPOSIT_SQL} AS dp, ${HAS_DEPOSIT_SQL} AS hasDeposit FROM orders AS o WHERE id = ?`,
        [orderId],
      ),
      read<StoredLine>('SELECT * FROM order_items WHERE order_id = ? ORDER BY rowid', [orderId]),
      readLineChildren('order_item_modifiers', [orderId], read),
      readLineChildren('order_item_components', [orderId], read),
      read<Tables['order_discounts']>('SELECT * FROM order_discounts WHERE order_id = ? ORDER BY rowid', [
        orderId,
      ]),
      read<Tables['dining_reservations']>(
        `SELECT * FROM dining_reservations WHERE order_id = ? OR id = (SELECT reservation_id FROM orders WHERE id = ?)
         ORDER BY id = (SELECT reservation_id FROM orders WHERE id = ?) DESC, deposit_amount DESC LIMIT 1`,
        [orderId, orderId, orderId],
      ),
      isHeldElsewhere(read, orderId),
    ]);
  if (!stored) throw new Error(missing);
  const { dp, hasDeposit, ...row } = stored;
  const order = belumLunas(row.status) ? { ...row, deposit_amount: dp } : row;
  return {
    order,
    lines,
    modifiers,
    components,
    discounts,
    reservation,
    hasDeposit: hasDeposit === 1,
    isElsewhere,
  };
}

/** The ids of the cart's lines that equal their stored row: their price stands, whatever the menu says now. */
export function findUnchangedSavedLines(
  cart: readonly CartLine[],
  bill: Pick<StoredBill, 'lines' | 'modifiers'> | null,
): ReadonlySet<string> {
  const stored = new Map(bill?.lines.map((row) => [row.id, row]));
  const unchanged = cart.filter(isSavedLine).filter((line) => {
    const row = stored.get(line.line_id);
    return (
      row !== undefined &&
      row.cancelled !== 1 &&
      isDishOf(line, row) &&
      (row.variant_id || null) === (line.variant_id || null) &&
      Math.abs(row.unit_price - line.unit_price) <= 0.01 &&
      // What is weighed stays one piece, and more of it a part of that.
      (line.satuan !== null || toMilli(row.quantity) >= toMilli(line.quantity)) &&
      optionKey(bill?.modifiers.get(row.id) ?? []) === optionKey(line.modifiers)
    );
  });
  return new Set(unchanged.map((line) => line.line_id));
}

/** Another tablet may have sold a dish that isn't here yet: its line names none. */
export function isDishOf(
  line: Pick<CartLine, 'menu_item_id'>,
  row: Pick<StoredLine, 'menu_item_id'>,
): boolean {
  return line.menu_item_id === (row.menu_item_id ?? '');
}

function optionKey(options: readonly { option_id: string | null }[]): string {
  return options
    .map(({ option_id }) => option_id ?? '')
    .toSorted()
    .join('|');
}
