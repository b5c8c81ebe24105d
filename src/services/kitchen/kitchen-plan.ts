import { query, type Query } from '@/db/database';
import { GAME_TABLE_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import { subtractQty } from '@/lib/money/quantity';
import { isUndone } from '@/lib/order/order-values';
import { namaPembeli } from '@/lib/people/buyer-name';
import { KITCHEN_STATIONS, type KitchenStation } from '@/lib/printer-roles';
import { kotDiffHasChanges, type KitchenDiff, type KitchenTicketHead } from '@/printing/kitchen-ticket';
import type { LabelSequence } from '@/printing/label-units';
import {
  getPrinterConfig,
  readCategoryPrinterMap,
  readLabelCategories,
  type PrinterConfig,
} from '@/printing/printer-configs';
import { labelsOf } from './adoption';
import {
  diffKitchenTicket,
  kotPlaceLabel,
  loadKitchenLinesOf,
  type KitchenLine,
  type PrintedRecord,
} from './kitchen-diff';

export interface KitchenPrinter {
  tujuan: KitchenStation;
  cfg: PrinterConfig;
}

export type KitchenOrder = Pick<
  Tables['orders'],
  | 'id'
  | 'local_order_number'
  | 'order_type'
  | 'status'
  | 'table_id'
  | 'customer_name'
  | 'refunded_at'
  | 'created_at'
>;

/** What an order still owes its printers. */
export interface KitchenPrintPlan {
  nota: KitchenOrder;
  kepala: KitchenTicketHead;
  perPrinter: (KitchenPrinter & { selisih: KitchenDiff })[];
  label: { cfg: PrinterConfig; selisih: KitchenDiff; urutan: LabelSequence } | null;
}

export async function listKitchenPrinters(): Promise<KitchenPrinter[]> {
  const configs = await Promise.all(KITCHEN_STATIONS.map(getPrinterConfig));
  return KITCHEN_STATIONS.flatMap((tujuan, index) => {
    const cfg = configs[index];
    return cfg ? [{ tujuan, cfg }] : [];
  });
}

export async function loadKitchenPrintPlan(
  orderId: string,
  printers: readonly KitchenPrinter[],
  labelPrinter: PrinterConfig | null,
  read: Query = query,
): Promise<KitchenPrintPlan | null> {
  return (await loadKitchenPrintPlans([orderId], printers, labelPrinter, read))[0] ?? null;
}

/** The same for many orders, with no more questions than for one. */
export async function loadKitchenPrintPlans(
  orderIds: readonly string[],
  printers: readonly KitchenPrinter[],
  labelPrinter: PrinterConfig | null,
  read: Query = query,
): Promise<KitchenPrintPlan[]> {
  const [orders, categoryMap, labelCategories, records] = await Promise.all([
    read<KitchenOrder & { meja: string | null; arena_meja: string | null }>(
      `SELECT o.id, o.local_order_number, o.order_type, o.status, o.table_id, o.customer_name, o.refunded_at,
         o.created_at, dining_tables.table_number AS meja, ${GAME_TABLE_SQL} AS arena_meja
       FROM orders AS o LEFT JOIN dining_tables ON dining_tables.id = o.table_id
       WHERE o.id IN (${marks(orderIds)}) ORDER BY o.created_at`,
      orderIds,
    ),
    readCategoryPrinterMap(read),
    labelPrinter ? readLabelCategories(read) : undefined,
    read<PrintedRecord>(`SELECT * FROM kot_tercetak WHERE order_id IN (${marks(orderIds)})`, orderIds),
  ]);
  const lines = await loadKitchenLinesOf(orderIds, categoryMap, labelCategories, read);
  const printed = groupBy(records, ({ order_id }) => order_id);
  return orders.map(({ meja, arena_meja: gameTable, ...nota }) => {
    const [done, isDead] = [printed.get(nota.id) ?? [], isUndone(nota)];
    const stored = lines.get(nota.id) ?? [];
    const own = nota.status === 'paid' ? stored.map((line) => atToldStation(line, done)) : stored;
    // What was paid may already be eaten: when it is undone, the kitchen hears nothing.
    const isHeard = !isDead || nota.status === 'cancelled';
    return {
      nota,
      kepala: {
        nomor: nota.local_order_number,
        // Who plays is served there, however the counter calls the sale.
        tempat: gameTable || kotPlaceLabel(nota.order_type, meja),
        pelanggan: gameTable ? namaPembeli(nota.customer_name, gameTable) : nota.customer_name,
        waktu: new Date(),
      },
      perPrinter: (isHeard ? printers : [])
        .map((printer) => ({ ...printer, selisih: diffKitchenTicket(printer.tujuan, own, done, isDead) }))
        .filter(({ selisih }) => kotDiffHasChanges(selisih)),
      label: labelPrinter && isHeard ? labelPlan(labelPrinter, own, done, isDead) : null,
    };
  });
}

/** New or changed portions lack their sticker. One that is out can't be called off. */
export function owesLabels({ label }: KitchenPrintPlan): boolean {
  return label !== null && hasStickers(label.selisih);
}

export function hasStickers({ baru, ubah, ragu }: KitchenDiff): boolean {
  return baru.length + ubah.length > 0 || ragu.some(({ isBatal }) => !isBatal);
}

/** The order's labelled lines, with a sticker counted as a portion. */
export function labelLines(lines: readonly KitchenLine[]): KitchenLine[] {
  return lines.map((line) => {
    const quantity = labelsOf(line);
    const kept = labelsOf({ ...line, quantity: subtractQty(line.quantity, line.returned ?? 0) });
    return { ...line, quantity, returned: quantity - kept, satuan: null };
  });
}

/** What is paid was made where it was told, wherever its category goes by now. */
function atToldStation(line: KitchenLine, records: readonly PrintedRecord[]): KitchenLine {
  const told = KITCHEN_STATIONS.find((station) =>
    records.some(
      ({ order_item_id: id, tujuan, qty, dikirim }) =>
        id === line.id && tujuan === station && (qty > 0 || dikirim !== null),
    ),
  );
  return told ? { ...line, tujuan: told } : line;
}

function labelPlan(
  cfg: PrinterConfig,
  lines: readonly KitchenLine[],
  records: readonly PrintedRecord[],
  isDead: boolean,
): KitchenPrintPlan['label'] {
  const counted = labelLines(lines);
  const selisih = diffKitchenTicket('label', counted, records, isDead);
  if (!kotDiffHasChanges(selisih)) return null;
  const alive = isDead ? [] : counted.filter((line) => line.label && !line.cancelled && line.quantity > 0);
  return { cfg, selisih, urutan: alive.map(({ id, quantity }) => ({ id, qty: quantity })) };
}
