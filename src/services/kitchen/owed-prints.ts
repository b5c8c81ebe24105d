import { query } from '@/db/background';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { isUndone } from '@/lib/order/order-values';
import { nowIso } from '@/lib/time';
import { getLabelPrinterConfig, type PrinterConfig } from '@/printing/printer-configs';
import { readRestoreTime } from './adoption';
import { listKitchenPrinters, loadKitchenPrintPlans, owesLabels } from './kitchen-plan';
import { LABEL_BASELINE_GRACE_MS, syncLabelBaseline } from './label-baseline';
import { readKotPrintRole } from './printer-role';

const LOOK_BACK_MS = 12 * 60 * 60_000;

export interface OwedPrint {
  orderId: string;
  nomor: string;
  /** Only stickers are missing. */
  hanyaLabel: boolean;
  /** Some of it went to a printer that didn't answer, or before the app ended. */
  mungkinTercetak: boolean;
}

/** Of orders that owed paper, those that owe none any more, since their sale was undone. */
export async function findUndoneOrders(orderIds: readonly string[]): Promise<string[]> {
  if (orderIds.length === 0) return [];
  const rows = await query<Tables['orders']>(
    `SELECT * FROM orders WHERE id IN (${marks(orderIds)})`,
    orderIds,
  );
  const left = rows.filter((order) => !isUndone(order) || order.status === 'cancelled');
  return orderIds.filter((orderId) => !left.some(({ id }) => id === orderId));
}

/**
 * The orders whose paper this tablet still owes, oldest first. What is undone needs none, and a printer owes
 * nothing of the time before it was there.
 */
export async function listUnprintedKitchenOrders(outletId: string): Promise<OwedPrint[]> {
  const [printers, labelPrinter] = await Promise.all([
    listKitchenPrinters(),
    getLabelPrinterConfig(outletId),
  ]);
  if (labelPrinter) await syncLabelBaseline(outletId, LABEL_BASELINE_GRACE_MS);
  if (printers.length === 0 && !labelPrinter) return [];
  const since = new Date(Date.now() - LOOK_BACK_MS).toISOString();
  const { kodePerangkat } = await readKotPrintRole();
  const restoredAt = await readRestoreTime();
  // An order of its own may have been stored just before the app ended: nothing has adopted it yet.
  const orders = await query<Pick<Tables['orders'], 'id'>>(
    `SELECT id FROM orders WHERE outlet_id = ? AND COALESCE(status, '') NOT IN ('voided', 'refunded') AND refunded_at IS NULL
       AND (${UNPAID_STATUS_SQL} OR created_at >= ?)
       AND (EXISTS (SELECT 1 FROM kot_nota WHERE order_id = orders.id)
         OR substr(local_order_number, 1, ?) = ? AND created_at >= ?)`,
    [outletId, since, kodePerangkat.length + 1, `${kodePerangkat}-`, restoredAt],
  );
  const plans = await loadKitchenPrintPlans(
    orders.map(({ id }) => id),
    printers,
    labelPrinter,
    query,
  );
  const now = nowIso();
  return plans.flatMap((plan) => {
    const { id: orderId, local_order_number: nomor, created_at: created } = plan.nota;
    const wasThere = ({ created_at: since }: PrinterConfig) => !since || !created || since <= created;
    // Its baseline knows what is from before the printer, whatever the clock said then.
    const hadLabels = () => (labelPrinter!.created_at ?? '') > now || wasThere(labelPrinter!);
    const owesTickets = plan.perPrinter.some(({ cfg }) => wasThere(cfg));
    const owesStickers = owesLabels(plan) && hadLabels();
    if (!owesTickets && !owesStickers) return [];
    const owed = owesTickets ? plan.perPrinter : [plan.label!];
    const mungkinTercetak = owed.some(({ selisih }) => selisih.ragu.length > 0);
    return [{ orderId, nomor, hanyaLabel: !owesTickets, mungkinTercetak }];
  });
}
