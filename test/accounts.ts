import { runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { insertQuietly } from '@/db/statements';
import type { Approval } from '@/lib/people/approval';
import { PERMISSION_FLAGS, type PermissionFlag, type Role } from '@/lib/people/hak-akses';
import { hashSecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';

export const OUTLET_ID = '0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a01';
export const TENANT_ID = '5d0f5a3e-41c6-4f0e-8a75-6f2f3a9d1c02';

interface Account extends Partial<Tables['users']> {
  id: string;
  role: Role;
  pin?: string;
  password?: string;
  /** The flags that are on. Without a list the account has no row of permissions at all. */
  rights?: readonly PermissionFlag[];
}

/** Writes an account with its secrets as a person would have set them. */
export async function addAccount({ pin, password, rights, ...user }: Account): Promise<string> {
  const [pinHash, passwordHash] = await Promise.all([
    pin ? hashSecret(pin) : null,
    password ? hashSecret(password) : null,
  ]);
  const now = nowIso();
  await runBatch([
    insertQuietly('users', {
      name: user.id,
      pin_hash: pinHash,
      password_hash: passwordHash,
      is_active: 1,
      is_dirty: 0,
      created_at: now,
      updated_at: now,
      ...user,
    }),
    ...(rights
      ? [insertQuietly('user_permissions', { user_id: user.id, ...flags(rights), is_dirty: 0 })]
      : []),
  ]);
  return user.id;
}

/** As after registration: the tablet belongs to a business on the central server. */
export async function connectTablet(serverUrl: string, mode = 'online'): Promise<void> {
  const settings = {
    sync_server_ready: '1',
    server_url: serverUrl,
    outlet_id: OUTLET_ID,
    device_token: 'token-perangkat',
    mode,
  };
  await runBatch(Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value)));
}

/** As if this person had just typed the PIN that approves something. */
export function approvalBy(userId: string): Approval {
  return userId as Approval;
}

function flags(on: readonly PermissionFlag[]): Partial<Tables['user_permissions']> {
  return Object.fromEntries(PERMISSION_FLAGS.map((flag) => [flag, on.includes(flag) ? 1 : 0]));
}
