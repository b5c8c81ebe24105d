import { getFirst } from '@/db/database';
import { isOwnerOrManager } from '@/lib/hak-akses';

export interface ShiftPermission {
  role: string;
  aktif: boolean;
  bolehTutup: boolean;
}

export async function readShiftPermission(
  userId: string | null | undefined,
): Promise<ShiftPermission | null> {
  if (!userId) return null;
  const user = await getFirst<{ role: string; is_active: number; can_close_shift: number | null }>(
    `SELECT u.role, u.is_active, p.can_close_shift
     FROM users AS u LEFT JOIN user_permissions AS p ON p.user_id = u.id WHERE u.id = ?`,
    [userId],
  );
  if (!user) return null;
  const aktif = user.is_active === 1;
  return {
    role: user.role,
    aktif,
    bolehTutup: aktif && (user.role === 'owner' || user.can_close_shift === 1),
  };
}

export function isManagerLevel(permission: ShiftPermission | null): permission is ShiftPermission {
  return permission !== null && permission.aktif && isOwnerOrManager(permission.role);
}
