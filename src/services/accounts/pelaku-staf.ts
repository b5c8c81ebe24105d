/*
 * Loads one user's role, active state and permission flags in a single query.
 */
import { PERMISSION_FLAGS, type Role } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { getFirst } from '@/db/database';

/** The acting user as the database knows it now, whatever the screen still believes. */
export async function muatPelakuStaf(userId: string): Promise<StaffActor | null> {
  // The LEFT JOIN keeps a user who has no permissions row; the flags are then null. Column names
  // can't be bound, so they are written into the query.
  const row = await getFirst<Record<string, number | null> & { id: string; role: Role }>(
    `SELECT users.id, users.role, users.is_active, ${PERMISSION_FLAGS.map((flag) => `p.${flag}`).join(', ')}
     FROM users LEFT JOIN user_permissions AS p ON p.user_id = users.id WHERE users.id = ?`,
    [userId],
  );
  if (!row) return null;
  // What remains in permissions is the flags alone.
  const { id, role, is_active: active, ...permissions } = row;
  return { id, role, is_active: active ? 1 : 0, permissions };
}
