/*
 * Decides whether one staff member may make a given change to an account, and answers with the
 * refusal to show, or null. An inactive actor is turned away first; then owners go to
 * ownerRefusal, which protects only owner roles and their own account. Anyone else needs the staff
 * flag and passes through checks on the target's role, the new role and the rights involved, where
 * the first failure answers. Nothing is stored or changed here.
 */
import type { Role } from '@/lib/people/hak-akses';
import { grantedPermissionKeys, type PermissionFlag } from './hak-akses';

export type StaffAction =
  | 'buat'
  | 'ubah-info'
  | 'ubah-peran'
  | 'ubah-hak'
  | 'ubah-status'
  | 'reset-pin'
  | 'reset-sandi';

export interface StaffActor {
  id: string;
  role: Role;
  is_active: number;
  permissions: Partial<Record<PermissionFlag, number | null>>;
}

/**
 * A field left out passes its check, so callers fill in what the action touches. The exception is
 * peranBaru: unless an owner acts, creating an account or changing a role without it is refused.
 */
export interface StaffActionRequest {
  pelaku: StaffActor | null | undefined;
  aksi: StaffAction;
  sasaran?: { id: string; role: string };
  peranBaru?: string;
  /** The flags being switched on. */
  hakDiberi?: readonly string[];
  /** For a new role: the flags that the target holds now. */
  hakSasaran?: readonly string[];
}

/** The only roles that anybody but an owner may act on or hand out. */
export const MANAGEABLE_ROLES: readonly string[] = ['cashier', 'waiter'];

/**
 * What a cashier may get from someone other than an owner. The satisfies clause rejects a misspelt
 * flag, while the wider type lets includes take any string.
 */
export const HAK_DASAR_KASIR: readonly string[] = [
  'can_discount_item',
  'can_discount_order',
  'can_cancel_order',
  'can_reprint',
  'can_close_shift',
  'can_take_order',
  'can_settle_payment',
  'can_view_sales_report',
  'can_input_stock_mutation',
] satisfies PermissionFlag[];

/** null when allowed, else why not. Screens ask it in advance, the service before every change. */
export function checkStaffAction({
  pelaku,
  aksi,
  sasaran,
  peranBaru,
  hakDiberi = [],
  hakSasaran = [],
}: StaffActionRequest): string | null {
  // A missing actor gives undefined here and is refused like an inactive one, so the lines below
  // can rely on pelaku.
  if (pelaku?.is_active !== 1) return 'Akun Anda tidak aktif. Masuk ulang lalu coba lagi.';
  if (pelaku.role === 'owner') return ownerRefusal(pelaku, aksi, sasaran);
  if (pelaku.permissions.can_manage_staff !== 1) return 'Anda tidak punya hak kelola staf.';
  if (sasaran && !MANAGEABLE_ROLES.includes(sasaran.role)) {
    return 'Hanya owner yang bisa mengubah akun owner dan manajer.';
  }
  const givesRole = aksi === 'buat' || aksi === 'ubah-peran';
  if (givesRole && !MANAGEABLE_ROLES.includes(peranBaru ?? '')) {
    return 'Hanya owner yang bisa memberi peran manajer atau owner.';
  }
  if (hakDiberi.includes('can_manage_staff')) return 'Hak kelola staf hanya bisa diberikan owner.';
  // Nobody hands out more than he holds: one flag outside this list refuses the whole request.
  const own = grantedPermissionKeys(pelaku.permissions);
  if (hakDiberi.some((flag) => !own.includes(flag))) {
    return 'Anda tidak bisa memberi hak yang tidak Anda miliki sendiri.';
  }
  // Covers a present cashier and one being created. A waiter who is turned into a cashier is
  // judged further down, by the flags he brings along.
  const toCashier = sasaran?.role === 'cashier' || (aksi === 'buat' && peranBaru === 'cashier');
  if (toCashier && hakDiberi.some((flag) => !HAK_DASAR_KASIR.includes(flag))) {
    return 'Hak tambahan untuk kasir hanya bisa diberikan owner.';
  }
  // Flags are kept through a role change, so a waiter with can_export_csv would otherwise become a
  // cashier with a right that only an owner may give one. can_view_own_tips is tolerated here,
  // though a manager can't grant it to a cashier.
  const beyondCashier = (flag: string) => !HAK_DASAR_KASIR.includes(flag) && flag !== 'can_view_own_tips';
  if (aksi === 'ubah-peran' && peranBaru === 'cashier' && hakSasaran.some(beyondCashier)) {
    return 'Akun ini memegang hak di luar hak dasar kasir. Hanya owner yang bisa menjadikannya kasir.';
  }
  return null;
}

function ownerRefusal(
  pelaku: StaffActor,
  aksi: StaffAction,
  sasaran: StaffActionRequest['sasaran'],
): string | null {
  const itself = sasaran?.id === pelaku.id;
  // Asked before the owner check below, which would also match one's own account and give the less
  // fitting message.
  if (aksi === 'ubah-peran' && itself) return 'Peran akun Anda sendiri tidak bisa diubah.';
  if (aksi === 'ubah-peran' && sasaran?.role === 'owner') return 'Peran akun owner tidak bisa diubah.';
  if (aksi === 'ubah-status' && itself) return 'Anda tidak bisa menonaktifkan akun Anda sendiri.';
  return null;
}
