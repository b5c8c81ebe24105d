/*
 * Checks that ids are repeatable and distinct, and that they keep their family when portions move.
 */
import { expect, test } from 'vitest';
import { derivedId, familyOf, isFirstOfFamily, relatedId } from './derived-id';

test('what follows from the same parts has the same id, and nothing else has it', () => {
  const ids = Array.from({ length: 20_000 }, (_, index) => derivedId('nota', String(index)));
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids.every(isFirstOfFamily)).toBe(true);
  expect(derivedId('nota', '7')).toBe(ids[7]);
  // The parts are hashed with a line break between them; simply run together, both would be
  // "nota7".
  expect(derivedId('no', 'ta7')).not.toBe(derivedId('not', 'a7'));
  for (const id of ids.slice(0, 100)) {
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-eeeee[\da-f]{7}$/);
  }
});

test('portions that were moved twice still tell which dish they were', () => {
  const line = '0b54ee1c-9f3e-4a53-8d1c-2c7ce5b0a001';
  const once = relatedId(line, 'meja 3');
  const twice = relatedId(once, 'meja 5');
  expect(new Set([line, once, twice]).size).toBe(3);
  // Each move replaces only the last twelve digits, which then begin with fffff. The digits before
  // them stay, so the family survives any number of moves.
  expect([line, once, twice].map(isFirstOfFamily)).toEqual([true, false, false]);
  expect([once, twice].map(familyOf)).toEqual([familyOf(line), familyOf(line)]);
});
