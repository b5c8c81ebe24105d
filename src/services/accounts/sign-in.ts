import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { canBeEmail } from '@/lib/people/email';
import { isPinLoginRole } from '@/lib/people/hak-akses';
import { verifySecret } from '@/lib/people/secret';
import { readServerConnection } from '@/services/central/server-connection';
import { findBuiltInAccount, usesBuiltInPin } from './akun-bawaan';
import { pemilikPengganti, pesanPemilikBawaanDiambilAlih } from './akun-bawaan.service';
import { verifyDashboardPassword, type DashboardPasswordResult } from './masuk-sandi-dasbor';
import { rapikanAkunBawaan, type SessionPort } from './rapikan-akun-bawaan';
import { checkSecretWithLimit } from './rem-percobaan.service';
import { logAuth, openSession, readActiveUser, readUser, type Session } from './session';

type User = Tables['users'];
type Refused = { ok: false; error: string };
export type SignInAnswer = { ok: true; session: Session } | Refused;

export const PESAN_TANPA_PIN =
  'Akun ini belum punya PIN. Tekan Keluar lalu masuk lagi dengan email dan sandi. Sesudah itu buat PIN di layar yang muncul.';

const DASHBOARD_SUFFIX: Partial<Record<DashboardPasswordResult, string>> = {
  'tak-terjangkau': ' Sandi dasbor hanya bisa diperiksa saat tablet tersambung internet.',
  ditolak: ' Pusat belum bisa memeriksa sandi dasbor. Coba lagi beberapa menit lagi.',
};

/** The tablet's own password, or that of the dashboard, which then works here too. */
export async function signInByEmail(
  typedEmail: string,
  password: string,
  current: SessionPort,
): Promise<SignInAnswer> {
  const email = typedEmail.trim().toLowerCase();
  if (!email || !password) return refused('Email dan kata sandi wajib diisi');
  const user = await getFirst<User>('SELECT * FROM users WHERE LOWER(email) = ? AND is_active = 1', [email]);
  if (!user && !canBeEmail(email)) {
    // Often the password, typed one field too early: it must stand neither in the log nor in the settings.
    void logAuth('login_email_failed', null, { reason: 'user_not_found' });
    return refused('Akun tidak ditemukan');
  }
  const refusal = await checkPassword(user, email, password, current);
  if (refusal) return refused(refusal);
  if (user!.role === 'cashier') {
    void logAuth('login_email_failed', user, { reason: 'cashier_must_use_pin' });
    return refused('Akun kasir harus login menggunakan PIN');
  }
  // The tidy after a dashboard password may just have changed this very row.
  const signedIn = await readActiveUser(user!.id);
  return signedIn ? { ok: true, session: await openSession(signedIn) } : refused('Akun tidak ditemukan');
}

export async function signInByPin(userId: string, pin: string): Promise<SignInAnswer> {
  if (!userId || !pin) return refused('Pilih kasir dan isi PIN');
  const user = await readActiveUser(userId);
  if (!user) return refused('Kasir tidak ditemukan');
  const refusal = await checkPin(user, () => verifySecret(pin, user.pin_hash), 'pin', 'login_pin_failed');
  return refusal ? refused(refusal) : { ok: true, session: await openSession(user) };
}

/** The lock screen's question: is it still the same person? What changed meanwhile counts from now on. */
export async function unlockSession(held: User, pin: string): Promise<SignInAnswer> {
  if (!pin) return refused('PIN wajib diisi');
  // Comparing takes long, so it begins at once. Its answer counts only where the PIN is still the same, and not locked.
  const isHeldPin = verifySecret(pin, held.pin_hash);
  const user = await readActiveUser(held.id);
  if (!user) return refused('Akun tidak ditemukan');
  if (!user.pin_hash?.trim()) return refused(PESAN_TANPA_PIN);
  const isTheirs = async () =>
    (await (user.pin_hash === held.pin_hash ? isHeldPin : verifySecret(pin, user.pin_hash))) ||
    (await isPinOfNewAccount(user, pin));
  const session = openSession(user);
  session.catch(() => undefined);
  const refusal = await checkPin(user, isTheirs, 'buka', 'unlock_failed');
  return refusal ? refused(refusal) : { ok: true, session: await session };
}

/**
 * Who is offered the PIN pad: everybody at the counter, and the superiors whom the server knows. Without a server, a
 * forgotten password would shut the owner out for good: a PIN has a question that replaces it.
 */
export async function listActiveCashiers(): Promise<User[]> {
  const [people, { tersambung }] = await Promise.all([
    query<User>(
      `SELECT * FROM users WHERE is_active = 1
         AND (role IN ('cashier', 'waiter') OR COALESCE(pin_hash, '') <> '' AND (role = 'owner' OR dikenal_pusat = 1))
       ORDER BY CASE role WHEN 'owner' THEN 0 WHEN 'manager' THEN 1 ELSE 2 END, name`,
    ),
    readServerConnection(),
  ]);
  const isListed = await Promise.all(
    people.map(
      async (user) =>
        isPinLoginRole(user.role) ||
        user.dikenal_pusat === 1 ||
        (!tersambung && !(await usesBuiltInPin(user))),
    ),
  );
  return people.filter((_, index) => isListed[index]);
}

/**
 * Nobody could open the lock screen of a user without a PIN, nor of a superior who still has the one that came with
 * the tablet: they came in with a password, and nobody has told them of it.
 */
export async function isShutOut(userId: string): Promise<boolean> {
  const user = await readUser(userId);
  if (!user) return false;
  return !user.pin_hash?.trim() || (!isPinLoginRole(user.role) && (await usesBuiltInPin(user)));
}

async function checkPassword(
  user: User | null,
  email: string,
  password: string,
  current: SessionPort,
): Promise<string | null> {
  let suffix = '';
  return checkSecretWithLimit(
    `masuk:${email}`,
    async () => {
      if (!user) return false;
      if (await verifySecret(password, user.password_hash)) return true;
      const atServer = await verifyDashboardPassword(user, email, password).catch(
        () => 'tak-terjangkau' as const,
      );
      suffix = DASHBOARD_SUFFIX[atServer] ?? '';
      if (atServer === 'cocok') await rapikanAkunBawaan(current).catch(() => undefined);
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
}

/**
 * An owner who connects the tablet amid a shift makes a PIN for the business's account, but goes on under the
 * built-in one until the drawer is closed: both open it.
 */
async function isPinOfNewAccount(user: User, pin: string): Promise<boolean> {
  if (user.role !== 'owner' || user.dikenal_pusat === 1 || !(await findBuiltInAccount(user))) return false;
  const id = await pemilikPengganti();
  return id !== null && verifySecret(pin, (await readActiveUser(id))?.pin_hash);
}

function checkPin(
  user: User,
  isRight: () => Promise<boolean>,
  purpose: 'pin' | 'buka',
  action: string,
): Promise<string | null> {
  return checkSecretWithLimit(`${purpose}:${user.id}`, isRight, () => {
    void logAuth(action, user);
    return user.dikenal_pusat === 1 && user.pin_versi > 0
      ? 'PIN salah. PIN akun ini mengikuti PIN yang tersimpan di pusat dan sama di semua tablet.'
      : 'PIN salah';
  });
}

function refused(error: string): Refused {
  return { ok: false, error };
}
