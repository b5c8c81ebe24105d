import { expect, test } from 'vitest';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import { mergeReason, splitReason } from './move-reasons';
import { newPortionId, orderedPortions, portionId } from './portion-id';

const dish = (quantity: number, id = newId()) => ({ id, quantity });

test.each([
  ['a moved portion', 3, [], 3000],
  ['a weight', 1.255, [], 1255],
  ['more than an id can hold', 20_000, [], null],
])('%s tells how much was ordered, also when it is moved on', (_, quantity, others, ordered) => {
  const line = dish(quantity);
  const once = dish(1, portionId(line, others, 'nota-2'));
  const twice = dish(1, portionId(once, [once], 'nota-3'));
  for (const { id } of [once, twice]) {
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-a[\da-f]{3}-[\da-f]{12}$/);
    expect([familyOf(id), isFirstOfFamily(id)]).toEqual([familyOf(line.id), false]);
    expect(orderedPortions([{ id, quantity: 1 }])).toBe(ordered);
  }
  expect(once.id).not.toBe(twice.id);
});

test('a dish of which a portion was called off before is still known as it was ordered', () => {
  const line = dish(3);
  const refused = dish(1, newPortionId(line, [line]));
  const left = { ...line, quantity: 2 };
  const part = dish(1, portionId(left, [left, dish(9), refused], 'nota-2'));
  expect(orderedPortions([part])).toBe(3000);
  expect(part.id).toBe(portionId(line, [line], 'nota-2'));
});

test('what is weighed anew counts with its new weight', () => {
  const line = dish(1.25);
  expect(orderedPortions([line, dish(2, portionId(line, [], 'nota-2'))])).toBe(2000);
});

test('what gets more on the scales after some was taken off was ordered beside that, also on the next bill', () => {
  const fish = { ...dish(1.8), satuan: 'kg', order_id: 'nota' };
  const takenOff = {
    ...fish,
    ...dish(1.2, newPortionId(fish, [])),
    cancelled: 1,
    cancel_reason: 'Salah timbang',
  };
  const rest = { ...fish, quantity: 0.6 };
  const left = { ...rest, cancelled: 1, cancel_reason: mergeReason('K1-2') };
  const there = { ...fish, ...dish(0.6, portionId(rest, [takenOff], 'nota-2')), order_id: 'nota-2' };
  expect(orderedPortions([left, takenOff, there])).toBe(1800);
  expect(orderedPortions([left, takenOff, { ...there, quantity: 2 }])).toBe(3200);
  expect(orderedPortions([{ ...left, quantity: 2 }, takenOff]), 'its next bill is yet to come').toBe(3200);
  const refused = { ...fish, cancelled: 1, cancel_reason: 'Menu habis' };
  expect(orderedPortions([refused, { ...there, quantity: 1.8 }])).toBe(1800);
});

test('what is taken off while another tablet takes the money for the piece was a part of that', () => {
  const paid = { ...dish(1.25), satuan: 'kg', order_id: 'nota' };
  const takenOff = {
    ...paid,
    ...dish(0.45, newPortionId(paid, [])),
    cancelled: 1,
    cancel_reason: 'Salah timbang',
  };
  expect(orderedPortions([paid, takenOff])).toBe(1700);
  expect(orderedPortions([paid, { ...takenOff, order_id: 'nota-susulan' }])).toBe(1250);
});

test('of what is weighed and was divided, each part may get more on the scales', () => {
  const whole = { ...dish(3), satuan: 'kg', order_id: 'nota' };
  const left = { ...whole, cancelled: 1, cancel_reason: splitReason('K1-2') };
  const rest = { ...whole, ...dish(2, portionId(whole, [], 'sisa')) };
  const there = { ...whole, ...dish(1, portionId(whole, [], 'nota-2')), order_id: 'nota-2' };
  expect(orderedPortions([left, rest, there])).toBe(3000);
  expect(orderedPortions([left, { ...rest, quantity: 2.6 }, there])).toBe(3600);
  expect(orderedPortions([left, rest, { ...there, quantity: 4 }])).toBe(6000);
  const again = { ...whole, ...dish(1, portionId(whole, [], 'nota-3')), order_id: 'nota-3' };
  expect(orderedPortions([left, rest, there, again])).toBe(3000);
  expect(orderedPortions([left, rest, there, { ...again, quantity: 3 }])).toBe(3000);
});
