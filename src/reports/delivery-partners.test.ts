/*
 * Checks deliveryPartnerReport against a small database filled by hand: paid, void, older and
 * dine-in orders, with refunds and debts. The helpers only build inserts, which runBatch then
 * writes together, so the database has to be opened first. The report is read twice, before and
 * after a change of the commission.
 */
import { expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { openTestDatabase } from '#test/database';
import { deliveryPartnerReport } from './delivery-partners';

const MARCH = ['2025-03-01T00:00:00.000Z', '2025-04-01T00:00:00.000Z'] as const;

test('partners keep their share of what guests didn’t get back, and hold what is still due', async () => {
  await openTestDatabase();
  // By default a paid delivery by the partner within March; a case overrides just what makes it
  // different.
  const sale = (id: string, total: number, changes = {}) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      outlet_id: 'kota',
      order_type: 'delivery',
      delivery_partner_id: 'kurir',
      delivery_fee: 5000,
      total,
      status: 'paid',
      created_at: '2025-03-10T10:00:00.000Z',
      ...changes,
    });
  // The id is made of order and amount, so two refunds of one order need different amounts.
  const refund = (order_id: string, amount: number, changes = {}) =>
    insertRow('refunds', {
      id: `${order_id} ${amount}`,
      order_id,
      outlet_id: 'kota',
      method: 'cash',
      jenis: 'sebagian',
      amount,
      refund_at: '2025-03-12T10:00:00.000Z',
      created_at: '',
      ...changes,
    });
  const debt = (order_id: string, paid_amount: number, status: 'open' | 'settled') =>
    insertRow('receivables', {
      id: order_id,
      outlet_id: 'kota',
      order_id,
      customer_name: 'Kurir',
      amount: 50_000,
      paid_amount,
      status,
    });
  const earlier = { created_at: '2025-02-27T10:00:00.000Z' };
  // The partner sold 50,000 + 30,000 + 25,000 = 105,000 in three bills. Refunds in March take off
  // 25,000 + 6,000 + 3,999 + 10,001 = 45,000, which leaves 60,000. The last of these belongs to a
  // February sale and still counts; the 40,000 given back in February, the void bill and the
  // dine-in one don't. Of three fees of 5,000 one was returned: 10,000.
  await runBatch([
    insertRow('outlets', { id: 'kota', name: 'Kota' }),
    insertRow('delivery_partners', { id: 'kurir', outlet_id: 'kota', name: 'Kurir', commission_pct: 20 }),
    sale('bon', 50_000),
    sale('lunas', 30_000),
    sale('sendiri', 10_000, { delivery_partner_id: null, delivery_fee: null }),
    sale('batal', 90_000, { status: 'void' }),
    sale('kembali', 25_000),
    sale('lama', 90_000, earlier),
    debt('bon', 20_000, 'open'),
    debt('lunas', 50_000, 'settled'),
    debt('sendiri', 0, 'open'),
    refund('kembali', 25_000, { jenis: 'penuh', delivery_fee: 5000 }),
    refund('lunas', 6000),
    refund('lunas', 3999),
    refund('lama', 10_001),
    refund('lama', 40_000, { refund_at: earlier.created_at }),
    refund('batal', 15_000),
    insertRow('orders', {
      id: 'makan',
      local_order_number: 'makan',
      outlet_id: 'kota',
      order_type: 'dine_in',
      total: 70_000,
      status: 'paid',
      created_at: '2025-03-10T10:00:00.000Z',
    }),
    refund('makan', 70_000),
  ]);
  const report = () => deliveryPartnerReport('kota', ...MARCH);
  // What is due comes from the open debts, not from the bill's total: 50,000 - 20,000 for the
  // partner, and a full 50,000 for the delivery of 10,000 without one.
  expect(await report()).toEqual([
    {
      partner_id: 'kurir',
      partner_name: 'Kurir',
      order_count: 3,
      gross_sales: 60_000,
      delivery_fee_total: 10_000,
      commission_pct: 20,
      estimated_commission: 12_000,
      cod_outstanding: 30_000,
    },
    {
      partner_id: null,
      partner_name: '(tanpa mitra)',
      order_count: 1,
      gross_sales: 10_000,
      delivery_fee_total: 0,
      commission_pct: 0,
      estimated_commission: 0,
      cod_outstanding: 50_000,
    },
  ]);
  // No order changes here, yet 60,000 at 25 percent gives 15,000.
  await run('UPDATE delivery_partners SET commission_pct = 25');
  expect((await report())[0]?.estimated_commission).toBe(15_000);
});
