import { QueryClient } from '@tanstack/react-query';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { getFirst, query, run } from '@/db/database';
import { unsentMoneyQuery } from '@/sync/ground/pending-money';
import { syncNow } from '@/sync/sync.service';
import { clearSentOutletColumns, forgetRefusedSettings, pushOutletSettings } from './outlet-settings';
import { listFailedPushRows, requeueFailedRows } from './refusals';

let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
});
afterEach(() => server.close());

test('settings of before the connection reach the dashboard, save what it has changed itself', async () => {
  const { records } = server.business.sync;
  records.change('outlets', OUTLET_ID, { phone: '0811', tax_rate: 12, service_charge_rate: 7 });
  await run(
    `UPDATE outlets SET phone = '0822', tax_rate = 11, service_charge_rate = 3,
       kolom_tertunda = 'phone,tax_rate,service_charge_rate',
       kolom_dasar = '{"phone":"0811","tax_rate":10,"service_charge_rate":5}'
     WHERE id = ?`,
    [OUTLET_ID],
  );
  expect(await syncNow(true)).toMatchObject({ success: true });
  expect(records.find('outlets', OUTLET_ID)?.data).toMatchObject({ phone: '0822', tax_rate: 12 });
  expect(await query('SELECT tabel, alasan FROM tolakan_baris')).toEqual([
    {
      tabel: 'outlets',
      alasan:
        'Pengaturan rate pajak, service charge sudah diubah dari dashboard sesudah tablet ini mengubahnya. Nilai dari dashboard yang dipakai.',
    },
  ]);
  // Guests pay by the dashboard's from now on, which isn't told as data that are safe here.
  expect(await new QueryClient().fetchQuery(unsentMoneyQuery(OUTLET_ID))).toMatchObject({
    refusedOthers: 0,
    refusedSettings: expect.stringContaining('service charge sudah diubah dari dashboard'),
  });
  await syncNow(true);
  expect(
    await getFirst('SELECT phone, tax_rate, service_charge_rate, kolom_tertunda, kolom_dasar FROM outlets'),
  ).toEqual({
    phone: '0822',
    tax_rate: 12,
    service_charge_rate: 7,
    kolom_tertunda: null,
    kolom_dasar: null,
  });
  expect(await requeueFailedRows()).toBe(0);
  expect(await listFailedPushRows()).toHaveLength(1);
  await forgetRefusedSettings();
  expect(await listFailedPushRows()).toEqual([]);
});

describe('a tax rate of before the connection', () => {
  beforeEach(async () => {
    server.business.sync.records.change('outlets', OUTLET_ID, { tax_rate: 10 });
    await run(
      `UPDATE outlets SET tax_rate = 11, kolom_tertunda = 'tax_rate', kolom_dasar = '{"tax_rate":10}' WHERE id = ?`,
      [OUTLET_ID],
    );
  });
  const pending = () =>
    getFirst('SELECT tax_rate, kolom_tertunda, kolom_dasar FROM outlets WHERE id = ?', [OUTLET_ID]);

  test('that was changed again while it was being sent goes once more', async () => {
    await run('UPDATE outlets SET tax_rate = 12 WHERE id = ?', [OUTLET_ID]);
    const { records } = server.business.sync;
    records.change('outlets', OUTLET_ID, { tax_rate: 11 });
    await clearSentOutletColumns(OUTLET_ID, { tax_rate: 11 });
    expect(await pending()).toMatchObject({ kolom_tertunda: 'tax_rate' });
    await pushOutletSettings(OUTLET_ID);
    expect(await pending()).toEqual({ tax_rate: 12, kolom_tertunda: null, kolom_dasar: null });
    expect(records.find('outlets', OUTLET_ID)?.data.tax_rate).toBe(12);
  });

  test.each([
    [
      'waits while the server says nothing that can be read',
      { body: '<html>Pemeliharaan</html>' },
      'tax_rate',
      0,
    ],
    ['waits while the server is in trouble', { status: 503 }, 'tax_rate', 0],
    ['is done when the server takes it without a word', { status: 204 }, null, 0],
    ['is listed when the server refuses it', { status: 400, body: { error: 'Pajak tidak sah.' } }, null, 1],
  ])('%s', async (_, answer, kolom_tertunda, listed) => {
    void server.disturb('/api/v1/mobile/sync/outlet', answer);
    await pushOutletSettings(OUTLET_ID);
    expect(await pending()).toMatchObject({ kolom_tertunda });
    expect(await listFailedPushRows()).toHaveLength(listed);
  });
});
