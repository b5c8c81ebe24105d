/*
 * Follows outlets from creation to being switched off, through the service and a real test
 * database. Some rows are changed by SQL between the calls to set up what the service itself
 * wouldn't write, such as a main outlet without a tax type. Creation dates are set back where a
 * test needs to be sure which outlet is the oldest, because that one is the main one. The last
 * test links the tablet and expects creation to be refused.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { openTestDatabase } from '#test/database';
import {
  createOutlet,
  getMainOutletId,
  listOutlets,
  PESAN_OUTLET_BARU_DI_DASHBOARD,
  setOutletActive,
} from './outlets.service';

beforeEach(async () => {
  await openTestDatabase();
  await run("INSERT INTO users (id, name, role) VALUES ('owner', 'Rani', 'owner')");
});

const create = (name: string, changes = {}) => createOutlet({ name, userId: 'owner', ...changes });

test('a new outlet charges what the main one does', async () => {
  const first = await create('Pusat');
  expect(await getFirst('SELECT * FROM outlets')).toMatchObject({
    tax_type: 'pb1',
    tax_rate: 10,
    is_dirty: 1,
  });
  // The early date keeps this outlet the main one. The missing tax type must fall back to pb1,
  // while 0 for cash must be taken over as it is. The receipt title is not among the inherited
  // columns.
  await run(`UPDATE outlets SET tax_type = NULL, tax_rate = 11, service_charge_rate = 5, rounding_mode = 'up',
    payment_cash = 0, receipt_title = 'NOTA', created_at = '2026-01-01'`);
  // Name and address lose their outer spaces, and a blank phone becomes null.
  const second = await create(' Cabang Depok ', { address: ' Jl. Margonda ', phone: ' ' });
  expect(await getFirst('SELECT * FROM outlets WHERE id = ?', [second])).toMatchObject({
    name: 'Cabang Depok',
    address: 'Jl. Margonda',
    phone: null,
    tax_type: 'pb1',
    tax_rate: 11,
    service_charge_rate: 5,
    rounding_mode: 'up',
    payment_cash: 0,
    receipt_title: 'NOTA PEMBAYARAN',
  });
  expect(await getMainOutletId()).toBe(first);
});

test('an outlet that is switched off stays in the list of all; the main one is never off', async () => {
  const [main, branch] = [await create('Pusat'), await create('Cabang')];
  // Both may have been created in the same millisecond, and then their ids would decide which is
  // the main one.
  await run("UPDATE outlets SET created_at = '2026-01-01' WHERE id = ?", [main]);
  const stock = (material_id: string, quantity: number) => [
    insertRow('inventory_materials', { id: material_id, name: material_id, unit: 'kg' }),
    insertRow('outlet_stocks', { id: material_id, outlet_id: branch, material_id, quantity }),
  ];
  // Quantities of 2, 0 and -1 give a count of 2: a debt counts, an empty stock doesn't.
  await runBatch([...stock('beras', 2), ...stock('gula', 0), ...stock('teh', -1)]);
  await setOutletActive(branch, false, 'owner');
  await expect(setOutletActive(main, false, 'owner')).rejects.toThrow(
    'Outlet utama tidak bisa dinonaktifkan',
  );
  expect((await listOutlets()).map(({ name }) => name)).toEqual(['Pusat']);
  expect(await listOutlets(true)).toMatchObject([
    { name: 'Pusat', material_count: 0 },
    { name: 'Cabang', material_count: 2, is_active: 0 },
  ]);
  // Case makes no difference, and an outlet that is switched off still holds its name.
  await expect(create('CABANG')).rejects.toThrow('Outlet "CABANG" sudah ada.');
  await expect(create('  ')).rejects.toThrow('Nama outlet wajib diisi.');
  expect(await query('SELECT action FROM audit_log WHERE target_id = ? ORDER BY rowid', [branch])).toEqual([
    { action: 'outlet_create' },
    { action: 'outlet_disable' },
  ]);
});

test('the outlets of a linked business are made on its dashboard', async () => {
  await create('Pusat');
  // With these settings readServerConnection reports the tablet as linked.
  await runBatch([
    settingUpsertStatement('sync_server_ready', '1'),
    settingUpsertStatement('server_url', 'https://pusat.example'),
    settingUpsertStatement('outlet_id', 'o'),
  ]);
  await expect(create('Cabang')).rejects.toThrow(PESAN_OUTLET_BARU_DI_DASHBOARD);
});
