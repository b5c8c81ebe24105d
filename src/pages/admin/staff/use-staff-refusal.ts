/*
 * Tells in advance whether an action on a staff account would be refused, so the screen can
 * disable it and show the reason. It joins the signed-in user, the account and the connection to
 * the server into one function that can be asked about any action.
 */
import { useQuery } from '@tanstack/react-query';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import { checkStaffAction, type StaffAction } from '@/lib/people/kebijakan-staf';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import {
  AKSI_DIKELOLA_PUSAT,
  PESAN_STAF_DARI_DASHBOARD,
  type StaffMember,
} from '@/services/accounts/staff.service';
import { useAuthStore } from '@/stores/auth.store';

/** Why the service would refuse an action on this account, null where it would not. */
export type StaffRefusal = (aksi: StaffAction, hakDiberi?: readonly PermissionFlag[]) => string | null;

export function useStaffRefusal(target: Pick<StaffMember, 'id' | 'role' | 'dikenal_pusat'>): {
  refusal: StaffRefusal;
  connected: boolean;
} {
  const user = useAuthStore((state) => state.currentUser);
  const permissions = useAuthStore((state) => state.permissions);
  // Counts as not connected until the answer is there.
  const connected = useQuery(serverConnectedQuery).data ?? false;
  // Null when nobody is signed in. The signed-in user is taken to be active.
  const pelaku = user && { id: user.id, role: user.role, is_active: 1, permissions: permissions ?? {} };
  return {
    connected,
    // The central rule comes first: for an account the server knows, its message hides any reason
    // from the local policy.
    refusal: (aksi, hakDiberi) =>
      connected && target.dikenal_pusat === 1 && AKSI_DIKELOLA_PUSAT.includes(aksi)
        ? PESAN_STAF_DARI_DASHBOARD
        : checkStaffAction({ pelaku, aksi, sasaran: { id: target.id, role: target.role }, hakDiberi }),
  };
}
