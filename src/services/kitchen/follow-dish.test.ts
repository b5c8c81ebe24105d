import { expect, test } from 'vitest';
import { followDish, type ChangedDish, type DishRow } from './follow-dish';
import type { PrintedRecord } from './kitchen-diff';
import { toldPortions } from './told-portions';

/** "a2": two portions on line a, "a2!": on an order that others print, "-a2": called off, ">a2": moved, "~a2": idle. */
type Row = string;
const STATES = { '': 'live', '-': 'off', '>': 'moved', '~': 'idle' } as const;

interface Story {
  before: readonly Row[];
  now: readonly Row[];
  /** Those of `before`, unless something was ordered or called off. */
  wanted?: number;
  isOurs?: boolean;
  isNamed?: boolean;
  again?: number;
  /** What was told of each line here, with a * elsewhere. */
  told: Record<string, number | `${number}*`>;
  /** What counts as told afterwards; called off is whatever is told of a line that isn't wanted. */
  left: Record<string, number>;
}

test.each<[string, Story]>([
  ['a dish moves with its paper', { before: ['a2'], now: ['>a2', 'b2'], told: { a: 2 }, left: { b: 2 } }],
  [
    'so does one that is divided, also to an order that others print',
    { before: ['a2'], now: ['>a2', 'b1', 'c1!'], told: { a: 2 }, left: { b: 1, c: 1 } },
  ],
  [
    'what is still owed stays owed where it goes',
    { before: ['a2'], now: ['>a2', 'b2!'], told: {}, left: { b: 0 } },
  ],
  [
    'of two portions, one is still owed',
    { before: ['a2'], now: ['>a2', 'b1', 'c1'], told: { a: 1 }, left: { b: 1 } },
  ],
  [
    'its new bill comes with a later part of the answer',
    { before: ['a2'], now: ['>a2'], wanted: 2, told: { a: 2 }, left: { a: 2 } },
  ],
  [
    'one of its two bills comes so, by way of a third one',
    { before: ['a2'], now: ['>c1', '>a2', 'b1'], wanted: 2, told: { a: 2 }, left: { a: 1, b: 1 } },
  ],
  [
    'of two portions, the one that is owed is either on its way or not',
    { before: ['a2'], now: ['>a2', 'b1'], wanted: 2, told: { a: 1 }, left: { a: 1 } },
  ],
  [
    'nor does another guest’s portion take its paper, whose order others print',
    { before: ['a1', 'b1!'], now: ['>a1', 'b1!'], wanted: 2, told: { a: '1*' }, left: { a: 1 } },
  ],
  ['and then has the paper', { before: ['>a2'], now: ['>a2', 'b2'], told: { a: 2 }, left: { b: 2 } }],
  [
    'what is owed stays so while its new bill is on the way',
    { before: ['a2'], now: ['>a2', 'b1'], wanted: 2, told: {}, left: { a: 0 } },
  ],
  [
    'and where that arrives',
    { before: ['>a2', 'b1'], now: ['>a2', 'b1', 'c1!'], wanted: 2, told: { a: 0 }, left: { c: 0 } },
  ],
  [
    'a dish that is heard of only on its way is told',
    { before: [], now: ['>a1'], wanted: 1, told: {}, left: {} },
  ],
  ['a new dish of others is told', { before: [], now: ['a2'], wanted: 2, told: {}, left: { a: 2 } }],
  [
    'but owed by whoever prints for them',
    { before: [], now: ['a2'], wanted: 2, isOurs: true, told: {}, left: {} },
  ],
  [
    'and noted where nobody else would see it: guests have added it here, and others moved it to their order',
    { before: [], now: ['>a1', 'b1!'], wanted: 1, isOurs: true, isNamed: false, told: {}, left: { b: 0 } },
  ],
  ['called off by others', { before: ['a2'], now: ['a1', '-b1'], wanted: 1, told: { a: 2 }, left: { a: 1 } }],
  [
    'called off by others, for whom this tablet prints',
    { before: ['a2'], now: ['-a2'], wanted: 0, isOurs: true, told: { a: 2 }, left: { a: 2 } },
  ],
  [
    'one of them is called off on the bill to which others had moved it: its paper names that bill',
    {
      before: ['a2', 'b1'],
      now: ['a2', '-b1'],
      wanted: 2,
      isOurs: true,
      told: { a: 3 },
      left: { a: 2, b: 1 },
    },
  ],
  [
    'one was called off before, and is told; of the two that others call off now, each is told for its own bill',
    {
      before: ['-a1', 'b1', 'c1'],
      now: ['-a1', '-b1', '-c1'],
      wanted: 0,
      isOurs: true,
      told: { a: 0, b: 1, c: 1 },
      left: { b: 1, c: 1 },
    },
  ],
  [
    'so is one of two',
    {
      before: ['-a1', 'b1', 'c1'],
      now: ['-a1', '-b1', 'c1'],
      wanted: 1,
      isOurs: true,
      told: { a: 0, b: 1, c: 1 },
      left: { b: 1, c: 1 },
    },
  ],
  [
    'called off here, but not yet told, while others call off the whole bill',
    {
      before: ['a1', '-b1'],
      now: ['-a1', '-b1', '-c1'],
      wanted: 0,
      isOurs: true,
      told: { a: 2 },
      left: { a: 1, c: 1 },
    },
  ],
  [
    'called off here, but not yet told, while others move the rest',
    { before: ['a1', '-b1'], now: ['>a1', '-b1', 'c1'], told: { a: '2*' }, left: { b: 1, c: 1 } },
  ],
  [
    'passed over by a payment, and to be ordered again: the first paper is called off',
    { before: ['a1'], now: [], wanted: 0, again: 1, told: { a: 1 }, left: { a: 1 } },
  ],
  [
    'not by those who have never printed it',
    { before: ['a1'], now: [], wanted: 0, again: 1, told: { a: '1*' }, left: {} },
  ],
  [
    'called off here, and paid elsewhere: nobody makes it',
    { before: ['-a1'], now: ['~a1'], wanted: 0, isOurs: true, told: { a: 0 }, left: { a: 1 } },
  ],
  [
    'nor where it was paid apart on another tablet, for which this one prints',
    { before: ['-a2'], now: ['-a2', 'b1!'], wanted: 0, isOurs: true, told: { a: 0 }, left: { b: 1 } },
  ],
])('%s', (_, { before, now, wanted, isOurs = false, isNamed = true, again = 0, told, left }) => {
  const dish: ChangedDish = {
    tujuan: 'dapur',
    before: before.map(rowOf),
    now: now.map(rowOf),
    wantedBefore: wantedOf(before),
    wanted: wanted ?? wantedOf(before),
    again,
    isOurs,
    isNamed,
  };
  const records = Object.entries(told).map(([id, portions]) => recordOf(id, portions));
  const result = followDish(dish, records);
  expect(Object.fromEntries(result.map((record) => [record.order_item_id, toldPortions(record)]))).toEqual(
    left,
  );
  // Elsewhere, a line's paper would be called off.
  for (const { id, orderId } of now.map(rowOf)) {
    const record = result.find(({ order_item_id }) => order_item_id === id);
    expect(record?.order_id ?? orderId).toBe(orderId);
  }
  // Heard of once more, it changes nothing.
  const again_ = { ...dish, before: dish.now, wantedBefore: dish.wanted, again: 0 };
  if (now.length > 0) expect(followDish(again_, result)).toEqual(expect.arrayContaining(result));
});

function rowOf(text: Row): DishRow {
  const [, mark = '', id = '', portions = '', others] = /^([->~]?)(\w)(\d)(!?)$/.exec(text)!;
  return {
    id,
    orderId: `nota ${id}`,
    nama: 'Nasi Goreng',
    tanda: '',
    portions: Number(portions),
    state: STATES[mark as keyof typeof STATES],
    isHandled: !others,
  };
}

const wantedOf = (rows: readonly Row[]) => {
  const live = rows.map(rowOf).filter(({ state }) => state === 'live' || state === 'moved');
  return live.reduce((sum, { portions }) => sum + portions, 0);
};

function recordOf(id: string, portions: number | string): PrintedRecord {
  return {
    order_item_id: id,
    tujuan: 'dapur',
    order_id: `nota ${id}`,
    nama: 'Nasi Goreng',
    qty: Number.parseInt(String(portions), 10),
    tanda: '',
    updated_at: null,
    dikirim: null,
    kiriman: null,
    dari_luar: String(portions).endsWith('*') ? 1 : 0,
  };
}
