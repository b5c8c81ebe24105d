import { preferences } from '@/platform/preferences';
import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';
import { refreshArenaSettings } from './arena-settings';
import { pathOf } from '@/lib/shell/screens';

/** Through which door the person came in: the till, or the kitchen. */
export type EntryMode = 'kasir' | 'dapur';

const MODE_KEY = 'pintu_masuk_terakhir';
const USER_KEY = 'pintu_masuk_pengguna';

const listeners = new Set<() => void>();
let version = 0;

export async function saveEntryMode(mode: EntryMode, userId?: string): Promise<void> {
  try {
    await preferences.set(MODE_KEY, mode);
    if (userId) await preferences.set(USER_KEY, userId);
  } catch {
    // The person then starts from the usual door next time.
  }
  tellListeners();
}

/** The door that counts for this user; superiors always get the whole house. */
export async function readEntryMode(userId: string, role: Role): Promise<EntryMode | null> {
  const read = (key: string) => preferences.get(key).catch(() => null);
  const mode = await read(MODE_KEY);
  if (mode !== 'kasir' && mode !== 'dapur') return null;
  if (mode === 'dapur' && isOwnerOrManager(role)) return null;
  const owner = await read(USER_KEY);
  return !owner || owner === userId ? mode : null;
}

export async function clearEntryMode(): Promise<void> {
  await Promise.allSettled([preferences.remove(MODE_KEY), preferences.remove(USER_KEY)]);
  tellListeners();
}

export function subscribeEntryMode(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function entryModeVersion(): number {
  return version;
}

/** Where somebody goes who has signed in through this door. */
export function routeAfterSignIn(mode: EntryMode | 'email' | 'pin'): string {
  if (mode === 'dapur') return pathOf('kitchen');
  // Whoever looks at the menus next should see whether there are games here.
  void refreshArenaSettings();
  return pathOf('home');
}

function tellListeners(): void {
  version += 1;
  for (const listener of listeners) listener();
}
