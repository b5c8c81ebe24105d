/*
 * Saves the settings that can be edited on the tablet and reports each change with its old and new
 * text. A request passes three gates before anything is written: the keys must be known, the user
 * must be an active owner, and a setting owned by the dashboard must not change while the tablet
 * is linked. The two key lists decide what may be edited and what the link locks.
 */
import { runBatch } from '@/db/database';
import { requireRight } from '@/services/accounts/rights/person';
import { readSettings, settingUpsertStatement } from '@/db/settings';
import { readServerConnection } from '@/services/central/server-connection';
import { isActiveOwner } from '@/lib/people/hak-akses';

/** Settings that the web dashboard owns while the tablet is linked to the central server. */
export const TABLET_SETTING_KEYS = [
  'discount_approval_threshold_pct',
  'discount_approval_threshold_amount',
  'belanja_kasir_batas',
  'shift_required',
  'mode_order_active',
  'business_type',
  'feature_kitchen_enabled',
  'feature_recipe_enabled',
  'feature_table_enabled',
  'feature_modifier_enabled',
  'feature_variant_enabled',
  'feature_material_inventory_enabled',
  'feature_price_level_enabled',
  'feature_reservation_enabled',
  'feature_promo_enabled',
] as const;

export const DEVICE_LOCAL_SETTING_KEYS = ['device_name', 'auto_lock_minutes', 'mode_order_default'] as const;

export type EditableSettingKey =
  | (typeof TABLET_SETTING_KEYS)[number]
  | (typeof DEVICE_LOCAL_SETTING_KEYS)[number];

export const PESAN_ATURAN_DARI_PUSAT =
  'Tablet ini tersambung ke pusat. Aturan ini diubah dari dashboard di menu Pengaturan.';

/** Who changes something. */
export interface Actor {
  id: string;
  name: string;
}

export type SettingChanges = Partial<Record<EditableSettingKey, { sebelum: string | null; sesudah: string }>>;

const dashboardOwned: ReadonlySet<string> = new Set(TABLET_SETTING_KEYS);
const editable: ReadonlySet<string> = new Set([...TABLET_SETTING_KEYS, ...DEVICE_LOCAL_SETTING_KEYS]);

/** Writes the settings whose text differs from the stored one, and says what changed. */
export async function saveAppSettings(
  values: Partial<Record<EditableSettingKey, string>>,
  userId: string,
): Promise<SettingChanges> {
  const entries = Object.entries(values) as [EditableSettingKey, string][];
  // The types do not hold at run time, so unknown keys are stopped here, before anything is read
  // or written.
  const foreign = entries.find(([key]) => !editable.has(key));
  if (foreign) throw new Error(`Setelan ${foreign[0]} tidak bisa diubah di sini.`);
  await requireRight(userId, isActiveOwner, 'Hanya owner yang bisa mengubah pengaturan ini.');
  if (entries.length === 0) return {};

  const stored = await readSettings(entries.map(([key]) => key));
  // Comparing first lets a linked tablet send locked settings back unchanged along with a new
  // device_name. A key that was never stored counts as changed.
  const changed = entries.filter(([key, value]) => stored[key] !== value);
  // The connection is read only if a locked key has changed.
  if (changed.some(([key]) => dashboardOwned.has(key)) && (await readServerConnection()).tersambung) {
    throw new Error(PESAN_ATURAN_DARI_PUSAT);
  }
  await runBatch(changed.map(([key, value]) => settingUpsertStatement(key, value)));
  // A setting that had no stored value reports null as its old text.
  return Object.fromEntries(
    changed.map(([key, value]) => [key, { sebelum: stored[key] ?? null, sesudah: value }]),
  );
}
