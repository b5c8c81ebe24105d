import type { Tables } from '@/db/rows';
import { parseObject } from '@/lib/parse-object';
import { preferences } from '@/platform/preferences';
import { loadPermissions, readActiveUser } from './session';

const SESSION_KEY = 'auth_session';
const SESSION_MS = 480 * 60_000;

interface RestoredSession {
  currentUser: Tables['users'];
  permissions: Tables['user_permissions'] | null;
  sessionExpiresAt: number;
}

/** Lets the user be found again after a restart. Nothing but a new sign-in makes it last longer. */
export async function persistSession(userId: string): Promise<void> {
  const session = { userId, sessionExpiresAt: Date.now() + SESSION_MS };
  await preferences.set(SESSION_KEY, JSON.stringify(session)).catch(() => undefined);
}

export async function forgetSavedSession(): Promise<void> {
  await preferences.remove(SESSION_KEY).catch(() => undefined);
}

/** Whoever was signed in when the app ended, and could unlock it now. */
export async function readSavedSession(): Promise<RestoredSession | null> {
  try {
    const stored = await preferences.get(SESSION_KEY);
    if (!stored) return null;
    const { userId, sessionExpiresAt } = parseObject(stored) ?? {};
    // Without a readable end it would never end.
    const isValid =
      typeof userId === 'string' && typeof sessionExpiresAt === 'number' && Date.now() <= sessionExpiresAt;
    const user = isValid ? await readActiveUser(userId) : null;
    if (user?.pin_hash?.trim()) {
      return {
        currentUser: user,
        permissions: await loadPermissions(user.id),
        sessionExpiresAt: Number(sessionExpiresAt),
      };
    }
    await preferences.remove(SESSION_KEY);
  } catch (error) {
    console.warn('[masuk] sesi tersimpan tidak bisa dipulihkan', error);
  }
  return null;
}
