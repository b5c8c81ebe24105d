import { create } from 'zustand';
import { logAction } from '@/db/audit';
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { parseObject } from '@/lib/parse-object';
import { verifySecret } from '@/lib/people/secret';
import { preferences } from '@/platform/preferences';
import {
  builtInCredentialsForRole,
  checkBuiltInCredentials,
  listAccountsOnBuiltInCredentials,
  usesBuiltInCredentials,
} from '@/services/accounts/akun-bawaan';
import { pesanPemilikBawaanDiambilAlih } from '@/services/accounts/akun-bawaan.service';
import { atasanPerluPin } from '@/services/accounts/akun-pin.service';
import { verifyDashboardPassword } from '@/services/accounts/masuk-sandi-dasbor';
import { rapikanAkunBawaan, type SessionPort } from '@/services/accounts/rapikan-akun-bawaan';
import { checkSecretWithLimit } from '@/services/accounts/rem-percobaan.service';
import { clearEntryMode } from './pintu-masuk';

type User = Tables['users'];
type Permissions = Tables['user_permissions'];
export type SignInResult = { ok: true } | { ok: false; error: string };

export const PESAN_TANPA_PIN =
  'Akun ini belum punya PIN. Tekan Keluar lalu masuk lagi dengan email dan sandi. Sesudah itu buat PIN di layar yang muncul.';

const SESSION_KEY = 'auth_session';
const SESSION_MS = 480 * 60_000;

interface AuthState {
  currentUser: User | null;
  permissions: Permissions | null;
  /** The user stays signed in behind the lock screen. */
  isLocked: boolean;
  lastActivity: number;
  sessionExpiresAt: number | null;
  /** Built-in credentials must be replaced, or a missing PIN made, before anything else. */
  wajibGantiKredensial: boolean;
  loginEmail: (email: string, password: string) => Promise<SignInResult>;
  loginPin: (userId: string, pin: string) => Promise<SignInResult>;
  logout: () => void;
  lock: () => void;
  unlockWithPin: (pin: string) => Promise<SignInResult>;
  touchActivity: () => void;
  segarkanSesi: () => Promise<void>;
  listActiveCashiers: () => Promise<User[]>;
  restoreSession: () => Promise<void>;
  periksaKredensialBawaan: () => Promise<void>;
  alihkanSesi: (fromId: string, toId: string) => Promise<void>;
  clearPersistedSession: () => Promise<void>;
}

/** Managers who put off making a PIN; it holds until the app starts again. */
const deferredPins = new Set<string>();

export const useAuthStore = create<AuthState>()((set, get) => {
  /** Everything that a successful sign-in changes, whichever way it came. */
  const signIn = async (user: User, action: string): Promise<SignInResult> => {
    set({ ...(await sessionOf(user)), isLocked: false, lastActivity: Date.now() });
    void persistSession(user.id);
    void logAuth(action, user);
    // TODO(device): drop the held report token and close the dashboard's browser
    return { ok: true };
  };

  return {
    currentUser: null,
    permissions: null,
    isLocked: false,
    lastActivity: Date.now(),
    sessionExpiresAt: null,
    wajibGantiKredensial: false,

    async loginEmail(typedEmail, password) {
      const email = typedEmail.trim().toLowerCase();
      if (!email || !password) return failed('Email dan kata sandi wajib diisi');
      const user = await getFirst<User>('SELECT * FROM users WHERE LOWER(email) = ? AND is_active = 1', [
        email,
      ]);
      let suffix = '';
      const refusal = await checkSecretWithLimit(
        `masuk:${email}`,
        async () => {
          if (!user) return false;
          if (await verifySecret(password, user.password_hash)) return true;
          const atServer = await verifyDashboardPassword(user, email, password).catch(
            () => 'tak-terjangkau' as const,
          );
          suffix = DASHBOARD_SUFFIX[atServer] ?? '';
          if (atServer === 'cocok') await rapikanAkunBawaan(sesiKini).catch(() => undefined);
          return atServer === 'cocok';
        },
        async () => {
          if (!user) {
            void logAuth('login_email_failed', null, { email, reason: 'user_not_found' });
            return (await pesanPemilikBawaanDiambilAlih(email)) ?? 'Akun tidak ditemukan';
          }
          void logAuth('login_email_failed', user, { reason: 'wrong_password' });
          return suffix ? `Kata sandi salah.${suffix}` : 'Kata sandi salah';
        },
      );
      if (refusal) return failed(refusal);
      if (user!.role === 'cashier') {
        void logAuth('login_email_failed', user, { reason: 'cashier_must_use_pin' });
        return failed('Akun kasir harus login menggunakan PIN');
      }
      // The tidy after a dashboard password may just have changed this very row.
      const current = await readActiveUser(user!.id);
      return current ? signIn(current, 'login_email') : failed('Akun tidak ditemukan');
    },

    async loginPin(userId, pin) {
      if (!userId || !pin) return failed('Pilih kasir dan isi PIN');
      const user = await readActiveUser(userId);
      if (!user) return failed('Kasir tidak ditemukan');
      const refusal = await checkPin(user, pin, 'pin', 'login_pin_failed');
      if (refusal) return failed(refusal);
      const result = await signIn(user, 'login_pin');
      // TODO(device): ask for the report token in silence, with this PIN
      return result;
    },

    logout() {
      const user = get().currentUser;
      // TODO(device): drop the held report token and close the dashboard's browser
      void clearEntryMode();
      if (user) void logAuth('logout', user);
      void preferences.remove(SESSION_KEY).catch(() => undefined);
      set({
        currentUser: null,
        permissions: null,
        isLocked: false,
        lastActivity: Date.now(),
        sessionExpiresAt: null,
        wajibGantiKredensial: false,
      });
    },

    lock() {
      const user = get().currentUser;
      if (!user) return;
      // TODO(device): drop the report token; remember an open dashboard for after the unlock
      set({ isLocked: true });
      void logAuth('lock', user);
      void signOutWithoutPin(user.id);
    },

    async unlockWithPin(pin) {
      const held = get().currentUser;
      if (!held) return failed('Belum login');
      if (!pin) return failed('PIN wajib diisi');
      const user = await readActiveUser(held.id);
      if (!user) return failed('Akun tidak ditemukan');
      if (!user.pin_hash?.trim()) return failed(PESAN_TANPA_PIN);
      const refusal = await checkPin(user, pin, 'buka', 'unlock_failed');
      if (refusal) return failed(refusal);
      const session = await sessionOf(user);
      // "Logout & ganti akun" may have been tapped while the PIN was compared.
      if (get().currentUser?.id !== user.id) return failed('Belum login');
      set({ ...session, isLocked: false, lastActivity: Date.now() });
      void logAuth('unlock', user);
      // TODO(device): ask for the report token, and reopen the dashboard that the lock closed
      return { ok: true };
    },

    touchActivity: () => set({ lastActivity: Date.now() }),

    async segarkanSesi() {
      const held = get().currentUser;
      if (!held) return;
      const stillHere = () => get().currentUser?.id === held.id;
      const user = await getFirst<User>('SELECT * FROM users WHERE id = ?', [held.id]);
      if (!stillHere()) return;
      if (user?.is_active !== 1) {
        void logAuth('sesi_diakhiri_nonaktif', held);
        return get().logout();
      }
      const permissions = await loadPermissions(held.id);
      if (!stillHere()) return;
      const userChanged =
        user.role !== held.role || user.name !== held.name || user.pin_hash !== held.pin_hash;
      const rightsChanged = JSON.stringify(permissions) !== JSON.stringify(get().permissions);
      if (userChanged || rightsChanged) {
        set({
          ...(userChanged && { currentUser: { ...held, ...user } }),
          ...(rightsChanged && { permissions }),
        });
      }
    },

    listActiveCashiers: () =>
      query<User>(
        `SELECT * FROM users WHERE is_active = 1
           AND (role IN ('cashier', 'waiter')
             OR (role IN ('owner', 'manager') AND dikenal_pusat = 1 AND COALESCE(pin_hash, '') <> ''))
         ORDER BY CASE role WHEN 'owner' THEN 0 WHEN 'manager' THEN 1 ELSE 2 END, name`,
      ),

    async restoreSession() {
      try {
        const stored = await preferences.get(SESSION_KEY);
        if (!stored) return;
        const session = parseSession(stored);
        const user =
          session && Date.now() <= session.sessionExpiresAt && (await readActiveUser(session.userId));
        if (!user || !user.pin_hash?.trim()) {
          await preferences.remove(SESSION_KEY);
          return;
        }
        // Whether the credentials must be replaced is asked when the person unlocks.
        set({
          currentUser: user,
          permissions: await loadPermissions(user.id),
          isLocked: true,
          lastActivity: Date.now(),
          sessionExpiresAt: session.sessionExpiresAt,
        });
      } catch (error) {
        console.warn('[masuk] sesi tersimpan tidak bisa dipulihkan', error);
      }
    },

    async periksaKredensialBawaan() {
      const held = get().currentUser;
      const user = held && (await getFirst<User>('SELECT * FROM users WHERE id = ?', [held.id]));
      const mustChange = user ? await mustChangeCredentials(user) : false;
      if (get().currentUser?.id === held?.id) set({ wajibGantiKredensial: mustChange });
    },

    async alihkanSesi(fromId, toId) {
      if (get().currentUser?.id !== fromId) return;
      const user = await readActiveUser(toId);
      if (!user) return;
      const session = await sessionOf(user);
      // Whoever has signed out meanwhile must not come back as somebody else.
      if (get().currentUser?.id !== fromId) return;
      // TODO(device): drop the held report token and close the dashboard's browser
      set(session);
      void persistSession(toId);
    },

    async clearPersistedSession() {
      await preferences.remove(SESSION_KEY).catch(() => undefined);
      set({ sessionExpiresAt: null });
    },
  };
});

/** For services that work on the session without knowing this store. */
export const sesiKini: SessionPort = {
  userId: () => useAuthStore.getState().currentUser?.id ?? null,
  alihkanSesi: (fromId, toId) => useAuthStore.getState().alihkanSesi(fromId, toId),
};

export function tundaPinAtasan(userId: string): void {
  deferredPins.add(userId);
}

const DASHBOARD_SUFFIX: Partial<Record<string, string>> = {
  'tak-terjangkau': ' Sandi dasbor hanya bisa diperiksa saat tablet tersambung internet.',
  ditolak: ' Pusat belum bisa memeriksa sandi dasbor. Coba lagi beberapa menit lagi.',
};

/** What the app knows of whoever is signed in. */
async function sessionOf(
  user: User,
): Promise<Pick<AuthState, 'currentUser' | 'permissions' | 'wajibGantiKredensial'>> {
  const [permissions, wajibGantiKredensial] = await Promise.all([
    loadPermissions(user.id),
    mustChangeCredentials(user),
  ]);
  return { currentUser: user, permissions, wajibGantiKredensial };
}

async function mustChangeCredentials(user: User): Promise<boolean> {
  const own = builtInCredentialsForRole(user.role, await checkBuiltInCredentials(user));
  if (usesBuiltInCredentials(own)) return true;
  const deferred = user.role === 'manager' && deferredPins.has(user.id);
  if (!deferred && isOwnerOrManager(user.role) && (await atasanPerluPin(user.id))) return true;
  if (user.role !== 'owner') return false;
  return (await listAccountsOnBuiltInCredentials()).some((other) => other.user.id !== user.id);
}

function checkPin(user: User, pin: string, purpose: 'pin' | 'buka', action: string): Promise<string | null> {
  return checkSecretWithLimit(
    `${purpose}:${user.id}`,
    () => verifySecret(pin, user.pin_hash),
    () => {
      void logAuth(action, user);
      return user.dikenal_pusat === 1 && user.pin_versi > 0
        ? 'PIN salah. PIN akun ini mengikuti PIN yang tersimpan di pusat dan sama di semua tablet.'
        : 'PIN salah';
    },
  );
}

/** Nobody could open the lock screen of a user without a PIN. */
async function signOutWithoutPin(userId: string): Promise<void> {
  try {
    const user = await getFirst<{ pin_hash: string | null }>('SELECT pin_hash FROM users WHERE id = ?', [
      userId,
    ]);
    const { currentUser, isLocked, logout } = useAuthStore.getState();
    if (user && !user.pin_hash?.trim() && currentUser?.id === userId && isLocked) logout();
  } catch {
    // The lock screen itself then says that the account has no PIN.
  }
}

function readActiveUser(id: string): Promise<User | null> {
  return getFirst<User>('SELECT * FROM users WHERE id = ? AND is_active = 1', [id]);
}

function loadPermissions(userId: string): Promise<Permissions | null> {
  return getFirst<Permissions>('SELECT * FROM user_permissions WHERE user_id = ?', [userId]);
}

async function persistSession(userId: string): Promise<void> {
  const session = { userId, sessionExpiresAt: Date.now() + SESSION_MS };
  await preferences.set(SESSION_KEY, JSON.stringify(session)).catch(() => undefined);
}

/** Without a readable end it would never end. */
function parseSession(text: string): { userId: string; sessionExpiresAt: number } | null {
  const { userId, sessionExpiresAt } = parseObject(text) ?? {};
  return typeof userId === 'string' && typeof sessionExpiresAt === 'number'
    ? { userId, sessionExpiresAt }
    : null;
}

function logAuth(action: string, user: User | null, detail?: Record<string, unknown>): Promise<void> {
  return logAction({ category: 'auth', action, userId: user?.id ?? null, userName: user?.name, detail });
}

function failed(error: string): SignInResult {
  return { ok: false, error };
}
