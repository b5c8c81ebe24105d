import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { familySql } from '@/db/families';
import { IS_UNDONE_SALE_SQL, SETTLES_ORDER_SQL } from '@/db/order-status';
import { isGivenUp } from '@/db/refused-rows';
import { textOf } from '@/lib/parse-object';
import { refreshLowStockAlertCount } from '@/services/stock/low-stock';
import {
  balancingIdOf,
  readPaymentGoods,
  refusedIdOf,
  type UnbalancedGoods,
} from '@/services/stock/payment-goods';
import { stockMovementStatements, UNSEEN_QUANTITY } from '@/services/stock/stock-movement';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';

const DAYS_MS = 2 * 24 * 60 * 60_000;

const beginning = () => new Date(Date.now() - DAYS_MS).toISOString();

/** A new tablet hears of years, which others have put right. */
export function lately(rows: readonly PulledRow[]): PulledRow[] {
  const since = beginning();
  return rows.filter(({ created_at }) => textOf(created_at) > since);
}

interface Surplus extends Omit<UnbalancedGoods, 'moves'> {
  order_id: string;
}

/** Dishes that came back on two tablets came back once, and so did what they are made of. */
export async function takeOutDoubledReturns({ stock_mutations: moves = [] }: PulledTables): Promise<void> {
  const returned = lately(moves)
    .filter(({ type }) => type === 'order_reversal')
    .map(({ reference_id }) => reference_id);
  const hasMoved = await writeChecked(
    async (read) => [
      ...(await findMoreThanSold(read, returned)),
      ...(await findRefusedReturns(read, beginning())),
    ],
    (surplus) => ({
      statements: surplus.length > 0 ? surplus.flatMap(takeOutStatements) : null,
      result: surplus.length > 0,
    }),
    background,
  );
  if (hasMoved) void refreshLowStockAlertCount();
}

/** All of it came back here, and some or all of it there. What was counted since is right already. */
async function findMoreThanSold(read: Query, orderIds: readonly unknown[]): Promise<Surplus[]> {
  if (orderIds.length === 0) return [];
  const goods = await read<Surplus & UnbalancedGoods>(
    `SELECT gerak.*
     FROM (SELECT MIN(id) AS id, reference_id AS order_id, outlet_id, material_id, MAX(created_by) AS created_by,
         SUM(quantity) AS quantity, COUNT(*) AS moves, MAX(created_at) AS pada
       FROM stock_mutations WHERE reference_id IN (SELECT value FROM json_each(?))
         AND type IN ('order_deduct', 'order_reversal')
       GROUP BY reference_id, ${familySql('id')}, outlet_id, material_id
       HAVING SUM(type = 'order_deduct') > 0) AS gerak
     WHERE quantity > ${UNSEEN_QUANTITY} AND EXISTS (SELECT 1 FROM orders WHERE id = order_id
         AND ${IS_UNDONE_SALE_SQL} AND ${SETTLES_ORDER_SQL})
       AND NOT EXISTS (
       SELECT 1 FROM stock_mutations AS hitungan WHERE reference_type = 'opname'
         AND hitungan.outlet_id = gerak.outlet_id AND hitungan.material_id = gerak.material_id
         AND hitungan.created_at > pada)`,
    [JSON.stringify(orderIds)],
  );
  return goods.map((one) => ({ ...one, id: balancingIdOf(one) }));
}

/** The server has refused a refund of portions that had come back elsewhere. */
async function findRefusedReturns(read: Query, since: string): Promise<Surplus[]> {
  const refunds = await read<{ id: string; order_id: string; outlet_id: string; created_by: string }>(
    `SELECT refunds.id, order_id, refunds.outlet_id, created_by FROM refunds JOIN orders ON orders.id = order_id
     WHERE refund_at > ? AND jenis = 'sebagian' AND refunds.is_dirty = 1 AND ${isGivenUp('refunds')}
       AND orders.status = 'paid' AND orders.refunded_at IS NULL AND EXISTS (
         SELECT 1 FROM order_items AS dijual JOIN refund_items AS retur ON retur.order_item_id = dijual.id
         WHERE dijual.order_id = orders.id GROUP BY dijual.id HAVING SUM(retur.quantity) > dijual.quantity)`,
    [since],
  );
  const found = await Promise.all(
    refunds.map(async (refund) => {
      const { returned, returnIdOf } = await readPaymentGoods(read, refund.order_id);
      const known = new Set(returned.map(({ id }) => id));
      return returned
        .filter(
          (move) => move.id === returnIdOf(refund.id, move.material_id) && !known.has(refusedIdOf(move)),
        )
        .map((move) => ({ ...refund, ...move, id: refusedIdOf(move) }));
    }),
  );
  return found.flat();
}

function takeOutStatements(surplus: Surplus) {
  return stockMovementStatements({
    id: surplus.id,
    outletId: surplus.outlet_id,
    materialId: surplus.material_id,
    type: 'order_reversal',
    quantity: -surplus.quantity,
    notes: 'Sudah kembali ke stok lewat perangkat lain',
    userId: surplus.created_by,
    reference: { id: surplus.order_id, type: 'order_reversal' },
  });
}
