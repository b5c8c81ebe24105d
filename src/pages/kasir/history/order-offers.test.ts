import { expect, test } from 'vitest';
import type { HistoryOrder } from '@/services/order/lists/order-history';
import { orderOffers, type OfferFacts } from './order-offers';

type Case = [string, Partial<HistoryOrder>, Partial<OfferFacts & OfferFacts['detail']>, string, string];

test.each<Case>([
  ['a sale of the running shift', {}, {}, 'void refund return', 'Retur Sebagian mengembalikan'],
  [
    'asked by a cashier',
    {},
    { approvesVoid: false, approvesRefund: false },
    'void refund return',
    'Keduanya perlu PIN',
  ],
  ['asked by who may refund only', {}, { approvesVoid: false }, 'void refund return', ' Void perlu PIN'],
  [
    'from another open shift',
    {},
    { activeShiftId: 'lain' },
    'refund return',
    'Transaksi ini dari shift lain',
  ],
  [
    'from a closed shift',
    {},
    { isShiftOpen: false, activeShiftId: 'lain' },
    'refund return',
    'Pakai Refund.',
  ],
  [
    'cash, without a shift of one’s own',
    {},
    { activeShiftId: null, isShiftRequired: false },
    'void (refund) (return)',
    'jadi buka shift dulu.',
  ],
  [
    'QRIS, where no shift is required',
    { payment_method: 'qris' },
    { activeShiftId: null, isShiftRequired: false },
    'void refund return',
    'Void membatalkan',
  ],
  [
    'cash of a closed shift, without a shift',
    {},
    { isShiftOpen: false, activeShiftId: null },
    '(refund) (return)',
    'jadi buka shift dulu.',
  ],
  ['returned in part', { partial_refund_count: 1 }, {}, '(refund) return', 'sudah diretur sebagian'],
  [
    'returned in part, from a closed shift',
    { partial_refund_count: 1 },
    { isShiftOpen: false },
    '(refund) return',
    'sudah diretur sebagian',
  ],
  ['refunded', { refunded_at: '2026-07-14' }, {}, '', ''],
  ['voided', { status: 'voided' }, {}, '', ''],
  ['still to be paid', { status: 'ready' }, {}, 'cancel', ''],
  ['still to be paid, without the right', { status: 'ready' }, { mayCancel: false }, '', ''],
  ['member balance', { payment_method: 'saldo', dp_saldo: 10_000 }, {}, 'void', 'lewat Kasir web'],
  [
    'a debt with instalments',
    { payment_method: 'credit' },
    { debtPaid: 500 },
    '(void) (refund) (return)',
    'sudah dicicil',
  ],
  ['given away', { total: 0 }, {}, 'void (refund) return', 'lewat Retur Sebagian'],
])('%s', (_, order, facts, offered, note) => {
  const { isShiftOpen = true, debtPaid = 0, ...others } = facts;
  const { notes, reasons, ...offers } = orderOffers({
    detail: {
      order: {
        status: 'paid',
        payment_method: 'cash',
        total: 10_000,
        shift_id: 'ini',
        partial_refund_count: 0,
        ...order,
      } as HistoryOrder,
      isShiftOpen,
      debtPaid,
    },
    activeShiftId: 'ini',
    isShiftRequired: true,
    mayCancel: true,
    approvesVoid: true,
    approvesRefund: true,
    ...others,
  });
  const names = { cancel: 'cancel', void: 'void', refund: 'refund', partialReturn: 'return' };
  const shown = Object.entries(names).flatMap(([key, name]) => {
    const offer = offers[key as keyof typeof names];
    return offer === 'hidden' ? [] : offer === 'ready' ? name : `(${name})`;
  });
  expect(shown.join(' ')).toBe(offered);
  expect(notes.join('\n')).toContain(note);
  if (!note) expect(notes).toEqual([]);
  if (offers.refund !== 'ready') expect(notes.join('\n')).not.toContain('Pakai Refund');
  // A button that is missing or can't be pressed is explained without being asked.
  const isShort = notes.length > 0 && shown.join(' ') !== 'void refund return';
  expect(reasons.length > 0).toBe(isShort);
});
