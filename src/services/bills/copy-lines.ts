import { query, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { newId } from '@/lib/uuid';

export interface LineCopy {
  id: string;
  orderId: string;
  quantity: number;
  subtotal: number;
  keepsDiscount: boolean;
  /** This copy's share of the portions of a half-made line. */
  made: { dibuat: number; diantar: number } | null;
}

/** A line's copy in the same or another order, with its options, contents and discounts. */
export async function copyLineStatements(
  line: Tables['order_items'],
  copy: LineCopy,
  now: string,
): Promise<BatchStatement[]> {
  const [modifiers, components, discounts] = await Promise.all([
    query<Tables['order_item_modifiers']>(
      'SELECT * FROM order_item_modifiers WHERE order_item_id = ? ORDER BY rowid',
      [line.id],
    ),
    query<Tables['order_item_components']>(
      'SELECT * FROM order_item_components WHERE order_item_id = ? ORDER BY rowid',
      [line.id],
    ),
    copy.keepsDiscount
      ? query<Tables['order_discounts']>(
          'SELECT * FROM order_discounts WHERE order_item_id = ? ORDER BY rowid',
          [line.id],
        )
      : [],
  ]);
  const fresh = { synced_at: null, is_dirty: 1, versi_lokal: 0 };
  return [
    insertRow('order_items', {
      ...line,
      ...fresh,
      id: copy.id,
      order_id: copy.orderId,
      quantity: copy.quantity,
      subtotal: copy.subtotal,
      discount_amount: copy.keepsDiscount ? line.discount_amount : 0,
      cancelled: 0,
      cancel_reason: null,
      ...(copy.made ? kitchenState(line, copy.quantity, copy.made, now) : {}),
    }),
    ...modifiers.map((row) =>
      insertRow('order_item_modifiers', { ...row, ...fresh, id: newId(), order_item_id: copy.id }),
    ),
    ...components.map((row) =>
      insertRow('order_item_components', { ...row, ...fresh, id: newId(), order_item_id: copy.id }),
    ),
    ...discounts.map((row) =>
      insertRow('order_discounts', {
        ...row,
        ...fresh,
        id: newId(),
        order_id: copy.orderId,
        order_item_id: copy.id,
      }),
    ),
  ];
}

/** What the kitchen has printed of the line counts as printed of its copies, up to their quantities. */
export function kitchenMarkStatements(
  lineId: string,
  copies: readonly Pick<LineCopy, 'id' | 'orderId' | 'quantity'>[],
): BatchStatement[] {
  return [
    ...copies.map(({ id, orderId, quantity }) => ({
      statement: `INSERT INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda, updated_at)
        SELECT ?, tujuan, ?, nama, MIN(qty, ?), tanda, updated_at FROM kot_tercetak WHERE order_item_id = ?`,
      values: [id, orderId, quantity, lineId],
    })),
    { statement: 'DELETE FROM kot_tercetak WHERE order_item_id = ?', values: [lineId] },
  ];
}

function kitchenState(
  { status, ready_at }: Tables['order_items'],
  quantity: number,
  { dibuat, diantar }: { dibuat: number; diantar: number },
  now: string,
): Partial<Tables['order_items']> {
  const reached = diantar >= quantity ? 'served' : dibuat >= quantity ? 'ready' : null;
  return {
    jumlah_dibuat: dibuat,
    jumlah_diantar: diantar,
    status: reached ?? status,
    ready_at: reached ? ready_at || now : ready_at,
  };
}
