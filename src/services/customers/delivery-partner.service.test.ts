import { beforeEach, expect, test } from 'vitest';
import { run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { SettlementType } from '@/lib/money/payment-methods';
import { openTestDatabase } from '#test/database';
import {
  deliveryPartnerCodTotal,
  deliveryPartnerReport,
  listDeliveryPartners,
  parseCommissionPct,
  saveDeliveryPartner,
  setDeliveryPartnerActive,
  type DeliveryPartnerInput,
} from './delivery-partner.service';

const PARTNER = { outletId: 'kota', name: ' Kurir ', phone: ' ', commissionPct: 20 };

beforeEach(async () => {
  await openTestDatabase();
  const method = (id: string, settlement_type: SettlementType, changes = {}) =>
    insertRow('payment_methods', { id, name: id, settlement_type, ...changes });
  const level = (id: string, changes = {}) => insertRow('price_levels', { id, name: id, ...changes });
  await runBatch([
    insertRow('outlets', { id: 'kota', name: 'Kota' }),
    insertRow('outlets', { id: 'desa', name: 'Desa' }),
    level('bersama'),
    level('desa', { outlet_id: 'desa' }),
    level('mati', { is_active: 0 }),
    method('transfer', 'transfer'),
    method('tunai', 'cash'),
    method('mati', 'qris', { is_active: 0 }),
  ]);
});

test.each<[Partial<DeliveryPartnerInput>, string | null]>([
  [{ name: '  ' }, 'Nama mitra wajib diisi.'],
  [{ commissionPct: 100 }, null],
  [{ commissionPct: 100.5 }, 'Komisi harus antara 0 dan 100 persen.'],
  [{ commissionPct: Number.NaN }, 'Komisi harus antara 0 dan 100 persen.'],
  [{ priceLevelId: 'bersama', paymentMethodId: 'transfer' }, null],
  [{ priceLevelId: 'desa' }, 'Level harga mitra tidak ditemukan atau sudah nonaktif.'],
  [{ priceLevelId: 'mati' }, 'Level harga mitra tidak ditemukan atau sudah nonaktif.'],
  [{ paymentMethodId: 'tunai' }, 'Metode bayar mitra harus berjenis QRIS, EDC atau Transfer.'],
  [{ paymentMethodId: 'mati' }, 'Metode bayar mitra tidak ditemukan atau sudah nonaktif.'],
])('a partner with %o: %s', async (changes, refusal) => {
  const saving = saveDeliveryPartner({ ...PARTNER, ...changes });
  if (refusal) await expect(saving).rejects.toThrow(refusal);
  else await saving;
  expect(await listDeliveryPartners('kota')).toHaveLength(refusal ? 0 : 1);
});

test('a change keeps the price level that it leaves out, and takes away the one set to none', async () => {
  await saveDeliveryPartner({ ...PARTNER, priceLevelId: 'bersama', paymentMethodId: 'transfer' });
  const { id } = (await listDeliveryPartners('kota'))[0]!;
  await saveDeliveryPartner({ ...PARTNER, id, commissionPct: 25, paymentMethodId: null });
  const saved = { id, name: 'Kurir', phone: null, commission_pct: 25, is_dirty: 1 };
  expect(await listDeliveryPartners('kota')).toMatchObject([
    { ...saved, price_level_id: 'bersama', payment_method_id: null },
  ]);
  await setDeliveryPartnerActive(id, false);
  expect(await listDeliveryPartners('kota')).toEqual([]);
  expect(await listDeliveryPartners('kota', true)).toMatchObject([saved]);
});

test('the report estimates commissions and shows what couriers still hold', async () => {
  await saveDeliveryPartner(PARTNER);
  const { id } = (await listDeliveryPartners('kota'))[0]!;
  const sale = (key: string, total: number, changes = {}) =>
    insertRow('orders', {
      id: key,
      local_order_number: key,
      outlet_id: 'kota',
      order_type: 'delivery',
      delivery_partner_id: id,
      delivery_fee: 5000,
      total,
      status: 'paid',
      created_at: '2025-03-10T10:00:00.000Z',
      ...changes,
    });
  const debt = (order_id: string, paid_amount: number, status: 'open' | 'settled') =>
    insertRow('receivables', {
      id: `${order_id}-${status}`,
      outlet_id: 'kota',
      order_id,
      customer_name: 'Kurir',
      amount: 50_000,
      paid_amount,
      status,
    });
  await runBatch([
    sale('bon', 50_000),
    sale('lunas', 30_000),
    sale('sendiri', 10_000, { delivery_partner_id: null, delivery_fee: null }),
    sale('batal', 90_000, { status: 'void' }),
    sale('lama', 90_000, { created_at: '2025-01-01T10:00:00.000Z' }),
    debt('bon', 20_000, 'open'),
    debt('lunas', 50_000, 'settled'),
    debt('sendiri', 0, 'open'),
  ]);
  const report = () => deliveryPartnerReport('kota', '2025-03-01', '2025-04-01');
  const own = { order_count: 2, gross_sales: 80_000, delivery_fee_total: 10_000, cod_outstanding: 30_000 };
  expect(await report()).toEqual([
    { ...own, partner_id: id, partner_name: 'Kurir', commission_pct: 20, estimated_commission: 16_000 },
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
  expect(await deliveryPartnerCodTotal('kota')).toBe(30_000);
  await run('UPDATE delivery_partners SET commission_pct = 25');
  expect((await report())[0]?.estimated_commission).toBe(20_000);
});

test.each([
  ['12,5', 12.5],
  ['12.5', 12.5],
  ['', 0],
  ['x', 0],
])('the commission %j is %d', (typed, percent) => {
  expect(parseCommissionPct(typed)).toBe(percent);
});
