/*
 * Runs saveBusinessFeatures and saveDeviceSettings against a test database with sample data and
 * checks what they leave in the settings, the outlet row and the audit log. The first test saves
 * one shop twice, reading the outlet afresh for each save. The second links the tablet first, so
 * the business save is refused while the device save goes through. Both judge the log by the names
 * of the changed settings.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSettings } from '@/db/settings';
import { addAccount, connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { PESAN_ATURAN_DARI_PUSAT } from './app-settings.service';
import { saveBusinessFeatures, type BusinessFeatures } from './business-features.service';
import { saveDeviceSettings } from './device-settings.service';

const IBU = { id: 'ibu', name: 'Ibu Sari' };
/**
 * The default mode is not among the modes, so the save has to fall back to the first of them,
 * takeaway.
 */
const SHOP: BusinessFeatures = {
  type: 'retail',
  flags: { feature_kitchen_enabled: false, feature_variant_enabled: true } as BusinessFeatures['flags'],
  modes: ['takeaway'],
  defaultMode: 'dine_in',
  itemCodes: true,
  packageLabels: false,
};
/**
 * The blank lock time must come out as '10'.
 */
const DEVICE = { defaultMode: 'takeaway', deviceName: 'Kasir 2', autoLockMinutes: ' ' } as const;
const outlet = async () => (await getFirst<Tables['outlets']>('SELECT * FROM outlets'))!;
const changesInLog = async () =>
  (
    await query<{ detail: string }>(
      `SELECT detail FROM audit_log WHERE action IN ('business_features_update', 'operational_mode_update') ORDER BY rowid`,
    )
  ).map(({ detail }) => Object.keys((JSON.parse(detail) as { perubahan: object }).perubahan));

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await addAccount({ ...IBU, role: 'owner' });
});

test('a business becomes a shop, and saving it again changes nothing more', async () => {
  await saveBusinessFeatures(SHOP, await outlet(), IBU);
  expect(await readSettings(['business_type', 'mode_order_active', 'mode_order_default'])).toEqual({
    business_type: 'retail',
    mode_order_active: '["takeaway"]',
    mode_order_default: 'takeaway',
  });
  // Package labels were off and stay off, so cetak_label isn't waiting to be sent.
  expect(await outlet()).toMatchObject({ fitur_barcode: 1, kolom_tertunda: 'fitur_barcode' });

  await saveBusinessFeatures(SHOP, await outlet(), IBU);
  const [first, second] = await changesInLog();
  expect(first).toContain('feature_kitchen_enabled');
  // The entry is written even when no setting changed; its perubahan is then empty.
  expect(second).toEqual([]);
});

test('a linked tablet sets itself, but not the business', async () => {
  await connectTablet('https://pusat.test');
  await expect(saveBusinessFeatures(SHOP, await outlet(), IBU)).rejects.toThrow(PESAN_ATURAN_DARI_PUSAT);
  await saveDeviceSettings(DEVICE, null, (await outlet()).id, IBU);
  expect(await readSettings(['device_name', 'auto_lock_minutes', 'business_type'])).toEqual({
    device_name: 'Kasir 2',
    auto_lock_minutes: '10',
    business_type: 'fnb_resto',
  });
  expect(await changesInLog()).toEqual([['mode_order_default', 'device_name']]);
});
