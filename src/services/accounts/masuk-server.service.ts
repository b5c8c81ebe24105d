/*
 * Signs a person in at the central server by password, tablet code or Google token, and can check
 * a password without opening a session for the caller. The address is trimmed and must be a
 * permitted one before any of these sends something. Sign-in answers end in readLoginAnswer, which
 * uses the new access token to read outlets and business and starts giving the refresh token back;
 * code and Google answers get their PIN fields added on top. Signing in doesn't fill the token
 * kept in memory: that takes a separate call of rememberLoginToken.
 */
import { tenantIdFromToken } from '@/services/central/device-business';
import { alamatServerDiizinkan, PESAN_ALAMAT_SERVER } from '@/lib/web/alamat-server';
import { askServer, type ServerAnswer } from '@/services/central/ask-server';
import { recordOf } from '@/lib/parse-object';
import { withCapital } from '@/lib/text';

/**
 * Fields that the server leaves out are empty strings, but id is never empty: without one,
 * pengguna is null.
 */
export interface ServerUser {
  id: string;
  email: string;
  nama: string;
}

export interface SignedIn {
  ok: true;
  token: string;
  outlets: { id: string; name: string }[];
  /**
   * False when the list couldn't be read. outlets is then empty too, so an empty list alone
   * doesn't mean that the business has none.
   */
  outletTerbaca: boolean;
  /**
   * Empty when the business couldn't be read; the sign-in still succeeds.
   */
  namaUsaha: string;
  peran: string;
  /**
   * Taken from the access token, so it doesn't depend on the request for the business.
   */
  tenantId: string | null;
  pengguna: ServerUser | null;
  /** The last three come with a pairing code or Google only. */
  tiketPin?: string;
  punyaPin?: boolean;
  /**
   * null when the server names no outlet or sends an empty id.
   */
  outletDipilih?: string | null;
}

/**
 * butuhProfil asks for a second Google sign-in with a BusinessProfile; the e-mail and owner name
 * that come along can fill the form.
 */
export type ServerLoginResult =
  | SignedIn
  | { ok: false; alasan: string; butuhProfil?: true; email?: string; namaPemilik?: string };

export interface BusinessProfile {
  namaUsaha: string;
  namaPemilik: string;
  telepon: string;
  kodeReferal?: string;
}

/**
 * 'salah' comes only from a 401. 'ditolak' is any other answer without a user id, and says nothing
 * about the password. 'tak-terjangkau' also stands for an address that isn't permitted.
 */
export type CredentialCheckResult =
  | { hasil: 'cocok'; penggunaId: string; tenantId: string | null }
  | { hasil: 'salah' | 'ditolak' | 'tak-terjangkau' };

export const PESAN_USAHA_TANPA_OUTLET =
  'Usaha ini belum punya outlet. Buat outlet di dashboard lewat menu Pengaturan, tab Outlet. Sesudah itu tekan Hubungkan ke Server lagi.';

/**
 * Limits for one request, not for a whole sign-in: the answer may take 30 seconds and the two
 * reads after it 20 each, so 70 in all.
 */
const SIGN_IN_MS = 30_000;
const READ_MS = 20_000;
const CHECK_MS = 10_000;
const NO_ANSWER = 'Tidak bisa menghubungi server. Periksa koneksi internet lalu coba lagi.';

/** The access token of the last sign-in. It never leaves memory. */
let loginToken: string | null = null;

/**
 * Takes off all slashes at the end, since the paths here bring their own: 'a//' becomes 'a'. A
 * lone '/' becomes empty and is reported as an address not filled in.
 */
export function trimServerUrl(address: string): string {
  return address.trim().replace(/\/+$/, '');
}

export async function requestServerLogin(
  address: string,
  email: string,
  password: string,
): Promise<ServerLoginResult> {
  const base = trimServerUrl(address);
  const refused = addressRefusal(base);
  if (refused) return refused;
  // A password of spaces alone passes, because it is never trimmed; an e-mail of spaces counts as
  // missing.
  if (!email.trim() || !password) return { ok: false, alasan: 'Email dan sandi wajib diisi.' };
  const answer = await post(base, '/api/v1/auth/login', { email: email.trim(), password }, SIGN_IN_MS);
  if (isLost(answer)) {
    return {
      ok: false,
      alasan: 'Tidak bisa menghubungi server. Periksa alamat server dan koneksi internet.',
    };
  }
  // A 401 gets this fixed text; other refusals show the server's own message through
  // readLoginAnswer.
  if (answer.status === 401) return { ok: false, alasan: 'Email atau sandi salah.' };
  return readLoginAnswer(base, answer);
}

export async function exchangeTabletCode(address: string, code: string): Promise<ServerLoginResult> {
  const base = trimServerUrl(address);
  const refused = addressRefusal(base);
  if (refused) return refused;
  const answer = await post(base, '/api/v1/auth/tukar-kode-tablet', { kode: code }, SIGN_IN_MS);
  if (isLost(answer)) return { ok: false, alasan: NO_ANSWER };
  // Comes before the server's message is looked at, so this status gets the text about waiting.
  if (answer.status === 429) return tooManyTries();
  // The test of kind is what lets TypeScript reach message; the status alone wouldn't narrow the
  // type.
  if (answer.kind === 'refused' && answer.status === 401) {
    const { message } = answer;
    const alasan = message
      ? withCapital(message)
      : 'Kode tidak cocok atau sudah tidak berlaku. Buat kode baru di dashboard.';
    return { ok: false, alasan };
  }
  return readTabletLoginAnswer(base, answer);
}

export async function loginWithGoogleToken(
  address: string,
  idToken: string,
  profile?: BusinessProfile,
): Promise<ServerLoginResult> {
  const base = trimServerUrl(address);
  const refused = addressRefusal(base);
  if (refused) return refused;
  // undefined without a profile and empty for a blank code; either way atribusi is left out below.
  const referral = profile?.kodeReferal?.trim();
  const body = {
    id_token: idToken,
    ...(profile && {
      business_name: profile.namaUsaha.trim(),
      owner_name: profile.namaPemilik.trim(),
      phone: profile.telepon.trim(),
    }),
    ...(referral && { atribusi: { kode_manual: referral } }),
  };
  const answer = await post(base, '/api/v1/auth/google-tablet', body, SIGN_IN_MS);
  if (isLost(answer)) return { ok: false, alasan: NO_ANSWER };
  if (answer.status === 429) return tooManyTries();
  const data = dataOf(answer);
  // Must come before the answer is read as a sign-in, where a missing token would be reported as
  // an error instead of asking for the profile.
  if (data.butuh_profil === true) {
    return {
      ok: false,
      butuhProfil: true,
      email: text(data.email),
      namaPemilik: text(data.owner_name),
      alasan: 'Lengkapi data usaha Anda.',
    };
  }
  return readTabletLoginAnswer(base, answer);
}

/** Takes the session out of a sign-in answer, and gives the long-lived part of it back at once. */
export async function readLoginAnswer(base: string, answer: ServerAnswer): Promise<ServerLoginResult> {
  // An empty message falls back to the fixed text as well.
  if (answer.kind === 'refused') return { ok: false, alasan: answer.message || 'Gagal masuk ke server.' };
  // The callers in this module have already handled a server that never answered, so here it is an
  // answer that began and couldn't be read.
  if (answer.kind === 'unreachable' || answer.reply === undefined) {
    return { ok: false, alasan: 'Jawaban server tidak dikenali.' };
  }
  const data = dataOf(answer);
  const token = text(data.access_token);
  if (!token) return { ok: false, alasan: 'Server tidak mengirimkan token.' };

  // Both reads end before the revocation starts, so they don't depend on what it does to the
  // session.
  const outlets = await getData(base, '/api/v1/tenant/outlets', token);
  const tenant = await getData(base, '/api/v1/tenant', token);
  const refreshToken = text(data.refresh_token);
  // Not awaited: a slow revocation would hold up a sign-in that has already succeeded.
  if (refreshToken) void revokeRefreshToken(base, refreshToken);
  const user = recordOf(data.user);
  // null is a readable answer meaning no outlets; undefined or any other shape is not.
  const outletTerbaca = Array.isArray(outlets) || outlets === null;
  return {
    ok: true,
    token,
    outlets: Array.isArray(outlets)
      ? outlets.map((outlet) => ({ id: text(recordOf(outlet).id), name: text(recordOf(outlet).name) }))
      : [],
    outletTerbaca,
    namaUsaha: text(recordOf(tenant).name),
    peran: text(user.role),
    tenantId: tenantIdFromToken(token),
    pengguna: text(user.id) ? { id: text(user.id), email: text(user.email), nama: text(user.name) } : null,
  };
}

export async function readTabletLoginAnswer(base: string, answer: ServerAnswer): Promise<ServerLoginResult> {
  // Read from the raw answer, because the result of readLoginAnswer doesn't carry these fields.
  const data = dataOf(answer);
  const result = await readLoginAnswer(base, answer);
  if (!result.ok) return result;
  return {
    ...result,
    tiketPin: text(data.tiket_pin),
    punyaPin: data.punya_pin === true,
    outletDipilih: text(data.outlet_id) || null,
  };
}

/** Only asks whether the server accepts this e-mail and password. */
export async function checkServerCredentials(
  address: string,
  email: string,
  password: string,
): Promise<CredentialCheckResult> {
  const base = trimServerUrl(address);
  if (!alamatServerDiizinkan(base)) return { hasil: 'tak-terjangkau' };
  const answer = await post(base, '/api/v1/auth/login', { email: email.trim(), password }, CHECK_MS);
  if (isLost(answer)) return { hasil: 'tak-terjangkau' };
  if (answer.status === 401) return { hasil: 'salah' };
  const data = dataOf(answer);
  const refreshToken = text(data.refresh_token);
  // Comes before the user id is examined, so that an answer without one leaves no lasting login
  // either.
  if (refreshToken) void revokeRefreshToken(base, refreshToken);
  const penggunaId = text(recordOf(data.user).id);
  // Also catches refusals and broken answers: dataOf makes them an empty record, which has no id.
  if (!penggunaId) return { hasil: 'ditolak' };
  return { hasil: 'cocok', penggunaId, tenantId: tenantIdFromToken(text(data.access_token)) };
}

/** The tablet keeps no long-lived login. A failure only lets the token run out by itself. */
export async function revokeRefreshToken(base: string, refreshToken: string): Promise<void> {
  // The answer is dropped, so nobody learns whether the server took the token back.
  await post(base, '/api/v1/auth/revoke', { refresh_token: refreshToken }, CHECK_MS);
}

export function rememberLoginToken(token: string): void {
  // An empty token is stored as null, so readers need to test for one value only.
  loginToken = token || null;
}

export function readLoginToken(): string | null {
  return loginToken;
}

export function forgetLoginToken(): void {
  loginToken = null;
}

/**
 * null means that the address may be used; otherwise the result can be returned to the caller as
 * it is.
 */
function addressRefusal(base: string): ServerLoginResult | null {
  if (!base) return { ok: false, alasan: 'Alamat server belum diisi.' };
  return alamatServerDiizinkan(base) ? null : { ok: false, alasan: PESAN_ALAMAT_SERVER };
}

function tooManyTries(): ServerLoginResult {
  return { ok: false, alasan: 'Terlalu banyak percobaan. Tunggu satu menit lalu coba lagi.' };
}

function post(base: string, path: string, body: object, limitMs: number): Promise<ServerAnswer> {
  // Sends the address without a token, unlike getData.
  return askServer({ path, method: 'POST', body, as: { base }, limitMs });
}

/** Nobody has answered. What breaks off later is an answer that can't be read. */
function isLost(answer: ServerAnswer): boolean {
  return answer.status === undefined;
}

/** undefined when it couldn't be read. */
async function getData(base: string, path: string, token: string): Promise<unknown> {
  const answer = await askServer({ path, as: { base, token }, limitMs: READ_MS });
  // A null sent by the server stays null and so can be told from a failed read.
  return answer.kind === 'done' ? answer.data : undefined;
}

function dataOf(answer: ServerAnswer): Record<string, unknown> {
  // Callers can read fields without asking first how the request ended; each then comes out empty.
  return answer.kind === 'done' ? recordOf(answer.data) : {};
}

/**
 * Doesn't convert: a numeric id such as 7 becomes an empty string, not '7'.
 */
function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
