import { expect, test } from 'vitest';
import type { ListedOrder } from '@/services/order/lists/order-history';
import { orderBillLabel, orderStatusLabel } from './order-labels';

test.each<[Partial<ListedOrder>, string, string]>([
  [{ customer_name: 'Ratna · Kantor' }, 'Lunas', 'Ratna · Kantor'],
  [{ is_owed: 1 }, 'Bon', ''],
  [{ is_owed: 1, partial_refund_count: 1 }, 'Bon, diretur sebagian', ''],
  [
    { partial_refund_count: 2, tagihan_kode: '318', customer_name: 'Bu Endang' },
    'Lunas, diretur sebagian',
    'T-318 · Bu Endang',
  ],
  [
    {
      refunded_at: '2026-07-14',
      partial_refund_count: 1,
      arena_sesi_id: 's',
      arena_meja: 'Meja 3',
      customer_name: 'MEJA 3 · Hendra',
    },
    'Refund',
    'Arena Meja 3 · Hendra',
  ],
  [{ status: 'voided', arena_sesi_id: 's', customer_name: null }, 'Void', 'Arena'],
  [{ status: 'refunded' }, 'Refund', ''],
  [{ status: 'diterima' as 'paid', customer_name: '' }, 'diterima', ''],
])('%o', (changes, status, bill) => {
  const order = {
    status: 'paid' as const,
    refunded_at: null,
    partial_refund_count: 0,
    is_owed: 0 as const,
    tagihan_kode: null,
    arena_sesi_id: null,
    arena_meja: null,
    customer_name: null,
    ...changes,
  };
  expect(orderStatusLabel(order)).toBe(status);
  expect(orderBillLabel(order)).toBe(bill);
});
