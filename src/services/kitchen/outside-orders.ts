import { query as readQuietly } from '@/db/background';
import { getFirst, runBatch, type BatchStatement } from '@/db/database';
import { SERVED_AT_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { OPEN_STATUSES } from '@/lib/order/order-values';
import { nowIso, parseStoredTime } from '@/lib/time';
import {
  getLabelPrinterConfig,
  readCategoryPrinterMap,
  readLabelCategories,
} from '@/printing/printer-configs';
import { adoptedLineStatement, adoptionStatement, readRestoreTime } from './adoption';
import { loadKitchenLines } from './kitchen-diff';
import { listKitchenPrinters } from './kitchen-plan';
import { LABEL_BASELINE_GRACE_MS, syncLabelBaseline } from './label-baseline';
import { readKotPrintRole, type KotPrintSettings } from './printer-role';

/** Orders older than this are never printed for having come from outside. */
const KOT_WINDOW_MS = 12 * 60 * 60_000;
const PRINTED_STATUSES: readonly (string | null)[] = [...OPEN_STATUSES, 'paid'];

type OutsideOrder = Pick<Tables['orders'], 'status' | 'created_at' | 'owner_device_id' | 'asal_pusat'>;

/** The state of each order, by its `updated_at`, that is being printed or has failed to print. */
const underWay = new Map<string, string>();
const failed = new Map<string, string>();

/**
 * Of the orders that a pull has brought, those that this tablet prints for the kitchen, oldest first. What another
 * one has ordered while it held a bill counts as told.
 */
export async function findOutsideOrdersToPrint(outletId: string, pullStartIso: string): Promise<string[]> {
  const labelPrinter = await getLabelPrinterConfig(outletId);
  if (labelPrinter) await syncLabelBaseline(outletId, LABEL_BASELINE_GRACE_MS);
  if (!labelPrinter && (await listKitchenPrinters()).length === 0) return [];
  type Pulled = OutsideOrder &
    Pick<Tables['orders'], 'id' | 'local_order_number' | 'updated_at'> &
    Pick<Tables['kot_nota'], 'pemegang'> & { adopted: number };
  const orders = await readQuietly<Pulled>(
    `SELECT id, local_order_number, status, created_at, updated_at, owner_device_id, asal_pusat,
       kot_nota.order_id IS NOT NULL AS adopted, pemegang
     FROM orders LEFT JOIN kot_nota ON kot_nota.order_id = orders.id WHERE outlet_id = ? AND synced_at >= ? ORDER BY created_at`,
    [outletId, pullStartIso],
  );
  const { perangkatIni, kodePerangkat, setelan } = await readKotPrintRole();
  const now = Date.now();
  const toldElsewhere = orders.filter(
    (order) => order.adopted && (order.pemegang || isToldByHolder(order, perangkatIni, setelan)),
  );
  for (const order of toldElsewhere) {
    const isAway = isToldByHolder(order, perangkatIni, setelan);
    await countAsTold(order.id, isAway ? order.owner_device_id : null);
  }
  const due = orders.filter((order) => {
    if (toldElsewhere.includes(order)) return false;
    if (failed.get(order.id) === (order.updated_at ?? '')) return false;
    if (order.adopted) return kotFollowsAdoptedOrder(order, perangkatIni, setelan, now);
    return !isNumberedBy(kodePerangkat, order) && isDueForAutoKot(order, perangkatIni, setelan, now);
  });
  // They wait for each other's paper: what the app's end leaves unprinted is still owed.
  const found = nowIso();
  await runBatch(due.map(({ id }) => adoptionStatement(id, found)));
  for (const { id, updated_at: stamp } of due) underWay.set(id, stamp ?? '');
  return due.map(({ id }) => id);
}

/** What failed stays with the banner until the order changes. */
export function outsideOrderEnded(orderId: string, hasFailed: boolean): void {
  if (hasFailed) failed.set(orderId, underWay.get(orderId) ?? '');
  else failed.delete(orderId);
  underWay.delete(orderId);
}

/**
 * Called before an order is opened or changed here for the first time. The kitchen has the paper of whoever took
 * it, so that only later changes print; unless it is this tablet that has yet to print it.
 */
export async function adoptOrderForKitchen(orderId: string): Promise<void> {
  const order = await getFirst<Tables['orders']>(
    'SELECT * FROM orders WHERE id = ? AND NOT EXISTS (SELECT 1 FROM kot_nota WHERE order_id = orders.id)',
    [orderId],
  );
  if (!order) return;
  const role = await readKotPrintRole();
  const now = nowIso();
  const restoredAt = await readRestoreTime();
  // One of its own that it hasn't adopted was stored just before the app ended, or came back with a backup.
  const isToPrint =
    (isNumberedBy(role.kodePerangkat, order) && (order.created_at ?? '') >= restoredAt) ||
    isDueForAutoKot(order, role.perangkatIni, role.setelan, Date.now());
  if (isToPrint) return runBatch([adoptionStatement(orderId, now)]);
  await runBatch([adoptionStatement(orderId, now), ...(await toldLinesStatements(orderId, now))]);
}

/**
 * Another tablet holds the order, and tells the kitchen of it unless this one does so for all. One that isn't
 * registered holds all it has.
 */
export function isToldByHolder(
  order: Pick<OutsideOrder, 'asal_pusat' | 'owner_device_id'>,
  deviceId: string,
  settings: KotPrintSettings,
): boolean {
  return deviceId !== '' && kotOrderOrigin(order, deviceId) === 'tablet' && !settings.dariTablet;
}

export function isDueForAutoKot(
  order: OutsideOrder,
  deviceId: string,
  settings: KotPrintSettings,
  now: number,
): boolean {
  const origin = kotOrderOrigin(order, deviceId);
  if (origin === 'sendiri' || !PRINTED_STATUSES.includes(order.status) || !isRecent(order, now)) return false;
  const [isOn, since] =
    origin === 'pusat'
      ? [settings.dariPusat, settings.sejakPusat]
      : [settings.dariTablet, settings.sejakTablet];
  return isOn && (!since || createdAt(order) >= since);
}

/** An order once handled here goes on printing here, as long as no other tablet does the same. */
export function kotFollowsAdoptedOrder(
  order: OutsideOrder,
  deviceId: string,
  settings: KotPrintSettings,
  now: number,
): boolean {
  if (!isRecent(order, now) || isToldByHolder(order, deviceId, settings)) return false;
  return kotOrderOrigin(order, deviceId) !== 'pusat' || !settings.pusatDiTabletLain;
}

async function countAsTold(orderId: string, holder: string | null): Promise<void> {
  await runBatch([
    { statement: 'DELETE FROM kot_tercetak WHERE order_id = ?', values: [orderId] },
    ...(await toldLinesStatements(orderId, nowIso())),
    {
      statement: `UPDATE kot_nota SET pemegang = ?,
          meja = COALESCE((SELECT ${SERVED_AT_SQL} FROM orders AS o WHERE id = order_id), '')
        WHERE order_id = ?`,
      values: [holder, orderId],
    },
  ]);
}

async function toldLinesStatements(orderId: string, now: string): Promise<BatchStatement[]> {
  const lines = await loadKitchenLines(orderId, await readCategoryPrinterMap(), await readLabelCategories());
  return lines.flatMap((line) => [
    ...(line.tujuan ? adoptedLineStatement(orderId, line, line.tujuan, now) : []),
    ...(line.label ? adoptedLineStatement(orderId, line, 'label', now) : []),
  ]);
}

/** Whether the tablet with this code took the order. */
function isNumberedBy(
  code: string,
  { local_order_number: number }: Pick<Tables['orders'], 'local_order_number'>,
) {
  return number.startsWith(`${code}-`);
}

/** Who took the order. What the web cashier holds was made on the server too. */
function kotOrderOrigin(
  { asal_pusat, owner_device_id: holder }: Pick<OutsideOrder, 'asal_pusat' | 'owner_device_id'>,
  deviceId: string,
): 'pusat' | 'sendiri' | 'tablet' {
  if (asal_pusat === 1 || !holder) return 'pusat';
  return holder === deviceId ? 'sendiri' : 'tablet';
}

function isRecent(order: OutsideOrder, now: number): boolean {
  return now - createdAt(order) <= KOT_WINDOW_MS;
}

function createdAt({ created_at: created }: OutsideOrder): number {
  return parseStoredTime(created ?? '').getTime();
}
