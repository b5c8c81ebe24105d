import { groupBy } from '@/lib/group-by';
import { subtractQty } from '@/lib/money/quantity';
import type { KitchenDestination } from '@/lib/printer-roles';
import type { PrintedRecord } from './kitchen-diff';
import { atMost, followPortions, moreThan, together, toldPortions, withMorePortions } from './told-portions';

/** A line in which portions of a dish stand or have stood, as one destination sees it. */
export interface DishRow {
  id: string;
  orderId: string;
  nama: string;
  /** How it is to be made. */
  tanda: string;
  portions: number;
  /** Idle ones stand on a paid bill, and nobody has to make them: they came too late for it, or had been called off. */
  state: 'live' | 'idle' | 'off' | 'moved';
  /** This tablet answers for the paper of its order. */
  isHandled: boolean;
}

export interface ChangedDish {
  tujuan: KitchenDestination;
  before: readonly DishRow[];
  now: readonly DishRow[];
  /** How many were to be made, wherever they stand, and how many are now. */
  wantedBefore: number;
  wanted: number;
  /** So many were passed over by a payment, and people are asked to order them once more. */
  again: number;
  /** This tablet tells the kitchen of what others do about the dish. */
  isOurs: boolean;
  /** It is named for what others order, and looks at each of their orders. */
  isNamed: boolean;
}

/**
 * What a destination counts as told of a dish once others have changed its bills. What they have done is told, unless it
 * is this tablet that tells of it; what was still owed here stays owed; and portions that moved take their paper along.
 */
export function followDish(dish: ChangedDish, records: readonly PrintedRecord[]): PrintedRecord[] {
  const { tujuan, now, wanted, isOurs } = dish;
  const { told, toCallOff, settled } = sortRecords(dish, records);
  const live = placesOf(now, wanted, records);
  const places = live.map((row) => ({
    ...row,
    portions: subtractQty(row.portions, knownElsewhere(row, dish, records)),
  }));
  const { held, left } = followPortions(told, places);
  const standing = sumOf(live.map(({ portions }) => portions));
  const due = Math.min(standing, wanted);
  const known = subtractQty(toldOn(told), needlessBefore(dish, told));
  const owed = isOurs ? Math.max(0, subtractQty(due, known)) : Math.min(owedHere(dish, records), due);
  // Whoever orders again what a payment has passed over prints it again, too: who had printed it calls that off.
  const ownLeft = left.filter(({ dari_luar }) => dari_luar === 0);
  const needless = isOurs
    ? together([...left, ...held.values()], Math.max(0, subtractQty(known, wanted)))
    : together(ownLeft, dish.again);
  const idle = now.filter(
    ({ id, state }) => state === 'idle' && !settled.some(({ order_item_id }) => order_item_id === id),
  );
  return [
    ...settled,
    ...standingRecords(dish, live, held, subtractQty(standing, owed)),
    ...calledOffRecords(dish, [...toCallOff, ...needless]),
    ...idle.map((row) => withMorePortions(emptyRecord(row, tujuan), row.portions)),
  ];
}

/** Where the dish is to be made for. What has left one bill and not yet come to another counts on its old line. */
function placesOf(
  rows: readonly DishRow[],
  wanted: number,
  records: readonly PrintedRecord[],
): readonly DishRow[] {
  const live = rows.filter(({ state }) => state === 'live');
  const onTheWay = subtractQty(wanted, sumOf(live.map(({ portions }) => portions)));
  const moved = rows.filter(({ state }) => state === 'moved');
  const known = moved.find(({ id }) => records.some(({ order_item_id }) => order_item_id === id));
  const old = known ?? moved[0];
  return old && onTheWay > 0 ? [...live, { ...old, portions: onTheWay, isHandled: false }] : live;
}

/** Nothing is noted of what others have told of their own orders: there is no room for more paper. */
function knownElsewhere(
  { id, portions }: DishRow,
  { before, isOurs }: ChangedDish,
  records: readonly PrintedRecord[],
): number {
  const was = before.find((row) => row.id === id && row.state === 'live' && !row.isHandled);
  const isNoted = records.some((record) => record.order_item_id === id);
  return was && !isOurs && !isNoted ? Math.min(was.portions, portions) : 0;
}

/** What the destination believes is to be made, what is still to be called off here, and what needs nothing any more. */
function sortRecords({ before, now }: ChangedDish, records: readonly PrintedRecord[]) {
  const was = new Map(before.map((row) => [row.id, row]));
  const is = new Map(now.map((row) => [row.id, row]));
  const told: PrintedRecord[] = [];
  const toCallOff: PrintedRecord[] = [];
  const settled: PrintedRecord[] = [];
  for (const record of records) {
    const [earlier, row] = [was.get(record.order_item_id), is.get(record.order_item_id)];
    if (earlier?.state === 'idle' || (!earlier && !row)) settled.push(record);
    // A present that comes back is made after all.
    else if (earlier?.state === 'off' && row?.state !== 'live') toCallOff.push(record);
    else {
      const portions = earlier?.state === 'live' ? earlier.portions : Infinity;
      told.push(atMost(record, portions));
      toCallOff.push(moreThan(record, portions));
    }
  }
  return { told, toCallOff: toCallOff.filter((record) => toldPortions(record) > 0), settled };
}

/** What was still to be told here before others changed the dish. */
function owedHere({ before, wantedBefore }: ChangedDish, records: readonly PrintedRecord[]): number {
  const known = new Map(records.map((record) => [record.order_item_id, record]));
  const owed = placesOf(before, wantedBefore, records).map(({ id, portions, isHandled }) => {
    const record = known.get(id);
    return record || isHandled ? Math.max(0, subtractQty(portions, record ? toldPortions(record) : 0)) : 0;
  });
  return sumOf(owed);
}

/** What is paid though nobody has to make it counts as told, too: nobody has printed that. */
function needlessBefore(
  { before, wantedBefore, isOurs }: ChangedDish,
  told: readonly PrintedRecord[],
): number {
  const standing = sumOf(before.map(({ state, portions }) => (state === 'live' ? portions : 0)));
  const elsewhere = isOurs ? toldOn(told.filter(({ dari_luar }) => dari_luar === 1)) : 0;
  return Math.max(elsewhere, subtractQty(standing, wantedBefore), 0);
}

/** Of the portions that stand somewhere, so many are told. */
function standingRecords(
  { tujuan, before, isOurs, isNamed }: ChangedDish,
  places: readonly DishRow[],
  held: ReadonlyMap<string, PrintedRecord>,
  told: number,
): PrintedRecord[] {
  let more = subtractQty(told, toldOn([...held.values()]));
  // What was there before is owed sooner than what has just come.
  const known = new Set(before.map(({ id }) => id));
  const rows = places.toSorted((one, other) => Number(known.has(one.id)) - Number(known.has(other.id)));
  return rows.flatMap((row) => {
    const there = held.get(row.id) ?? emptyRecord(row, tujuan);
    const has = toldPortions(there);
    const change = Math.max(-has, Math.min(more, subtractQty(row.portions, has)));
    more = subtractQty(more, change);
    const record = withMorePortions(there, change);
    // Whatever isn't noted is owed where this tablet answers for the order or looks at all, and else told elsewhere.
    const isLookedAt = row.isHandled || (isOurs && isNamed);
    const isPlain = (isLookedAt || !isOurs) && toldPortions(record) === (isLookedAt ? 0 : row.portions);
    if (isPlain && !held.has(row.id)) return [];
    const isAsTold = !isOurs && before.some(({ tanda }) => tanda === record.tanda);
    return { ...record, order_id: row.orderId, tanda: isAsTold ? row.tanda : record.tanda };
  });
}

/** They stand on lines that were called off, or on none: the kitchen hears of these. */
function calledOffRecords({ before, now }: ChangedDish, records: readonly PrintedRecord[]): PrintedRecord[] {
  const wasOff = ({ id }: DishRow) => before.some((row) => row.id === id && row.state === 'off');
  const off = now.filter(({ state }) => state === 'off');
  // Of what had been called off before, the kitchen has heard already.
  const free = [...off.filter((row) => !wasOff(row)), ...off.filter(wasOff)];
  const isGone = ({ order_item_id }: PrintedRecord) => !now.some(({ id }) => id === order_item_id);
  // Of one line, some may have been called off here, and the rest elsewhere.
  const standing = groupBy(
    records.filter((record) => !isGone(record)),
    ({ order_item_id }) => order_item_id,
  );
  const { held, left } = followPortions(
    [...standing.values()].flatMap((ofLine) => together(ofLine)),
    free,
  );
  const result = new Map(held);
  for (const record of [...left, ...records.filter(isGone)]) {
    const isThere = isGone(record) || off.some((row) => row.id === record.order_item_id);
    const id = isThere ? record.order_item_id : (free[0]?.id ?? `${record.order_item_id}:batal`);
    result.set(id, {
      ...together([...(result.has(id) ? [result.get(id)!] : []), record])[0]!,
      order_item_id: id,
    });
  }
  // The paper may come from another bill, and is called off where its line stands.
  return [...result].map(([id, record]) => ({
    ...record,
    order_id: now.find((row) => row.id === id)?.orderId ?? record.order_id,
  }));
}

/** Told elsewhere, as far as it is told. */
const emptyRecord = ({ id, orderId, nama, tanda }: DishRow, tujuan: KitchenDestination): PrintedRecord => ({
  order_item_id: id,
  tujuan,
  order_id: orderId,
  nama,
  qty: 0,
  tanda,
  updated_at: null,
  dikirim: null,
  kiriman: null,
  dari_luar: 1,
});

const toldOn = (records: readonly PrintedRecord[]) => sumOf(records.map(toldPortions));

const sumOf = (quantities: readonly number[]) =>
  quantities.reduce((sum, quantity) => subtractQty(sum, -quantity), 0);
