/*
 * Answers whether a staff member may do something alone or needs an approval. Two questions run
 * through it: hasPermission asks if a flag permits the act, canApprove if the user counts as an
 * approver as well, and both load the user through staffActor. The rules for cancelling add the
 * approval settings and whether a closed shift left the bill behind; those for voids and refunds
 * add the check for a built-in PIN. The code only reads, so acting on an answer is up to the
 * caller.
 */
import { getFirst } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { muatPelakuStaf } from '@/services/accounts/pelaku-staf';
import type { Tables } from '@/db/rows';
import type { CartLine } from '@/lib/order/cart-line';
import {
  PERMISSION_FLAGS,
  holdsPermission,
  permissionRefusal,
  type PermissionFlag,
} from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { usesBuiltInPin } from '@/services/accounts/akun-bawaan';
import { PESAN_PIN_BAWAAN } from '@/services/accounts/persetujuan-pin.service';

/**
 * isRestorableGiftLine compares these texts with the stored cancel_reason. Rewording one would
 * keep lines stored with the old text from being recognised.
 */
export const ALASAN_HADIAH_BERKURANG = 'Jatah hadiah promo berkurang sesudah barangnya diproses dapur';
export const ALASAN_HADIAH_DIBATALKAN = 'Hadiah promo dibatalkan sesudah diproses dapur';
export const ALASAN_PROMO_TIDAK_BERLAKU = 'Promo tidak berlaku lagi sesudah barangnya diproses dapur';
export const ALASAN_HADIAH_DITARIK = 'Hadiah promo ditarik sebelum diproses dapur';
export const ALASAN_HADIAH_PROMO: readonly string[] = [
  ALASAN_HADIAH_BERKURANG,
  ALASAN_HADIAH_DIBATALKAN,
  ALASAN_PROMO_TIDAK_BERLAKU,
  ALASAN_HADIAH_DITARIK,
];

export const PESAN_PERSETUJUAN_TIDAK_SAH =
  'Persetujuan tidak sah atau tidak memiliki wewenang yang diperlukan.';

export async function hasPermission(userId: string | null, flag: PermissionFlag): Promise<boolean> {
  const user = await staffActor(userId, flag);
  return holdsPermission(user, user?.permissions, flag);
}

export async function requirePermission(userId: string | null, flag: PermissionFlag): Promise<void> {
  if (!(await hasPermission(userId, flag))) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
}

/** A cashier's flag permits, but never makes an approver. */
export async function canApprove(userId: string | null | undefined, flag: PermissionFlag): Promise<boolean> {
  // No refusal means approval: permissionRefusal gives null where nothing stands in the way.
  const user = await staffActor(userId, flag);
  return permissionRefusal(user, user?.permissions, flag) === null;
}

export function pelakuBolehBatalNota(userId: string): Promise<boolean> {
  return hasPermission(userId, 'can_cancel_order');
}

export function wajibPersetujuanBatal(
  setting: string | null,
  outletSwitch: number | null | undefined,
): boolean {
  // Either switch is enough. The setting is stored as text and the outlet's switch as a number;
  // null and undefined count as off.
  return setting === '1' || outletSwitch === 1;
}

export async function pembatalanWajibPersetujuan(outletId: string | null): Promise<boolean> {
  // Without an outlet id, the one in app_settings is used. The outer SELECT has no table, so a
  // missing setting or outlet gives null in its column rather than no row.
  const row = await getFirst<{ setelan: string | null; outlet: number | null }>(
    `SELECT (SELECT value FROM app_settings WHERE key = 'cancel_require_approval') AS setelan,
      (SELECT batal_wajib_atasan FROM outlets
       WHERE id = COALESCE(?, (SELECT value FROM app_settings WHERE key = 'outlet_id'))) AS outlet`,
    [outletId],
  );
  return wajibPersetujuanBatal(row?.setelan ?? null, row?.outlet);
}

export async function pembatalanPerluPin(userId: string, outletId: string | null): Promise<boolean> {
  // For an approver the answer is no at once, and the settings aren't read.
  return !(await canApprove(userId, 'can_cancel_order')) && (await pembatalanWajibPersetujuan(outletId));
}

/** Whether an earlier shift left this bill unpaid. */
export async function notaWarisan(orderId: string | null): Promise<boolean> {
  // A bill with no shift_id is judged by its shift_id_asal. With neither, or with a null order id,
  // the join finds nothing and the bill doesn't count as inherited.
  const inherited = await getFirst(
    `SELECT 1 FROM orders JOIN shifts ON shifts.id = COALESCE(orders.shift_id, orders.shift_id_asal)
     WHERE orders.id = ? AND orders.${UNPAID_STATUS_SQL} AND shifts.status = 'closed'`,
    [orderId],
  );
  return inherited !== null;
}

async function inheritedOrderWithoutApprover(userId: string, orderId: string): Promise<boolean> {
  return !(await canApprove(userId, 'can_cancel_order')) && (await notaWarisan(orderId));
}

export async function pembatalanNotaPerluPin(userId: string, orderId: string): Promise<boolean> {
  // An inherited bill needs approval from anyone who is no approver, even with both switches off.
  // Only for other bills do the switches decide.
  if (await inheritedOrderWithoutApprover(userId, orderId)) return true;
  return pembatalanPerluPin(userId, await orderOutletId(orderId));
}

/**
 * Stricter than pembatalanPerluPin: with both switches off, a user without the flag still needs
 * approval here, while there the answer would be no. A cashier who has the flag needs none in
 * either case.
 */
export async function pembatalanBarangPerluPin(userId: string, outletId: string | null): Promise<boolean> {
  if (await canApprove(userId, 'can_cancel_order')) return false;
  return (await pembatalanWajibPersetujuan(outletId)) || !(await hasPermission(userId, 'can_cancel_order'));
}

export async function pembatalanBarangNotaPerluPin(userId: string, orderId: string): Promise<boolean> {
  if (await inheritedOrderWithoutApprover(userId, orderId)) return true;
  return pembatalanBarangPerluPin(userId, await orderOutletId(orderId));
}

/**
 * Being an approver isn't enough: as long as the PIN is the built-in one, approval is needed all
 * the same. Refunds follow the same rule with their own flag.
 */
export async function voidPerluPin(userId: string): Promise<boolean> {
  return !(await canApprove(userId, 'can_void_order')) || (await approverStillHasBuiltInPin(userId));
}

export async function refundPerluPin(userId: string): Promise<boolean> {
  return !(await canApprove(userId, 'can_refund')) || (await approverStillHasBuiltInPin(userId));
}

/**
 * With no order yet there is no earlier bill, so nothing needs approval on that account.
 */
export async function diskonWarisanPerluAtasan(orderId: string | null, userId: string): Promise<boolean> {
  return orderId !== null && inheritedOrderWithoutApprover(userId, orderId);
}

/**
 * Null stands for an unknown order as well as for one without an outlet. The cancel rules then
 * fall back to the outlet in app_settings.
 */
export async function orderOutletId(orderId: string): Promise<string | null> {
  const row = await getFirst<{ outlet_id: string | null }>('SELECT outlet_id FROM orders WHERE id = ?', [
    orderId,
  ]);
  return row?.outlet_id ?? null;
}

export async function approverStillHasBuiltInPin(userId: string): Promise<boolean> {
  const user = await getFirst<Tables['users']>('SELECT * FROM users WHERE id = ?', [userId]);
  return user !== null && usesBuiltInPin(user);
}

/** A PIN that is the same on every tablet proves nobody. */
export async function refuseBuiltInPinSelfApproval(userId: string, approvedBy: string): Promise<void> {
  // Concerns only users who approve their own act; an approval by someone else passes here
  // unchecked.
  if (userId === approvedBy && (await approverStillHasBuiltInPin(userId))) throw new Error(PESAN_PIN_BAWAAN);
}

export interface StoredGiftState {
  menu_item_id: string | null;
  cancelled: number | null;
  added_by_promo: string | null;
  status: string | null;
  cancel_reason: string | null;
}

/** Whether the stored line is a gift, withdrawn after the kitchen had made it, that this cart line brings back. */
export function isRestorableGiftLine(stored: StoredGiftState, line: CartLine): boolean {
  // All six conditions must hold. A null status counts as pending, so a gift withdrawn before the
  // kitchen began isn't brought back, even though its reason is in the list. A missing reason
  // matches none of the texts. Promo and menu item must both be the same, or another gift would
  // take over the stored line.
  return (
    stored.cancelled === 1 &&
    stored.added_by_promo !== null &&
    (stored.status ?? 'pending') !== 'pending' &&
    ALASAN_HADIAH_PROMO.includes(stored.cancel_reason ?? '') &&
    line.added_by_promo === stored.added_by_promo &&
    line.menu_item_id === stored.menu_item_id
  );
}

async function staffActor(
  userId: string | null | undefined,
  flag: PermissionFlag,
): Promise<StaffActor | null> {
  // An owner would hold even a right that doesn't exist.
  if (!PERMISSION_FLAGS.includes(flag)) throw new Error(`Hak akses tidak dikenal: ${flag}`);
  // Without an id there is no actor and no lookup. The flag has been checked by then, so an
  // unknown one throws even when nobody is named.
  return userId ? muatPelakuStaf(userId) : null;
}
