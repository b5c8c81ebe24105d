import { expect, test } from 'vitest';
import { billKeys } from './use-bill-keys';

/** Each bill as its orders, "game:" before those of a game. */
const billsOf = (text: string) =>
  text.split(' ').map((bill) => {
    const [orders, game = null] = bill.split(':').toReversed();
    return { arenaSesiId: game, orderIds: orders!.split('') };
  });

test.each([
  ['comes', 'a b', 'c a b', 'c a b'],
  ['loses its first order', 'ab c', 'b c', 'a c'],
  ['takes in another one', 'a b', 'ab', 'a'],
  ['takes in an older one', 'b', 'ab', 'b'],
  ['is divided', 'ab', 'b a', 'b a'],
  ['loses its first order and is divided', 'abc', 'b c', 'a c'],
  ['goes to the game of its guests', 'a game:r', 'game:ar', 'game'],
])('a bill that %s', (_, before, after, expected) => {
  const [old, now] = [billsOf(before), billsOf(after)];
  const named = billKeys(old, [], () => '');
  expect([...billKeys(now, old, (bill) => named.get(bill)!).values()].join(' ')).toBe(expected);
});
