/*
 * Prints an order's tickets or stickers once more and words the outcome for the user. Both
 * reprints first ask the print plan whether something is still untold; if so, and the order has a
 * kot_nota row, they hand over to queueKitchenPrint and make no copy. Otherwise they compare the
 * order with an empty list, which makes the whole order count as new, and send it through
 * printEach. Copies that came out are written to the audit log, while paper sent through the queue
 * is not.
 */
import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import { isUndone } from '@/lib/order/order-values';
import { labelUnitsForReprint } from '@/printing/label-units';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { printDocuments } from '@/printing/transport';
import { diffKitchenTicket, loadKitchenLines } from './kitchen-diff';
import {
  labelLines,
  listKitchenPrinters,
  loadKitchenPrintPlan,
  owesLabels,
  type KitchenPrintPlan,
} from './kitchen-plan';
import {
  labelPrinterForOrder,
  printEach,
  labels,
  ticket,
  queueKitchenPrint,
  type KitchenPrintResult,
} from './kitchen-print.service';

/** The order's paper for kitchen and bar once more; what they don't know yet comes first. */
export async function reprintKitchenTickets(
  orderId: string,
  userId: string | null,
): Promise<KitchenPrintResult> {
  const printers = await listKitchenPrinters();
  if (printers.length === 0) return { status: 'tanpa-printer' };
  const plan = await loadKitchenPrintPlan(orderId, printers, null);
  if (!plan || isUndone(plan.nota)) return { status: 'tidak-ada' };
  // For an order without a kot_nota row a difference isn't taken as something the kitchen missed,
  // so it goes on to be printed as a copy.
  if (plan.perPrinter.length > 0 && (await isAdopted(orderId))) return queueKitchenPrint(orderId);

  const lines = await loadKitchenLines(orderId, await readCategoryPrinterMap());
  const jobs = printers
    .map((printer) => ({ printer, diff: diffKitchenTicket(printer.tujuan, lines, []) }))
    .filter(({ diff }) => diff.baru.length > 0)
    .map(({ printer, diff }) => ({
      tujuan: printer.tujuan,
      // The last argument marks the ticket as a copy, so the kitchen doesn't make the dishes
      // again.
      print: () => printDocuments(printer.cfg, [ticket(printer, plan, diff, true)]),
    }));
  const result = await printEach(jobs);
  // A partial failure still counts for the log: with dapur printed and bar failed, the entry names
  // dapur.
  const printed =
    result.status === 'tercetak' ? result.tujuan : result.status === 'gagal' ? result.tercetak : [];
  if (printed.length > 0) await logReprint('kot_reprint', plan, userId, { tujuan: printed.join(',') });
  return result;
}

/** The order's stickers once more; those that never came out come first. */
export async function reprintOrderLabels(
  orderId: string,
  userId: string | null,
): Promise<KitchenPrintResult> {
  const printer = await labelPrinterForOrder(orderId);
  if (!printer) return { status: 'tanpa-printer' };
  const plan = await loadKitchenPrintPlan(orderId, [], printer);
  if (!plan || isUndone(plan.nota)) return { status: 'tidak-ada' };
  // hanyaLabel keeps this to stickers; tickets that kitchen or bar may still be owed are not
  // printed along with them.
  if (owesLabels(plan) && (await isAdopted(orderId))) return queueKitchenPrint(orderId, { hanyaLabel: true });

  // The printer map stays empty because stations play no part here, only the label categories.
  const lines = await loadKitchenLines(orderId, {}, await readLabelCategories());
  const units = labelUnitsForReprint(plan.kepala, diffKitchenTicket('label', labelLines(lines), []).baru);
  if (units.length === 0) return { status: 'tidak-ada' };
  const result = await printEach([
    { tujuan: 'label', print: () => printDocuments(printer, [labels(printer, units)]) },
  ]);
  // With a single job there is no partial success, so a failure leaves no entry.
  if (result.status === 'tercetak') await logReprint('label_reprint', plan, userId, { jumlah: units.length });
  return result;
}

export function kitchenPrintFailureText({
  gagal,
  pesan,
  mungkinTercetak,
}: Pick<Extract<KitchenPrintResult, { status: 'gagal' }>, 'gagal' | 'pesan' | 'mungkinTercetak'>): string {
  // One printer in doubt is enough to word the message this way for all the printers it lists.
  const what = mungkinTercetak ? 'mungkin sudah tercetak' : 'belum tercetak';
  return `Pesanan ${what} di printer ${gagal.join(' dan ')}. ${pesan}`;
}

/**
 * The switch has no default: under strict checks a new status without its own text fails to
 * compile.
 */
export function kitchenReprintMessage(result: KitchenPrintResult): string {
  switch (result.status) {
    case 'tercetak':
      return `Pesanan tercetak di printer ${result.tujuan.join(' dan ')}.`;
    case 'tanpa-printer':
      return 'Printer dapur dan bar belum diatur di perangkat ini.';
    case 'tidak-ada':
      return 'Tidak ada barang untuk dapur atau bar di nota ini.';
    case 'gagal':
      return kitchenPrintFailureText(result);
  }
}

export function labelReprintMessage(result: KitchenPrintResult): string {
  switch (result.status) {
    case 'tercetak':
      return 'Label tercetak ulang.';
    case 'tanpa-printer':
      return 'Printer label belum diatur di perangkat ini atau label kemasan tidak aktif di outlet ini.';
    case 'tidak-ada':
      return 'Tidak ada barang berlabel di nota ini.';
    case 'gagal':
      return kitchenPrintFailureText(result);
  }
}

/**
 * That the row exists is enough; its content isn't looked at.
 */
async function isAdopted(orderId: string): Promise<boolean> {
  return (await getFirst('SELECT order_id FROM kot_nota WHERE order_id = ?', [orderId])) !== null;
}

function logReprint(
  action: string,
  { nota }: KitchenPrintPlan,
  userId: string | null,
  detail: Record<string, unknown>,
): Promise<void> {
  // The order number is stored with the entry, so the log can be read without looking up the
  // order.
  const order_number = nota.local_order_number;
  const target = { targetId: nota.id, targetType: 'order' };
  return logAction({ category: 'order', action, userId, ...target, detail: { order_number, ...detail } });
}
