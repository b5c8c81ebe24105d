import type { Tables } from '@/db/rows';
import { createListeners } from '@/lib/listeners';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { recordOf } from '@/lib/parse-object';
import { verifySecret } from '@/lib/people/secret';
import { readUser } from '@/services/accounts/session';
import { askServer, type Refused } from '@/services/central/ask-server';
import { sambunganPusat } from '@/services/central/server-connection';

/** What came of asking for a report token. */
export type TokenOutcome =
  | 'ok'
  | 'tidak_tersambung'
  | 'pin_belum_pusat'
  | 'perangkat_ditolak'
  | 'akun_tak_dikenal'
  | 'pin_beda_pusat'
  | 'pin_salah'
  | 'rem'
  | 'bukan_atasan'
  | 'galat';

interface ReportToken {
  token: string;
  userId: string;
  /** In milliseconds since 1970. */
  kedaluwarsa: number;
}

export const PIN_DITOLAK: readonly TokenOutcome[] = ['pin_salah', 'pin_beda_pusat'];
export const STILL_WITH_TABLET_DATA = ' Laporan dari data tablet ini tetap bisa dibuka.';

const LIMIT_MS = 15_000;
/** A token this close to its end might not live until the server reads it. */
const SPARE_MS = 60_000;

/** Held in memory only: a restart asks for the PIN again. */
let held: ReportToken | null = null;
/** On its way, for a PIN that was just typed. */
let asked: { userId: string; outcome: Promise<TokenOutcome> } | null = null;
/** Raised whenever the token is dropped, so that a late answer can't bring it back. */
let generation = 0;
const listeners = createListeners('[token laporan] yang menyusul sebuah token gagal');
/** Whose PIN the server doesn't accept: it isn't sent there again at every unlock. */
const refusedUsers = new Set<string>();

/** Proves to the server, with the PIN, that an owner or manager is asking; the token then opens reports and dashboard. */
export function mintaTokenLaporan(userId: string, pin: string, forced = false): Promise<TokenOutcome> {
  const request = { userId, outcome: askForToken(userId, pin, forced) };
  asked = request;
  void request.outcome.then(() => {
    if (asked === request) asked = null;
  });
  return request.outcome;
}

async function askForToken(userId: string, pin: string, forced: boolean): Promise<TokenOutcome> {
  const begun = generation;
  try {
    if (!(await sambunganPusat(forced))) return 'tidak_tersambung';
    if (await pinBelumDiPusat(userId)) return 'pin_belum_pusat';
    const answer = await askServer({
      path: '/api/v1/mobile/sync/laporan/token',
      method: 'POST',
      body: { user_id: userId, pin },
      as: forced ? 'linked' : 'connected',
      limitMs: LIMIT_MS,
    });
    if (answer.kind === 'unreachable') return answer.status === undefined ? 'tidak_tersambung' : 'galat';
    if (answer.kind === 'refused') return await readRefusal(answer, userId, pin);
    const { token, kedaluwarsa } = recordOf(answer.data);
    const end = typeof kedaluwarsa === 'string' ? Date.parse(kedaluwarsa) : Number.NaN;
    if (typeof token !== 'string' || !token || !Number.isFinite(end) || begun !== generation) return 'galat';
    held = { token, userId, kedaluwarsa: end };
    listeners.tell();
    return 'ok';
  } catch {
    return 'tidak_tersambung';
  }
}

/** The same with the PIN that was just typed to sign in or unlock, without a word about a failure. */
export async function mintaTokenLaporanDiam(
  { id, role }: Pick<Tables['users'], 'id' | 'role'>,
  pin: string,
  forced = false,
): Promise<boolean> {
  if (!isOwnerOrManager(role) || refusedUsers.has(id)) return false;
  const outcome = await mintaTokenLaporan(id, pin, forced);
  if ([...PIN_DITOLAK, 'akun_tak_dikenal', 'rem'].includes(outcome)) refusedUsers.add(id);
  return outcome === 'ok';
}

/** After a PIN that the server has accepted. */
export function lupakanPenolakanPin(userId: string): void {
  refusedUsers.delete(userId);
}

export function tokenLaporanSah(userId: string, now = Date.now()): string | null {
  return held?.userId === userId && held.kedaluwarsa - SPARE_MS > now ? held.token : null;
}

/** Whether there is a token, or may be in a moment. */
export function canHoldReportToken(userId: string): boolean {
  return asked?.userId === userId || tokenLaporanSah(userId) !== null;
}

/** The token, also when it is still on its way: nobody is asked twice for the PIN that opened the tablet. */
export async function awaitReportToken(userId: string): Promise<string | null> {
  if (!tokenLaporanSah(userId) && asked?.userId === userId) await asked.outcome;
  return tokenLaporanSah(userId);
}

/** Drops the token, or only this one: a newer may have come since. */
export function hapusTokenLaporan(only?: string): void {
  if (only !== undefined && held?.token !== only) return;
  generation += 1;
  if (!held) return;
  held = null;
  listeners.tell();
}

/** Hears when a token has come or gone. Returns the way to stop. */
export const dengarTokenLaporan = listeners.add;

/** A superior whom the server knows, but whose PIN it doesn't have yet. */
export async function pinBelumDiPusat(userId: string): Promise<boolean> {
  const user = await readUser(userId);
  return isOwnerOrManager(user?.role) && user?.dikenal_pusat === 1 && user.pin_versi === 0;
}

export function pesanMintaToken(outcome: TokenOutcome, role: string): string {
  const who = role === 'manager' ? 'manajer' : 'owner';
  const texts: Record<TokenOutcome, string> = {
    ok: '',
    pin_salah: 'PIN salah.',
    pin_beda_pusat: `PIN ini sama dengan PIN masuk di tablet ini, tetapi PIN ${who} di pusat berbeda. Ketik PIN terbaru dari dashboard, atau buat ulang lewat Hubungkan dengan Google atau kode.`,
    pin_belum_pusat: `PIN ${who} belum tersimpan di pusat.`,
    akun_tak_dikenal:
      'Akun yang dipakai di tablet ini belum dikenal pusat, jadi PIN-nya selalu ditolak. Hubungkan tablet dengan Google atau kode lalu masuk dengan akun owner Anda.',
    rem: 'Terlalu banyak PIN salah. Coba lagi 15 menit lagi.',
    bukan_atasan: `Laporan gabungan hanya untuk owner dan manajer.${STILL_WITH_TABLET_DATA}`,
    perangkat_ditolak: `Perangkat ini ditolak pusat. Sambungkan ulang lewat menu Koneksi Sync.${STILL_WITH_TABLET_DATA}`,
    tidak_tersambung: `Pusat tidak terjangkau.${STILL_WITH_TABLET_DATA}`,
    galat: `Laporan gabungan belum bisa dimuat.${STILL_WITH_TABLET_DATA}`,
  };
  return texts[outcome];
}

async function readRefusal({ status, reply }: Refused, userId: string, pin: string): Promise<TokenOutcome> {
  if (status === 429) return reply.message === 'rem_pin' ? 'rem' : 'galat';
  if (status === 403) return reply.message === 'bukan_atasan' ? 'bukan_atasan' : 'galat';
  if (status !== 401) return 'galat';
  if (reply.message !== 'pin_salah') return 'perangkat_ditolak';
  const user = await readUser(userId);
  if (user?.dikenal_pusat !== 1) return 'akun_tak_dikenal';
  return (await verifySecret(pin, user.pin_hash)) ? 'pin_beda_pusat' : 'pin_salah';
}
