import type { BatchStatement, Query } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject, textOf } from '@/lib/parse-object';
import { isSettled } from './bill-copy';
import { changeLine, type BillChange, type BillsHere } from './bill-change';
import { portionsOn } from './late-lines';
import { isMoved, wasSeen } from './line-reasons';
import { stateOf, type Portion } from './portions';

const KEY = 'menu_dibatalkan';
/** They come within minutes, or never. */
const MOST_KEPT = 100;
/** Those that the answer brings which is being written. */
const COMING_KEY = 'menu_dibatalkan_datang';

/** Why each was called off, by its line. */
export type LeftOutDishes = Readonly<Record<string, string>>;

/**
 * Dishes that were called off here, and that a payment elsewhere didn't have either: the server, which hasn't heard of
 * it, may bring them back on a bill of their own.
 */
export const readLeftOutDishes = (read: Query) => readReasons(KEY, read);
export const readComingDishes = (read: Query) => readReasons(COMING_KEY, read);

async function readReasons(key: string, read: Query): Promise<LeftOutDishes> {
  return (parseObject(await readSetting(key, read)) ?? {}) as LeftOutDishes;
}

export const comingDishesStatement = (dishes: LeftOutDishes) =>
  settingUpsertStatement(COMING_KEY, JSON.stringify(dishes));
export const forgetComingDishesStatement = () => deleteSettingStatement(COMING_KEY);

export function leftOutStatements(
  changes: ReadonlyMap<string, BillChange>,
  known: LeftOutDishes,
): BatchStatement[] {
  const news = [...changes.values()].flatMap(({ before, now }) => {
    if (!isSettled(now.order)) return [];
    // What was moved there before, the next bill brings.
    const there = new Set(now.lines.filter((line) => !isMoved(line)).map(({ id }) => id));
    return Object.entries(reasonsOf(portionsOn(before).filter(({ line }) => !there.has(line.id))));
  });
  if (news.length === 0) return [];
  const kept = [...Object.entries(known), ...news].slice(-MOST_KEPT);
  return [settingUpsertStatement(KEY, JSON.stringify(Object.fromEntries(kept)))];
}

/** Of these portions, those that somebody has called off. */
export function reasonsOf(portions: readonly Portion[]): LeftOutDishes {
  const off = portions.filter((portion) => stateOf(portion) === 'off');
  return Object.fromEntries(
    off.map(({ line, order }) => [textOf(line.id), textOf(line.cancel_reason) || textOf(order.void_reason)]),
  );
}

/** They are nobody's order any more, whichever bill they come back on. */
export function callOffAgain(
  changes: Map<string, BillChange>,
  { portions, local }: BillsHere,
  leftOut: LeftOutDishes,
): void {
  // What has left a paid bill was settled when the payment came.
  for (const portion of portions.filter(({ order }) => !isSettled(order))) {
    const cancel_reason = leftOut[textOf(portion.line.id)];
    // Whoever moved it, or took it for one that stands elsewhere, hadn't heard that it was called off.
    if (cancel_reason === undefined || !['open', 'moved'].includes(stateOf(portion))) continue;
    changeLine(portion, { cancelled: 1, cancel_reason, discount_amount: 0 }, changes, local);
  }
}

/**
 * What others had called off with a bill for which money was taken here before that: it may have come to the paid bill
 * with their copy, as if it had been sold.
 */
export function callOffUnpaid(changes: Map<string, BillChange>, { portions, local }: BillsHere): void {
  for (const portion of portions.filter(({ line, isLate }) => isLate && wasSeen(line))) {
    changeLine(portion, { cancelled: 1, discount_amount: 0 }, changes, local);
  }
}
