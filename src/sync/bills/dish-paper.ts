import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly } from '@/db/statements';
import { isFirstOfFamily } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { toMilli } from '@/lib/money/quantity';
import { orderedPortions } from '@/lib/order/portion-id';
import { textOf } from '@/lib/parse-object';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import type { CategoryPrinterMap } from '@/printing/printer-configs';
import { labelsOf } from '@/services/kitchen/adoption';
import { followDish, type DishRow } from '@/services/kitchen/follow-dish';
import { kotDestination, kotLineMark, portionsOf, type PrintedRecord } from '@/services/kitchen/kitchen-diff';
import { printsAsHolder } from '@/services/kitchen/older-version';
import type { KotPrintRole } from '@/services/kitchen/printer-role';
import { printsForOthers, type OrderOrigin } from '@/services/kitchen/whose-paper';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillChange } from './bill-change';
import type { BillTrouble } from './bill-notices';
import { countPortions, heirsOf, stateOf, type Portion } from './portions';

/** What this tablet knows of the kitchen's paper for the dishes of a join. */
export interface PaperHere {
  records: readonly PrintedRecord[];
  /** Orders for whose paper this tablet answers. */
  handled: ReadonlySet<unknown>;
  role: KotPrintRole;
  isBesideOlder: boolean;
  menu: ReadonlyMap<unknown, Pick<Tables['menu_items'], 'category_id' | 'jenis_item'>>;
  categoryMap: CategoryPrinterMap;
  labelCategories: ReadonlySet<string>;
  /** The options of each line. */
  options: ReadonlyMap<unknown, readonly PulledRow[]>;
}

/** It has to be ordered once more. */
export type Missing = Extract<BillTrouble, { kind: 'missing' | 'late' | 'overpaid' }>;

/** A dish whose bills others have changed, in all lines that its portions stood in before and stand in now. */
interface ChangedPortions {
  before: readonly Portion[];
  now: readonly Portion[];
  /** They have to be ordered once more. */
  missing: readonly Missing[];
  records: readonly PrintedRecord[];
  marks: Marks;
  paper: PaperHere;
}

export function dishStatements({
  before,
  now,
  missing,
  records,
  marks,
  paper,
}: ChangedPortions): BatchStatement[] {
  const isHandled = ({ order }: Portion) => paper.handled.has(order.id);
  const all = [...now, ...before];
  const { line, order } = all.find((row) => isFirstOfFamily(textOf(row.line.id))) ?? all[0]!;
  const first = {
    id: textOf(line.id),
    orderedAt: textOf(line.created_at) || null,
    order: order as unknown as OrderOrigin,
  };
  const asHolder = paper.isBesideOlder ? printsAsHolder(first, paper.role) : null;
  const isOurs = asHolder === null ? printsForOthers(first, paper.role) : asHolder && before.length === 0;
  if (!isOurs && records.length === 0 && !all.some(isHandled)) return [];
  const satuan = textOf(line.satuan) || null;
  // Called off here, and paid all the same: whoever took the money gives it back, and nobody makes it.
  const off = before.filter((row) => stateOf(row) === 'off');
  const isIn = (rows: readonly Portion[], { line }: Portion) => rows.some((row) => row.line.id === line.id);
  const moved = now.filter((row) => stateOf(row) === 'moved' && isIn(off, row));
  const calledOff = [...off, ...moved.flatMap((row) => heirsOf(row, now))];
  const isBackPaid = (row: Portion) => stateOf(row) === 'paid' && isIn(calledOff, row);
  const paidFor = [...off.filter((row) => !isIn(now, row)), ...now.filter(isBackPaid)].map(
    ({ line }) => line,
  );
  const gone = now.length === 0 ? before.filter((row) => stateOf(row) === 'open').map((row) => row.line) : [];
  return destinationsOf(line, paper).flatMap((tujuan) => {
    const portions = (quantity: unknown) =>
      (tujuan === 'label' ? labelsOf : portionsOf)({ quantity: Number(quantity), satuan });
    const rowOf = (row: Portion, when: 'before' | 'now'): DishRow => ({
      id: textOf(row.line.id),
      orderId: textOf(row.order.id),
      nama: textOf(row.line.name),
      tanda: marks.get(row.line.id)?.[when] ?? markOf(row.line, paper.options.get(row.line.id)),
      portions: portions(row.line.quantity),
      state: isBackPaid(row) ? 'idle' : paperStateOf(row),
      isHandled: isHandled(row),
    });
    const told = records.filter((record) => record.tujuan === tujuan);
    const isSeen = ({ line: { id } }: Portion) =>
      before.some((row) => row.line.id === id && stateOf(row) === 'late') &&
      told.some(({ order_item_id }) => order_item_id === id);
    const late = now.filter((row) => stateOf(row) === 'late' && !isSeen(row));
    const lost = [...late.map((row) => row.line), ...missing, ...gone];
    const result = followDish(
      {
        tujuan,
        before: before.map((row) => ({ ...rowOf(row, 'before'), state: paperStateOf(row) })),
        now: now.map((row) => rowOf(row, 'now')),
        wantedBefore: portions(countWanted(before) / 1000),
        wanted: portions(countWanted(now, [...paidFor, ...missing]) / 1000),
        again: portions(Math.min(countLost(lost), countLeft(now)) / 1000),
        isOurs,
        isNamed: paper.role.setelan.dariPusat || paper.role.setelan.dariTablet,
      },
      told,
    );
    return changedStatements(told, result);
  });
}

const STATES = { open: 'live', paid: 'live', late: 'idle', off: 'off', moved: 'moved' } as const;

/** Of a bill that was called off, nothing is told but what is off. */
function paperStateOf(row: Portion): DishRow['state'] {
  const state = stateOf(row);
  return state === 'late' && row.order.status === 'cancelled' ? 'off' : STATES[state];
}

/** In thousandths. What has left one bill and not yet come to another is still to be made. */
function countWanted(rows: readonly Portion[], without: readonly { quantity?: unknown }[] = []): number {
  const sum = (...states: readonly ReturnType<typeof stateOf>[]) =>
    countPortions(rows.filter((row) => states.includes(stateOf(row))));
  const ordered = orderedPortions(rows.map(({ line }) => line));
  if (ordered === null) return sum('open', 'paid');
  const lost = countLost(without);
  // What came late may be a portion that the payment has in another line.
  const late = Math.min(sum('late'), Math.max(0, ordered - sum('off') - sum('paid')));
  return Math.max(0, ordered - sum('off') - late - lost);
}

const countLost = (lost: readonly { quantity?: unknown }[]) =>
  lost.reduce((sum, { quantity }) => sum + toMilli(Number(quantity)), 0);

/** Portions that nobody has called off or paid: what came late as one line may hold some that were called off elsewhere. */
function countLeft(rows: readonly Portion[]): number {
  const ended = rows.filter((row) => ['off', 'paid'].includes(stateOf(row)));
  return Math.max(0, (orderedPortions(rows.map(({ line }) => line)) ?? Infinity) - countPortions(ended));
}

/** How each line of a bill that others have changed was to be made before, and is now. */
export type Marks = ReadonlyMap<unknown, { before?: string; now?: string }>;

export function marksOf(changes: ReadonlyMap<string, BillChange>): Marks {
  const marks = new Map<unknown, { before?: string; now?: string }>();
  for (const change of changes.values()) {
    for (const when of ['before', 'now'] as const) {
      const { lines, modifiers } = change[when];
      const options = groupBy(modifiers, ({ order_item_id }) => order_item_id);
      for (const line of lines) {
        marks.set(line.id, { ...marks.get(line.id), [when]: markOf(line, options.get(line.id)) });
      }
    }
  }
  return marks;
}

function markOf(line: PulledRow, options: readonly PulledRow[] = []): string {
  return kotLineMark({
    catatan: textOf(line.notes),
    pilihan: [line.variant_name, ...options.map(({ option_name }) => option_name)].map(textOf),
  });
}

function changedStatements(
  before: readonly PrintedRecord[],
  now: readonly PrintedRecord[],
): BatchStatement[] {
  const known = new Map(before.map((record) => [record.order_item_id, record]));
  const changed = now.filter(
    (record) => JSON.stringify(record) !== JSON.stringify(known.get(record.order_item_id)),
  );
  const updated_at = nowIso();
  const gone = before.filter((record) => !now.some((one) => one.order_item_id === record.order_item_id));
  return [
    ...[...gone, ...changed].map(({ order_item_id, tujuan }) => ({
      statement: 'DELETE FROM kot_tercetak WHERE order_item_id = ? AND tujuan = ?',
      values: [order_item_id, tujuan],
    })),
    ...changed.map((record) =>
      insertQuietly('kot_tercetak', { ...record, updated_at: record.updated_at ?? updated_at }),
    ),
  ];
}

function destinationsOf(
  { menu_item_id }: PulledRow,
  { menu, categoryMap, labelCategories }: PaperHere,
): KitchenDestination[] {
  const { category_id: category = null, jenis_item } = menu.get(menu_item_id) ?? {};
  const station = jenis_item === 'jasa' ? null : kotDestination(category, categoryMap);
  const isLabelled = category !== null && labelCategories.has(category);
  return [...(station ? [station] : []), ...(isLabelled ? ['label' as const] : [])];
}
