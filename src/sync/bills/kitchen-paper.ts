import type { Obstacle } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { toServerTime } from '@/lib/server-clock';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { readRestoreTime } from '@/services/kitchen/adoption';
import type { PrintedRecord } from '@/services/kitchen/kitchen-diff';
import { isBesideOlderVersion } from '@/services/kitchen/older-version';
import { readKotPrintRole } from '@/services/kitchen/printer-role';
import { placeToldStatement } from '@/services/kitchen/table-notices';
import { isNumberedBy, type OrderOrigin } from '@/services/kitchen/whose-paper';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillChange } from './bill-change';
import { hasLeft, type BillCopy } from './bill-copy';
import type { BillTrouble } from './bill-notices';
import { dishStatements, marksOf, type Missing, type PaperHere } from './dish-paper';
import { portionsOn } from './late-lines';
import type { Portion } from './portions';
import type { LeftOutDishes } from './left-out-dishes';
import type { PulledBills } from './pulled-bills';

/** So long a change may have been on its way: some servers date it by when it came to them. */
const UNDER_WAY_MS = 15_000;
const MARKS_SQL = 'FROM kot_tercetak WHERE order_item_id IN (SELECT value FROM json_each(?))';
const MARK_SQL = 'json_array(order_item_id, tujuan, qty, tanda, dikirim)';

/** Null where this tablet has nothing to do with the paper of these bills. */
export async function readPaper(
  read: Query,
  portions: readonly Portion[],
  servers: ReadonlyMap<string, BillCopy>,
  { origins }: Pick<PulledBills, 'origins'>,
): Promise<{ paper: PaperHere | null; obstacles: readonly Obstacle[] }> {
  const lines = JSON.stringify(portions.map(({ line }) => line.id));
  const orders = new Map(portions.map(({ order }) => [order.id, order]));
  const [marks, adopted, role, restoredAt] = await Promise.all([
    read<PrintedRecord & { state: string }>(`SELECT *, ${MARK_SQL} AS state ${MARKS_SQL}`, [lines]),
    read<{ id: string }>(
      'SELECT order_id AS id FROM kot_nota WHERE order_id IN (SELECT value FROM json_each(?))',
      [JSON.stringify([...orders.keys(), ...origins.values()])],
    ),
    readKotPrintRole(read),
    readRestoreTime(read),
  ]);
  const obstacles = [
    {
      condition: `(SELECT json_group_array(${MARK_SQL}) ${MARKS_SQL}) IS NOT ?`,
      values: [lines, `[${marks.map(({ state }) => state).join()}]`],
    },
  ];
  // Its own orders count from the start: the app may have ended before their first paper.
  const own = [...orders.values()].filter(
    (order) =>
      isNumberedBy(role.kodePerangkat, order as unknown as OrderOrigin) &&
      textOf(order.created_at) >= restoredAt,
  );
  const handled = new Set([...adopted, ...own].map(({ id }) => id));
  const isNamed = role.setelan.dariPusat || role.setelan.dariTablet;
  if (marks.length === 0 && handled.size === 0 && !isNamed) return { paper: null, obstacles };
  const pulled = [...servers.values()].flatMap((bill) => bill.lines);
  const dishes = new Set([...portions.map(({ line }) => line), ...pulled].map((line) => line.menu_item_id));
  const [isBesideOlder, menu, categoryMap, labelCategories, options] = await Promise.all([
    isBesideOlderVersion(read),
    read<Tables['menu_items']>(
      'SELECT id, category_id, jenis_item FROM menu_items WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify([...dishes])],
    ),
    readCategoryPrinterMap(read),
    readLabelCategories(read),
    read<PulledRow>(
      `SELECT order_item_id, option_name FROM order_item_modifiers
       WHERE order_item_id IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
      [lines],
    ),
  ]);
  const records = marks.map((mark) => {
    const { state: _, ...record } = mark;
    return record;
  });
  const printing = {
    isBesideOlder,
    menu: new Map(menu.map((dish) => [dish.id, dish])),
    categoryMap,
    labelCategories,
    options: groupBy(options, ({ order_item_id }) => order_item_id),
  };
  return { paper: { records, handled, role, ...printing }, obstacles };
}

/**
 * What others have done counts as told, unless it is this tablet that tells the kitchen of it. What it still owes stays
 * owed, and portions that have only moved take their paper along.
 */
export function paperStatements(
  changes: ReadonlyMap<string, BillChange>,
  portions: readonly Portion[],
  {
    unknown,
    origins,
    late,
    leftOut,
  }: Pick<PulledBills, 'unknown' | 'origins' | 'late'> & { leftOut: LeftOutDishes },
  troubles: readonly BillTrouble[],
  paper: PaperHere | null,
): BatchStatement[] {
  if (!paper) return [];
  const inFamily = ({ line }: Portion) => familyOf(textOf(line.id));
  const known = portions.flatMap((portion) => {
    if (late.has(textOf(portion.line.id))) return [];
    if (!unknown.has(textOf(portion.order.id))) return portion;
    // It was called off here, until a payment elsewhere came without it.
    const cancel_reason = leftOut[textOf(portion.line.id)];
    if (cancel_reason) return { ...portion, line: { ...portion.line, cancelled: 1, cancel_reason } };
    const id = origins.get(portion.line.id);
    return id === undefined ? [] : { ...portion, order: { ...portion.order, id } };
  });
  const before = groupBy(known, inFamily);
  const now = groupBy(portionsNow(changes, portions), inFamily);
  const records = groupBy(paper.records, ({ order_item_id }) => familyOf(order_item_id));
  const lost = groupBy(
    troubles.filter((trouble): trouble is Missing => trouble.kind === 'missing'),
    inFamily,
  );
  const marks = marksOf(changes);
  // Where nothing has happened to a dish since, its paper stays as it is: paid bills come more than once.
  const isChanged = (family: string) => {
    const [was, is] = [before.get(family) ?? [], now.get(family) ?? []];
    return lost.has(family) || was.length !== is.length || was.some((portion) => !is.includes(portion));
  };
  const families = [...new Set([...before.keys(), ...now.keys()])].filter(isChanged);
  return [
    ...families.flatMap((family) =>
      dishStatements({
        before: before.get(family) ?? [],
        now: now.get(family) ?? [],
        missing: lost.get(family) ?? [],
        records: records.get(family) ?? [],
        marks,
        paper,
      }),
    ),
    ...[...changes].flatMap(([id, change]) => placeStatements(id, change, paper)),
  ];
}

/** A bill may only lose a dish that stands elsewhere: whatever else is on it was there before, and hasn't been looked up. */
function portionsNow(changes: ReadonlyMap<string, BillChange>, portions: readonly Portion[]): Portion[] {
  const elsewhere = portions.filter(({ order }) => !changes.has(textOf(order.id)));
  const known = new Set(portions.map(({ line }) => line.id));
  const joined = [...changes.values()].flatMap(({ before, now }) => {
    const others = new Set(before.lines.map(({ id }) => id).filter((id) => !known.has(id)));
    return portionsOn(now).filter(({ line }) => !others.has(line.id));
  });
  return [...new Map([...elsewhere, ...joined].map((one) => [one.line.id, one])).values()];
}

/** Whoever moves guests to another table, or joins their bill to another, tells the kitchen, too. */
function placeStatements(
  id: string,
  { before, server, now }: BillChange,
  { handled, role, records }: PaperHere,
): BatchStatement[] {
  const places = (['table_id', 'arena_meja', 'arena_sesi_id'] as const).map((column) => [
    textOf(before.order[column]),
    textOf(now.order[column]),
  ]);
  const isSame = places.every(([was, is]) => was === is) && hasLeft(before) === hasLeft(now);
  if (isSame || !handled.has(id) || role.setelan.dariTablet) return [];
  // Paper that has come out here since names the old table: this tablet says, too, where they sit. Where that can't be
  // known, the kitchen rather hears it twice than brings food to the wrong table.
  const movedAt = Date.parse(textOf(server?.order.updated_at)) - UNDER_WAY_MS;
  const isLater = ({ order_id, dari_luar, updated_at }: PrintedRecord) =>
    order_id === id && dari_luar === 0 && Date.parse(toServerTime(textOf(updated_at))) >= movedAt;
  if (!hasLeft(now) && records.some(isLater)) return [];
  return [placeToldStatement(id)];
}
