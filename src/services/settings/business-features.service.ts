/*
 * Saves one form in two places: type, flags and order modes as app settings, item codes and
 * package labels as columns of the outlet. The app settings go first, so a save refused there
 * leaves the outlet untouched. The log entry comes last and holds the whole form beside the
 * settings that changed.
 */
import { picuSinkronSegera } from '@/lib/sync-request';
import { logAction } from '@/db/audit';
import type { Tables } from '@/db/rows';
import type { BusinessType, FeatureKey, OrderMode } from '@/lib/shell/business-types';
import { syncLabelBaseline } from '@/services/kitchen/label-baseline';
import { saveAppSettings, type Actor } from './app-settings.service';
import { updateOutletSettings, type OutletChanges } from './outlet-settings.service';

export interface BusinessFeatures {
  /** A type that this version doesn't know stays as it is until another is chosen. */
  type: BusinessType | (string & {});
  flags: Record<FeatureKey, boolean>;
  modes: OrderMode[];
  defaultMode: OrderMode;
  itemCodes: boolean;
  packageLabels: boolean;
}

/** The kind of business and what it uses: settings of the app, and two rules of the outlet. */
export async function saveBusinessFeatures(
  { type, flags, modes, defaultMode, itemCodes, packageLabels }: BusinessFeatures,
  outlet: Tables['outlets'] | null,
  user: Actor,
): Promise<void> {
  // The default must be one of the modes: dine_in with ['takeaway'] is stored as takeaway, and so
  // is any default when the list is empty.
  const storedDefault = modes.includes(defaultMode) ? defaultMode : (modes[0] ?? 'takeaway');
  const perubahan = await saveAppSettings(
    {
      business_type: type,
      mode_order_active: JSON.stringify(modes),
      mode_order_default: storedDefault,
      ...Object.fromEntries(Object.entries(flags).map(([key, on]) => [key, on ? '1' : '0'])),
    },
    user.id,
  );
  if (outlet) {
    const changes: OutletChanges = {};
    // Null in the column counts as off, so switching off what was never set changes nothing.
    if (itemCodes !== (outlet.fitur_barcode === 1)) changes.fitur_barcode = itemCodes ? 1 : 0;
    if (packageLabels !== (outlet.cetak_label === 1)) changes.cetak_label = packageLabels ? 1 : 0;
    await updateOutletSettings(outlet.id, changes);
    // Runs after the update, and only if the label rule really changed.
    if (changes.cetak_label !== undefined) await syncLabelBaseline(outlet.id);
    picuSinkronSegera();
  }
  await logAction({
    category: 'setting',
    action: 'business_features_update',
    userId: user.id,
    userName: user.name,
    targetType: 'outlet',
    targetId: outlet?.id ?? null,
    detail: {
      businessType: type,
      flags,
      orderModes: modes,
      orderModeDefault: storedDefault,
      kodeBarang: itemCodes,
      cetakLabel: packageLabels,
      perubahan,
    },
  });
}
