import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import type { Tables } from '@/db/rows';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { isOnBuiltInCredentials, listAccountsOnBuiltInCredentials } from './akun-bawaan';
import { atasanPerluPin } from './akun-pin.service';

type User = Tables['users'];

/** What the app knows of whoever is signed in. */
export interface Session {
  currentUser: User;
  permissions: Tables['user_permissions'] | null;
  /** Built-in credentials must be replaced, or a missing PIN made, before anything else. */
  wajibGantiKredensial: boolean;
}

/** Managers who put off making a PIN; it holds until the app starts again. */
const deferredPins = new Set<string>();

export function tundaPinAtasan(userId: string): void {
  deferredPins.add(userId);
}

export async function openSession(user: User): Promise<Session> {
  const [permissions, wajibGantiKredensial] = await Promise.all([
    loadPermissions(user.id),
    mustChangeCredentials(user),
  ]);
  return { currentUser: user, permissions, wajibGantiKredensial };
}

/** Begun before anybody types the PIN, the slow comparisons are done by its last digit. */
export function prepareSession(user: User): void {
  mustChangeCredentials(user).catch(() => undefined);
}

export async function mustChangeCredentials(user: User): Promise<boolean> {
  const deferred = user.role === 'manager' && deferredPins.has(user.id);
  const [isBuiltIn, lacksPin, others] = await Promise.all([
    isOnBuiltInCredentials(user),
    !deferred && isOwnerOrManager(user.role) && atasanPerluPin(user.id),
    user.role === 'owner' ? listAccountsOnBuiltInCredentials() : [],
  ]);
  if (isBuiltIn || lacksPin) return true;
  return others.some((other) => other.user.id !== user.id);
}

/** Whether somebody works under an account that is the same on every tablet: they may be anybody. */
export async function mayBeAnybody(userId: string): Promise<boolean> {
  const user = await readUser(userId);
  return user !== null && isOnBuiltInCredentials(user);
}

export function readUser(id: string): Promise<User | null> {
  return getFirst<User>('SELECT * FROM users WHERE id = ?', [id]);
}

export function readActiveUser(id: string): Promise<User | null> {
  return getFirst<User>('SELECT * FROM users WHERE id = ? AND is_active = 1', [id]);
}

export function loadPermissions(userId: string): Promise<Tables['user_permissions'] | null> {
  return getFirst<Tables['user_permissions']>('SELECT * FROM user_permissions WHERE user_id = ?', [userId]);
}

export function logAuth(action: string, user: User | null, detail?: Record<string, unknown>): Promise<void> {
  return logAction({ category: 'auth', action, userId: user?.id ?? null, userName: user?.name, detail });
}
