import { useShallow } from 'zustand/react/shallow';
import { businessLabels, type BusinessLabels } from '@/lib/shell/business-labels';
import {
  FEATURE_DEFAULTS,
  isFlagOn,
  normalizeBusinessType,
  type BusinessType,
  type FeatureKey,
} from '@/lib/shell/business-types';
import { useAppStore } from './app.store';

export interface FeatureFlags {
  businessType: BusinessType;
  labels: BusinessLabels;
  kitchen: boolean;
  recipe: boolean;
  table: boolean;
  modifier: boolean;
  variant: boolean;
  materialInventory: boolean;
  priceLevel: boolean;
  reservation: boolean;
  promo: boolean;
  /** The car wash queue. */
  cuci: boolean;
}

/** What this tablet offers, as its settings stand now. */
export function useFeatureFlags(): FeatureFlags {
  // The sync notes its time in the settings every minute: no screen need be drawn anew for that.
  return useAppStore(useShallow(({ settings }) => featureFlags(settings)));
}

function featureFlags(settings: Record<string, string | null>): FeatureFlags {
  const businessType = normalizeBusinessType(settings.business_type);
  const on = (key: FeatureKey) => isFlagOn(settings[key] ?? FEATURE_DEFAULTS[key]);
  return {
    businessType,
    labels: businessLabels(businessType),
    kitchen: on('feature_kitchen_enabled'),
    recipe: on('feature_recipe_enabled'),
    table: on('feature_table_enabled'),
    modifier: on('feature_modifier_enabled'),
    variant: on('feature_variant_enabled'),
    materialInventory: on('feature_material_inventory_enabled'),
    priceLevel: on('feature_price_level_enabled'),
    reservation: on('feature_reservation_enabled'),
    promo: on('feature_promo_enabled'),
    cuci: isFlagOn(settings.cuci_outlet_aktif) || isFlagOn(settings.cuci_outlet_selesaikan),
  };
}
