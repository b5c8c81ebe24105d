/*
 * Checks the rules for writing an outlet's settings: which columns are saved, which then wait for
 * the server, and who may write them. Each test starts from a sample outlet with a tax rate of 10
 * and nothing pending. Results are read back from the row, since kolom_tertunda and kolom_dasar
 * matter as much as the values. The nested group links the tablet first, which turns saves that
 * worked before into refusals.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { addAccount, connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import {
  PESAN_OUTLET_DARI_DASHBOARD,
  PESAN_SAKELAR_DARI_DASHBOARD,
  setOutletSwitch,
  updateOutletSettings,
} from './outlet-settings.service';

let id: string;
const outlet = async () => (await getFirst<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [id]))!;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  id = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!.id;
  // Clears both notes, so that 10 counts as the value the server has.
  await runBatch([updateRow('outlets', id, { tax_rate: 10, kolom_tertunda: null, kolom_dasar: null })]);
});

test('a change waits to be sent, with the value that the server still has', async () => {
  expect(await updateOutletSettings(id, { tax_rate: 11 })).toEqual(['tax_rate']);
  // The returned names are sorted, while kolom_tertunda keeps the order in which they were added.
  expect(await updateOutletSettings(id, { tax_rate: 12, phone: '0812' })).toEqual(['phone', 'tax_rate']);
  const { tax_rate: rate, kolom_tertunda: pending, kolom_dasar: base } = await outlet();
  expect([rate, pending]).toEqual([12, 'tax_rate,phone']);
  // The base stays at 10, not 11: it is noted when the column first becomes pending and not
  // replaced by the second change.
  expect(JSON.parse(base!)).toMatchObject({ tax_rate: 10 });
});

test('what a sync brought while the form was open is not written back', async () => {
  const loaded = await outlet();
  // Stands for the sync: it writes the row directly, so loaded now holds an outdated name.
  await runBatch([updateRow('outlets', id, { name: 'Nama dari dashboard', updated_at: nowIso() })]);
  // The name equals the loaded one and is dropped; only the tax rate is written.
  await updateOutletSettings(id, { name: loaded.name, tax_rate: 11 }, loaded);
  expect(await outlet()).toMatchObject({ name: 'Nama dari dashboard', tax_rate: 11 });
});

test('a renamed outlet heads its receipts, unless somebody has typed another name for them', async () => {
  await updateOutletSettings(id, { name: 'Kopi Senja' });
  // The sample receipt name is cleared along with the renaming, but that isn't noted as waiting.
  expect(await outlet()).toMatchObject({ receipt_business_name: null, kolom_tertunda: 'name' });
  await updateOutletSettings(id, { receipt_business_name: 'Kopi Senja Bandung' });
  await updateOutletSettings(id, { name: 'Kopi Pagi' });
  expect((await outlet()).receipt_business_name).toBe('Kopi Senja Bandung');
});

test('only settings can be written, whatever a caller sends', async () => {
  // The cast gets past the type, so the check at run time has to refuse the column.
  const changes = { 'name = 1 --': 'x' } as never;
  await expect(updateOutletSettings(id, changes)).rejects.toThrow('bukan pengaturan outlet');
});

describe('on a linked tablet', () => {
  beforeEach(() => connectTablet('https://pusat.test'));

  test('the dashboard owns the rules, the device its files', async () => {
    const before = await outlet();
    await expect(updateOutletSettings(id, { tax_rate: 11 })).rejects.toThrow(PESAN_OUTLET_DARI_DASHBOARD);
    // The QRIS image is not a managed column, yet a linked tablet may not change it either.
    await expect(updateOutletSettings(id, { qris_image_path: 'a.jpg' })).rejects.toThrow();
    expect(await outlet()).toEqual(before);
    // The logo is saved, but the list is empty because nothing has to be sent.
    expect(await updateOutletSettings(id, { receipt_logo_path: 'logo.png' })).toEqual([]);
  });

  test('its switches too', async () => {
    await addAccount({ id: 'ibu', role: 'owner' });
    await expect(setOutletSwitch(id, 'hitung_buta', false, 'ibu')).rejects.toThrow(
      PESAN_SAKELAR_DARI_DASHBOARD,
    );
  });
});

test('an active owner alone sets what staff may do, and the audit log tells', async () => {
  await addAccount({ id: 'ibu', role: 'owner' });
  await addAccount({ id: 'lama', role: 'owner', is_active: 0 });
  await addAccount({ id: 'kasir', role: 'cashier' });
  // One owner who is inactive, one cashier, and one id without an account.
  for (const user of ['lama', 'kasir', 'siapa']) {
    await expect(setOutletSwitch(id, 'laci_buka_otomatis', false, user)).rejects.toThrow('Hanya owner');
  }
  await setOutletSwitch(id, 'laci_buka_otomatis', false, 'ibu');
  expect((await outlet()).laci_buka_otomatis).toBe(0);
  const log = await query<Tables['audit_log']>(`SELECT * FROM audit_log WHERE action LIKE 'outlet_laci%'`);
  // The array must match in length too, so the three refused attempts left no entry.
  expect(log).toMatchObject([{ user_id: 'ibu', target_id: id }]);
});
