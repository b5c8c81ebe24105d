/*
 * Checks which lines lateLines holds to have come after a bill was paid or ended, by sums for paid
 * bills and by marks for cancelled ones.
 */
import { expect, test } from 'vitest';
import { relatedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import { lateLines } from './late-lines';

const [RICE, TEA, CAKE] = [newId(), newId(), newId()];
const line = (id: string, unit_price: number) => ({ id, unit_price, quantity: 1 });
const more = (id: string, place: string) => relatedId(id, place);

// The sum of the lines less the sum paid is what came late. Three portions of rice make 60,000 -
// 40,000 = 20,000, so one is late; since they are alike, the one with the lowest id is taken.
test.each([
  ['a dish that the payment can’t have had', 20_000, [line(RICE, 20_000), line(TEA, 5000)], 1],
  ['neither of two dishes that cost as much', 5000, [line(CAKE, 5000), line(TEA, 5000)], 0],
  ['as many portions of a dish', 40_000, ['a', 'b', 'c'].map((at) => line(more(RICE, at), 20_000)), 1],
  [
    'a portion of each dish that came twice',
    25_000,
    ['a', 'b'].flatMap((at) => [line(more(RICE, at), 20_000), line(more(TEA, at), 5000)]),
    2,
  ],
])('of what stands on a paid bill, %s came late', (_, subtotal, lines, late) => {
  expect(lateLines({ order: { status: 'paid', subtotal }, lines }).size).toBe(late);
});

// Here 5000 is too much and either dish could be it; only the set of newcomers decides.
test('of dishes that cost as much, the one that has come since the payment came late', () => {
  const lines = [line(CAKE, 5000), line(TEA, 5000)];
  expect([...lateLines({ order: { status: 'paid', subtotal: 5000 }, lines }, new Set([TEA]))]).toEqual([TEA]);
});

const seen = { cancelled: 0, cancel_reason: 'Salah pesan' };

// A mark on one line, or a bill joined to another, shows that a tablet ended it; only then is the
// unmarked tea late.
test.each([
  ['called off by a tablet', 'Salah pesan', [{ ...line(RICE, 20_000), ...seen }, line(TEA, 5000)], 1],
  ['called off by the server, which had seen everything', 'Salah pesan', [line(TEA, 5000)], 0],
  ['joined to another', 'Digabung ke nota K1-2', [line(TEA, 5000)], 1],
  ['found to stand elsewhere', 'Sudah ada di nota lain', [line(TEA, 5000)], 0],
])('what came late to a bill that was %s carries no mark', (_, void_reason, lines, late) => {
  expect(lateLines({ order: { status: 'cancelled', void_reason }, lines }).size).toBe(late);
});
