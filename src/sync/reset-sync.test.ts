import { expect, test } from 'vitest';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { query } from '@/db/database';
import { readSetting } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { saveOrder } from '@/services/order/pay/save-paid';
import { resetSync } from './reset-sync';
import { deleteLocalData } from '@/services/device/reset-perangkat.service';
import { postStockOpname } from '@/services/stock/opname';
import { recordStockMutation } from '@/services/stock/stock';
import { syncNow } from './sync.service';

test('everything of this tablet is sent once more, and nothing that another has gone on with', async () => {
  const server = await openConnectedTablet();
  const { devices, sync } = server.business;
  devices.push({ id: 'perangkat-2', code: 'K2', token: 't2', name: 'Kasir Belakang' });
  const counter = await openCounter();
  const drawer = { id: 'laci-2', outlet_id: OUTLET_ID, user_id: counter.owner, name: 'Sore' };
  const sender = { device: 'perangkat-2', epoch: 'e', version: 1 };
  const opened = { ...drawer, status: 'open', opened_at: '2026-12-23T03:00:00Z', opening_cash: 50_000 };
  sync.records.store('shifts', opened, sender);
  await saveOrder(cashSale(counter, await cartOf(1)));
  await syncNow(true);
  expect(await query("SELECT status FROM shifts WHERE id = 'laci-2'")).toEqual([{ status: 'open' }]);

  await resetSync();
  expect(await readSetting('mode')).toBe('offline');
  expect(await query('SELECT is_dirty FROM orders')).toEqual([{ is_dirty: 1 }]);
  const closed = { ...opened, status: 'closed', closing_cash_actual: 730_000 };
  sync.records.store('shifts', closed, { ...sender, version: 2 });

  await connectTablet(ALAMAT_SERVER_BAWAAN);
  expect(await syncNow(true)).toMatchObject({ success: true });
  const counted = { status: 'closed', closing_cash_actual: 730_000 };
  expect(sync.records.find('shifts', 'laci-2')?.data).toMatchObject(counted);
  expect(await query("SELECT status, closing_cash_actual FROM shifts WHERE id = 'laci-2'")).toEqual([
    counted,
  ]);
  expect(await query('SELECT is_dirty FROM orders')).toEqual([{ is_dirty: 0 }]);
  await server.close();
});

test('what was counted is still there once the tablet has got its data anew', async () => {
  const server = await openConnectedTablet();
  const { records } = server.business.sync;
  const { owner: userId, outlet } = await openCounter();
  records.store('inventory_materials', { id: 'gula', name: 'Gula', unit: 'kg' });
  await syncNow(true);
  await recordStockMutation({ materialId: 'gula', type: 'purchase', quantity: 100, userId });
  const items = [{ materialId: 'gula', qtySistem: 100, qtyFisik: 95 }];
  await postStockOpname({ sesiId: 'hitungan', userId, items });
  await syncNow(true);

  await deleteLocalData({ userId, outletId: outlet.id });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  for (const times of [1, 2]) {
    expect(await syncNow(true), `sync ${times}`).toMatchObject({ success: true });
    expect(await query('SELECT quantity FROM outlet_stocks')).toEqual([{ quantity: 95 }]);
    expect(records.rows('stock_mutations')).toHaveLength(2);
  }
  await server.close();
});
