/*
 * Checks what becomes of a bill's discounts when two tablets change it apart. Some cases give
 * joinBill a local copy, a server copy and what was told before, and read the amounts that come
 * out. Others put bills into a map of changes, let dropDoubledDiscounts or moveStrayDiscounts
 * alter it, and read the map again. The rest ask lostDiscounts what a paid bill lacks. Ids carry
 * meaning throughout: one made by relatedId shares the family of its source, while two from newId
 * are strangers.
 */
import { expect, test } from 'vitest';
import { relatedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillsHere } from './bill-change';
import { billFactsOf, type BillCopy } from './bill-copy';
import { billNotices } from './bill-notices';
import { joinBill } from './join-bill';
import { ALREADY_MOVED } from '@/lib/order/move-reasons';
import { afterLostAnswer, afterSending } from './told-bills';
import { dropDoubledDiscounts, lostDiscounts, moveStrayDiscounts } from './stray-discounts';

const [RICE, GIVEN, OTHER] = [newId(), newId(), newId()];
const SENT = '2026-03-07T05:00:00.000Z';
/**
 * One minute after SENT. A server copy 5 or 10 seconds after SENT may come from somebody who
 * hasn't heard of a change; after a full minute it counts as knowing.
 */
const LATER = '2026-03-07T05:01:00.000Z';
/**
 * 700 differs from the 1000 of given(), so an expected amount tells which of the two has held.
 */
const VOUCHER = { voucher_id: 'hemat', amount: 700 };

/**
 * Without changes, this is a synced discount by hand off the whole bill: no dish, promotion or
 * voucher. The changes are spread last so that they win.
 */
const given = (id: string, changes: PulledRow = {}): PulledRow => ({
  id,
  order_item_id: null,
  promotion_id: null,
  voucher_id: null,
  value_type: 'nominal',
  value: 1000,
  amount: 1000,
  synced_at: SENT,
  ...changes,
});

/**
 * Ten percent of the bill that copy() makes is 4000: 2 portions at 20,000 are 40,000. The 6000 in
 * some cases fits a third portion. The amount is handed in, not reckoned from the dish.
 */
const share = (id: string, amount: number, changes: PulledRow = {}) =>
  given(id, { value_type: 'percent', value: 10, amount, ...changes });

function copy(discounts: PulledRow[], dish: PulledRow = {}, order: PulledRow = {}): BillCopy {
  const lines = [{ id: RICE, quantity: 2, unit_price: 20_000, status: 'pending', synced_at: SENT, ...dish }];
  const known = { id: 'nota', status: 'open', updated_at: SENT, ...order };
  return { order: known, lines, modifiers: [], components: [], discounts };
}

/**
 * One object serves as before, server and now, so each bill starts out unchanged. The map keeps
 * the order of the arguments, and some cases put the wrong bill first on purpose.
 */
const changesOf = (...bills: BillCopy[]) =>
  new Map(bills.map((now) => [String(now.order.id), { before: now, server: now, now }]));
/**
 * The cast hides that the other fields are absent: a helper that starts to read one finds
 * undefined. Cases that need told or portions spread this and add their own.
 */
const NOTHING_ELSE = { local: new Map(), told: new Map() } as unknown as BillsHere;

const moved = { cancelled: 1, cancel_reason: 'Digabung ke nota K1-2' };
const gone = { status: 'cancelled', void_reason: 'Digabung ke nota K1-2' };
/**
 * wholeDiscounts takes an unsent row for one that may be new. A synced one by hand holds from here
 * only where the discount is this tablet's own news.
 */
const unsent = { synced_at: null };

// After the title come the local copy, the server's, the discounts in told.isi and the amounts to
// be left. In the case put together with another, the local row is unsent, but its 1000 was in
// told.isi and no server row shares its family. So it isn't new, and the server's 2000 stands
// alone.
test.each<[string, here: BillCopy, there: BillCopy, before: PulledRow[], amounts: number[]]>([
  [
    'that both have saved anew is one',
    copy([given(relatedId(GIVEN, 'simpan'), unsent)], {}, { is_dirty: 1 }),
    copy([given(relatedId(relatedId(GIVEN, 'simpan'), 'simpan'))]),
    [given(GIVEN)],
    [1000],
  ],
  [
    'that each has given by hand makes two',
    copy([given(GIVEN, unsent)], {}, { is_dirty: 1 }),
    copy([given(OTHER)]),
    [],
    [1000, 1000],
  ],
  [
    'that somebody gives while the dishes go to another bill isn’t lost',
    copy([given(GIVEN, { ...VOUCHER, ...unsent })], {}, { is_dirty: 1 }),
    copy([], moved),
    [],
    [700],
  ],
  [
    'that somebody gives instead of another, while this tablet joins the bill to the next, isn’t lost',
    copy([], moved, { ...gone, updated_at: LATER, is_dirty: 1 }),
    copy([given(OTHER, VOUCHER)]),
    [given(GIVEN)],
    [700],
  ],
  [
    'that is given here instead of another, while somebody joins the bill to the next, isn’t lost',
    copy([given(OTHER, { ...VOUCHER, ...unsent })], {}, { is_dirty: 1 }),
    copy([], moved, { ...gone, updated_at: LATER }),
    [given(GIVEN)],
    [700],
  ],
  [
    'that is saved anew here, as the server has it, stays',
    copy([given(relatedId(GIVEN, 'simpan'), unsent)], {}, { is_dirty: 1 }),
    copy([given(GIVEN)]),
    [given(GIVEN)],
    [1000],
  ],
  [
    'that somebody has put together with another isn’t given once more',
    copy([given(relatedId(GIVEN, 'simpan'), unsent)], {}, { is_dirty: 1 }),
    copy([given(OTHER, { value: 2000, amount: 2000 })]),
    [given(GIVEN)],
    [2000],
  ],
  [
    'that was changed here, and changed back before any answer came, holds',
    copy([given(OTHER, unsent)], {}, { is_dirty: 1 }),
    copy([given(GIVEN, { value: 2000, amount: 2000 })]),
    [given(GIVEN)],
    [1000],
  ],
  [
    'that has gone from here doesn’t come back with an old copy',
    copy([], moved, { is_dirty: 1 }),
    copy([given(relatedId(GIVEN, 'simpan'))]),
    [given(GIVEN)],
    [],
  ],
  [
    'in percent that somebody has taken off stays off, though it is more here with another dish',
    copy([share(relatedId(GIVEN, 'simpan'), 6000, unsent)], {}, { updated_at: LATER, is_dirty: 1 }),
    copy([]),
    [share(GIVEN, 4000)],
    [],
  ],
  [
    'in percent that is taken off here stays off, though it is more there with another dish',
    copy([], {}, { is_dirty: 1 }),
    copy([share(relatedId(GIVEN, 'simpan'), 6000)], {}, { updated_at: LATER }),
    [share(GIVEN, 4000)],
    [],
  ],
])('a discount %s', (_, local, server, before, amounts) => {
  const told = { isi: billFactsOf(copy(before)), ubahan: {} };
  // GIVEN is released in every row, and wholeDiscounts drops a server row with exactly that id. So
  // where a discount was changed here and back, the server's 2000 doesn't join the 1000. A derived
  // id isn't in the set and has to be settled otherwise.
  const { discounts } = joinBill({ local, server, told, released: new Set([GIVEN]) });
  expect(discounts.map(({ amount }) => amount)).toEqual(amounts);
});

// The local row is synced, so it can't pass as new and holds only as this tablet's news. A server
// copy from 04:59:59.999 can't have lost what it hadn't had yet; one from 05:00:00.001 without it
// means that somebody took it off.
test.each([
  ['before it had this discount', -1, [1000]],
  ['since', 1, []],
])(
  'where a copy that the server made %s has none, one that was given here by hand holds or not',
  (_, ms, amounts) => {
    const local = copy([given(GIVEN)]);
    const updated_at = new Date(Date.parse(SENT) + ms).toISOString();
    const told = afterSending({ isi: billFactsOf(copy([])), ubahan: {} }, billFactsOf(local), SENT);
    const { discounts } = joinBill({
      local,
      server: copy([], {}, { updated_at }),
      told,
      released: new Set(),
    });
    expect(discounts.map(({ amount }) => amount)).toEqual(amounts);
  },
);

// At 05:00:10 the sender may not know that OTHER took the place of GIVEN, so givenBefore names
// GIVEN as replaced and it is dropped. At 05:01:00 it counts as a second gift, and both stay.
test.each([
  ['isn’t given beside it by whoever can’t have heard of that', '2026-03-07T05:00:10.000Z', [1500]],
  ['is given beside it by whoever has', LATER, [1500, 1000]],
])('a discount that was changed here to another one %s', (_, updated_at, amounts) => {
  const changed = given(OTHER, { value: 1500, amount: 1500 });
  const local = copy([changed]);
  const told = afterSending({ isi: billFactsOf(copy([given(GIVEN)])), ubahan: {} }, billFactsOf(local), SENT);
  const server = copy([changed, given(GIVEN)], {}, { updated_at });
  const { discounts } = joinBill({ local, server, told, released: new Set() });
  expect(discounts.map(({ amount }) => amount)).toEqual(amounts);
});

// The discount hangs on the dish through order_item_id, so its amount must follow the quantity
// that wins. One portion of 20,000 at 10 percent gives 2000; the server's 4000 beside it would be
// 20 percent.
test('a dish of which one tablet takes off a portion, and another notes a wish, has the same percentage off as before', () => {
  const off = (quantity: number, amount: number, changes: PulledRow = {}) =>
    copy([share(GIVEN, amount, { order_item_id: RICE })], { quantity, discount_amount: amount, ...changes });
  const told = { isi: billFactsOf(off(2, 4000)), ubahan: {} };
  const local = off(1, 2000);
  const server = off(2, 4000, { notes: 'Pedas' });
  const { lines, discounts } = joinBill({ local, server, told, released: new Set() });
  expect(lines).toMatchObject([{ quantity: 1, notes: 'Pedas', discount_amount: 2000 }]);
  expect(discounts).toMatchObject([{ amount: 2000 }]);
});

test('a percentage counts as given when it first was, and not when a dish has made it more', () => {
  const [first, more] = [4000, 6000].map((amount) => copy([share(GIVEN, amount)]));
  const known = afterSending({ isi: billFactsOf(copy([])), ubahan: {} }, billFactsOf(first!), SENT);
  const told = afterSending(known, billFactsOf(more!), LATER);
  // This copy lies between the two sendings. Measured from the first, it is late enough to know
  // the discount, so its lack means taken off. If the growth to 6000 moved the time to LATER, the
  // copy would look too old and the discount would come back.
  const server = copy([], {}, { updated_at: '2026-03-07T05:00:30.000Z' });
  expect(joinBill({ local: more!, server, told, released: new Set() }).discounts).toEqual([]);
});

// Once the choice falls on the server, ragu keeps an unsent row from passing as new, and nothing
// is left. Without it the row is unsent and unknown to isi, so the 1000 stays.
test.each([
  ['once, which may not have known of it,', false, [1000]],
  ['once more', true, []],
])(
  'a discount whose giver never got an answer, and that the server’s copy lacks %s, holds or not',
  (_, ragu, amounts) => {
    const local = copy([given(GIVEN, unsent)], {}, { is_dirty: 1 });
    const server = copy([], {}, { updated_at: new Date(Date.parse(SENT) + 1).toISOString() });
    const diskon = { sebelum: [billFactsOf(local).diskon!], pada: SENT, ragu };
    const told = { isi: billFactsOf(copy([])), ubahan: { diskon } };
    const { discounts } = joinBill({ local, server, told, released: new Set() });
    expect(discounts.map(({ amount }) => amount)).toEqual(amounts);
  },
);

test('a discount whose giver never got an answer gives way to the voucher that another tablet has given instead', () => {
  const local = copy([given(GIVEN, unsent)], {}, { is_dirty: 1 });
  // The id derives from GIVEN, so inPlaceOfOther returns the voucher before anything else is
  // weighed. Under a strange id the unsent 1000 would count as new and, being by hand, push the
  // voucher out.
  const server = copy([given(relatedId(GIVEN, 'voucher'), VOUCHER)]);
  const told = { isi: billFactsOf(copy([])), ubahan: {} };
  const { discounts } = joinBill({ local, server, told, released: new Set() });
  expect(discounts).toMatchObject([VOUCHER]);
});

test.each([
  ['paid', {}],
  ['open', moved],
  ['open with a part of the dishes', {}],
])(
  'a discount that went along to another bill isn’t given twice, when the first one is %s',
  (which, dish) => {
    // The first word of the title is also the status, so rewording a row can change what it tests.
    const [status = ''] = which.split(' ');
    const order = (id: string, state: string) => ({ id, status: state, local_order_number: `K1-${id}` });
    const first = copy([given(GIVEN)], dish, order('1', status));
    const second = copy([given(relatedId(GIVEN, 'nota'))], {}, order('2', 'open'));
    const changes = changesOf(first, second);
    dropDoubledDiscounts(changes, NOTHING_ELSE);
    const left = [...changes.values()].flatMap(({ now }) => now.discounts);
    // Either bill may keep the discount; what matters is that one is left in all.
    expect(left).toHaveLength(1);
  },
);

test('a discount follows the bill into the next, not the dishes that were taken off it before', () => {
  const order = (id: string, changes = {}) => ({ id, local_order_number: `K1-${id}`, ...changes });
  const gone = { status: 'cancelled', void_reason: 'Digabung ke nota K1-2' };
  const divided = { cancelled: 1, cancel_reason: 'Dipisah ke nota K1-3' };
  const first = copy([given(GIVEN, VOUCHER)], divided, order('1', gone));
  // The bill names K1-2 as its successor, its dish names K1-3. K1-3 stands first in the map, so
  // following the dish or taking the first open bill would fail.
  const changes = changesOf(first, copy([], {}, order('3')), copy([], {}, order('2')));
  moveStrayDiscounts(changes, NOTHING_ELSE);
  const places = [...changes].map(([id, { now }]) => [id, now.discounts.length]);
  expect(places).toEqual([
    ['1', 0],
    ['3', 0],
    ['2', 1],
  ]);
});

test('a discount follows the dishes to where they stand, though nothing names that bill', () => {
  const order = (id: string, changes = {}) => ({ id, local_order_number: `K1-${id}`, ...changes });
  const twin = { cancelled: 1, cancel_reason: ALREADY_MOVED };
  const gone = { status: 'cancelled', void_reason: ALREADY_MOVED };
  const next = copy([], {}, order('2'));
  const changes = changesOf(
    copy([given(GIVEN, VOUCHER)], twin, order('1', gone)),
    copy([], {}, order('3')),
    next,
  );
  // Neither reason gives a number, and every copy uses the same dish id, so this pairing of line
  // and order is what tells bill 2 from bill 3.
  const portions = [{ line: next.lines[0]!, order: next.order }];
  moveStrayDiscounts(changes, { ...NOTHING_ELSE, portions });
  expect(changes.get('2')!.now.discounts).toMatchObject([{ amount: 700 }]);
});

// Here bill 1 was joined to bill 2 and its discount went along, while the server still has bill 1
// open. The server's word must reach bill 2: the voucher's 700 replaces the carried 1000, and with
// nothing there the carried one goes too.
test.each([
  ['a voucher in its place', [given(OTHER, VOUCHER)], [700]],
  ['nothing', [], []],
])('a discount that had gone to the next bill gives way there to %s', (_, instead, amounts) => {
  const order = (id: string, changes = {}) => ({ id, local_order_number: `K1-${id}`, ...changes });
  const local = copy([], moved, order('1', { status: 'cancelled', void_reason: 'Digabung ke nota K1-2' }));
  const server = copy(instead, {}, order('1'));
  const told = new Map([['1', { isi: billFactsOf(copy([given(GIVEN)])), ubahan: {} }]]);
  const now = joinBill({ local, server, told: told.get('1'), released: new Set() });
  const changes = changesOf(copy([given(relatedId(GIVEN, '2'))], {}, order('2')));
  // Set by hand because before, server and now differ here, which changesOf can't give. The join
  // has to come first, as its result is what gets moved.
  changes.set('1', { before: local, server, now });
  moveStrayDiscounts(changes, { ...NOTHING_ELSE, told });
  expect(changes.get('2')!.now.discounts.map(({ amount }) => amount)).toEqual(amounts);
});

test('a discount that somebody has taken along to the next bill while the first was being paid isn’t missed', () => {
  const before = copy([given(GIVEN)]);
  const now = copy([], {}, { status: 'paid' });
  // The derived id ties this discount to GIVEN, so the 1000 was paid on the next bill and isn't
  // lost.
  const next = copy(
    [given(relatedId(GIVEN, 'nota-2'))],
    {},
    { id: 'nota-2', status: 'paid', discount_amount: 1000 },
  );
  const changes = new Map([...changesOf(next), ['nota', { before, server: now, now }]]);
  expect(lostDiscounts(changes, NOTHING_ELSE)).toEqual([]);
});

// The paid row shares the family of the earlier one, so the 2000 between 6000 and 4000 isn't owed
// to the guest, even where the earlier one was a fixed sum.
test.each([
  ['without the dish that has made it more', share(relatedId(GIVEN, 'simpan'), 6000, unsent)],
  ['of a bill that was divided meanwhile', given(relatedId(GIVEN, 'sisa'), { value: 6000, amount: 6000 })],
])('a percentage isn’t missed in a payment %s', (_, discount) => {
  const before = copy([discount]);
  const now = copy([share(GIVEN, 4000)], {}, { status: 'paid', discount_amount: 4000 });
  const changes = new Map([['nota', { before, server: now, now }]]);
  expect(lostDiscounts(changes, NOTHING_ELSE)).toEqual([]);
});

test.each([
  ['both', [given(GIVEN), given(OTHER)]],
  ['one', [given(GIVEN)]],
  ['the other', [given(OTHER)]],
])('two discounts that were paid as one aren’t missed where %s of them had been heard of', (_, known) => {
  const before = copy(known);
  const told = new Map([
    ['nota', { isi: billFactsOf(before), ubahan: { diskon: { sebelum: [null], pada: SENT } } }],
  ]);
  // Two times 1000 became one 2000 whose id derives from GIVEN. Where just OTHER was known, no
  // family links it to the payment, and still it mustn't be reported.
  const both = given(relatedId(GIVEN, 'simpan'), { value: 2000, amount: 2000 });
  const now = copy([both], {}, { status: 'paid', discount_amount: 2000 });
  const changes = new Map([['nota', { before, server: now, now }]]);
  expect(lostDiscounts(changes, { ...NOTHING_ELSE, told })).toEqual([]);
});

test.each([
  ['a discount by hand', {}, []],
  ['nothing', null, [700]],
])('a voucher is missed where the guest paid with %s instead, or not', (_, other, missed) => {
  const before = copy([given(GIVEN, { ...VOUCHER, ...unsent })]);
  // An empty object is truthy and gives a plain discount of 1000; null gives none.
  const now = copy(other ? [given(OTHER, other)] : [], {}, { status: 'paid' });
  const changes = new Map([['nota', { before, server: now, now }]]);
  // An entry without an amount turns into false and fails the comparison instead of going unseen.
  const amounts = lostDiscounts(changes, NOTHING_ELSE).map((one) => 'amount' in one && one.amount);
  expect(amounts).toEqual(missed);
});

// A voucher id derived from GIVEN shows that it was given in place of the discount. Under a
// strange id the whole 1000 is missed, not the 300 between it and the voucher.
test.each([
  ['knew of it', relatedId(GIVEN, 'voucher'), []],
  ['hadn’t heard of it', OTHER, [1000]],
])(
  'a discount by hand is missed where a guest paid with a voucher, unless the cashier %s',
  (_, id, missed) => {
    const before = copy([given(GIVEN, unsent)]);
    const now = copy([given(id, VOUCHER)], {}, { status: 'paid', discount_amount: 700 });
    const changes = new Map([['nota', { before, server: now, now }]]);
    const amounts = lostDiscounts(changes, NOTHING_ELSE).map((one) => 'amount' in one && one.amount);
    expect(amounts).toEqual(missed);
  },
);

test('a discount that the server has taken is missed in the payment, though its answer was lost', () => {
  const before = copy([given(GIVEN)]);
  const known = { isi: billFactsOf(copy([])), ubahan: {} };
  // The same facts for both copies mean that the sending arrived, though isi knew of no discount.
  // So its lack in the payment is a loss.
  const told = new Map([['nota', afterLostAnswer(known, billFactsOf(before), billFactsOf(before), SENT)]]);
  const now = copy([], {}, { status: 'paid' });
  const changes = new Map([['nota', { before, server: now, now }]]);
  expect(lostDiscounts(changes, { ...NOTHING_ELSE, told })).toMatchObject([{ amount: 1000 }]);
});

// Five seconds after SENT the payer may not have heard of the discount, so the text says to give
// money back. After a minute it may have been taken off on purpose, so staff are told to ask
// first.
test.each([
  ['is asked back where it was given during the payment', '2026-03-07T05:00:05.000Z', /Kembalikan Rp/],
  ['is asked about where the cashier may have taken it off', LATER, /Tanyakan ke kasirnya/],
])('a discount that a payment elsewhere lacks %s', (_, updated_at, text) => {
  const before = copy([given(GIVEN)]);
  const told = new Map([['nota', afterSending({ isi: {}, ubahan: {} }, billFactsOf(before), SENT)]]);
  const now = copy([], {}, { status: 'paid', updated_at });
  const changes = new Map([['nota', { before, server: now, now }]]);
  const [notice] = billNotices(lostDiscounts(changes, { ...NOTHING_ELSE, told }));
  expect(notice!.pesan).toMatch(text);
});
