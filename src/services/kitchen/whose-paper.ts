import type { Query } from '@/db/database';
import { inFamilySql } from '@/db/families';
import type { Tables } from '@/db/rows';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { isPrintedByMaker } from '@/lib/order/printed-dish';
import { serverNowIso } from '@/lib/server-clock';
import { parseStoredTime } from '@/lib/time';
import type { KotPrintRole } from './printer-role';

/** Dishes older than this are never printed for having come from outside. */
export const KOT_WINDOW_MS = 12 * 60 * 60_000;

/** Who took an order. Unlike its holder, that never changes. */
export type OrderOrigin = Pick<
  Tables['orders'],
  'local_order_number' | 'created_at' | 'owner_device_id' | 'asal_pusat'
>;

/** A dish as it was first ordered, wherever its portions have gone since. */
export interface FirstOrdered {
  id: string;
  orderedAt: string | null;
  order: OrderOrigin;
}

/**
 * Whether this tablet tells the kitchen of what others do about the dish. Whoever orders a dish prints it; where that
 * tablet has no printer, or there is none, the one that is named for such orders does so, else the one that took the bill.
 */
export function printsForOthers(
  { id, orderedAt, order }: FirstOrdered,
  { kodePerangkat, setelan }: Pick<KotPrintRole, 'kodePerangkat' | 'setelan'>,
  now = Date.parse(serverNowIso()),
): boolean {
  // By a wrong clock, a dish may be older than its order. What can't be read counts as older than all.
  const times = [orderedAt, order.created_at].map((told) => parseStoredTime(told ?? '').getTime());
  const time = Math.max(...times.filter(Number.isFinite));
  if (now - time > KOT_WINDOW_MS) return false;
  const isFromTablets = setelan.dariTablet && time >= (setelan.sejakTablet ?? 0);
  if (isPrintedByMaker(id)) return isFromTablets;
  if (isNumberedBy(kodePerangkat, order)) return isFromTablets || !setelan.tabletDiTabletLain;
  return isFromServer(order) ? setelan.dariPusat && time >= (setelan.sejakPusat ?? 0) : isFromTablets;
}

/** Whether the tablet with this code took the order. */
export function isNumberedBy(
  code: string,
  { local_order_number: number }: Pick<OrderOrigin, 'local_order_number'>,
): boolean {
  return number.startsWith(`${code}-`);
}

/**
 * What the web cashier holds was made on the server, too. Some servers don't say which orders are theirs: then the number
 * tells, which tablets build in their own way.
 */
export function isFromServer({ asal_pusat, owner_device_id, local_order_number }: OrderOrigin): boolean {
  if (asal_pusat === 1 || !owner_device_id) return true;
  return asal_pusat === null && !TABLETS_NUMBER.test(local_order_number);
}

const TABLETS_NUMBER = /-\d{8}-\d{4,}$/;

/** The dishes that these lines hold portions of, by family, each as it was first ordered. */
export async function readFirstOrdered(
  read: Query,
  lineIds: readonly string[],
): Promise<Map<string, FirstOrdered>> {
  const rows = await read<OrderOrigin & Pick<FirstOrdered, 'id' | 'orderedAt'>>(
    `SELECT baris.id, baris.created_at AS orderedAt, local_order_number, orders.created_at, owner_device_id, asal_pusat FROM json_each(?) AS keluarga
     CROSS JOIN order_items AS baris ON ${inFamilySql('baris.id', 'keluarga.value')}
     JOIN orders ON orders.id = baris.order_id`,
    [JSON.stringify([...new Set(lineIds.map(familyOf))])],
  );
  const first = rows.filter(({ id }) => isFirstOfFamily(id));
  return new Map(first.map(({ id, orderedAt, ...order }) => [familyOf(id), { id, orderedAt, order }]));
}
