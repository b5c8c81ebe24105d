import { expect, test } from 'vitest';
import type { PembayaranTamu } from '@/lib/order/guest-payment';
import { guestMoneyAdvice, type GuestMoney } from '@/services/payment/guest-money';
import { isChargedTwice, type Charge } from './charged-twice';

const BILL = 37_000;

test.each<
  [
    string,
    {
      came: number;
      jenis?: PembayaranTamu['jenis'];
      hasCard?: boolean;
      mayMix?: boolean;
      counted?: boolean;
      /** Another tablet may have taken it for an order of theirs. */
      disputed?: string;
      /** So much was taken by QRIS for another order, perhaps this money. */
      elsewhere?: number;
      twice: Charge[];
      once: Charge[];
    },
  ]
>([
  ['a part', { came: 25_000, twice: ['cash', 'qris', 'credit', 'saldo', 'bagi-rata'], once: ['campuran'] }],
  [
    'a part, and the bill can’t be divided',
    { came: 25_000, mayMix: false, twice: ['cash', 'qris'], once: [] },
  ],
  ['everything, as they say', { came: BILL, twice: ['cash', 'edc', 'campuran'], once: ['qris'] }],
  ['too much, as they say', { came: BILL + 9000, twice: ['transfer'], once: ['qris'] }],
  ['everything through a provider', { came: BILL, jenis: 'otomatis', twice: ['cash', 'qris'], once: [] }],
  [
    'everything through a provider, which the cashier has counted',
    { came: BILL, jenis: 'otomatis', counted: true, twice: ['cash'], once: ['qris'] },
  ],
  [
    'everything through a provider, so that its card settles the bill',
    { came: BILL, jenis: 'otomatis', hasCard: true, twice: ['cash', 'qris'], once: [] },
  ],
  ['for other orders only', { came: 0, twice: [], once: ['cash', 'qris'] }],
  [
    'what another tablet may have taken',
    { came: 0, disputed: 'K2-0001', twice: ['cash', 'qris'], once: ['campuran'] },
  ],
  ['what may be a friend’s', { came: 0, elsewhere: BILL, twice: ['cash', 'qris'], once: [] }],
  [
    'what the cashier knows to be no friend’s',
    { came: 0, elsewhere: BILL, counted: true, twice: ['cash'], once: ['qris'] },
  ],
])(
  'whoever has paid %s by phone is charged once',
  (_, { came, jenis = 'statis', hasCard = false, mayMix = true, counted, disputed = null, ...expected }) => {
    const { elsewhere, twice, once } = expected;
    const payment = { id: 'b1', jenis, nominal: came, nominal_penyedia: null, nama: 'Ratna' };
    const other = elsewhere ? { number: 'K2-0001', amount: elsewhere } : null;
    const known = { payments: [payment], amount: came, hasCard, disputed, counted: other };
    const money = known as unknown as GuestMoney;
    const { wayOn } = guestMoneyAdvice(money, BILL, mayMix);
    const isTwice = (by: Charge) => isChargedTwice(money, BILL, by, wayOn, counted ? ['b1'] : []);
    expect(twice.filter((by) => !isTwice(by))).toEqual([]);
    expect(once.filter(isTwice)).toEqual([]);
    expect(isChargedTwice(money, 0, 'cash', null, [])).toBe(false);
  },
);
