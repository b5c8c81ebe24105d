/*
 * Checks the rules for picking options in a modifier group: when a number of choices is refused,
 * what a tap does to the choice, and how the hint words the limits. The groups have no options,
 * because these functions look only at the limits and at the chosen ids.
 */
import { expect, test } from 'vitest';
import {
  modifierGroupHint,
  modifierRefusal,
  toggleOption,
  type ModifierGroupWithOptions,
} from './modifier-choice';

function group(is_required: number, min_select: number, max_select: number): ModifierGroupWithOptions {
  return { id: 'g', name: 'Topping', is_required, min_select, max_select, options: [] };
}

/** What is refused for none, one, two … options chosen. */
test.each([
  ['required without a minimum', group(1, 0, 1), ['Wajib pilih Topping', null]],
  ['required, two or three', group(1, 2, 3), ['Wajib pilih Topping', 'Wajib pilih Topping', null, null]],
  ['free up to two', group(0, 0, 2), [null, null, null, 'Topping: maks 2 pilihan']],
  ['none or at least two', group(0, 2, 3), [null, 'Topping: minimal 2', null]],
])('%s', (_, of, refusals) => {
  // The position in the list is the number of options chosen: the third entry is tested with the
  // ids '0' and '1'.
  const chosen = refusals.map((__, count) => Array.from({ length: count }, (___, index) => `${index}`));
  expect(chosen.map((ids) => modifierRefusal([of], { g: ids }))).toEqual(refusals);
});

// Columns: the maximum, the choice before, the tapped option, the choice after. A full group
// ignores a new tap, but still lets a chosen one go.
test.each([
  ['a single choice is exchanged', 1, ['a'], 'b', ['b']],
  ['a single choice is taken back', 1, ['a'], 'a', []],
  ['several are collected', 2, ['a'], 'b', ['a', 'b']],
  ['no more than allowed', 2, ['a', 'b'], 'c', ['a', 'b']],
  ['one of several is taken back', 2, ['a', 'b'], 'a', ['b']],
])('%s', (_, max, before, tapped, after) => {
  expect(toggleOption(group(0, 0, max), before, tapped)).toEqual(after);
});

test.each([
  [group(1, 1, 1), 'Wajib pilih 1'],
  [group(1, 1, 3), 'Wajib pilih 1–3'],
  [group(0, 0, 3), 'Opsional, maks 3'],
  [group(0, 0, 1), 'Opsional'],
])('the hint says %#', (of, hint) => {
  expect(modifierGroupHint(of)).toBe(hint);
});
