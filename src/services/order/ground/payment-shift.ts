import { readSetting } from '@/db/settings';
import type { SaleFacts } from './sale-facts';

/** The shift under which money is received or returned; none only where shifts aren't required. */
export function resolvePaymentShift(
  { settings, shift }: Pick<SaleFacts, 'settings' | 'shift'>,
  shiftId: string | null,
  outletId: string | null,
  purpose: 'pembayaran' | 'refund' = 'pembayaran',
): string | null {
  const verb = purpose === 'refund' ? 'melakukan refund' : 'menerima pembayaran';
  if (!shiftId) {
    if (isShiftRequired(settings.shift_required)) {
      throw new Error(`Shift aktif tidak ditemukan. Buka shift dulu sebelum ${verb}.`);
    }
    return null;
  }
  if (!shift) throw new Error('Shift pembayaran tidak ditemukan.');
  if (shift.status !== 'open') throw new Error(`Shift sudah ditutup. Buka shift baru sebelum ${verb}.`);
  if (shift.outlet_id !== outletId) {
    throw new Error('Shift aktif milik outlet lain. Pindah outlet dulu atau buka shift di outlet ini.');
  }
  return shift.id;
}

/** Operations read the setting with their other facts, and screens have it in the app's store. */
export async function shiftWajib(): Promise<boolean> {
  return isShiftRequired(await readSetting('shift_required'));
}

export function isShiftRequired(setting: string | null | undefined): boolean {
  return (setting ?? '1') === '1';
}
