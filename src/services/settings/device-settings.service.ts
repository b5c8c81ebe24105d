/*
 * Stores what a device sets for itself and, if given, the rules shared by the business, in a
 * single call to saveAppSettings. That call returns the changed settings by name, which decide
 * whether an audit entry is written and become its detail.
 */
import { logAction } from '@/db/audit';
import type { OrderMode } from '@/lib/shell/business-types';
import { saveAppSettings, type Actor } from './app-settings.service';

/** What each device sets for itself. */
export interface DeviceRules {
  defaultMode: OrderMode;
  deviceName: string;
  /**
   * Text as typed: blank is stored as '10', while '0' stays '0'.
   */
  autoLockMinutes: string;
}

/** What holds for all devices of the business. */
export interface SharedRules {
  modes: OrderMode[];
  shiftRequired: boolean;
  discountPercent: string;
  discountAmount: string;
  purchaseLimit: string;
}

/** A linked tablet gives no shared rules: its dashboard sets them. */
export async function saveDeviceSettings(
  device: DeviceRules,
  shared: SharedRules | null,
  outletId: string,
  user: Actor,
): Promise<void> {
  // With shared null the spread adds no keys, so the shared settings aren't part of the save.
  const perubahan = await saveAppSettings(
    {
      mode_order_default: device.defaultMode,
      device_name: device.deviceName,
      auto_lock_minutes: device.autoLockMinutes.trim() || '10',
      ...(shared && {
        mode_order_active: JSON.stringify(shared.modes),
        shift_required: shared.shiftRequired ? '1' : '0',
        discount_approval_threshold_pct: shared.discountPercent,
        discount_approval_threshold_amount: shared.discountAmount,
        belanja_kasir_batas: shared.purchaseLimit.trim() || '1000000',
      }),
    },
    user.id,
  );
  // Without a change there is no log entry, unlike in saveBusinessFeatures.
  if (Object.keys(perubahan).length === 0) return;
  await logAction({
    category: 'setting',
    action: 'operational_mode_update',
    userId: user.id,
    userName: user.name,
    targetType: 'outlet',
    targetId: outletId,
    detail: { perubahan },
  });
}
