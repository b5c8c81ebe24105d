import { expect, test } from 'vitest';
import { newId } from '@/lib/uuid';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillsHere } from './bill-change';
import { billFactsOf, type BillCopy } from './bill-copy';
import { followDividedDiscounts } from './divided-discounts';

const RICE = newId();
const [FIRST, SOON] = ['2026-03-07T05:00:00.000Z', '2026-03-07T05:00:10.000Z'];

const share = (value: number): PulledRow => ({ id: newId(), value_type: 'percent', value, amount: value });

function copy(id: string, discounts: PulledRow[], dish: PulledRow): BillCopy {
  const order = { id, local_order_number: `K1-${id}`, status: 'open', updated_at: SOON };
  const lines = [{ id: RICE, quantity: 2, unit_price: 20_000, ...dish }];
  return { order, lines, modifiers: [], components: [], discounts };
}

const WHOLE = {};
const DIVIDED = { cancelled: 1, cancel_reason: 'Dipisah ke nota K1-2' };

test.each<
  [string, here: PulledRow, now: PulledRow[], there: PulledRow, part: PulledRow[], amounts: number[]]
>([
  ['is off the other part, too, once it is taken off here', WHOLE, [], DIVIDED, [share(10)], []],
  ['is off the other part, too, once it is taken off elsewhere', DIVIDED, [], WHOLE, [share(10)], []],
  ['is another one off both parts', WHOLE, [share(20)], DIVIDED, [share(10)], [8000]],
  [
    'is off both parts, though the server has put it to the divided one',
    WHOLE,
    [share(20)],
    DIVIDED,
    [],
    [8000],
  ],
  ['leaves alone what guests were given since', WHOLE, [], DIVIDED, [share(50)], [50]],
  ['stays on the other part for whoever knew of it', DIVIDED, [], DIVIDED, [share(10)], [10]],
])(
  'a percentage that one tablet changes while another one divides the bill %s',
  (_, here, now, there, part, amounts) => {
    const before = copy('1', [share(10)], here);
    const server = copy('1', [share(10)], there);
    const changes = new Map([['1', { before, server, now: copy('1', now, DIVIDED) }]]);
    const diskon = { sebelum: [null], pada: FIRST };
    const told = new Map([['1', { isi: billFactsOf(before), ubahan: { diskon } }]]);
    const other = copy('2', part, WHOLE);
    followDividedDiscounts(
      changes,
      { local: new Map([['2', other]]), told } as unknown as BillsHere,
      new Set(),
    );
    const { discounts } = changes.get('2')?.now ?? other;
    expect(discounts.map(({ amount }) => amount)).toEqual(amounts);
  },
);

test.each<[string, unsent: number, here: PulledRow[], sent: PulledRow[], amounts: number[]]>([
  ['is off it, too, where it was taken off here and not sent yet', 1, [], [share(10)], []],
  ['is off it, too, where that was sent a moment ago', 0, [], [], []],
  ['stays on it where nobody has changed it here', 0, [share(10)], [share(10)], [10]],
])('a percentage on a part that another tablet had made before %s', (_, is_dirty, here, sent, amounts) => {
  const whole = copy('1', here, WHOLE);
  const part = copy('2', [share(10)], WHOLE);
  part.order.notes = 'Dipisah dari nota K1-1 meja 4';
  const { diskon = null } = billFactsOf(part);
  const ubahan = is_dirty || here.length > 0 ? {} : { diskon: { sebelum: [diskon], pada: FIRST } };
  const local = new Map([
    ['1', { ...whole, order: { ...whole.order, is_dirty } }],
    ['2', part],
  ]);
  const told = new Map([['1', { isi: billFactsOf(copy('1', sent, WHOLE)), ubahan }]]);
  const changes = new Map();
  followDividedDiscounts(changes, { local, told } as unknown as BillsHere, new Set(['2']));
  const { discounts } = changes.get('2')?.now ?? part;
  expect(discounts.map(({ amount }: PulledRow) => amount)).toEqual(amounts);
});
