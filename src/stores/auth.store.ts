import { create } from 'zustand';
import type { Tables } from '@/db/rows';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { bacaDiambilAlih } from '@/services/accounts/akun-bawaan.service';
import type { SessionPort } from '@/services/accounts/rapikan-akun-bawaan';
import { forgetSavedSession, persistSession, readSavedSession } from '@/services/accounts/saved-session';
import {
  logAuth,
  mayBeAnybody,
  mustChangeCredentials,
  openSession,
  readActiveUser,
  loadPermissions,
  readUser,
  type Session,
} from '@/services/accounts/session';
import {
  isShutOut,
  listActiveCashiers,
  signInByEmail,
  signInByPin,
  unlockSession,
  type SignInAnswer,
} from '@/services/accounts/sign-in';
import {
  hasDashboardToReopen,
  rememberDashboardOnLock,
  reopenDashboardAfterUnlock,
  resetDashboardBrowser,
} from '@/services/device/dashboard-browser';
import { hapusTokenLaporan, mintaTokenLaporanDiam } from '@/services/device/token-laporan.service';
import { clearEntryMode } from './pintu-masuk';

export type SignInResult = { ok: true } | { ok: false; error: string };

interface AuthState {
  currentUser: Tables['users'] | null;
  permissions: Tables['user_permissions'] | null;
  /** The user stays signed in behind the lock screen. */
  isLocked: boolean;
  lastActivity: number;
  sessionExpiresAt: number | null;
  wajibGantiKredensial: boolean;
  /** The dashboard's password has shown that whoever is signed in owns the business. */
  isOwnerProved: boolean;
  loginEmail: (email: string, password: string) => Promise<SignInResult>;
  loginPin: (userId: string, pin: string) => Promise<SignInResult>;
  logout: () => void;
  lock: () => void;
  unlockWithPin: (pin: string) => Promise<SignInResult>;
  touchActivity: () => void;
  segarkanSesi: () => Promise<void>;
  listActiveCashiers: typeof listActiveCashiers;
  restoreSession: () => Promise<void>;
  periksaKredensialBawaan: () => Promise<void>;
  noteOwnerProof: () => void;
  alihkanSesi: (fromId: string, toId: string) => Promise<void>;
  clearPersistedSession: () => Promise<void>;
}

const SIGNED_OUT: SignInResult = { ok: false, error: 'Belum login' };
const OVERTAKEN = { ok: false, error: 'Orang lain sudah masuk di tablet ini.' } as const;

/** Who works on this tablet now. Who may, and with which secret, is decided in `services/accounts`. */
export const useAuthStore = create<AuthState>()((set, get) => {
  const isSignedIn = (userId: string) => get().currentUser?.id === userId;
  const leaveIfShutOut = (userId: string) =>
    void isShutOut(userId).then(
      (shut) => shut && isSignedIn(userId) && get().isLocked && get().logout(),
      // The lock screen itself then says that the account has no PIN.
      () => undefined,
    );
  let attempts = 0;
  /** The server may take long to know a password. Then whoever has begun after it works here already. */
  const enter = async (begun: Promise<SignInAnswer>, action: string): Promise<SignInAnswer> => {
    attempts += 1;
    const attempt = attempts;
    const answer = await begun;
    if (!answer.ok) return answer;
    if (attempt !== attempts) return OVERTAKEN;
    const { currentUser } = answer.session;
    set({ ...answer.session, isLocked: false, lastActivity: Date.now(), isOwnerProved: false });
    leaveServer();
    void persistSession(currentUser.id);
    void logAuth(action, currentUser);
    return answer;
  };

  return {
    currentUser: null,
    permissions: null,
    isLocked: false,
    lastActivity: Date.now(),
    sessionExpiresAt: null,
    wajibGantiKredensial: false,
    isOwnerProved: false,

    loginEmail: async (email, password) =>
      resultOf(await enter(signInByEmail(email, password, sesiKini), 'login_email')),

    async loginPin(userId, pin) {
      const answer = await enter(signInByPin(userId, pin), 'login_pin');
      if (answer.ok) void mintaTokenLaporanDiam(answer.session.currentUser, pin);
      return resultOf(answer);
    },

    logout() {
      const user = get().currentUser;
      leaveServer();
      void clearEntryMode();
      if (user) void logAuth('logout', user);
      void get().clearPersistedSession();
      set({
        currentUser: null,
        permissions: null,
        isLocked: false,
        lastActivity: Date.now(),
        sessionExpiresAt: null,
        wajibGantiKredensial: false,
        isOwnerProved: false,
      });
    },

    lock() {
      const user = get().currentUser;
      if (!user) return;
      hapusTokenLaporan();
      rememberDashboardOnLock(user.id);
      set({ isLocked: true });
      void logAuth('lock', user);
      leaveIfShutOut(user.id);
    },

    async unlockWithPin(pin) {
      const held = get().currentUser;
      if (!held) return SIGNED_OUT;
      const answer = await unlockSession(held, pin);
      if (!answer.ok) return answer;
      // "Logout & ganti akun" may have been tapped while the PIN was compared.
      if (!isSignedIn(held.id)) return SIGNED_OUT;
      const { currentUser, permissions, wajibGantiKredensial } = answer.session;
      set({
        currentUser: unlessSame(get().currentUser, currentUser),
        permissions: unlessSame(get().permissions, permissions),
        wajibGantiKredensial,
        isLocked: false,
        lastActivity: Date.now(),
      });
      void logAuth('unlock', currentUser);
      const gotToken = mintaTokenLaporanDiam(currentUser, pin, hasDashboardToReopen(held.id));
      void reopenDashboardAfterUnlock(currentUser, gotToken, () => mayUseDashboard(held.id));
      return { ok: true };
    },

    touchActivity: () => set({ lastActivity: Date.now() }),

    async segarkanSesi() {
      const held = get().currentUser;
      if (!held) return;
      const [user, permissions] = await Promise.all([readUser(held.id), loadPermissions(held.id)]);
      if (!isSignedIn(held.id)) return;
      if (user?.is_active !== 1) {
        // The account may just have given way to the business's owner: whoever works under it goes along.
        const takeover = await bacaDiambilAlih();
        if (takeover?.dari === held.id) await get().alihkanSesi(held.id, takeover.ke);
        if (!isSignedIn(held.id)) return;
        void logAuth('sesi_diakhiri_nonaktif', held);
        return get().logout();
      }
      const changes: Partial<Session> = {};
      if (user.role !== held.role || user.name !== held.name || user.pin_hash !== held.pin_hash) {
        changes.currentUser = { ...held, ...user };
      }
      if (JSON.stringify(permissions) !== JSON.stringify(get().permissions))
        changes.permissions = permissions;
      // Not for nothing: every screen that follows the user would be drawn again.
      if (Object.keys(changes).length > 0) set(changes);
    },

    listActiveCashiers,

    async restoreSession() {
      const saved = await readSavedSession();
      // Whether the credentials must be replaced is asked when the person unlocks.
      if (!saved) return;
      set({ ...saved, isLocked: true, lastActivity: Date.now() });
      leaveIfShutOut(saved.currentUser.id);
    },

    async periksaKredensialBawaan() {
      const held = get().currentUser;
      const user = held && (await readUser(held.id));
      const mustChange = user ? await mustChangeCredentials(user) : false;
      if (get().currentUser?.id === held?.id) set({ wajibGantiKredensial: mustChange });
    },

    noteOwnerProof: () => set({ isOwnerProved: true }),

    async alihkanSesi(fromId, toId) {
      if (!isSignedIn(fromId)) return;
      const [user, isUnknown] = await Promise.all([readActiveUser(toId), mayBeAnybody(fromId)]);
      if (!user) return;
      const session = await openSession(user);
      // Whoever has signed out meanwhile must not come back as somebody else.
      if (!isSignedIn(fromId)) return;
      const mustProve = isUnknown && !get().isOwnerProved;
      leaveServer();
      set({ ...session, isLocked: mustProve || get().isLocked });
      void persistSession(toId);
      if (mustProve) leaveIfShutOut(toId);
    },

    async clearPersistedSession() {
      await forgetSavedSession();
      set({ sessionExpiresAt: null });
    },
  };
});

/** Who does what is being done now; a screen that shows people follows the store itself. */
export const currentUserId = () => useAuthStore.getState().currentUser?.id ?? '';

/** For services that work on the session without knowing this store. */
export const sesiKini: SessionPort = {
  userId: () => useAuthStore.getState().currentUser?.id ?? null,
  alihkanSesi: (fromId, toId) => useAuthStore.getState().alihkanSesi(fromId, toId),
};

/** What is read anew and says the same stays what it was: every screen that follows it would be drawn again. */
function unlessSame<Value>(held: Value, now: Value): Value {
  return JSON.stringify(held) === JSON.stringify(now) ? held : now;
}

function resultOf(answer: SignInAnswer): SignInResult {
  return answer.ok ? { ok: true } : answer;
}

/** What the server has opened for one person isn't there for the next. */
function leaveServer(): void {
  hapusTokenLaporan();
  resetDashboardBrowser();
}

/** The dashboard opens late, and never in front of the lock or of somebody else. */
export function mayUseDashboard(userId: string): boolean {
  const { currentUser, isLocked, wajibGantiKredensial } = useAuthStore.getState();
  const isSame = currentUser?.id === userId && isOwnerOrManager(currentUser.role);
  return isSame && !isLocked && !wajibGantiKredensial;
}
