import { buildSettings, type BuiltInAccount } from '@/config/build-settings';
import { getFirst, query } from '@/db/database';
import { normaliseEmail, readHeldEmails } from './email-akun';
import type { Tables } from '@/db/rows';
import { readServerConnection } from '@/services/central/server-connection';
import { marks } from '@/db/statements';
import { isOwnerOrManager, isPinLoginRole, type Role } from '@/lib/people/hak-akses';
import { verifySecret } from '@/lib/people/secret';

/** The accounts that every fresh tablet starts with, the same on all of them. */
export const AKUN_BAWAAN: readonly BuiltInAccount[] = buildSettings.builtInAccounts;
export const EMAIL_BAWAAN: readonly string[] = AKUN_BAWAAN.map(({ email }) => email);

type User = Tables['users'];

/** Which of an account's secrets still are the built-in ones. */
export interface BuiltInCredentialStatus {
  sandi: boolean;
  pin: boolean;
}

export interface CredentialStatus {
  sendiri: BuiltInCredentialStatus;
  lain: { user: User; status: BuiltInCredentialStatus }[];
  perluBukti: boolean;
}

export async function findBuiltInAccount(
  user: Pick<User, 'id' | 'email'>,
): Promise<BuiltInAccount | undefined> {
  const email = user.email?.trim().toLowerCase();
  if (email) return AKUN_BAWAAN.find((account) => account.email === email);
  // The account's e-mail may have gone to an account of the server.
  const held = normaliseEmail((await readHeldEmails())[user.id]);
  return AKUN_BAWAAN.find((account) => account.email === held);
}

export async function checkBuiltInCredentials(
  user: Pick<User, 'id' | 'email' | 'password_hash' | 'pin_hash'>,
): Promise<BuiltInCredentialStatus> {
  const account = await findBuiltInAccount(user);
  if (!account) return { sandi: false, pin: false };
  const [sandi, pin] = await Promise.all([
    isBuiltIn(account.password, user.password_hash),
    isBuiltIn(account.pin, user.pin_hash),
  ]);
  return { sandi, pin };
}

const answers = new Map<string, Promise<boolean>>();

/** The answer for a stored secret never changes, and each unlocking asks it for every built-in account. */
function isBuiltIn(secret: string, stored: string | null): Promise<boolean> {
  const question = `${secret} ${stored}`;
  const known = answers.get(question) ?? verifySecret(secret, stored);
  answers.set(question, known);
  return known;
}

/** Whoever signs in with a PIN alone has nothing to fear from an unused password. */
export function builtInCredentialsForRole(
  role: Role,
  status: BuiltInCredentialStatus,
): BuiltInCredentialStatus {
  return isPinLoginRole(role) ? { ...status, sandi: false } : status;
}

export function usesBuiltInCredentials({ sandi, pin }: BuiltInCredentialStatus): boolean {
  return sandi || pin;
}

/** Whether the account still opens with what every new tablet tells, which proves nothing about who came in. */
export async function isOnBuiltInCredentials(user: User): Promise<boolean> {
  return usesBuiltInCredentials(builtInCredentialsForRole(user.role, await checkBuiltInCredentials(user)));
}

/** Such a PIN is known to anybody who has seen another tablet, so it approves nothing. */
export async function usesBuiltInPin(
  user: Pick<User, 'id' | 'email' | 'password_hash' | 'pin_hash'>,
): Promise<boolean> {
  if ((await checkBuiltInCredentials(user)).pin) return true;
  if (user.email?.trim() || !user.pin_hash) return false;
  const pins = [...new Set(AKUN_BAWAAN.map(({ pin }) => pin))];
  const matches = await Promise.all(pins.map((pin) => isBuiltIn(pin, user.pin_hash)));
  return matches.includes(true);
}

export async function listAccountsOnBuiltInCredentials(): Promise<CredentialStatus['lain']> {
  const ids = Object.keys(await readHeldEmails());
  const users = await query<User>(
    `SELECT * FROM users WHERE is_active = 1
       AND (LOWER(email) IN (${marks(EMAIL_BAWAAN)}) OR id IN (${marks(ids)}))`,
    [...EMAIL_BAWAAN, ...ids],
  );
  const checked = await Promise.all(
    users.map(async (user) => ({
      user,
      status: builtInCredentialsForRole(user.role, await checkBuiltInCredentials(user)),
    })),
  );
  return checked.filter(({ status }) => usesBuiltInCredentials(status));
}

/** What the signed-in user still has to put in order, null for an account that is gone. */
export async function readCredentialStatus(userId: string): Promise<CredentialStatus | null> {
  const user = await getFirst<User>('SELECT * FROM users WHERE id = ?', [userId]);
  if (!user) return null;
  const sendiri = builtInCredentialsForRole(user.role, await checkBuiltInCredentials(user));
  const others = user.role === 'owner' ? await listAccountsOnBuiltInCredentials() : [];
  const perluBukti =
    usesBuiltInCredentials(sendiri) &&
    isOwnerOrManager(user.role) &&
    (await readServerConnection()).tersambung;
  return { sendiri, lain: others.filter((other) => other.user.id !== userId), perluBukti };
}
