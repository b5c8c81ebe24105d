import { query, type Query } from '@/db/database';
import { REFUNDED_QTY_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import { subtractQty, toMilli } from '@/lib/money/quantity';
import { isMoveReason } from '@/lib/order/move-reasons';
import type { OrderType } from '@/lib/order/order-values';
import { KITCHEN_STATIONS, type KitchenDestination, type KitchenStation } from '@/lib/printer-roles';
import type { KitchenDiff, KitchenPortions } from '@/printing/kitchen-ticket';
import type { CategoryPrinterMap } from '@/printing/printer-configs';
import { readPaidElsewhere, type LineToMake, type MenuOfLine } from './paid-elsewhere';
import { toldPortions, toldSince } from './told-portions';

/** An order's line as the kitchen's paper sees it. */
export interface KitchenLine {
  id: string;
  nama: string;
  /** Null for what no station makes. */
  tujuan: KitchenStation | null;
  /** Rent, a wash: nothing for the kitchen, which isn't told either when it goes. */
  isService: boolean;
  quantity: number;
  /** How many of them were given back for their money. */
  returned?: number;
  satuan: string | null;
  cancelled: boolean;
  /** Its portions stand on another line, also where that hasn't come yet: its paper follows them. */
  hasMoved?: boolean;
  catatan: string | null;
  pilihan: string[];
  komponen: { name: string; quantity: number }[] | null;
  /** The dish gets a sticker. */
  label: boolean;
}

/** What a destination has printed of a line. */
export type PrintedRecord = Tables['kot_tercetak'];

const NOTHING: ReadonlySet<string> = new Set();
/** Of a line that is gone, only the name is left. */
const UNKNOWN = { satuan: null, catatan: null, pilihan: [], komponen: null };

export async function loadKitchenLines(
  orderId: string,
  categoryMap: CategoryPrinterMap,
  labelCategories: ReadonlySet<string> = NOTHING,
): Promise<KitchenLine[]> {
  return (await loadKitchenLinesOf([orderId], categoryMap, labelCategories)).get(orderId) ?? [];
}

/** The lines of many orders with one question, by order. */
export async function loadKitchenLinesOf(
  orderIds: readonly string[],
  categoryMap: CategoryPrinterMap,
  labelCategories: ReadonlySet<string> = NOTHING,
  read: Query = query,
): Promise<Map<string | null, KitchenLine[]>> {
  type Row = LineToMake & MenuOfLine;
  const stored = await read<Row>(
    `SELECT oi.*, menu_items.category_id, menu_items.jenis_item, ${REFUNDED_QTY_SQL} AS returned,
       (SELECT json_group_array(option_name) FROM
         (SELECT option_name FROM order_item_modifiers WHERE order_item_id = oi.id ORDER BY rowid)) AS pilihan,
       (SELECT json_group_array(json_object('name', name, 'quantity', quantity)) FROM
         (SELECT name, quantity FROM order_item_components WHERE order_item_id = oi.id ORDER BY rowid)) AS komponen
     FROM order_items AS oi LEFT JOIN menu_items ON menu_items.id = oi.menu_item_id
     WHERE oi.order_id IN (${marks(orderIds)}) ORDER BY oi.rowid`,
    orderIds,
  );
  const rows = [...stored, ...(await readPaidElsewhere(read, orderIds))];
  const lines = groupBy(rows, (row) => row.order_id);
  return new Map([...lines].map(([orderId, own]) => [orderId, own.map(kitchenLine)]));

  function kitchenLine(row: Row): KitchenLine {
    const komponen = JSON.parse(row.komponen) as { name: string; quantity: number }[];
    const isService = row.jenis_item === 'jasa';
    return {
      id: row.id,
      nama: row.name,
      tujuan: isService ? null : kotDestination(row.category_id, categoryMap),
      isService,
      quantity: row.quantity,
      returned: row.returned,
      satuan: row.satuan,
      cancelled: row.cancelled === 1,
      hasMoved: row.cancelled === 1 && isMoveReason(row.cancel_reason ?? ''),
      catatan: row.notes,
      pilihan: [row.variant_name ?? '', ...(JSON.parse(row.pilihan) as string[])].filter(Boolean),
      komponen: komponen.length > 0 ? komponen : null,
      label: row.category_id !== null && labelCategories.has(row.category_id),
    };
  }
}

/** Where a category's dishes are made: in the kitchen, unless it was sent elsewhere or nowhere. */
export function kotDestination(
  categoryId: string | null,
  categoryMap: CategoryPrinterMap,
): KitchenStation | null {
  const printer = categoryMap[categoryId ?? ''] ?? 'dapur';
  return KITCHEN_STATIONS.find((station) => station === printer) ?? null;
}

/** How the line is to be made; another mark means that the kitchen must hear of it again. */
export function kotLineMark({ catatan, pilihan }: Pick<KitchenLine, 'catatan' | 'pilihan'>): string {
  const note = catatan?.trim() ?? '';
  const options = pilihan.map((option) => option.trim()).filter(Boolean);
  return note || options.length > 0 ? JSON.stringify([note, options]) : '';
}

/** What a destination must still be told of an order: the difference between its lines and what has printed. */
export function diffKitchenTicket(
  destination: KitchenDestination,
  lines: readonly KitchenLine[],
  records: readonly PrintedRecord[],
  isDead = false,
): KitchenDiff {
  const printed = new Map(
    records.filter(({ tujuan }) => tujuan === destination).map((record) => [record.order_item_id, record]),
  );
  const diff: KitchenDiff = {
    baru: [],
    batal: [],
    ubah: [],
    ragu: [],
    catat: [],
    pernahCetak: [...printed.values()].some(({ qty, dikirim }) => qty > 0 || dikirim === null),
  };
  for (const line of lines) {
    const record = printed.get(line.id);
    printed.delete(line.id);
    if (line.hasMoved || (line.isService && destination !== 'label')) continue;
    const isWanted = !isDead && !line.cancelled && belongsTo(line, destination);
    compare(line, record, isWanted ? wantedPortions(line, record) : 0);
  }
  // Lines that are gone from the order are called off under the name that the kitchen knows.
  for (const record of printed.values()) {
    const { order_item_id: id, nama } = record;
    const [told, isDoubtful] = [toldPortions(record), repeatDoubt({ id, nama, ...UNKNOWN }, record)];
    if (told > 0) diff.batal.push({ id, nama, qty: told });
    if (told > 0 || isDoubtful) diff.catat.push({ order_item_id: id, nama, qty: 0, tanda: '' });
  }
  return diff;

  /** What may be out already is told again as such, step by step; all else follows from its being known. */
  function repeatDoubt(portion: Omit<KitchenPortions, 'qty'>, record: PrintedRecord | undefined): boolean {
    const steps = toldSince(record);
    const differences = steps.map(([qty], index) =>
      subtractQty(qty, index > 0 ? steps[index - 1]![0] : record!.qty),
    );
    const doubts = differences.filter((qty) => qty !== 0);
    diff.ragu.push(...doubts.map((qty) => ({ ...portion, qty: Math.abs(qty), isBatal: qty < 0 })));
    return doubts.length > 0;
  }

  function compare(line: KitchenLine, record: PrintedRecord | undefined, wanted: number): void {
    const done = record ? toldPortions(record) : 0;
    const mark = kotLineMark(line);
    const kept = Math.min(wanted, done);
    const more = toMilli(wanted) - toMilli(done);
    const isOtherwise = kept > 0 && toldMarks(record!).some((told) => told !== mark);
    const isDoubtful = repeatDoubt(portions(line, 0), record);
    if (more === 0 && !isOtherwise && !isDoubtful) return;
    if (isOtherwise) diff.ubah.push(portions(line, kept));
    if (more > 0) diff.baru.push(portions(line, subtractQty(wanted, done)));
    if (more < 0) {
      const { id, satuan } = line;
      diff.batal.push({ id, nama: record?.nama || line.nama, qty: subtractQty(done, wanted), satuan });
    }
    diff.catat.push({ order_item_id: line.id, nama: line.nama, qty: wanted, tanda: mark });
  }
}

export function kotPlaceLabel(type: OrderType | null, tableNumber: string | null): string {
  if (type === 'dine_in' && tableNumber) return `Meja ${tableNumber}`;
  return (type && PLACES[type]) ?? (type ?? '').replace('_', ' ');
}

const PLACES: Partial<Record<OrderType, string>> = {
  dine_in: 'Makan di Tempat',
  takeaway: 'Bawa Pulang',
  delivery: 'Antar',
  canvasser: 'Canvasser',
};

/** What is sold by measure is one thing to make; of anything else only whole portions are. */
export function portionsOf({ quantity, satuan }: Pick<KitchenLine, 'quantity' | 'satuan'>): number {
  return Math.max(0, satuan ? toMilli(quantity) / 1000 : Math.trunc(quantity));
}

/** How the destination may believe that the line is to be made. */
function toldMarks(record: PrintedRecord): string[] {
  return [...(record.qty > 0 ? [record.tanda] : []), ...toldSince(record).map(([, mark]) => mark)];
}

/** What came back isn't made any more, unless the destination knows of it: then it may be eaten already. */
function wantedPortions(line: KitchenLine, record: PrintedRecord | undefined): number {
  const kept = portionsOf({ ...line, quantity: subtractQty(line.quantity, line.returned ?? 0) });
  return Math.max(kept, Math.min(portionsOf(line), record ? toldPortions(record) : 0));
}

function belongsTo(line: KitchenLine, destination: KitchenDestination): boolean {
  return destination === 'label' ? line.label : line.tujuan === destination;
}

function portions(line: KitchenLine, qty: number): KitchenPortions {
  const { id, nama, satuan, catatan, pilihan, komponen } = line;
  return { id, nama, qty, satuan, catatan, pilihan, komponen };
}
