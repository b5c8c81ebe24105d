import { bacaSerentak, query as readQuietly } from '@/db/background';
import { runBatch } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { OPEN_STATUSES } from '@/lib/order/order-values';
import { serverNowIso } from '@/lib/server-clock';
import { getLabelPrinterConfig } from '@/printing/printer-configs';
import { adoptedOrdersStatements } from './adoption';
import { hasStickers, listKitchenPrinters, loadKitchenPrintPlans } from './kitchen-plan';
import { LABEL_BASELINE_GRACE_MS, syncLabelBaseline } from './label-baseline';
import { WITH_PAID_ELSEWHERE_SQL } from './paid-elsewhere';
import { readKotPrintRole, type KotPrintRole } from './printer-role';
import { dishesMovedStatement, findJoinedTables, HAS_MOVED_SQL, IS_PASSAGE_SQL } from './table-notices';
import { isNumberedBy, KOT_WINDOW_MS, type OrderOrigin } from './whose-paper';

const PRINTED_STATUSES: readonly (string | null)[] = [...OPEN_STATUSES, 'paid'];

type PulledOrder = OrderOrigin &
  Pick<Tables['orders'], 'id' | 'status' | 'updated_at'> & {
    isAdopted: number;
    /** Portions have come to it whose paper this tablet owes. */
    hasPaper: number;
    hasMoved: number;
    /** Dishes have gone to another bill by it. */
    isPassage: number;
  };

/** The state of each order, by its `updated_at`, that is being printed or has failed to print. */
const underWay = new Map<string, string>();
const failed = new Map<string, string>();
/** The app may have ended, or failed, before it looked at what the last pull had brought. */
let hasMissed = true;

/**
 * Of the orders that a pull has brought, those of which this tablet has something to tell the kitchen, oldest first: what
 * others have done counts as told, unless it is this tablet that tells of it.
 */
export async function findOutsideOrdersToPrint(outletId: string, pullStartIso: string): Promise<string[]> {
  const labelPrinter = await getLabelPrinterConfig(outletId);
  if (labelPrinter) await syncLabelBaseline(outletId, LABEL_BASELINE_GRACE_MS);
  const printers = await listKitchenPrinters();
  if (!labelPrinter && printers.length === 0) return [];
  const since = new Date(Date.parse(serverNowIso()) - KOT_WINDOW_MS).toISOString();
  // The plus keeps SQLite from walking through all orders in their turn to find these few.
  const orders = await readQuietly<PulledOrder>(
    `SELECT o.id, local_order_number, status, created_at, updated_at, owner_device_id, asal_pusat,
       kot_nota.order_id IS NOT NULL AS isAdopted, ${HAS_MOVED_SQL} AS hasMoved,
       EXISTS (SELECT 1 FROM kot_tercetak WHERE order_id = o.id) AS hasPaper,
       ${IS_PASSAGE_SQL} AS isPassage
     FROM orders AS o LEFT JOIN kot_nota ON kot_nota.order_id = o.id
     WHERE outlet_id = ?1 AND (o.${UNPAID_STATUS_SQL} OR o.created_at >= date(?3, '-1 day'))
       AND (synced_at >= ?2 OR (?4 AND kot_nota.order_id IS NULL) OR o.id IN (${WITH_PAID_ELSEWHERE_SQL}))
       AND datetime(COALESCE(updated_at, created_at)) >= datetime(?3) ORDER BY +created_at`,
    [outletId, pullStartIso, since, Number(hasMissed)],
  );
  hasMissed = true;
  const role = await readKotPrintRole(readQuietly);
  // First, as the others' paper begins where their guests are now.
  const isTold = ({ isAdopted, isPassage }: PulledOrder) =>
    role.setelan.dariTablet && !isAdopted && isPassage;
  const passages = orders.filter(isTold).map(({ id }) => id);
  if (passages.length > 0) await runBatch(passages.map(dishesMovedStatement));
  const news = orders.filter((order) => !order.isAdopted && mayOwePaper(order, role)).map(({ id }) => id);
  // They wait for each other's paper: what the app's end leaves unprinted is still owed.
  if (news.length > 0) await runBatch(await bacaSerentak((read) => adoptedOrdersStatements(news, read)));
  hasMissed = false;
  const known = orders.filter(({ isAdopted }) => isAdopted).map(({ id }) => id);
  const told = new Set([...known, ...news, ...passages]);
  const plans = await loadKitchenPrintPlans([...told], printers, labelPrinter, readQuietly);
  const owed = new Set(
    plans
      .filter(({ perPrinter, label }) => perPrinter.length > 0 || (label && hasStickers(label.selisih)))
      .map(({ nota }) => nota.id),
  );
  const left = role.setelan.dariTablet ? await findJoinedTables([...told], readQuietly) : [];
  const due = orders.filter(
    ({ id, hasMoved, updated_at }) =>
      (owed.has(id) || left.includes(id) || (hasMoved && told.has(id))) &&
      failed.get(id) !== (updated_at ?? ''),
  );
  for (const { id, updated_at: stamp } of due) underWay.set(id, stamp ?? '');
  return due.map(({ id }) => id);
}

/** What failed stays with the banner until the order changes. */
export function outsideOrderEnded(orderId: string, hasFailed: boolean): void {
  if (hasFailed) failed.set(orderId, underWay.get(orderId) ?? '');
  else failed.delete(orderId);
  underWay.delete(orderId);
}

/** Whether the kitchen may have to hear from this tablet of an order that it hasn't handled yet. */
function mayOwePaper(order: PulledOrder, { kodePerangkat, setelan }: KotPrintRole): boolean {
  if (order.hasPaper) return true;
  const isNamed = setelan.dariPusat || setelan.dariTablet;
  return isNamed && PRINTED_STATUSES.includes(order.status) && !isNumberedBy(kodePerangkat, order);
}
