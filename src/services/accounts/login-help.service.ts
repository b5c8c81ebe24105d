import { getFirst, query } from '@/db/database';
import { normaliseEmail } from './email-akun';
import { readServerConnection, syncTersambung } from '@/services/central/server-connection';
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

/** The tablet has been connected, but its first download hasn't brought anybody of the business yet. */
export async function awaitsItsPeople(): Promise<boolean> {
  if (await getFirst('SELECT 1 FROM users WHERE dikenal_pusat = 1 LIMIT 1')) return false;
  return syncTersambung();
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

/**
 * How to get in the very first time, until something is sold. Signing in alone doesn't end it: whoever is called away
 * before choosing a password has no other.
 */
export async function readFirstUseHint(): Promise<FirstUseHint | null> {
  if (await hasSold()) return null;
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

async function isFirstUse(): Promise<boolean> {
  const signIn = await getFirst(
    "SELECT 1 FROM audit_log WHERE action IN ('login_email', 'login_pin') AND +category = 'auth' LIMIT 1",
  );
  return signIn === null && !(await hasSold());
}

async function hasSold(): Promise<boolean> {
  return (await getFirst('SELECT 1 FROM shifts UNION ALL SELECT 1 FROM orders LIMIT 1')) !== null;
}
