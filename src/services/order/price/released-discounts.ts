import type { BatchStatement } from '@/db/database';
import { marks } from '@/db/statements';
import { nowIso } from '@/lib/time';

/**
 * Every save writes the bill's discounts anew. These tell the central server which manual discounts the
 * cart had shown and let go, so that it removes those and no others.
 */
export function pernyataanPotonganDilepas(orderId: string, discountIds: readonly string[]): BatchStatement[] {
  const ids = [...new Set(discountIds.filter(Boolean))];
  if (ids.length === 0) return [pernyataanBuangPotonganBasi(orderId)];
  return [
    pernyataanBuangPotonganBasi(orderId),
    {
      statement: `INSERT OR IGNORE INTO potongan_dilepas (order_id, discount_id, dicatat_pada)
        SELECT order_id, id, ? FROM order_discounts WHERE order_id = ? AND id IN (${marks(ids)})
          AND promotion_id IS NULL AND voucher_id IS NULL`,
      values: [nowIso(), orderId, ...ids],
    },
  ];
}

/** Takes discounts off an order, here and at the central server. */
export function releaseDiscountStatements(orderId: string, discountIds: readonly string[]): BatchStatement[] {
  return [
    ...pernyataanPotonganDilepas(orderId, discountIds),
    {
      statement: `DELETE FROM order_discounts WHERE id IN (${marks(discountIds)})`,
      values: [...discountIds],
    },
  ];
}

/** The server has the order, so the ids were sent. */
export function pernyataanBuangPotonganBasi(orderId: string): BatchStatement {
  return {
    statement: `DELETE FROM potongan_dilepas WHERE order_id = ?
      AND EXISTS (SELECT 1 FROM orders WHERE id = potongan_dilepas.order_id AND COALESCE(is_dirty, 0) = 0)`,
    values: [orderId],
  };
}
