import { query, type Query } from '@/db/database';
import { marks } from '@/db/statements';
import {
  holderOf,
  PERMISSION_FLAGS,
  superiorWith,
  type PermissionFlag,
  type Right,
  type Role,
} from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';

export const PESAN_PERSETUJUAN_TIDAK_SAH =
  'Persetujuan tidak sah atau tidak memiliki wewenang yang diperlukan.';

type Person = StaffActor | null;

/** The acting user as the database knows it now, whatever the screen still believes. */
export async function muatPelakuStaf(userId: string): Promise<StaffActor | null> {
  return (await readPeople(query, [userId]))(userId);
}

/** The same for everybody whom an operation judges, within the turn in which it reads its other facts. */
export async function readPeople(
  read: Query,
  userIds: readonly (string | null | undefined)[],
): Promise<(userId: string | null | undefined) => Person> {
  const ids = [...new Set(userIds)].filter((id) => typeof id === 'string');
  const rows = await read<Record<string, number | null> & { id: string; role: Role }>(
    `SELECT users.id, users.role, users.is_active, ${PERMISSION_FLAGS.map((flag) => `p.${flag}`).join(', ')}
     FROM users LEFT JOIN user_permissions AS p ON p.user_id = users.id WHERE users.id IN (${marks(ids)})`,
    ids,
  );
  const people = new Map(
    rows.map(({ id, role, is_active: active, ...permissions }) => [
      id,
      { id, role, is_active: active ? 1 : 0, permissions },
    ]),
  );
  return (userId) => people.get(userId ?? '') ?? null;
}

export function may(person: Person, right: Right): boolean {
  return right(person, person?.permissions);
}

/** Judged by the rights as they are stored now. */
export async function userMay(userId: string | null | undefined, right: Right): Promise<boolean> {
  return may(userId ? await muatPelakuStaf(userId) : null, right);
}

export async function requireRight(
  userId: string | null | undefined,
  right: Right,
  refusal: string,
): Promise<void> {
  if (!(await userMay(userId, right))) throw new Error(refusal);
}

export function hasPermission(userId: string | null, flag: PermissionFlag): Promise<boolean> {
  return userMay(userId, holderOf(flag));
}

/** With the words for approvals; operations that can say more take `requireRight`. */
export function requirePermission(userId: string | null, flag: PermissionFlag): Promise<void> {
  return requireRight(userId, holderOf(flag), PESAN_PERSETUJUAN_TIDAK_SAH);
}

/** A cashier's flag permits, but never makes an approver. Who has read the person asks `may`. */
export function canApprove(userId: string | null | undefined, flag: PermissionFlag): Promise<boolean> {
  return userMay(userId, superiorWith(flag));
}
