import {
  BUSINESS_TYPES,
  FEATURE_TOGGLES,
  parseOrderModes,
  resolveDefaultOrderMode,
  type BusinessPreset,
  type FeatureKey,
} from '@/lib/shell/business-types';
import type { BusinessFeatures } from '@/services/settings/business-features.service';

type OutletSwitches = { fitur_barcode: number; cetak_label: number } | null;

export function storedFeatures(
  settings: Record<string, string | null>,
  outlet: OutletSwitches,
): BusinessFeatures {
  const modes = parseOrderModes(settings.mode_order_active);
  return {
    type: settings.business_type || 'fnb_resto',
    flags: flagsFrom((key) => (settings[key] ?? '1') === '1'),
    modes,
    defaultMode: resolveDefaultOrderMode(settings.mode_order_default ?? 'dine_in', modes),
    itemCodes: outlet?.fitur_barcode === 1,
    packageLabels: outlet?.cetak_label === 1,
  };
}

export function withPreset(form: BusinessFeatures, preset: BusinessPreset): BusinessFeatures {
  return {
    ...form,
    type: preset.type,
    flags: flagsFrom((key) => preset.flags[key] === '1'),
    modes: preset.orderModes,
    defaultMode: preset.orderModeDefault,
    itemCodes: form.itemCodes || preset.type === 'retail',
  };
}

/** A business that departs from its preset is one of its own kind. */
export function withFlag(form: BusinessFeatures, key: FeatureKey, on: boolean): BusinessFeatures {
  const flags = { ...form.flags, [key]: on };
  const preset = BUSINESS_TYPES.find(({ type }) => type === form.type);
  const departs =
    preset && FEATURE_TOGGLES.some((toggle) => flags[toggle.key] !== (preset.flags[toggle.key] === '1'));
  return { ...form, flags, type: departs ? 'custom' : form.type };
}

function flagsFrom(isOn: (key: FeatureKey) => boolean): Record<FeatureKey, boolean> {
  return Object.fromEntries(FEATURE_TOGGLES.map(({ key }) => [key, isOn(key)])) as Record<
    FeatureKey,
    boolean
  >;
}
