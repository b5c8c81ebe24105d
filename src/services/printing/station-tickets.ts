/*
 * Prints an order as kitchen tickets, one for each station that has something to make. The
 * contents of bundles are loaded once and attached to the items; then, station by station, the
 * printer is read, the lines are laid out to its paper width and the page is sent. The layout
 * itself touches neither printer nor database, so it can be had without printing. It answers null
 * for a station without work, and that null is what keeps an empty ticket from being sent.
 */
import type { Tables } from '@/db/rows';
import { formatQtyTimes } from '@/lib/money/quantity';
import { KITCHEN_STATIONS, type KitchenStation } from '@/lib/printer-roles';
import { couponPageToEscPos, plainLines, type StyledLine } from '@/printing/styled-line';
import { cutsPaper, getPrinterConfig, paperWidth, type CategoryPrinterMap } from '@/printing/printer-configs';
import { timesUnlessOne, type ReceiptItem } from '@/printing/receipt-items';
import {
  centerReceiptText,
  formatPaperTime,
  RECEIPT_COLUMNS,
  repeatChar,
  type PaperWidth,
} from '@/printing/receipt-lines';
import { printDocuments } from '@/printing/transport';
import { kotDestination } from '@/services/kitchen/kitchen-diff';
import { loadOrderBundleContents } from '@/services/menu/sold-bundles';

type Order = Pick<Tables['orders'], 'id' | 'local_order_number' | 'created_at' | 'order_type' | 'table_id'>;
type Item = ReceiptItem & { id: string; category_id: string | null };

/**
 * Prints everything on an order for both stations, whatever they know of it. Orders of the counter go through
 * the kitchen prints instead, which tell only what is new. Never fails.
 */
export async function printKOTAuto(
  order: Order,
  items: readonly Item[],
  categoryMap: CategoryPrinterMap,
  tableNumber: string | null,
): Promise<void> {
  const contents = await loadOrderBundleContents(order.id);
  const whole = items.map((item) => ({ ...item, komponen: contents.get(item.id) }));
  for (const station of KITCHEN_STATIONS) {
    // Each station has its own try, so a printer that fails at one is logged and the next station
    // still gets its ticket.
    try {
      const printer = await getPrinterConfig(station);
      const width = printer ? paperWidth(printer) : 58;
      const lines = buildKitchenTicketText(order, whole, station, categoryMap, width, tableNumber);
      if (printer && lines) {
        await printDocuments(printer, [couponPageToEscPos(lines, cutsPaper(printer))]);
      }
    } catch (error) {
      console.warn(`[AutoPrint] KOT ${station} error:`, error);
    }
  }
}

/** Null when the station has nothing to make. */
export function buildKitchenTicketText(
  order: Order,
  items: readonly Item[],
  station: KitchenStation,
  categoryMap: CategoryPrinterMap,
  widthMm: PaperWidth = 58,
  tableNumber: string | null = null,
): StyledLine[] | null {
  // A cancelled line is left out at both stations. An item without a category is passed on as
  // null, and kotDestination decides where it goes.
  const own = items.filter(
    (item) => item.cancelled !== 1 && kotDestination(item.category_id, categoryMap) === station,
  );
  if (own.length === 0) return null;
  const width = RECEIPT_COLUMNS[widthMm];
  const rule = repeatChar('=', width);
  const centred = (text: string) => centerReceiptText(text, width);
  const isSeated = order.order_type === 'dine_in';
  // With table number 7 this reads "Meja: 7"; without one the stored table id stands in, then a
  // dash.
  const place = isSeated
    ? `Meja: ${tableNumber ?? order.table_id ?? '-'}`
    : order.order_type.replace('_', ' ');
  // Under each item come its bundle parts, indented, and then its note; an item with neither takes
  // a single line.
  return plainLines([
    '',
    rule,
    centred('KITCHEN ORDER'),
    centred(station.toUpperCase()),
    rule,
    centred(`#${order.local_order_number}`),
    '',
    centred(place),
    centred(formatPaperTime(order.created_at, 'today')),
    repeatChar('-', width),
    ...own.flatMap(({ name, quantity, satuan, komponen, notes }) => [
      `${formatQtyTimes(quantity, satuan)} ${name.toUpperCase()}`,
      ...(komponen ?? []).map((part) => `  - ${part.name}${timesUnlessOne(part.quantity)}`),
      ...(notes ? [`  >> ${notes}`] : []),
    ]),
    rule,
    '',
  ]);
}
