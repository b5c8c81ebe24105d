import type { BatchStatement } from '@/db/database';
import { SERVED_AT_SQL } from '@/db/order-status';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { kotLineMark, portionsOf, type KitchenLine } from './kitchen-diff';

/** From now on this tablet answers for the order's paper, which begins at the table where the guests are. */
export function adoptionStatement(orderId: string, now: string): BatchStatement {
  return {
    statement: `INSERT OR IGNORE INTO kot_nota (order_id, dibuat, meja)
      SELECT ?, ?, COALESCE((SELECT ${SERVED_AT_SQL} FROM orders AS o WHERE id = ?), '')`,
    values: [orderId, now, orderId],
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
      statement: `INSERT OR IGNORE INTO kot_tercetak (order_item_id, tujuan, order_id, nama, qty, tanda, updated_at)
        VALUES (?, ?, ?, ?, ?, ?, ?)`,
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

export async function readRestoreTime(): Promise<string> {
  return (await readSetting(RESTORE_TIME_KEY)) ?? '';
}
