/*
 * Runs small carts against promotions at one fixed moment and checks the rupiah each line gets,
 * which promotion wins and what is left for the order as a whole. The helpers at the top turn
 * partial lines and partial promotions into a call of the engine and reduce its result to an
 * amount per line. The expected numbers rest on the fixture's defaults: one portion of kopi at
 * 10,000 in the category minuman, and a promotion of 10 percent. A case therefore names only what
 * differs from that.
 */
import { expect, test } from 'vitest';
import { promoLine, promotion } from '#test/promotions';
import { applyPromotions, computeOrderPromotion } from './promo-engine';
import { groupCartLines, splitDiscountOverLines, type PromoLine } from './promo-lines';

/**
 * Overrides for the fixture, not a stored row: whatever a test leaves out is filled in by
 * `promotion`.
 */
type Promotion = Parameters<typeof promotion>[0];

const AT = new Date('2025-01-31T12:00+07:00');
/**
 * No vouchers are passed, so no promotion is held back for a code, and no saved bill either.
 */
const apply = (lines: PromoLine[], ...promotions: Promotion[]) =>
  applyPromotions(lines, promotions.map(promotion), [], AT);
/**
 * Answers in the order of the lines. Null means that the line has no discount entry at all, which
 * is different from an entry of 0.
 */
const amounts = (lines: PromoLine[], ...promotions: Promotion[]) => {
  const { lineDiscounts } = apply(lines, ...promotions);
  return lines.map(({ line_id }) => lineDiscounts.get(line_id)?.amount ?? null);
};

const KOPI = { item_id: 'kopi' };
const minus = (value: number) => ({ value_type: 'nominal', value }) as const;
/**
 * Two lines that differ in their id alone form one group. A difference in item, price, variant,
 * modifiers or notes splits them.
 */
const two = (first: Partial<PromoLine>, second: Partial<PromoLine>) => [
  promoLine({ line_id: '1', ...first }),
  promoLine({ line_id: '2', ...second }),
];

// Like lines share one amount: 5,000 on a subtotal of 20,000 gives floor(5,000 × 10,000 / 20,000)
// = 2,500 each. With other notes there are two groups, and each gets the full 5,000. By weight,
// 0.25 × 10,000 at 10 percent is 250. A negative value is raised to 0, which never beats having no
// promotion, hence null.
test.each<[string, PromoLine[], Promotion[], (number | null)[]]>([
  ['percent of the item', [promoLine({ quantity: 3 })], [KOPI], [3000]],
  ['another item', [promoLine({ menu_item_id: 'teh' })], [KOPI], [null]],
  [
    'the category',
    two({}, { menu_item_id: 'roti', category_id: 'makanan' }),
    [{ category_id: 'minuman' }],
    [1000, null],
  ],
  [
    'a category is ignored beside an item',
    [promoLine({})],
    [{ item_id: 'teh', category_id: 'minuman' }],
    [null],
  ],
  ['no more than the lines cost', [promoLine({ quantity: 3, unit_price: 1000 })], [minus(5000)], [3000]],
  ['once for like lines', two({}, {}), [minus(5000)], [2500, 2500]],
  ['once for each note', two({}, { notes: 'manis' }), [minus(5000)], [5000, 5000]],
  ['the better of two', [promoLine({})], [{ id: 'a' }, { id: 'b', value: 15 }], [1500]],
  ['time beats item when it gives more', [promoLine({})], [{ type: 'time_promo', value: 15 }, {}], [1500]],
  ['sold by weight', [promoLine({ quantity: 0.25, satuan: 'kg' })], [{}], [250]],
  ['a negative value', [promoLine({})], [minus(-5000)], [null]],
])('%s', (_, lines, promotions, expected) => {
  expect(amounts(lines, ...promotions)).toEqual(expected);
});

// Each candidate's uncapped worth is compared with the capped amount of the best so far. On a dish
// of 10,000 the first one is held at 10,000, and both 20,000 and 30,000 exceed that, so whichever
// comes second takes over.
test('of promotions that all exceed what they take from, the later one gives its name', () => {
  const [small, large] = [
    { id: 'small', ...minus(20_000) },
    { id: 'large', ...minus(30_000) },
  ];
  const winner = (...promotions: Promotion[]) =>
    apply([promoLine({})], ...promotions).lineDiscounts.get('baris')?.promotion_id;
  expect(winner(small, large)).toBe('large');
  expect(winner(large, small)).toBe('small');
});

// All three are worth 10,000 on two portions of 10,000: half of 20,000, or one free portion. The
// tie is settled by the order of the results inside the engine, so the gift loses although it is
// passed first. At 49 percent the time promotion gives 9,800 and the gift wins.
test('on equal worth an item promotion wins over a time promotion, and that over a gift', () => {
  const item = { id: 'item', value: 50 };
  const time = { id: 'time', type: 'time_promo', value: 50 } as const;
  const gift = { id: 'gift', type: 'buy_x_get_y', ...KOPI, buy_qty: 2, get_item_id: 'kopi' } as const;
  const winner = (...promotions: Promotion[]) =>
    apply([promoLine({ quantity: 2 })], ...promotions).lineDiscounts.get('baris')?.promotion_id;
  expect(winner(gift, time, item)).toBe('item');
  expect(winner(gift, time)).toBe('time');
  expect(winner(gift, { ...time, value: 49 })).toBe('gift');
});

test('an amount is shared out to the rupiah, and no line gets more than it costs', () => {
  // At a unit price of 1 a line's quantity is also its cost in rupiah, and all lines fall into one
  // group.
  const groupOf = (...values: number[]) =>
    groupCartLines(
      values.map((value, index) => promoLine({ line_id: `${index}`, unit_price: 1, quantity: value })),
    )[0]!;
  // The floors of 4 × 2/5, 4 × 2/5 and 4 × 1/5 are 1, 1 and 0. The last line would take the
  // remaining 2 but costs 1, so one rupiah moves back to the line before it.
  expect(splitDiscountOverLines(4, groupOf(2, 2, 1))).toEqual([1, 2, 1]);
  expect(splitDiscountOverLines(5, groupOf(0, 0))).toEqual([0, 0]);
  for (let seed = 1; seed <= 2000; seed += 1) {
    // One to six values from 0 to 96, computed from the seed, so a failing case comes back the
    // same on the next run. Seeds divisible by 97 give lines that all cost nothing.
    const values = Array.from({ length: 1 + (seed % 6) }, (_, index) => (seed * 7919 * (index + 3)) % 97);
    const group = groupOf(...values);
    // Stays between 0 and the subtotal, since a larger amount could not be placed without
    // exceeding some line.
    const amount = seed % (group.subtotal + 1);
    const shares = splitDiscountOverLines(amount, group);
    expect(shares.reduce((sum, share) => sum + share, 0)).toBe(group.subtotal > 0 ? amount : 0);
    expect(shares.every((share, index) => share >= 0 && share <= values[index]!)).toBe(true);
  }
});

const GIFT = { type: 'buy_x_get_y', ...KOPI, buy_qty: 2, get_qty: 1 } as const;
const SNACK = { ...GIFT, get_item_id: 'roti' };
const roti = (changes: Partial<PromoLine>) =>
  promoLine({ line_id: 'roti', menu_item_id: 'roti', ...changes });

// The last column pairs the free units with how many of them came out of units the guest had
// ordered. Five kopi earn two free ones, both taken from the five. Four kopi without a roti still
// report two free units, though no line gets a discount. A gift at half price reports none and
// only lowers the price of a roti in the cart.
test.each<[string, PromoLine[], Promotion[], (number | null)[], [free: number, bought: number][]]>([
  [
    'gift from the bought units',
    [promoLine({ quantity: 5 })],
    [{ ...GIFT, get_item_id: 'kopi' }],
    [20_000],
    [[2, 2]],
  ],
  ['too few bought', [promoLine({}), roti({})], [SNACK], [null, null], []],
  ['gift not in the cart', [promoLine({ quantity: 4 })], [SNACK], [null], [[2, 0]]],
  [
    'gift ordered anyway',
    [promoLine({ quantity: 2 }), roti({ quantity: 3 })],
    [SNACK],
    [null, 10_000],
    [[1, 1]],
  ],
  [
    'half price needs the snack',
    [promoLine({ quantity: 2 }), roti({ quantity: 3 })],
    [{ ...SNACK, get_discount_pct: 50 }],
    [null, 5000],
    [],
  ],
  [
    'gifts neither count as bought nor go to another promotion',
    [promoLine({ quantity: 2, added_by_promo: 'x' }), roti({ added_by_promo: 'x' })],
    [SNACK],
    [null, null],
    [],
  ],
  [
    'made gift before ordered units before new gift',
    [
      promoLine({ quantity: 4, ordered: { at: AT.toISOString(), quantity: 4, promotion: null } }),
      roti({ line_id: 'baru', added_by_promo: 'promo' }),
      roti({ line_id: 'pesan' }),
      roti({
        line_id: 'jadi',
        added_by_promo: 'promo',
        diproses: true,
        ordered: { at: AT.toISOString(), quantity: 1, promotion: null },
      }),
    ],
    [SNACK],
    [null, null, 10_000, 10_000],
    [[2, 1]],
  ],
  [
    'nothing for what is weighed',
    [promoLine({ quantity: 2, jual_pecahan: true }), roti({})],
    [SNACK],
    [null, null],
    [],
  ],
  [
    'no target, no gift',
    [promoLine({ quantity: 2 }), roti({})],
    [{ ...SNACK, item_id: null }],
    [null, null],
    [],
  ],
  [
    'no unit is given away twice',
    [promoLine({ quantity: 2 }), roti({ quantity: 1 })],
    [
      { ...SNACK, id: 'b', get_discount_pct: 50 },
      { ...SNACK, id: 'a' },
    ],
    [null, 10_000],
    [[1, 1]],
  ],
])('buying two gives one: %s', (_, lines, promotions, expected, gifts) => {
  expect(amounts(lines, ...promotions)).toEqual(expected);
  const given = apply(lines, ...promotions).triggeredBxgy;
  expect(given.map(({ total_free_units, dari_beli }) => [total_free_units, dari_beli])).toEqual(gifts);
});

const ORDER = { type: 'discount_order' } as const;
// The order promotion works on what the line discounts leave: half off 10,000 leaves 5,000, and 10
// percent of that is 500. Where nothing is left its worth is 0 and the result is null, read here
// as undefined.
test.each<[string, PromoLine[], Promotion[], number | undefined]>([
  ['after the line promotions', [promoLine({})], [{ ...KOPI, value: 50 }, ORDER], 500],
  ['the best, the first of equals', [promoLine({})], [ORDER, { ...ORDER, ...minus(1000) }], 1000],
  ['capped at what is left', [promoLine({})], [{ ...ORDER, ...minus(50_000) }], 10_000],
  ['nothing left', [promoLine({})], [{ value: 100 }, ORDER], undefined],
  ['an empty cart', [], [{ ...ORDER, ...minus(1000) }], undefined],
])('order promotion: %s', (_, lines, promotions, amount) => {
  const { lineDiscounts } = apply(lines, ...promotions);
  const given = computeOrderPromotion(lines, lineDiscounts, promotions.map(promotion), [], AT);
  expect(given?.amount).toBe(amount);
});
