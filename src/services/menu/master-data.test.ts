import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import {
  addCashDenomination,
  DEFAULT_CASH_DENOMINATIONS,
  listCashDenominationValues,
  seedCashDenominations,
  setCashDenominationActive,
} from '@/services/cash/denominations';
import { createKitchen, deleteKitchen, listKitchens, setKitchenActive } from './kitchens';
import {
  createPaymentMethod,
  deletePaymentMethod,
  listPaymentMethods,
  setPaymentMethodActive,
  type PaymentMethodInput,
} from './master-data.service';

beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat' }),
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
  ]);
});

const method = (name: string, changes: Partial<PaymentMethodInput> = {}) =>
  createPaymentMethod({ name, settlementType: 'qris', outletId: 'pusat', userId: 'u', ...changes });

test('a payment method has a name of its own in the whole business, and a known kind', async () => {
  await method('GoPay', { outletId: 'cabang' });
  await method('  OVO ', { outletId: null });
  await expect(method(' gopay ')).rejects.toThrow(new Error('Metode "gopay" sudah ada.'));
  await expect(method('  ')).rejects.toThrow('Nama metode bayar wajib diisi.');
  await expect(method('Saldo', { settlementType: 'saldo' as 'qris' })).rejects.toThrow('tidak dikenal');
  expect(await listPaymentMethods(true, 'pusat')).toMatchObject([{ name: 'OVO', sort_order: 1 }]);
});

const sale = { id: 'o', local_order_number: '1', order_type: 'takeaway' } as const;
const part = { id: 'p', order_id: 'o', urutan: 1, metode: 'qris', jumlah: 1 } as const;

test.each([
  ['a sale', (id: string) => insertRow('orders', { ...sale, payment_method_id: id })],
  ['a part of a sale', (id: string) => insertRow('order_payments', { ...part, payment_method_id: id })],
])('a method that %s names can only be switched off', async (_, paidBy) => {
  const [used, unused] = [await method('GoPay'), await method('OVO')];
  await runBatch([paidBy(used)]);
  await expect(deletePaymentMethod(used, 'u')).rejects.toThrow('Nonaktifkan saja');
  await setPaymentMethodActive(used, false, 'u');
  await deletePaymentMethod(unused, 'u');
  expect(await listPaymentMethods(false, 'pusat')).toEqual([]);
  expect(await listPaymentMethods(true, 'pusat')).toHaveLength(1);
});

test('drawers are counted with the values in use, or with the usual ones when none is left', async () => {
  const [, listed] = await Promise.all([seedCashDenominations(), seedCashDenominations()]);
  expect(listed.map(({ value }) => value)).toEqual(DEFAULT_CASH_DENOMINATIONS);
  await addCashDenomination(75_000);
  await addCashDenomination(300);
  await expect(addCashDenomination(0)).rejects.toThrow('Nilai pecahan harus lebih dari nol.');
  await expect(addCashDenomination(500)).rejects.toThrow('Pecahan itu sudah ada.');
  // The list of another tablet arrives: the same notes under other ids.
  await run(`INSERT INTO cash_denominations (id, value, sort_order) SELECT 'lain-' || id, value, sort_order
    FROM cash_denominations`);
  expect((await listCashDenominationValues()).slice(0, 4)).toEqual([100_000, 75_000, 300, 50_000]);
  for (const { id } of await seedCashDenominations()) await setCashDenominationActive(id, false);
  expect(await listCashDenominationValues()).toEqual(DEFAULT_CASH_DENOMINATIONS);
  expect(await seedCashDenominations()).toHaveLength(12);
});

test('without its station an item is seen by all of them', async () => {
  const bar = await createKitchen(' Bar ', 'pusat', 'u');
  await expect(createKitchen('BAR', null, 'u')).rejects.toThrow('Stasiun "BAR" sudah ada.');
  const items = { base_price: 1, kitchen_id: bar, is_active: 1 };
  await runBatch([
    insertRow('menu_items', { id: 'kopi', name: 'Kopi', ...items }),
    insertRow('menu_items', { id: 'lama', name: 'Lama', ...items, is_active: 0 }),
  ]);
  await run('UPDATE menu_items SET is_dirty = 0');
  expect(await listKitchens(false, 'pusat')).toMatchObject([{ name: 'Bar', item_count: 1 }]);
  await setKitchenActive(bar, false, 'u');
  expect(await listKitchens(false, 'pusat')).toEqual([]);
  await deleteKitchen(bar, 'u');
  expect(await listKitchens(true, 'pusat')).toEqual([]);
  expect(await query('SELECT kitchen_id, is_dirty FROM menu_items')).toEqual(
    Array.from({ length: 2 }, () => ({ kitchen_id: null, is_dirty: 1 })),
  );
  expect(await getFirst('SELECT COUNT(*) AS n FROM audit_log WHERE target_id = ?', [bar])).toEqual({ n: 3 });
});
