import type { BatchStatement, Query } from '@/db/database';
import { refreshTableStatusStatement } from '@/db/order-status';
import { updateRow } from '@/db/statements';
import { mergeReason } from '@/lib/order/move-reasons';
import { nowIso } from '@/lib/time';
import { portionId } from '@/lib/order/portion-id';
import { readCancellationFacts } from '@/services/accounts/rights/order-approval';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { changeOrder } from '@/services/order/bill/change-order';
import { AMOUNTS, NO_AMOUNTS } from '@/services/order/bill/totals-columns';
import { guestsJoinStatement } from '@/services/order/ground/deposit';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { assertOrderHeldHere } from '@/services/order/ground/order-holder';
import { readDivisibleBill, type DivisibleBill } from '@/services/order/ground/stored-bill';
import { assertNotPriceLocked } from '@/services/order/price/tariff';
import { copyLine, insertLineStatements, moveKitchenMarksStatement, withLines } from './copy-lines';
import { mergeDiscounts } from './merged-discounts';
import { joinedPriceStatements, readJoinedPrice } from './price-joined';
import { divide, readSplit, type Divided, type Split } from './split-bill';

/** What joins an order besides whole ones. */
interface Merging {
  /** Orders of the same guests: one without a table takes theirs. */
  takesTableOf?: readonly string[];
  /** Dishes that leave their order for it, through one of their own. */
  part?: Split & { orderId: string };
}

/**
 * The dishes of unpaid orders go to another, and theirs are cancelled: all of it or nothing. Gives what was
 * divided for it.
 */
export async function mergeOpenOrders(
  targetId: string,
  sourceIds: readonly string[],
  { takesTableOf = [], part }: Merging = {},
): Promise<Divided | null> {
  if (sourceIds.includes(targetId)) throw new Error('Order tidak bisa digabung ke dirinya sendiri.');
  const ids = [targetId, ...sourceIds, ...(part ? [part.orderId] : [])];
  // The kitchen must not get dishes again that another tablet has printed for it.
  for (const id of ids) await adoptOrderForKitchen(id).catch(() => undefined);
  return changeOrder(
    ids,
    async (read) => ({
      target: await readMerged(read, targetId),
      sources: await Promise.all(sourceIds.map((id) => readMerged(read, id))),
      split: part && (await readSplit(read, part.orderId)),
      price: await readJoinedPrice(read, targetId),
    }),
    ({ target, sources, split, price }) => {
      const divided = part && split ? divide(split, part) : null;
      const moved = divided ? [{ ...divided.result.moved, isInherited: false }] : [];
      const statements = [...(divided?.statements ?? [])];
      let joined = target;
      const bills = [target.lines];
      for (const source of [...sources, ...moved]) {
        const step = merge(joined, source, takesTableOf.includes(source.order.id));
        statements.push(...step.statements);
        bills.push(step.joined.lines.slice(joined.lines.length));
        joined = step.joined;
      }
      // What guests have ordered bit by bit is theirs as it was told them.
      const isOwn = !part && sourceIds.every((id) => takesTableOf.includes(id));
      statements.push(...joinedPriceStatements(joined, price, nowIso(), isOwn ? undefined : bills));
      return { statements, obstacles: divided?.obstacles, result: divided?.result ?? null };
    },
  );
}

type MergedBill = DivisibleBill & { isInherited: boolean };

async function readMerged(read: Query, orderId: string): Promise<MergedBill> {
  const [bill, { isInherited }] = await Promise.all([
    readDivisibleBill(read, orderId),
    readCancellationFacts(read, '', { orderId }),
  ]);
  return { ...bill, isInherited };
}

/** One order more, and the bill as it is then: the next one joins that. */
function merge(
  target: MergedBill,
  source: MergedBill,
  takesTable: boolean,
): { statements: BatchStatement[]; joined: MergedBill } {
  const bills = [target, source];
  if (!bills.every(({ order }) => belumLunas(order.status))) {
    throw new Error('Hanya order yang belum lunas yang bisa digabung.');
  }
  bills.forEach(assertOrderHeldHere);
  bills.forEach(({ order }) => assertNotPriceLocked(order));
  if (source.hasDeposit) {
    throw new Error(
      'Nota reservasi atau pesanan ber-DP tidak bisa digabung ke nota lain. Gabungkan nota lain ke nota itu.',
    );
  }
  if (bills.some(({ isInherited }) => isInherited)) {
    throw new Error('Pesanan dari shift sebelumnya tidak bisa digabung. Selesaikan pembayarannya dulu.');
  }
  const reason = mergeReason(target.order.local_order_number);
  const { id: sourceId, table_id: table } = source.order;
  const discounts = mergeDiscounts(target, source);
  const live = discounts.source.lines.filter((line) => line.cancelled !== 1);
  const now = nowIso();
  const isSeated = takesTable && table !== null && !target.order.table_id && !target.order.arena_sesi_id;
  const changes = {
    ...addedAmounts(target.order, source.order),
    loyalty_member_id: target.order.loyalty_member_id ?? source.order.loyalty_member_id,
    ...(isSeated ? { table_id: table, order_type: 'dine_in' as const } : {}),
  };
  const copies = live.map((line) => {
    const { quantity, subtotal } = line;
    const copy = {
      // Two tablets that join the same bills write the same rows.
      id: portionId(line, source.portions, target.order.id),
      orderId: target.order.id,
      quantity,
      subtotal,
      made: null,
    };
    return copyLine(line, discounts.source, copy, now);
  });
  return {
    joined: withLines({ ...target, ...discounts.target, order: { ...target.order, ...changes } }, copies),
    statements: [
      ...copies.flatMap((copy, index) => [
        ...insertLineStatements(copy),
        moveKitchenMarksStatement(live[index]!.id, copy.line),
      ]),
      ...discounts.statements,
      { statement: 'DELETE FROM order_discounts WHERE order_id = ?', values: [sourceId] },
      ...live.map(({ id }) =>
        updateRow('order_items', id, { cancelled: 1, cancel_reason: reason, discount_amount: 0 }),
      ),
      updateRow('orders', sourceId, {
        status: 'cancelled',
        void_reason: reason,
        ...NO_AMOUNTS,
      }),
      updateRow('orders', target.order.id, changes),
      guestsJoinStatement(sourceId, target.order.id),
      ...(table ? [refreshTableStatusStatement(table, sourceId)] : []),
    ],
  };
}

function addedAmounts(target: OrderRow, source: OrderRow): Partial<OrderRow> {
  return Object.fromEntries(AMOUNTS.map((column) => [column, target[column] + source[column]]));
}
