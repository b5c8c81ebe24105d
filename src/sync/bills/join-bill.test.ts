import { expect, test } from 'vitest';
import { textOf } from '@/lib/parse-object';
import { newId } from '@/lib/uuid';
import { newPortionId, portionId } from '@/lib/order/portion-id';
import type { PulledRow } from '@/sync/ground/statement';
import { changeLine, type BillChange, type BillsHere } from './bill-change';
import { billFactsOf, isCalledOff, type BillCopy } from './bill-copy';
import { billNotices } from './bill-notices';
import { joinBill } from './join-bill';
import { callOffAgain } from './left-out-dishes';
import { ALREADY_MOVED } from '@/lib/order/move-reasons';
import { allotPortions, progressElsewhere } from './portions';
import { settlePortions } from './settle-portions';
import { afterSending } from './told-bills';

const [RICE, TEA, ICE] = [newId(), newId(), newId()];
const EARLY = '2026-03-07T05:00:00.000Z';
const LATE = '2026-03-07T05:01:00.000Z';
const MERGED = 'Digabung ke nota K1-2';

const dish = (id: string, changes: PulledRow = {}): PulledRow => ({
  id,
  quantity: 2,
  unit_price: 20_000,
  status: 'pending',
  synced_at: EARLY,
  ...changes,
});

/** A row that has taken some of the two portions along. */
const partOf = (...place: string[]) => portionId(dish(RICE), [], ...place);

function copy(order: PulledRow, ...lines: PulledRow[]): BillCopy {
  const known = { id: 'nota', status: 'open', table_id: 'T1', updated_at: EARLY };
  return { order: { ...known, ...order }, lines, modifiers: [], components: [], discounts: [] };
}

/** What else this tablet knows. */
const factsWith = (facts: Partial<Record<keyof BillsHere, unknown>>) =>
  ({ local: new Map(), told: new Map(), portions: [], paidElsewhere: [], ...facts }) as BillsHere;

const BEFORE = copy({}, dish(RICE), dish(TEA));
const off = { cancelled: 1, cancel_reason: 'Menu habis' };
const moved = { cancelled: 1, cancel_reason: MERGED };
const twin = { cancelled: 1, cancel_reason: ALREADY_MOVED };
const added = dish(ICE, { synced_at: null });
const gone = { status: 'cancelled', void_reason: 'Salah pesan', updated_at: LATE };
const seen = { cancel_reason: gone.void_reason };

test.each<[string, here: BillCopy, there: BillCopy, dishes: string[], order: PulledRow]>([
  [
    'a dish that was called off here stays so, although a later copy has it',
    copy({}, dish(RICE, off), dish(TEA)),
    copy({ updated_at: LATE, notes: 'Cepat' }, dish(RICE), dish(TEA)),
    [TEA],
    { notes: 'Cepat', status: 'open' },
  ],
  [
    'guests who were moved here stay at their table, and get the dish that was added elsewhere',
    copy({ table_id: 'T2' }, dish(RICE), dish(TEA)),
    copy({ updated_at: LATE }, dish(RICE), dish(TEA), dish(ICE)),
    [RICE, TEA, ICE],
    { table_id: 'T2' },
  ],
  [
    'of two tables the later holds',
    copy({ table_id: 'T2' }, dish(RICE), dish(TEA)),
    copy({ table_id: 'T3', updated_at: LATE }, dish(RICE), dish(TEA)),
    [RICE, TEA],
    { table_id: 'T3' },
  ],
  [
    'a dish that an older copy has wiped off the bill is due all the same',
    copy({}, dish(RICE), dish(TEA)),
    copy({ updated_at: LATE }, dish(RICE)),
    [RICE, TEA],
    {},
  ],
  [
    'what is ordered while the bill is called off doesn’t open it again',
    copy({ is_dirty: 1 }, dish(RICE), dish(TEA), added),
    copy(gone, dish(RICE), dish(TEA)),
    [RICE, TEA],
    gone,
  ],
  [
    'nor does what is ordered while it joins another, also where the server has had that',
    copy({ ...gone, void_reason: MERGED }, dish(RICE, moved), dish(TEA, moved)),
    copy({ updated_at: LATE }, dish(RICE), dish(TEA), dish(ICE)),
    [ICE],
    { status: 'cancelled', void_reason: MERGED },
  ],
  [
    'a bill that was called off here stays so, whoever sends it as open',
    copy(gone, dish(RICE, seen), dish(TEA, seen)),
    copy({ updated_at: LATE }, dish(RICE), dish(TEA)),
    [RICE, TEA],
    { status: 'cancelled' },
  ],
  [
    'a present that is still on its way doesn’t open a bill again that was called off',
    copy({ ...gone, is_dirty: 1 }, dish(RICE), dish(TEA)),
    copy({}, dish(RICE), dish(TEA), dish(ICE, { added_by_promo: 'hadiah' })),
    [RICE, TEA],
    { status: 'cancelled' },
  ],
  [
    'a present that the server has left on it stays there',
    copy(gone, dish(RICE, seen), dish(TEA, seen)),
    copy(gone, dish(RICE, seen), dish(TEA, seen), dish(ICE, { added_by_promo: 'hadiah' })),
    [RICE, TEA, ICE],
    { status: 'cancelled' },
  ],
  [
    'a bill that was called off stays so when only its table was changed elsewhere',
    copy({ ...gone, updated_at: EARLY }, dish(RICE), dish(TEA)),
    copy({ table_id: 'T3', updated_at: LATE }, dish(RICE), dish(TEA)),
    [RICE, TEA],
    { status: 'cancelled', void_reason: 'Salah pesan' },
  ],
  [
    'a bill that two have called off stays so, whatever only one of them had seen on it',
    copy({ ...gone, voided_at: EARLY }, dish(RICE), dish(TEA)),
    copy({ ...gone, voided_at: LATE }, dish(RICE), dish(TEA), dish(ICE)),
    [RICE, TEA, ICE],
    { status: 'cancelled', voided_at: LATE },
  ],
  [
    'what neither of them had seen doesn’t open it again',
    copy({ ...gone, voided_at: EARLY }, dish(RICE, { cancel_reason: 'Salah pesan' })),
    copy({ ...gone, voided_at: LATE }, dish(RICE), dish(TEA, { cancel_reason: 'Salah pesan' }), dish(ICE)),
    [RICE, TEA, ICE],
    { status: 'cancelled' },
  ],
  [
    'the dishes that only the second of them had seen come with the second’s cancellation',
    copy({ ...gone, voided_at: EARLY }, dish(RICE), dish(TEA), added),
    copy({ ...gone, voided_at: LATE }, dish(RICE), dish(TEA)),
    [RICE, TEA, ICE],
    { status: 'cancelled', voided_at: EARLY },
  ],
])('%s', (_, local, server, dishes, order) => {
  const told = { isi: billFactsOf(BEFORE), ubahan: {} };
  const joined = joinBill({ local, server, told, released: new Set() });
  expect(joined.lines.filter((line) => !isCalledOff(line)).map(({ id }) => id)).toEqual(dishes);
  expect(joined.order).toMatchObject(order);
});

test('the rest of a dish that others were dividing is called off with its bill, also for whoever had divided it', () => {
  const divided = copy({}, dish(RICE, moved), dish(partOf('sisa'), { quantity: 1 }), dish(TEA));
  const told = { isi: billFactsOf(BEFORE), ubahan: {} };
  const local = copy({ ...gone, is_dirty: 1 }, dish(RICE, seen), dish(TEA, seen));
  const sent = joinBill({ local, server: divided, told, released: new Set() });
  const there = { local: divided, server: sent, told: { isi: billFactsOf(divided), ubahan: {} } };
  expect(joinBill({ ...there, released: new Set() }).order).toMatchObject({ status: 'cancelled' });
});

test('of a dish that was paid in part, a portion was refused and the rest called off by others: nobody paid too much', () => {
  const ordered = dish(RICE, { ...moved, quantity: 3 });
  const rest = dish(portionId(ordered, [], 'sisa'), { cancel_reason: 'Salah pesan' });
  const refused = dish(newPortionId(rest, [ordered]), { ...off, quantity: 1 });
  const local = copy({ ...gone, is_dirty: 1 }, ordered, rest);
  // It came from two tablets, each of which knew only what it had done itself.
  const server = copy(gone, ordered, rest, refused);
  const told = { isi: billFactsOf(server), ubahan: {} };
  const now = joinBill({ local, server, told, released: new Set() });
  const paid = {
    line: dish(portionId(ordered, [], 'nota-2'), { quantity: 1 }),
    order: { id: 'nota-2', status: 'paid' },
  };
  const facts = factsWith({ portions: [paid] });
  const changes = new Map([['nota', { before: local, server, now }]]);
  expect(settlePortions(changes, facts, {})).toEqual([]);
});

test('a dish that was called off elsewhere has no discount any more, though it was given here since', () => {
  const discounts = [{ id: newId(), order_item_id: RICE, source: 'manual', amount: 12_000 }];
  const server = copy(gone, dish(RICE, { ...off, discount_amount: 0 }));
  const told = { isi: billFactsOf(copy({}, dish(RICE))), ubahan: {} };
  const local = { ...copy({ is_dirty: 1 }, dish(RICE, { discount_amount: 12_000 })), discounts };
  const [line] = joinBill({ local, server, told, released: new Set() }).lines;
  expect(line).toMatchObject({ cancelled: 1, discount_amount: 0 });
});

test('of a present that was made smaller before the server told of it, no more is taken off than is left', () => {
  const gift = (quantity: number, amount: number) => ({
    ...copy({}, dish(RICE, { quantity, discount_amount: amount })),
    discounts: [
      { id: newId(), order_item_id: RICE, promotion_id: 'p', value_type: 'percent', value: 100, amount },
    ],
  });
  const server = gift(2, 40_000);
  const told = { isi: billFactsOf(server), ubahan: {} };
  const { lines, discounts } = joinBill({ local: gift(1, 20_000), server, told, released: new Set() });
  expect(lines).toMatchObject([{ quantity: 1, discount_amount: 20_000 }]);
  expect(discounts).toMatchObject([{ amount: 20_000 }]);
});

test('what was made of a bill that others were calling off is there for the portion that had left it', () => {
  const made = { status: 'ready', jumlah_dibuat: 1 };
  const ordered = dish(RICE, { ...moved, jumlah_dibuat: 1 });
  const rest = dish(partOf('sisa'), { quantity: 1 });
  const before = copy({ is_dirty: 1 }, ordered, { ...rest, ...made });
  const server = copy(gone, { ...ordered, jumlah_dibuat: 0 }, rest);
  const told = { isi: billFactsOf(copy({}, ordered, rest)), ubahan: {} };
  const now = joinBill({ local: before, server, told, released: new Set() });
  const left = { line: dish(partOf('nota-2'), { quantity: 1 }), order: { id: 'nota-2', status: 'open' } };
  const open = { order: left.order, lines: [left.line], modifiers: [], components: [], discounts: [] };
  const local = new Map([['nota-2', open]]);
  const facts = factsWith({ local, portions: [left] });
  const changes = new Map([['nota', { before, server, now }]]);
  settlePortions(changes, facts, {});
  expect(changes.get('nota-2')?.now.lines).toMatchObject([made]);
});

test('who has called a bill off agrees that the only portion left of a dish was served, so that nobody answers without end', () => {
  const [one, other] = [1, 2].map(() => dish(RICE, { ...seen, jumlah_dibuat: 1, jumlah_diantar: 1 }));
  const refused = dish(partOf('batal'), { ...off, quantity: 1 });
  const served = copy(gone, { ...other!, quantity: 1, status: 'served', ready_at: LATE }, refused);
  const told = afterSending({ isi: billFactsOf(BEFORE), ubahan: {} }, billFactsOf(copy(gone, one!)), EARLY);
  const { lines } = joinBill({ local: copy(gone, one!), server: served, told, released: new Set() });
  expect(lines[0]).toMatchObject({ quantity: 1, status: 'served', ready_at: LATE });
});

test('the portion that is left when another was refused stays made', () => {
  const local = copy({}, dish(RICE, { jumlah_dibuat: 1 }));
  const server = copy({ updated_at: LATE }, dish(RICE, { quantity: 1, jumlah_dibuat: 0 }));
  const told = { isi: billFactsOf(BEFORE), ubahan: {} };
  const [rice] = joinBill({ local, server, told, released: new Set() }).lines;
  expect(rice).toMatchObject({ quantity: 1, status: 'ready', jumlah_dibuat: 1 });
});

test('a new dish that has gone along to the next bill stays due there when its old one is called off without it', () => {
  const merged = { status: 'cancelled', void_reason: MERGED, is_dirty: 1 };
  const local = copy(merged, dish(TEA, moved), dish(ICE, moved));
  const server = copy(gone, dish(TEA, { cancel_reason: gone.void_reason }), dish(ICE));
  const { lines } = joinBill({ local, server, told: undefined, released: new Set() });
  expect(lines.map(({ cancel_reason }) => cancel_reason)).toEqual([gone.void_reason, MERGED]);
});

test('a portion that was taken for one that stands elsewhere is refused with the rest of its line', () => {
  const rest = dish(partOf('sisa'), { ...off, quantity: 1 });
  const moving = dish(partOf('nota-2'), { ...moved, quantity: 1 });
  const quantityAfter = (kin: PulledRow) =>
    joinBill({
      local: copy({}, dish(RICE, { quantity: 1 }), kin),
      server: copy({}, dish(RICE, off), kin),
      told: undefined,
      released: new Set(),
    }).lines[0]!.quantity;
  expect([quantityAfter(moving), quantityAfter(rest)]).toEqual([2, 1]);
});

test.each([
  ['refuses a dish refuses both portions', copy({ is_dirty: 1 }, dish(RICE, off))],
  ['calls a bill off calls off both portions of a dish', copy({ ...gone, is_dirty: 1 }, dish(RICE))],
])('who %s, though another tablet knows already that one stands elsewhere', (_, local) => {
  const server = copy({}, dish(RICE, { quantity: 1 }));
  const told = { isi: billFactsOf(copy({}, dish(RICE))), ubahan: {} };
  expect(joinBill({ local, server, told, released: new Set() }).lines).toMatchObject([{ quantity: 2 }]);
});

test('who refuses a dish refuses the portion, too, that another tablet had moved and was paid for', () => {
  const part = dish(partOf('nota-2'), { quantity: 1 });
  const rest = dish(partOf('sisa'), { quantity: 1 });
  const local = copy({ is_dirty: 1 }, dish(RICE, off));
  const server = copy({}, dish(RICE, { ...moved, quantity: 1 }), rest);
  const { order, lines } = joinBill({ local, server, told: undefined, released: new Set() });
  const portions = lines.map((line) => ({ line, order }));
  const { kept, overpaid } = allotPortions([...portions, { line: part, order: { status: 'paid' } }], 2000);
  expect([kept, overpaid]).toEqual([new Map([[rest.id, 0]]), 1]);
});

test('a dish that is at the table keeps the time at which another tablet had it ready', () => {
  const local = copy({ is_dirty: 1 }, dish(RICE, { status: 'served', ready_at: null }));
  const server = copy({}, dish(RICE, { status: 'ready', ready_at: LATE }));
  const [line] = joinBill({ local, server, told: undefined, released: new Set() }).lines;
  expect(line).toMatchObject({ status: 'served', ready_at: LATE });
});

test('what was made of a portion that is called off already goes to the one that has left', () => {
  const part = partOf('sisa');
  const rest = (changes: PulledRow) => dish(part, { quantity: 1, ...changes });
  const rice = dish(RICE, { ...moved, jumlah_dibuat: 1 });
  const local = copy({ is_dirty: 1 }, rice, rest(off));
  const server = copy({}, rice, rest({ status: 'ready', jumlah_dibuat: 1 }));
  const { lines } = joinBill({ local, server, told: undefined, released: new Set() });
  const left = { line: dish(partOf('nota-2'), { quantity: 1 }), order: { status: 'open' } };
  const portions = [...lines.map((line) => ({ line, order: { status: 'open' } })), left];
  expect([...progressElsewhere(portions).keys()]).toEqual([left.line.id]);
});

test('a bundle that comes to a bill with unsent changes has its contents', () => {
  const components = [{ id: newId(), order_item_id: ICE, name: 'Es batu' }];
  const versions = {
    local: copy({ is_dirty: 1 }, dish(RICE)),
    server: { ...copy({}, dish(RICE), dish(ICE)), components },
  };
  expect(joinBill({ ...versions, told: undefined, released: new Set() }).components).toEqual(components);
});

test('a copy that was sent before its tablet could know of a change undoes nothing; a later wish counts', () => {
  const local = copy({ table_id: 'T2' }, dish(RICE));
  const told = afterSending(
    { isi: billFactsOf(copy({}, dish(RICE))), ubahan: {} },
    billFactsOf(local),
    EARLY,
  );
  const tableAfter = (updated_at: string) =>
    joinBill({ local, server: copy({ updated_at }, dish(RICE)), told, released: new Set() }).order.table_id;
  expect(tableAfter('2026-03-07T05:00:02.000Z')).toBe('T2');
  expect(tableAfter(LATE)).toBe('T1');
  // Moved on since, which is still to be sent.
  local.order = { ...local.order, table_id: 'T3', is_dirty: 1 };
  expect(tableAfter('2026-03-07T05:00:02.000Z')).toBe('T3');
});

test('two tablets that contradict each other about a delivery fee come to rest, as the later of them wished', () => {
  const given = copy({ delivery_fee: 10_000 }, dish(RICE));
  const takenOff = copy({}, dish(RICE));
  const tablets = [
    {
      local: given,
      told: afterSending({ isi: billFactsOf(takenOff), ubahan: {} }, billFactsOf(given), EARLY),
    },
    {
      local: takenOff,
      told: afterSending({ isi: billFactsOf(given), ubahan: {} }, billFactsOf(takenOff), EARLY),
    },
  ];
  let server = takenOff;
  let answers = 0;
  for (; answers < 20; answers += 1) {
    const tablet = tablets[answers % 2]!;
    const { order } = joinBill({ ...tablet, server, released: new Set() });
    if (order.delivery_fee === server.order.delivery_fee) break;
    const heard = { ...tablet.told, isi: billFactsOf(server) };
    server = copy({ delivery_fee: order.delivery_fee }, dish(RICE));
    tablet.told = afterSending(heard, billFactsOf(server), EARLY);
  }
  expect([answers < 20, server.order.delivery_fee]).toEqual([true, undefined]);
});

test('a dish that the server lacks however often it is sent is given up in the end', () => {
  const local = copy({}, dish(RICE), dish(TEA));
  const server = copy({}, dish(RICE));
  let told = { isi: billFactsOf(BEFORE), ubahan: {} };
  const kept = Array.from({ length: 10 }, () => {
    const { lines } = joinBill({ local, server, told, released: new Set() });
    told = afterSending({ ...told, isi: billFactsOf(server) }, billFactsOf({ ...server, lines }), EARLY);
    return lines.length === 2;
  });
  expect([kept[0], kept.at(-1)]).toEqual([true, false]);
});

test('where two guests each pay one of two portions at the same moment, nothing is left and nobody paid twice', () => {
  const open = { status: 'open' };
  const paid = { status: 'paid' };
  const place = (id: string, order: PulledRow, changes: PulledRow = {}) => ({
    line: dish(id, { quantity: 1, ...changes }),
    order,
  });
  const first = place(partOf('nota-1'), paid, { order_id: 'nota-1' });
  const second = place(partOf('nota-2'), paid, { order_id: 'nota-2' });
  const rest = partOf('sisa');
  const whole = place(RICE, open, { ...moved, quantity: 2 });
  const both = allotPortions([whole, place(rest, open), first, second], 2000);
  expect(both).toEqual({ kept: new Map([[rest, 0]]), overpaid: 0, missing: 0 });
  const third = place(partOf('nota-3'), paid, { order_id: 'nota-3' });
  expect(allotPortions([whole, first, second, third], 2000).overpaid).toBe(1);
  expect(allotPortions([whole, first], 2000).missing).toBe(1);
});

test('where two tablets have moved the same portions, they stay where they were moved last, whatever the ids', () => {
  const order = { status: 'open' };
  const id = '5f0c2a1e-0000-4000-a000-000000000002';
  const placed = (id: string, quantity: number) => ({ line: dish(id, { quantity }), order });
  const place = (name: string) => portionId(dish(id), [], name);
  const [rest, moved] = [place('sisa'), place('nota-3')];
  // By id alone, the rest would come first.
  expect(rest < moved).toBe(true);
  const { kept } = allotPortions([placed(id, 2), placed(rest, 1), placed(moved, 2)], 2000);
  expect(kept).toEqual(
    new Map([
      [moved, 2],
      [rest, 0],
      [id, 0],
    ]),
  );
});

test('the portion that was refused while another tablet moved it is the one that isn’t due, whatever the ids', () => {
  const ordered = dish('5f0c2a1e-0000-4000-a000-000000000002');
  const part = (line: PulledRow, place: string, order_id = place) => ({
    line: dish(portionId(line, [], place), { quantity: 1, order_id }),
    order: { id: order_id, status: 'open' },
  });
  const rest = part(ordered, 'sisa', 'nota');
  const [divided, taken] = [part(ordered, 'nota-2'), part(rest.line, 'nota-3')];
  // By id alone, the refused one would stay.
  expect(textOf(taken.line.id) < textOf(divided.line.id)).toBe(true);
  const refused = { ...rest, line: { ...rest.line, ...off } };
  const due = {
    kept: new Map([
      [divided.line.id, 1],
      [taken.line.id, 0],
    ]),
    overpaid: 0,
    missing: 0,
  };
  expect(allotPortions([refused, divided, taken], 2000)).toEqual(due);
  // Its bill was paid by somebody who knows the portion as moved.
  const settled = { line: { ...rest.line, ...moved }, order: { id: 'nota', status: 'paid' } };
  expect(allotPortions([settled, divided, taken], 2000, [refused])).toEqual(due);
});

test.each([
  ['beside it on the paid bill was not paid for again', 'nota', 0],
  ['on another bill was paid twice', 'nota-3', 1],
])('the rest of a dish that was divided while all of it was being paid, and stands %s', (_, id, overpaid) => {
  const paid = { id: 'nota', status: 'paid' };
  const rest = { line: dish(partOf('sisa'), { quantity: 1 }), order: { ...paid, id } };
  expect(allotPortions([{ line: dish(RICE), order: paid }, rest], 2000).overpaid).toBe(overpaid);
});

test('where dishes were paid on two bills, tablets that hear of these in another order name the same matters', () => {
  const paidBills = ['nota-1', 'nota-2'].map((id) =>
    copy(
      { id, status: 'paid' },
      ...[RICE, TEA].map((ordered) => dish(portionId(dish(ordered), [], id), { order_id: id })),
    ),
  );
  const mattersIn = (bills: BillCopy[]) => {
    const changes = new Map(bills.map((now) => [String(now.order.id), { before: now, server: now, now }]));
    const facts = factsWith({});
    return billNotices(settlePortions(changes, facts, {})).map(({ orderId }) => orderId);
  };
  const matters = mattersIn(paidBills);
  expect(matters).toHaveLength(2);
  const backwards = paidBills.map((bill) => ({ ...bill, lines: bill.lines.toReversed() })).toReversed();
  expect(mattersIn(backwards).toSorted()).toEqual(matters.toSorted());
});

test('what one calls off while another divides it is called off once, and the part that has left stays due', () => {
  const order = { status: 'cancelled', void_reason: 'Salah pesan' };
  const part = partOf('nota-2');
  const portions = [
    { line: dish(RICE, { ...off, quantity: 1 }), order },
    { line: dish(partOf('sisa'), { quantity: 1 }), order },
    { line: dish(part, { quantity: 1, order_id: 'nota-2' }), order: { status: 'open' } },
  ];
  expect(allotPortions(portions, 2000).kept).toEqual(new Map([[part, 1]]));
});

test('the rest of a divided dish that was made here stays made when another tablet is paid for the whole', () => {
  const part = partOf('sisa');
  const before = copy({}, dish(RICE, moved), dish(part, { quantity: 1, status: 'ready' }));
  const now = copy({ status: 'paid' }, dish(RICE));
  const changes = new Map([['nota', { before, server: now, now }]]);
  const facts = factsWith({});
  settlePortions(changes, facts, {});
  expect(changes.get('nota')!.now.lines).toMatchObject([{ quantity: 2, jumlah_dibuat: 1 }]);
});

test('a dish that the server has moved to another bill, and only there, stays due', () => {
  const server = copy({ id: 'nota-2' }, dish(RICE, { order_id: 'nota-2' }));
  const changes = new Map([['nota-2', { before: copy({ id: 'nota-2' }), server, now: server }]]);
  const portions = [{ line: dish(RICE), order: { id: 'nota', status: 'open' } }];
  const facts = factsWith({ portions });
  settlePortions(changes, facts, {});
  expect(changes.get('nota-2')!.now.lines).toEqual(server.lines);
});

test('a tablet that has taken a dish for one that stands elsewhere believes who brings it back', () => {
  const local = copy({}, dish(RICE, twin), dish(TEA));
  const told = afterSending({ isi: billFactsOf(BEFORE), ubahan: {} }, billFactsOf(local), EARLY);
  const server = copy({ updated_at: LATE }, dish(RICE), dish(TEA));
  expect(joinBill({ local, server, told, released: new Set() }).lines.some(isCalledOff)).toBe(false);
});

test.each<[string, PulledRow, unknown[], isTakenOff: boolean, there?: PulledRow]>([
  ['takes the dish off the other bill', {}, [], true],
  [
    'changes nothing on other bills once the server has refused it',
    { is_dirty: 1, push_gagal: 3 },
    [],
    false,
  ],
  ['leaves the dish to another tablet that brought it back each time', {}, [null, null, null], false],
  ['takes off what this tablet itself had brought back in between', {}, [null, 'ganda', null], true],
  ['brings nothing back that the other tablet has taken off, too', {}, [null, null, null], true, twin],
])('a payment for a whole dish %s', (_, refusal, sebelum, isTakenOff, there = {}) => {
  const part = dish(partOf('nota-2'), { quantity: 1, ...there });
  const server = copy({ id: 'nota-2' }, part);
  const changes = new Map([['nota-2', { before: server, server, now: server }]]);
  const portions = [{ line: dish(RICE), order: { id: 'nota', status: 'paid', ...refusal } }];
  const broughtBack = { sebelum, pada: EARLY };
  const ubahan = { [`${String(part.id)}.batal`]: broughtBack };
  const told = new Map([['nota-2', { isi: billFactsOf(server), ubahan }]]);
  const facts = factsWith({ told, portions });
  settlePortions(changes, facts, {});
  expect(isCalledOff(changes.get('nota-2')!.now.lines[0]!)).toBe(isTakenOff);
});

test.each([
  ['stands elsewhere, as the others say', {}, twin, ALREADY_MOVED],
  ['is due where the others have brought it back', twin, {}, undefined],
  ['that was called off here stays so', off, twin, off.cancel_reason],
])('once the server has refused a payment for a dish, a portion of it %s', (_, here, there, reason) => {
  const [now, server] = [here, there].map((changes) =>
    copy({ id: 'nota-2' }, dish(partOf('nota-2'), { quantity: 1, ...changes })),
  ) as [BillCopy, BillCopy];
  const changes = new Map([['nota-2', { before: now, server, now }]]);
  const refused = { id: 'nota', status: 'paid', is_dirty: 1, push_gagal: 1 };
  const portions = [{ line: dish(RICE), order: refused }];
  const facts = factsWith({ portions });
  settlePortions(changes, facts, {});
  expect(changes.get('nota-2')!.now.lines[0]!.cancel_reason).toBe(reason);
});

test.each([
  ['from here stays open until that one’s copy of it comes: it may have more on it', RICE, 'nota', 'open'],
  ['from elsewhere is over', partOf('nota-2'), 'nota-2', 'cancelled'],
])('a bill whose last dish another tablet has taken %s', (_, id, place, status) => {
  const bill = copy({ id: place }, dish(id, { order_id: place }));
  const taken = dish(partOf('nota-1'), { order_id: 'nota-1' });
  const portions = [
    { line: bill.lines[0]!, order: bill.order },
    { line: taken, order: { id: 'nota-1', status: 'paid' } },
  ];
  const changes = new Map<string, BillChange>();
  settlePortions(changes, factsWith({ local: new Map([[place, bill]]), portions }), {});
  expect(changes.get(place)!.now).toMatchObject({ order: { status }, lines: [twin] });
});

test('what is weighed anew on another tablet has its new weight', () => {
  const before = copy({}, dish(RICE, { quantity: 1.25, satuan: 'kg' }));
  const server = copy({}, dish(RICE, { quantity: 2, satuan: 'kg' }));
  const changes = new Map([['nota', { before, server, now: server }]]);
  const facts = factsWith({});
  settlePortions(changes, facts, {});
  expect(changes.get('nota')!.now.lines).toEqual(server.lines);
});

test('what gets more on the scales after some of it was taken off has its new weight, and is paid once', () => {
  const fish = (quantity: number) => dish(RICE, { order_id: 'nota', quantity, satuan: 'kg' });
  const takenOff = { ...fish(0.45), ...off, id: newPortionId(fish(1.25), []) };
  const server = copy({}, fish(0.8), takenOff);
  const before = copy({ updated_at: LATE }, fish(1.9), takenOff);
  const told = { isi: billFactsOf(server), ubahan: {} };
  const joined = joinBill({ local: before, server, told, released: new Set() });
  for (const now of [joined, { ...joined, order: { ...joined.order, status: 'paid' } }]) {
    const changes = new Map([['nota', { before, server, now }]]);
    expect(settlePortions(changes, factsWith({}), {})).toEqual([]);
    expect(changes.get('nota')!.now.lines.map(({ quantity }) => quantity)).toEqual([1.9, 0.45]);
  }
});

test.each([
  ['is weighed anew with more has that weight', 1.8, 1.8],
  ['nobody has weighed since has less', 1.25, 0.6],
])('a piece of which another tablet has taken some off, and which %s', (_, here, weight) => {
  const fish = (quantity: number) => dish(RICE, { order_id: 'nota', quantity, satuan: 'kg' });
  const takenOff = { ...fish(0.65), ...off, id: newPortionId(fish(1.25), []) };
  const local = copy({}, fish(here));
  const server = copy({ updated_at: LATE }, fish(here), takenOff);
  const told = { isi: billFactsOf(local), ubahan: {} };
  const { lines } = joinBill({ local, server, told, released: new Set() });
  expect(lines.map(({ quantity }) => quantity)).toEqual([weight, 0.65]);
});

test('who has paid for a piece that was refused here meanwhile gets all of it back, also what was added last', () => {
  const fish = (quantity: number) => dish(RICE, { order_id: 'nota', quantity, satuan: 'kg' });
  const before = copy({}, { ...fish(2.5), ...off });
  const now = copy({ status: 'paid' }, fish(3));
  const changes = new Map([['nota', { before, server: now, now }]]);
  expect(settlePortions(changes, factsWith({}), {})).toMatchObject([{ kind: 'overpaid', quantity: 3 }]);
});

test('whoever takes off some of a piece while its guest pays for all has that given back', () => {
  const fish = (quantity: number) => dish(RICE, { order_id: 'nota', quantity, satuan: 'kg' });
  const takenOff = { ...fish(1), ...off, id: newPortionId(fish(1.5), []) };
  const { order, lines } = copy({ status: 'paid' }, fish(1.5), takenOff);
  const facts = factsWith({ portions: lines.map((line) => ({ line, order })) });
  const settle = (unheard: string[]) =>
    settlePortions(new Map(), facts, {}, new Set(unheard), new Set(unheard));
  expect(settle([takenOff.id])).toMatchObject([{ kind: 'overpaid', quantity: 1 }]);
  expect(settle([]), 'the guest had wanted more again').toEqual([]);
});

test('a new dish that nobody else has heard of is missed when the bill that it has joined is paid without it', () => {
  const before = copy({}, dish(partOf('nota'), { synced_at: null }));
  const now = copy({ status: 'paid' });
  const portions = before.lines.map((line) => ({ line, order: before.order }));
  const facts = factsWith({ portions });
  const changes = new Map([['nota', { before, server: now, now }]]);
  const told = settlePortions(changes, facts, {});
  expect(told).toMatchObject([{ kind: 'missing', quantity: 2 }]);
});

test.each([
  ['stays so, though another tablet has taken it for one that stands elsewhere', 'open', ALREADY_MOVED, off],
  ['stays so, though another tablet has moved it', 'open', MERGED, off],
  ['isn’t once more where it had left a bill that was paid since', 'paid', MERGED, undefined],
])('a portion that was called off here %s', (_, status, cancel_reason, now) => {
  const bill = copy({ status }, dish(RICE, { cancelled: 1, cancel_reason }));
  const changes = new Map<string, BillChange>();
  const portions = bill.lines.map((line) => ({ line, order: bill.order }));
  const facts = factsWith({ local: new Map([['nota', bill]]), portions });
  callOffAgain(changes, facts, { [RICE]: 'Menu habis' });
  expect(changes.get('nota')?.now.lines[0]).toEqual(now && expect.objectContaining(now));
});

test('of two portions that leave an unpaid bill, only the one that was refused counts as called off', () => {
  const [refused, ...left] = ['sisa', 'nota-2', 'nota-3'].map((place) =>
    dish(portionId(dish(RICE, { quantity: 1 }), [], place), { quantity: 1 }),
  );
  const before = copy({}, { ...refused, ...off });
  const now = copy({ status: 'paid' });
  const other = copy({ id: 'nota-2' }, ...left);
  const changes = new Map<string, BillChange>([
    ['nota', { before, server: now, now }],
    ['nota-2', { before: other, server: other, now: other }],
  ]);
  const facts = factsWith({});
  settlePortions(changes, facts, {});
  const reasons = changes.get('nota-2')!.now.lines.map(({ cancel_reason }) => cancel_reason);
  expect(new Set(reasons)).toEqual(new Set([off.cancel_reason, ALREADY_MOVED]));
});

test('guests who paid on two bills for portions that were called off get back from each what it had', () => {
  const paid = ['nota-2', 'nota-1'].map((id) => ({
    line: dish(partOf(id), { quantity: 1 }),
    order: { id, status: 'paid', created_at: id },
  }));
  const portions = [...paid, { line: dish(RICE, off), order: { id: 'nota', status: 'open' } }];
  const facts = factsWith({ portions });
  const troubles = settlePortions(new Map(), facts, {}).map((one) => [
    one.order.id,
    'line' in one && one.quantity,
  ]);
  expect(troubles).toEqual([
    ['nota-1', 1],
    ['nota-2', 1],
  ]);
});

test('of a dish that was made once, the portion that is paid is made, though the kitchen’s mark had gone with the refused one', () => {
  const ready = { quantity: 1, status: 'ready', jumlah_dibuat: 1 };
  const refused = dish(newPortionId(dish(RICE), []), { ...off, quantity: 1 });
  const before = copy({}, dish(RICE, ready), refused);
  const divided = dish(RICE, { ...moved, jumlah_dibuat: 1 });
  const now = copy({ status: 'paid' }, divided, dish(partOf('sisa'), { quantity: 1 }));
  const other = copy({ id: 'nota-2' }, dish(partOf('nota-2'), ready));
  const changes = new Map<string, BillChange>([
    ['nota', { before, server: now, now }],
    ['nota-2', { before: other, server: other, now: other }],
  ]);
  const facts = factsWith({});
  settlePortions(changes, facts, {});
  const [paid, left] = ['nota', 'nota-2'].map((id) => changes.get(id)!.now.lines.at(-1)!);
  expect([paid!.status, left!.cancel_reason]).toEqual(['ready', off.cancel_reason]);
});

test.each<[string, PulledRow, PulledRow, number]>([
  ['had moved is no loss', moved, twin, 0],
  ['were called off is one', moved, off, 20_000],
  ['had moved, but for one that was off before, is none either', off, twin, 0],
])('a bill that ends since its dishes %s', (_, rice, tea, total) => {
  const bill = copy({ total: 20_000 }, dish(RICE, rice), dish(TEA));
  const changes = new Map<string, BillChange>();
  changeLine({ line: bill.lines[1]!, order: bill.order }, tea, changes, new Map([['nota', bill]]));
  expect(changes.get('nota')!.now.order).toMatchObject({ status: 'cancelled', total });
});
