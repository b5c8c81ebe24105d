import { getFirst, query } from '@/db/database';
import { normaliseEmail } from './email-akun';
import { readServerConnection } from '@/services/central/server-connection';
import { AKUN_BAWAAN, EMAIL_BAWAAN, listAccountsOnBuiltInCredentials, usesBuiltInPin } from './akun-bawaan';
import { listActiveCashiers } from './sign-in';

export interface FirstUseHint {
  email: string;
  password: string;
  /** The owner must then also prove the account of the dashboard. */
  tersambung: boolean;
}

/** Such an owner can open the tablet by PIN like everybody else. */
export async function hasServerOwnerWithPin(): Promise<boolean> {
  const owner = await getFirst(
    `SELECT 1 FROM users WHERE role = 'owner' AND is_active = 1 AND dikenal_pusat = 1
       AND COALESCE(pin_hash, '') <> '' LIMIT 1`,
  );
  return owner !== null;
}

/** Whether the PIN is how people get in here: somebody has one that isn't known from other tablets. */
export async function isPinUsual(): Promise<boolean> {
  if (await hasServerOwnerWithPin()) return true;
  if (await isFirstUse()) return false;
  for (const person of await listActiveCashiers()) {
    if (person.pin_hash?.trim() && !(await usesBuiltInPin(person))) return true;
  }
  return false;
}

/** With what the only owner signs in who has never chosen an address; empty for others, who know theirs. */
export async function readGivenOwnerEmail(): Promise<string> {
  const owners = await query<{ email: string | null }>(
    "SELECT email FROM users WHERE role = 'owner' AND is_active = 1",
  );
  const email = normaliseEmail(owners[0]?.email);
  return owners.length === 1 && EMAIL_BAWAAN.includes(email) ? email : '';
}

/** How to get in the very first time; null as soon as anybody has worked here. */
export async function readFirstUseHint(): Promise<FirstUseHint | null> {
  // An owner who has only signed in may have been called away before choosing a password.
  if (
    !(await isFirstUse(`action = 'login_email' AND user_id IN (SELECT id FROM users WHERE role = 'owner')`))
  ) {
    return null;
  }
  const seed = AKUN_BAWAAN.find(({ role }) => role === 'owner')!;
  const open = (await listAccountsOnBuiltInCredentials()).some(
    ({ user, status }) => status.sandi && normaliseEmail(user.email) === seed.email,
  );
  if (!open) return null;
  return {
    email: seed.email,
    password: seed.password,
    tersambung: (await readServerConnection()).tersambung,
  };
}

/** Whether nobody has come in or sold anything yet, but for such entries of the log. */
async function isFirstUse(butFor = 'FALSE'): Promise<boolean> {
  const used = await getFirst<{ used: number }>(
    `SELECT EXISTS (SELECT 1 FROM audit_log
         WHERE action IN ('login_email', 'login_pin') AND +category = 'auth' AND NOT (${butFor}))
       OR EXISTS (SELECT 1 FROM shifts) OR EXISTS (SELECT 1 FROM orders) AS used`,
  );
  return used?.used === 0;
}
