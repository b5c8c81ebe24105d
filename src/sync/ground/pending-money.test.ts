import { QueryClient } from '@tanstack/react-query';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { runBatch, type BatchStatement } from '@/db/database';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { insertRow } from '@/db/statements';
import { recallClockLead } from '@/lib/server-clock';
import { formatLastSyncTime, formatSyncAge } from './sync-age';
import {
  countOverduePendingPayments,
  countPendingPayments,
  MAYBE_SAME_MONEY,
  pendingDeviceText,
  pendingPaymentsText,
  refusedPaymentsText,
  storePendingDevicesStatements,
  unsentMoneyQuery,
} from './pending-money';
import { recordRowRejection } from '@/sync/push/refusals';

const PAID_AT = '2026-12-23T03:00:00.000Z';

beforeEach(async () => {
  // The messages show the tablet's own time.
  vi.stubEnv('TZ', 'Asia/Makassar');
  await openTestDatabase();
  await runBatch([insertRow('outlets', { id: OUTLET_ID, name: 'Pusat' })]);
});

describe('money that the server does not have', () => {
  test.each<[what: string, count: number, rows: BatchStatement[]]>([
    ['a paid bill', 1, [order('paid')]],
    ['an unpaid bill', 0, [order('open')]],
    ['a cancelled bill', 1, [order('voided')]],
    ['a bill that the server refuses', 0, [order('paid', BATAS_TOLAK)]],
    ['a refund with its unsent bill', 1, [order('paid'), refund()]],
    ['a refund of a bill that was sent', 1, [order('paid'), sent(), refund()]],
    [
      'a refund that the server refuses',
      0,
      [order('paid'), sent(), refund(), recordRowRejection('refunds', 'r', '', true)],
    ],
    ['an instalment', 1, [order('paid'), sent(), ...instalment()]],
    // It waits with its bill, and no press on a button would send it.
    ['an instalment of a bill that the server refuses', 0, [order('paid', BATAS_TOLAK), ...instalment()]],
  ])('%s', async (_what, jumlah, rows) => {
    await runBatch(rows);
    expect(await countPendingPayments(OUTLET_ID)).toEqual({ jumlah, sejak: jumlah ? PAID_AT : null });
  });

  test('it is overdue after five minutes', async () => {
    await runBatch([order('paid')]);
    const after = async (minutes: number) =>
      (await countOverduePendingPayments(OUTLET_ID, new Date(Date.parse(PAID_AT) + minutes * 60_000))).jumlah;
    expect([await after(4), await after(5)]).toEqual([0, 1]);
  });
});

test('a moment is told as briefly as it is clear, by the clock of the tablet', () => {
  const lateEvening = '2026-08-03T15:50:00Z';
  const at = (now: string) => [
    formatSyncAge(lateEvening, new Date(now)),
    formatLastSyncTime(lateEvening, new Date(now)),
  ];
  expect(at('2026-08-03T15:59:00Z')).toEqual(['23.50', 'pukul 23.50']);
  expect(at('2026-08-03T16:10:00Z')).toEqual(['kemarin 23.50', 'kemarin 23.50']);
  expect(at('2026-08-06T16:10:00Z')).toEqual(['3 Agu 23.50', '3 Agu 23.50']);
  expect([formatSyncAge('besok'), formatLastSyncTime('besok')]).toEqual(['', 'belum pernah']);
});

test('the warnings say since when, and what is known of another device', () => {
  const now = new Date('2026-12-23T05:00:00Z');
  // Another file's tests may have heard of a server's clock.
  recallClockLead(null);
  expect(pendingPaymentsText({ jumlah: 3, sejak: PAID_AT }, now)).toBe(
    'Ada 3 pembayaran belum terkirim ke pusat sejak 11.00. Periksa internet lalu tekan Refresh.',
  );
  // The tablet is ten minutes behind, and so is its receipt.
  recallClockLead(JSON.stringify({ ms: 600_000, seenAt: 0 }));
  expect(pendingPaymentsText({ jumlah: 1, sejak: PAID_AT }, now)).toContain('sejak 10.50.');
  recallClockLead(null);
  const refused = {
    buyer: 'Citra',
    total: 30_700,
    deposit_amount: 5000,
    tip_amount: 2000,
    payment_method: 'cash',
    reason: 'nota ini sudah dibayar di perangkat lain',
    isByQris: 0,
  } as const;
  const kept = 'Uangnya tetap tercatat di tablet ini.';
  expect(refusedPaymentsText(2, [refused, { ...refused, buyer: 'Siti' }])).toEqual([
    'Pembayaran Citra Rp\u00a027.700, Siti Rp\u00a027.700 ditolak pusat.',
    'Nota ini sudah dibayar di perangkat lain.',
    kept,
  ]);
  // Two cashiers may have settled the bill with one transfer.
  expect(refusedPaymentsText(1, [{ ...refused, isByQris: 1 }])).toEqual([
    'Pembayaran Citra Rp\u00a027.700 ditolak pusat.',
    'Nota ini sudah dibayar di perangkat lain.',
    MAYBE_SAME_MONEY,
    kept,
  ]);
  expect(refusedPaymentsText(2, [refused])).toEqual(['2 pembayaran ditolak pusat.', kept]);
  // Nobody has money to give back that was never taken.
  const debt = { ...refused, buyer: 'Budi', tip_amount: 0, payment_method: 'credit', reason: null } as const;
  expect(refusedPaymentsText(1, [debt])).toEqual([
    'Bon Budi Rp\u00a025.700 ditolak pusat.',
    'Piutangnya tetap tercatat di tablet ini.',
  ]);
  expect(refusedPaymentsText(2, [refused, debt])[0]).toBe(
    'Pembayaran Citra Rp\u00a027.700, bon Budi Rp\u00a025.700 ditolak pusat.',
  );
  const device = {
    id: 'x',
    nama: '',
    kode: '',
    shift_terbuka: true,
    terakhir_sinkron: null,
    uang_tertunda_sejak: null,
  };
  expect(pendingDeviceText({ ...device, uang_tertunda: 2 }, now)).toBe(
    'Tablet kasir belum pernah sinkron. Terakhir melaporkan 2 pembayaran belum terkirim ke pusat.',
  );
  expect(
    pendingDeviceText({ ...device, nama: 'Bar', terakhir_sinkron: PAID_AT, uang_tertunda: null }, now),
  ).toBe('Bar belum sinkron sejak 11.00. Mungkin ada pembayaran yang belum terkirim.');
});

test.each([
  ['was seen just now, with money of that moment', { seen: 1, since: 1 }, false],
  ['was seen long ago', { seen: 10, since: 10 }, true],
  ['was never seen', { seen: null, since: null }, true],
  ['is seen all the time, but holds back payments for hours', { seen: 1, since: 180 }, true],
])('another tablet that %s is named: %s', async (_, { seen, since }, isNamed) => {
  const ago = (minutes: number | null) =>
    minutes === null ? null : new Date(Date.now() - minutes * 60_000).toISOString();
  const device = { id: 'x', uang_tertunda: 2, terakhir_sinkron: ago(seen), uang_tertunda_sejak: ago(since) };
  await runBatch(storePendingDevicesStatements([device]));
  const { devices } = await new QueryClient().fetchQuery(unsentMoneyQuery(OUTLET_ID));
  expect(devices).toHaveLength(isNamed ? 1 : 0);
});

function order(status: 'paid' | 'open' | 'voided', refusals = 0): BatchStatement {
  return insertRow('orders', {
    id: 'nota',
    local_order_number: 'K1-1',
    outlet_id: OUTLET_ID,
    order_type: 'takeaway',
    status,
    push_gagal: refusals,
    created_at: PAID_AT,
    updated_at: PAID_AT,
  });
}

function sent(): BatchStatement {
  return { statement: 'UPDATE orders SET is_dirty = 0' };
}

function refund(): BatchStatement {
  return insertRow('refunds', {
    id: 'r',
    order_id: 'nota',
    outlet_id: OUTLET_ID,
    refund_at: PAID_AT,
    created_at: PAID_AT,
    method: 'cash',
    amount: 5000,
  });
}

function instalment(): BatchStatement[] {
  const debt = { id: 'bon', order_id: 'nota', outlet_id: OUTLET_ID, customer_name: 'Bu Ratna', amount: 9000 };
  return [
    insertRow('receivables', debt),
    insertRow('receivable_payments', { id: 'b', receivable_id: 'bon', amount: 4000, paid_at: PAID_AT }),
  ];
}
