import { beforeEach, expect, test } from 'vitest';
import { runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { SettlementType } from '@/lib/money/payment-methods';
import { openTestDatabase } from '#test/database';
import {
  deliveryPartnerCodTotal,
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

test('couriers hold what is still due of the orders that they brought', async () => {
  await saveDeliveryPartner(PARTNER);
  const { id } = (await listDeliveryPartners('kota'))[0]!;
  const debt = (key: string, partner: string | null, paid_amount: number, status: 'open' | 'settled') => [
    insertRow('orders', {
      id: key,
      local_order_number: key,
      outlet_id: 'kota',
      order_type: 'delivery',
      delivery_partner_id: partner,
      total: 50_000,
      status: 'paid',
    }),
    insertRow('receivables', {
      id: key,
      outlet_id: 'kota',
      order_id: key,
      customer_name: 'Kurir',
      amount: 50_000,
      paid_amount,
      status,
    }),
  ];
  await runBatch([
    ...debt('bon', id, 20_000, 'open'),
    ...debt('lunas', id, 50_000, 'settled'),
    ...debt('sendiri', null, 0, 'open'),
  ]);
  expect(await deliveryPartnerCodTotal('kota')).toBe(30_000);
});

test.each([
  ['12,5', 12.5],
  ['12.5', 12.5],
  ['', 0],
  ['x', 0],
])('the commission %j is %d', (typed, percent) => {
  expect(parseCommissionPct(typed)).toBe(percent);
});
