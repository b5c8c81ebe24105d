/*
 * Checks the kitchen board's pure functions: merging a fresh list into what is shown, marking
 * lines ahead of the stored data, and telling age in short form. The marking test runs its result
 * through the two card filters, so it proves that the changed fields really move a line from one
 * list to the next.
 */
import { expect, test } from 'vitest';
import { formatAgeShort, keepPlaces, minutesSince, withMarkedLines } from './kitchen-board';
import { kitchenReadyCards, kitchenToMakeCards, type KitchenCard } from './kitchen-cards';

/**
 * Holds just the fields that these functions read, hence the cast. One portion with none made
 * counts as still to make.
 */
const card = (kunci: string, ...lines: string[]) =>
  ({
    kunci,
    items: lines.map((id) => ({ id, status: 'pending', qty: 1, qty_total: 1, dibuat: 0, diantar: 0 })),
  }) as unknown as KitchenCard;

test('nothing moves while people tap: what is done fades in its place, and new orders come last', () => {
  // 'older' leads the fresh list but must end last. Card 'b' is gone from it, so it stays with its
  // line marked done.
  const before = [card('a', 'a1', 'a2'), card('b', 'b1')];
  const now = [card('older', 'o1'), card('a', 'a2')];
  const board = keepPlaces(before, now);
  expect(
    board.map(({ kunci, items }) => [kunci, ...items.map(({ id, selesai }) => id + (selesai ? '✓' : ''))]),
  ).toEqual([
    ['a', 'a1✓', 'a2'],
    ['b', 'b1✓'],
    ['older', 'o1'],
  ]);
  // A mark that failed brings its line back to life.
  expect(keepPlaces(board, before).slice(0, 2)).toEqual(before);
});

test('a marked line changes the list at once', () => {
  const made = withMarkedLines([card('a', 'a1', 'a2')], ['a1'], 'ready');
  const linesOf = (cards: KitchenCard[]) => cards.flatMap(({ items }) => items.map(({ id }) => id));
  expect([linesOf(kitchenToMakeCards(made)), linesOf(kitchenReadyCards(made))]).toEqual([['a2'], ['a1']]);
  expect(linesOf(kitchenReadyCards(withMarkedLines(made, ['a1'], 'delivered')))).toEqual([]);
});

test.each([
  [9, '9m'],
  [60, '1j 0m'],
  [65, '1j 5m'],
])('%i minutes are told as %s', (minutes, text) => {
  // The extra 59 seconds must not round up: 9 min 59 s is still 9m.
  const sent = '2026-12-23T02:00:00.000Z';
  expect(formatAgeShort(minutesSince(sent, Date.parse(sent) + minutes * 60_000 + 59_000))).toBe(text);
});
