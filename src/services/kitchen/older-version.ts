import type { Query } from '@/db/database';
import { isPrintedByMaker, printedDishId } from '@/lib/order/printed-dish';
import { serverNowIso } from '@/lib/server-clock';
import { parseStoredTime } from '@/lib/time';
import { newId } from '@/lib/uuid';
import type { KotPrintRole } from './printer-role';
import { isFromServer, type FirstOrdered } from './whose-paper';

/*
 * The version before dishes' ids told who prints them has whoever holds a bill print what comes to it, and takes all
 * else for told. While a tablet of the outlet may still have it, the others go by that, too.
 */

/** Longer than anybody works, also by a clock that is a day off. */
const OPEN_FOR_MS = 36 * 60 * 60_000;

/** Drawers are opened anew each day: by such an id, other tablets know that this one has the newer version. */
export const newDrawerId = () => printedDishId(newId());

export async function isBesideOlderVersion(read: Query): Promise<boolean> {
  const drawers = await read<{ id: string; opened_at: string }>(
    "SELECT id, opened_at FROM laci_terbuka_pusat WHERE device_id <> ''",
  );
  const since = Date.parse(serverNowIso()) - OPEN_FOR_MS;
  return drawers.some(
    ({ id, opened_at }) => !isPrintedByMaker(id) && parseStoredTime(opened_at).getTime() >= since,
  );
}

/** Null where both versions agree about who prints the dish that has just come. */
export function printsAsHolder(
  { id, order }: FirstOrdered,
  { perangkatIni, setelan }: Pick<KotPrintRole, 'perangkatIni' | 'setelan'>,
): boolean | null {
  if (setelan.dariTablet || isPrintedByMaker(id) || isFromServer(order)) return null;
  return order.owner_device_id === perangkatIni && !setelan.tabletDiTabletLain;
}
