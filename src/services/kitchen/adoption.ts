import { getFirst, query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { marks } from '@/db/statements';
import { familyOf } from '@/lib/derived-id';
import { isUndone } from '@/lib/order/order-values';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { guestsAtSql } from './guests-place';
import { kotLineMark, loadKitchenLinesOf, portionsOf, type KitchenLine } from './kitchen-diff';
import { readKotPrintRole } from './printer-role';
import { isNumberedBy, printsForOthers, readFirstOrdered } from './whose-paper';

/**
 * Called before an order is opened or changed here for the first time. The kitchen has the paper of whoever ordered its
 * dishes, so that only later changes print; unless it is this tablet that has yet to print them.
 */
export async function adoptOrderForKitchen(orderId: string): Promise<void> {
  const isAdopted = await getFirst('SELECT 1 FROM kot_nota WHERE order_id = ?', [orderId]);
  if (!isAdopted) await runBatch(await adoptedOrdersStatements([orderId], query));
}

export async function adoptedOrdersStatements(
  orderIds: readonly string[],
  read: Query,
): Promise<BatchStatement[]> {
  const [orders, categoryMap, labelCategories, role, restoredAt] = await Promise.all([
    read<Tables['orders']>(`SELECT * FROM orders WHERE id IN (${marks(orderIds)})`, orderIds),
    readCategoryPrinterMap(read),
    readLabelCategories(read),
    readKotPrintRole(read),
    readRestoreTime(read),
  ]);
  const lines = await loadKitchenLinesOf(orderIds, categoryMap, labelCategories, read);
  const ids = [...lines.values()].flat().map(({ id }) => id);
  const first = await readFirstOrdered(read, ids);
  const now = nowIso();
  return orders.flatMap((order) => {
    // One of its own that it hasn't adopted was stored just before the app ended, or came back with a backup.
    const isUntold = isNumberedBy(role.kodePerangkat, order) && (order.created_at ?? '') >= restoredAt;
    const isTold = ({ id }: KitchenLine) => {
      const dish = first.get(familyOf(id));
      return !dish || !printsForOthers(dish, role);
    };
    // Of one that others have called off, nothing is told to be made any more.
    const told = isUntold || isUndone(order) ? [] : (lines.get(order.id) ?? []).filter(isTold);
    return [
      adoptionStatement(order.id, now),
      ...told.flatMap((line) => [
        ...(line.tujuan ? adoptedLineStatement(order.id, line, line.tujuan, now) : []),
        ...(line.label ? adoptedLineStatement(order.id, line, 'label', now) : []),
      ]),
    ];
  });
}

/** From now on this tablet answers for the order's paper, which begins at the table where the guests are. */
function adoptionStatement(orderId: string, now: string): BatchStatement {
  return {
    statement: `INSERT OR IGNORE INTO kot_nota (order_id, dibuat, meja) SELECT ?1, ?2, ${guestsAtSql('?1')}`,
    values: [orderId, now],
  };
}

/** A line that the destination has without this tablet having printed it counts as printed. */
export function adoptedLineStatement(
  orderId: string,
  line: KitchenLine,
  destination: KitchenDestination,
  now: string,
): BatchStatement[] {
  if (line.cancelled || line.quantity <= 0) return [];
  const qty = destination === 'label' ? labelsOf(line) : portionsOf(line);
  return [
    {
      statement: `INSERT OR IGNORE INTO kot_tercetak
          (order_item_id, tujuan, order_id, nama, qty, tanda, dari_luar, updated_at)
        VALUES (?, ?, ?, ?, ?, ?, 1, ?)`,
      values: [line.id, destination, orderId, line.nama, qty, kotLineMark(line), now],
    },
  ];
}

/** One sticker a portion, and one for whatever is sold by measure. */
export function labelsOf({ quantity, satuan }: Pick<KitchenLine, 'quantity' | 'satuan'>): number {
  return satuan ? Number(quantity > 0) : Math.max(0, Math.trunc(quantity));
}

const RESTORE_TIME_KEY = 'dapur_dipulihkan';

/** Orders from before a backup came back were printed, unless the backup itself says what they owe. */
export function restoredOrdersStatement(): BatchStatement {
  return settingUpsertStatement(RESTORE_TIME_KEY, nowIso());
}

export async function readRestoreTime(read: Query = query): Promise<string> {
  return (await readSetting(RESTORE_TIME_KEY, read)) ?? '';
}
