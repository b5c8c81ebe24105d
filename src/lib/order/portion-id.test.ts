import { expect, test } from 'vitest';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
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
