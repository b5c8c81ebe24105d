import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { messageOf } from '@/lib/message-of';
import { recordOf } from '@/lib/parse-object';
import type { Approval, WantedApproval } from '@/lib/people/approval';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { asSentence, withCapital } from '@/lib/text';
import { googleSignIn } from '@/platform/google-sign-in';
import { isOnline } from '@/platform/lifecycle';
import { usesBuiltInPin } from '@/services/accounts/akun-bawaan';
import { simpanCalonPemilikLewatKode } from '@/services/accounts/akun-bawaan.service';
import {
  exchangeTabletCode,
  loginWithGoogleToken,
  PESAN_USAHA_TANPA_OUTLET,
  rememberLoginToken,
  type BusinessProfile,
  type ServerLoginResult,
  type ServerUser,
  type SignedIn,
} from '@/services/accounts/masuk-server.service';
import { userMay } from '@/services/accounts/rights/person';
import { askServer } from '@/services/central/ask-server';
import { readOutletOfData } from '@/services/central/bound-outlet';
import {
  deviceBusinessMismatchMessage,
  findOtherDeviceBusiness,
  readDeviceBusiness,
} from '@/services/central/device-business';
import { resolveServerBaseUrl } from '@/services/central/server-address';
import { joinOutlet } from './join-outlet';
import type { SampleCleanupReport } from './sample-cleanup';

export type ConnectStep = 'masuk' | 'daftar' | 'selesai';

export const CONNECT_PROGRESS_LABELS: Record<ConnectStep, string> = {
  masuk: 'Memeriksa kode',
  daftar: 'Mendaftarkan tablet ke usaha Anda',
  selesai: 'Tablet terhubung',
};

export interface Connected {
  ok: true;
  pengguna: ServerUser;
  namaUsaha: string;
  /** The ticket with which the owner's PIN can be stored at the server. */
  tiketPin: string;
  punyaPin: boolean;
  /** The outlet in which the tablet stays, though the code was for another. */
  tetapDi?: string;
}

export type ConnectResult =
  | Connected
  | {
      ok: false;
      pesan: string;
      /** The owner must say which of these the tablet is for. */
      perluOutlet?: true;
      outlets?: { id: string; name: string }[];
      /** The Google account has no business yet. */
      butuhProfil?: true;
      email?: string;
      namaPemilik?: string;
    };

export type GoogleSignInResult =
  | { ok: true; idToken: string; email: string; nama: string }
  | { ok: false; batal: boolean; pesan: string };

export const PAIRING_CODE_PREFIX = 'sorvena-tablet:';

const OFFLINE = 'Tablet tidak tersambung ke internet. Sambungkan dulu lalu coba lagi.';
const CONFIG_MS = 15_000;
const PIN_MS = 20_000;
const DEFAULT_NAME = 'Kasir';

interface PendingConnect {
  serverUrl: string;
  token: string;
  pengguna: ServerUser;
  namaUsaha: string;
  tiketPin: string;
  punyaPin: boolean;
  outlets: { id: string; name: string }[];
  keepsSold?: boolean;
}

/** The sign-in while its owner chooses the outlet: the code is spent by then. */
let pendingConnect: PendingConnect | null = null;

/** The last step tells what became of the examples, when this was the first time. */
type OnStep = (step: ConnectStep, cleanup?: SampleCleanupReport | null) => void;

/** The code as it is typed, read out or scanned; null for anything else. */
export function normalizePairingCode(text: string): string | null {
  const trimmed = text.trim();
  const isScanned = trimmed.toLowerCase().startsWith(PAIRING_CODE_PREFIX);
  const code = (isScanned ? trimmed.slice(PAIRING_CODE_PREFIX.length) : trimmed)
    .replace(/[\s-]/g, '')
    .toUpperCase();
  return /^[A-HJKMNP-Z2-9]{6}$/.test(code) ? code : null;
}

/**
 * Whether an owner must agree before this tablet joins a business. One that has sold under an owner of its own
 * would otherwise go, with all its sales and customers, to whoever stands at the sign-in screen.
 */
export async function ownerConsentNeeded(signedInId: string | null): Promise<boolean> {
  if ((await readDeviceBusiness()) || (await userMay(signedInId, isActiveOwner))) return false;
  const owners = await query<Tables['users']>(
    "SELECT * FROM users WHERE role = 'owner' AND is_active = 1 AND COALESCE(pin_hash, '') <> ''",
  );
  const builtIn = await Promise.all(owners.map(usesBuiltInPin));
  return builtIn.includes(false);
}

/** Only in the native app: elsewhere nobody offers it. */
export function canSignInWithGoogle(): boolean {
  return googleSignIn.tersedia;
}

export async function signInWithGoogle(base: string): Promise<GoogleSignInResult> {
  const failed = (pesan: string) => ({ ok: false as const, batal: false, pesan });
  if (!googleSignIn.tersedia) return failed('Masuk dengan Google hanya tersedia di aplikasi Android.');
  const clientId = await fetchGoogleClientId(base);
  if (!clientId) {
    return failed(
      'Server belum bisa dihubungi atau login Google belum aktif. Periksa internet lalu coba lagi.',
    );
  }
  try {
    const { idToken, email = '', nama = '' } = await googleSignIn.masuk({ clientId });
    if (!idToken) return failed('Google tidak mengirimkan tanda masuk. Coba lagi.');
    return { ok: true, idToken, email, nama };
  } catch (error) {
    const { code } = recordOf(error);
    if (code === 'batal') return { ok: false, batal: true, pesan: '' };
    return failed(
      code === 'tanpa_akun'
        ? 'Belum ada akun Google di tablet ini. Tambahkan lewat Setelan Android, menu Akun, lalu coba lagi.'
        : 'Masuk dengan Google gagal. Periksa internet lalu coba lagi, atau pakai kode dari dashboard.',
    );
  }
}

/** Empty when the server can't be reached or doesn't offer it. */
export async function fetchGoogleClientId(base: string): Promise<string> {
  const answer = await askServer({
    path: '/api/v1/auth/google/config',
    as: { base },
    limitMs: CONFIG_MS,
  });
  const { aktif, client_id: id } = recordOf(answer.kind === 'done' ? answer.data : null);
  return aktif === true && typeof id === 'string' ? id : '';
}

export async function connectWithPairingCode(
  text: string,
  tabletName: string,
  onStep: OnStep,
  consent: OwnerConsent = {},
): Promise<ConnectResult> {
  const code = normalizePairingCode(text);
  if (!code) return refused('Kode terdiri dari 6 huruf atau angka, seperti K7Q2M9.');
  if (!isOnline()) return refused(OFFLINE);
  const missing = await consentRefusal(consent);
  if (missing) return refused(missing);
  onStep('masuk');
  const base = await resolveServerBaseUrl();
  return checkConnectResult(
    base,
    await exchangeTabletCode(base, code),
    tabletName,
    onStep,
    consent.keepsSold,
  );
}

export async function connectWithGoogle(
  idToken: string,
  profile: BusinessProfile | undefined,
  tabletName: string,
  onStep: OnStep,
  consent: OwnerConsent = {},
): Promise<ConnectResult> {
  if (!isOnline()) return refused(OFFLINE);
  const missing = await consentRefusal(consent);
  if (missing) return refused(missing);
  onStep('masuk');
  const base = await resolveServerBaseUrl();
  const login = await loginWithGoogleToken(base, idToken, profile);
  return checkConnectResult(base, login, tabletName, onStep, consent.keepsSold);
}

/** Whether this account may take the tablet, and for which outlet. */
export async function checkConnectResult(
  base: string,
  login: ServerLoginResult,
  tabletName: string,
  onStep: OnStep,
  keepsSold = false,
): Promise<ConnectResult> {
  if (!login.ok) {
    const { butuhProfil, email, namaPemilik, alasan } = login;
    return { ok: false, pesan: alasan, ...(butuhProfil && { butuhProfil, email, namaPemilik }) };
  }
  if (login.peran !== 'owner' || !login.pengguna) {
    return refused('Tablet hanya bisa dihubungkan oleh akun owner usaha.');
  }
  const other = await findOtherDeviceBusiness(login.tenantId);
  if (other) return refused(deviceBusinessMismatchMessage(other));
  if (login.outletTerbaca && login.outlets.length === 0) return refused(PESAN_USAHA_TANPA_OUTLET);
  const pending = { ...pendingOf(base, login, login.pengguna), keepsSold };
  const wanted = preselectedOutlet(login);
  const outletId = (await readOutletOfData()) ?? wanted;
  if (outletId) {
    const result = await linkTabletToOutlet(pending, outletId, tabletName, onStep);
    if (!result.ok || !wanted || wanted === outletId) return result;
    return { ...result, tetapDi: login.outlets.find(({ id }) => id === outletId)?.name };
  }
  pendingConnect = pending;
  return { ok: false, perluOutlet: true, outlets: login.outlets, pesan: 'Pilih outlet untuk tablet ini.' };
}

export async function chooseConnectOutlet(
  outletId: string,
  tabletName: string,
  onStep: OnStep,
): Promise<ConnectResult> {
  if (!pendingConnect) return refused('Waktu menghubungkan habis. Ketik kode baru dari dashboard.');
  const isOffered = pendingConnect.outlets.some(({ id }) => id === outletId);
  if (!isOffered) return refused('Pilih outlet dari daftar.');
  return linkTabletToOutlet(pendingConnect, outletId, tabletName, onStep);
}

export function forgetPendingConnect(): void {
  pendingConnect = null;
}

/** Registers the tablet and moves its data to the outlet. What it sells is read anew by whoever called. */
export async function linkTabletToOutlet(
  pending: PendingConnect,
  outletId: string,
  tabletName: string,
  onStep: OnStep,
): Promise<ConnectResult> {
  pendingConnect = null;
  const { serverUrl, token, pengguna, namaUsaha, tiketPin, punyaPin, outlets, keepsSold } = pending;
  let cleanup: SampleCleanupReport | null;
  try {
    rememberLoginToken(token);
    await simpanCalonPemilikLewatKode(pengguna);
    onStep('daftar');
    ({ cleanup } = await joinOutlet({
      serverUrl,
      token,
      outletId,
      tabletName: tabletName.trim() || DEFAULT_NAME,
      businessName: namaUsaha,
      outlets,
      keepsSold,
    }));
  } catch (error) {
    return refused(withCapital(messageOf(error)) || 'Pendaftaran tablet ditolak server.');
  }
  onStep('selesai', cleanup);
  return { ok: true, pengguna, namaUsaha, tiketPin, punyaPin };
}

/** The text to show, empty when the PIN is stored. */
export async function saveOwnerPinOnServer(ticket: string, pin: string): Promise<string> {
  const answer = await askServer({
    path: '/api/v1/auth/pin-tablet',
    method: 'POST',
    body: { tiket: ticket, pin },
    as: { base: await resolveServerBaseUrl() },
    limitMs: PIN_MS,
  });
  if (answer.status === undefined)
    return 'Gagal menghubungi server. Periksa koneksi internet lalu coba lagi.';
  if (answer.kind !== 'refused') return '';
  return answer.message ? asSentence(answer.message) : 'PIN belum tersimpan. Coba lagi.';
}

/** Who stands behind the connection: an owner who is signed in, or one who has just typed his PIN. */
export interface OwnerConsent {
  signedInId?: string | null;
  approval?: Approval | null;
  /** What he has answered to the question about sold examples. */
  keepsSold?: boolean;
}

const CONSENT_MISSING = 'Tablet ini sudah dipakai berjualan. Masukkan PIN owner dulu untuk menghubungkannya.';

/** What the owner reads above the PIN pad. */
export const OWNER_CONSENT = {
  ownerOnly: true,
  title: 'PIN Owner',
  question:
    'Tablet ini sudah dipakai berjualan. Owner yang menghubungkannya ke usaha, karena penjualan dan data pelanggannya ikut pindah.',
} satisfies WantedApproval;

export async function consentRefusal({
  signedInId = null,
  approval = null,
}: OwnerConsent): Promise<string | null> {
  return !approval && (await ownerConsentNeeded(signedInId)) ? CONSENT_MISSING : null;
}

function pendingOf(serverUrl: string, login: SignedIn, pengguna: ServerUser): PendingConnect {
  const { token, namaUsaha, tiketPin = '', punyaPin = false, outlets } = login;
  return { serverUrl, token, pengguna, namaUsaha, tiketPin, punyaPin, outlets };
}

function preselectedOutlet({ outlets, outletDipilih }: SignedIn): string | undefined {
  const chosen = outlets.find(({ id }) => id === outletDipilih) ?? (outlets.length === 1 ? outlets[0] : null);
  return chosen?.id;
}

function refused(pesan: string): ConnectResult {
  return { ok: false, pesan };
}
