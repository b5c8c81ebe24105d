import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import { readHeldEmails } from './email-akun';
import type { Tables } from '@/db/rows';
import { readServerConnection } from '@/services/central/server-connection';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { marks, updateQuietly } from '@/db/statements';
import { readTableColumns } from '@/db/table-columns';
import { hashSecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import {
  AKUN_BAWAAN,
  checkBuiltInCredentials,
  EMAIL_BAWAAN,
  isOnBuiltInCredentials,
  type BuiltInCredentialStatus,
} from './akun-bawaan';
import { requestServerLogin, type ServerUser } from './masuk-server.service';

export const KUNCI_CALON_PEMILIK = 'calon_pemilik_pusat';
export const KUNCI_DIAMBIL_ALIH = 'pemilik_bawaan_diambil_alih';
const KUNCI_PENGGANTI = 'pengganti_kiriman_akun_bawaan';
const KUNCI_TOLAKAN_DILUPAKAN = 'tolakan_akun_bawaan_dilupakan';

const EMAIL_OF = Object.fromEntries(AKUN_BAWAAN.map(({ role, email }) => [role, email])) as Record<
  'owner' | 'manager' | 'cashier',
  string
>;
/** Columns through which a row names the account that made it. */
export const AUTHOR_COLUMNS = ['user_id', 'waiter_id', 'voided_by', 'created_by', 'approved_by', 'used_by'];
const LOCAL_BUILT_IN_ACCOUNT_SQL = `dikenal_pusat = 0
  AND (role = 'owner' OR LOWER(email) IN (${marks(EMAIL_BAWAAN)}))`;

type User = Tables['users'];

interface OwnerCandidate {
  id: string;
  email: string;
  nama: string;
  sandi_hash: string;
  pada: string;
  lewat_kode: boolean;
}

export interface TakeoverRecord {
  dari: string;
  ke: string;
  email: string;
  sandi: 'dasbor' | 'tablet' | 'pin';
  pada: string;
}

export type TakeoverOutcome =
  | 'belum-tersambung'
  | 'tanpa-pemilik-bawaan'
  | 'menunggu-akun-pusat'
  | 'laci-terbuka'
  | 'perlu-bukti'
  | 'diambil-alih';

/** Proves that the person at the tablet owns the business that it belongs to. */
export async function verifyBusinessOwner(
  email: string,
  password: string,
): Promise<{ ok: true } | { ok: false; alasan: string }> {
  const { tersambung, serverUrl, outletId } = await readServerConnection();
  if (!tersambung) return { ok: true };
  const login = await requestServerLogin(serverUrl, email, password);
  if (!login.ok) return login;
  if (login.peran !== 'owner') {
    return { ok: false, alasan: 'Akun itu bukan akun owner usaha. Minta owner yang memverifikasi.' };
  }
  if (!login.outletTerbaca) {
    return {
      ok: false,
      alasan: 'Daftar outlet usaha belum terbaca. Periksa koneksi internet lalu coba lagi.',
    };
  }
  if (!login.outlets.some(({ id }) => id === outletId)) {
    return { ok: false, alasan: 'Akun itu bukan owner usaha yang memakai tablet ini.' };
  }
  if (login.pengguna) await simpanCalonPemilik(login.pengguna, password);
  return { ok: true };
}

export async function simpanCalonPemilik(user: ServerUser, password: string): Promise<void> {
  if (user.id && password) await saveCandidate(user, await hashSecret(password), false);
}

export async function simpanCalonPemilikLewatKode(user: ServerUser): Promise<void> {
  if (user.id) await saveCandidate(user, '', true);
}

/** The built-in owner gives way to the business's real owner once that account is clear and free. */
export async function ambilAlihPemilikBawaan(): Promise<TakeoverOutcome> {
  if (!(await readServerConnection()).tersambung) return 'belum-tersambung';
  const owners = await listServerOwners();
  await undoStaleTakeover(owners);
  const builtIn = await getFirst<User>(
    `SELECT * FROM users WHERE is_active = 1 AND role = 'owner' AND dikenal_pusat = 0
       AND LOWER(email) = ?`,
    [EMAIL_OF.owner],
  );
  let candidate = await readJsonSetting<OwnerCandidate>(KUNCI_CALON_PEMILIK);
  if (!builtIn) {
    if (owners.length > 0 && candidate) {
      await pemilikPengganti();
      await runBatch([deleteSettingStatement(KUNCI_CALON_PEMILIK)]);
    }
    return 'tanpa-pemilik-bawaan';
  }
  if (owners.length === 0) return 'menunggu-akun-pusat';
  if (candidate && !owners.some(({ id }) => id === candidate?.id)) {
    await runBatch([deleteSettingStatement(KUNCI_CALON_PEMILIK)]);
    candidate = null;
  }
  const target = chooseOwner(owners, candidate);
  if (!target) return 'menunggu-akun-pusat';
  const status = await checkBuiltInCredentials(builtIn);
  // Read last: a shift opened during the comparison must hold the account back too.
  if (await hasOpenShift(builtIn.id)) return 'laci-terbuka';
  return takeOver(builtIn, status, target, candidate);
}

/** In whose name the server gets what this tablet made under its built-in accounts. */
export async function pemilikPengganti(): Promise<string | null> {
  const owners = await listServerOwners();
  const isOwner = (id: string | undefined) => owners.find((owner) => owner.id === id)?.id;
  const remembered = isOwner((await readJsonSetting<string>(KUNCI_PENGGANTI)) ?? undefined);
  if (remembered) return remembered;
  const chosen =
    isOwner((await bacaDiambilAlih())?.ke) ??
    isOwner((await readJsonSetting<OwnerCandidate>(KUNCI_CALON_PEMILIK))?.id) ??
    owners[0]?.id;
  if (!chosen) return null;
  await runBatch([settingUpsertStatement(KUNCI_PENGGANTI, JSON.stringify(chosen))]);
  return chosen;
}

/** Rows refused because they named a built-in account are sent again, now that an owner stands for it. */
export async function lupakanTolakanAkunBawaanSekali(): Promise<void> {
  if ((await readSetting(KUNCI_TOLAKAN_DILUPAKAN)) !== null || !(await pemilikPengganti())) return;
  const ids = await idAkunBawaanLokal();
  const statements = [settingUpsertStatement(KUNCI_TOLAKAN_DILUPAKAN, JSON.stringify(nowIso()))];
  if (ids.length > 0) statements.push(...(await forgetRejectionsOf(ids)));
  await runBatch(statements);
}

export async function nonaktifkanAkunBawaanTerganti(signedInId: string | null): Promise<string[]> {
  if (!(await readServerConnection()).tersambung) return [];
  const replaced: string[] = [];
  if (await bacaDiambilAlih()) replaced.push(EMAIL_OF.manager);
  if (await hasServerCashier()) replaced.push(EMAIL_OF.cashier);
  return deactivateBuiltIn(replaced, signedInId, 'akun_bawaan_tergantikan');
}

export async function nonaktifkanAkunBawaanLewatKode(): Promise<string[]> {
  if ((await bacaDiambilAlih())?.sandi !== 'pin') return [];
  return deactivateBuiltIn([EMAIL_OF.manager, EMAIL_OF.cashier], null, 'tablet_lewat_kode');
}

/** Such accounts are never proposed to the server, so nothing of them waits to be sent. */
export async function bersihkanKotorAkunLokal(): Promise<void> {
  const accounts = `SELECT id FROM users WHERE (role = 'owner' AND dikenal_pusat = 1)
    OR (EXISTS (SELECT 1 FROM users WHERE dikenal_pusat = 1) AND ${LOCAL_BUILT_IN_ACCOUNT_SQL})`;
  await runBatch([
    {
      statement: `UPDATE user_permissions SET is_dirty = 0 WHERE is_dirty = 1 AND user_id IN (${accounts})`,
      values: EMAIL_BAWAAN,
    },
    {
      statement: `UPDATE users SET is_dirty = 0 WHERE is_dirty = 1 AND id IN (${accounts})`,
      values: EMAIL_BAWAAN,
    },
  ]);
}

export async function idAkunBawaanLokal(): Promise<string[]> {
  const rows = await query<{ id: string }>(
    `SELECT id FROM users WHERE ${LOCAL_BUILT_IN_ACCOUNT_SQL}`,
    EMAIL_BAWAAN,
  );
  return rows.map(({ id }) => id);
}

/** What to tell somebody who still tries the built-in owner's e-mail. */
export async function pesanPemilikBawaanDiambilAlih(typedEmail: string): Promise<string | null> {
  if (typedEmail.trim().toLowerCase() !== EMAIL_OF.owner) return null;
  const takeover = await bacaDiambilAlih();
  if (!takeover) return null;
  const owner = await getFirst<User>('SELECT * FROM users WHERE id = ?', [takeover.ke]);
  const password =
    takeover.sandi === 'tablet' && owner?.password_hash
      ? 'sandi tablet yang biasa dipakai. Sandi dasbor juga bisa dipakai saat tablet online'
      : 'sandi dasbor';
  return `Akun owner bawaan tablet ini sudah diganti akun owner dari dasbor. Masuk dengan email dasbor Anda ${samarkanEmail(takeover.email)} dan ${password}.`;
}

export function samarkanEmail(email: string): string {
  const [local = '', domain] = email.split('@');
  if (!domain) return email;
  return `${local.slice(0, 2)}${'*'.repeat(Math.max(1, local.length - 2))}@${domain}`;
}

export async function bacaDiambilAlih(): Promise<TakeoverRecord | null> {
  const record = await readJsonSetting<TakeoverRecord>(KUNCI_DIAMBIL_ALIH);
  return typeof record?.dari === 'string' && typeof record.ke === 'string' ? record : null;
}

async function saveCandidate(user: ServerUser, passwordHash: string, byCode: boolean): Promise<void> {
  const candidate: OwnerCandidate = {
    id: user.id,
    email: user.email,
    nama: user.nama,
    sandi_hash: passwordHash,
    pada: nowIso(),
    lewat_kode: byCode,
  };
  await runBatch([settingUpsertStatement(KUNCI_CALON_PEMILIK, JSON.stringify(candidate))]);
}

function listServerOwners(): Promise<User[]> {
  return query(
    `SELECT * FROM users WHERE role = 'owner' AND is_active = 1 AND dikenal_pusat = 1 ORDER BY created_at, id`,
  );
}

/** The account waits for the next owner. Its password and PIN were those of the one who has left. */
async function undoStaleTakeover(owners: User[]): Promise<void> {
  const takeover = await bacaDiambilAlih();
  if (!takeover || owners.length === 0 || owners.some(({ id }) => id === takeover.ke)) return;
  await runBatch([
    {
      statement: `UPDATE users SET is_active = 1, password_hash = NULL, pin_hash = NULL, updated_at = ?
        WHERE id = ? AND dikenal_pusat = 0`,
      values: [nowIso(), takeover.dari],
    },
    deleteSettingStatement(KUNCI_DIAMBIL_ALIH),
  ]);
}

function chooseOwner(owners: User[], candidate: OwnerCandidate | null): User | undefined {
  if (candidate) return owners.find(({ id }) => id === candidate.id);
  const withPassword = owners.filter((owner) => owner.password_hash);
  if (withPassword.length === 1) return withPassword[0];
  return owners.length === 1 ? owners[0] : undefined;
}

async function takeOver(
  builtIn: User,
  status: BuiltInCredentialStatus,
  target: User,
  candidate: OwnerCandidate | null,
): Promise<TakeoverOutcome> {
  const dashboardPassword = candidate?.sandi_hash || target.password_hash || null;
  const tabletPassword = status.sandi ? null : builtIn.password_hash || null;
  const movedPin = target.pin_hash || status.pin ? null : builtIn.pin_hash || null;
  const password = dashboardPassword ?? tabletPassword;
  const hasPin = Boolean(target.pin_hash || movedPin);
  if (!password && !(candidate?.lewat_kode && hasPin)) return 'perlu-bukti';

  const now = nowIso();
  const record: TakeoverRecord = {
    dari: builtIn.id,
    ke: target.id,
    email: target.email ?? '',
    sandi: dashboardPassword ? 'dasbor' : tabletPassword ? 'tablet' : 'pin',
    pada: now,
  };
  // The server knows its owner, and never knew the sample account.
  await runBatch([
    updateQuietly('users', target.id, {
      password_hash: password,
      ...(movedPin && { pin_hash: movedPin }),
      credentials_updated_at: now,
    }),
    updateQuietly('users', builtIn.id, { is_active: 0, updated_at: now }),
    settingUpsertStatement(KUNCI_DIAMBIL_ALIH, JSON.stringify(record)),
    deleteSettingStatement(KUNCI_CALON_PEMILIK),
  ]);
  await logAction({
    category: 'setting',
    action: 'pemilik_bawaan_diambil_alih',
    userId: target.id,
    targetId: builtIn.id,
    targetType: 'user',
    detail: { sandi: record.sandi },
  });
  return 'diambil-alih';
}

/** Table names come from the schema itself. */
async function forgetRejectionsOf(ids: string[]): Promise<BatchStatement[]> {
  const forOrders = ['user_id', 'waiter_id', 'voided_by']
    .map((column) => `${column} IN (${marks(ids)})`)
    .join(' OR ');
  const statements: BatchStatement[] = [
    {
      statement: `UPDATE orders SET push_gagal = 0 WHERE is_dirty = 1 AND (${forOrders})`,
      values: [...ids, ...ids, ...ids],
    },
  ];
  for (const [name, columns] of await readTableColumns()) {
    const authors = AUTHOR_COLUMNS.filter((column) => columns.has(column));
    if (authors.length === 0 || !columns.has('id') || !columns.has('is_dirty')) continue;
    const byThem = authors.map((column) => `${column} IN (${marks(ids)})`).join(' OR ');
    statements.push({
      statement: `DELETE FROM tolakan_baris WHERE tabel = ?
        AND baris_id IN (SELECT id FROM ${name} WHERE is_dirty = 1 AND (${byThem}))`,
      values: [name, ...authors.flatMap(() => ids)],
    });
  }
  return statements;
}

async function hasServerCashier(): Promise<boolean> {
  const held = await readHeldEmails();
  const cashiers = await query<{ id: string }>(
    `SELECT id FROM users WHERE is_active = 1 AND dikenal_pusat = 1 AND role IN ('cashier', 'waiter')
       AND COALESCE(pin_hash, '') <> ''`,
  );
  return cashiers.some(({ id }) => !(id in held));
}

async function deactivateBuiltIn(
  emails: string[],
  exceptId: string | null,
  reason: string,
): Promise<string[]> {
  if (emails.length === 0) return [];
  const candidates = await query<User>(
    `SELECT * FROM users WHERE is_active = 1 AND dikenal_pusat = 0
       AND LOWER(email) IN (${marks(emails)}) AND id IS NOT ?
       AND NOT EXISTS (SELECT 1 FROM shifts WHERE shifts.user_id = users.id AND shifts.status = 'open')`,
    [...emails, exceptId],
  );
  const ids: string[] = [];
  for (const user of candidates) {
    if (await isOnBuiltInCredentials(user)) ids.push(user.id);
  }
  // The server never knew the sample accounts.
  await runBatch(ids.map((id) => updateQuietly('users', id, { is_active: 0, updated_at: nowIso() })));
  for (const id of ids) {
    await logAction({
      category: 'setting',
      action: 'staff_deactivate',
      userId: null,
      targetId: id,
      targetType: 'user',
      detail: { alasan: reason },
    });
  }
  return ids;
}

async function hasOpenShift(userId: string): Promise<boolean> {
  return (await getFirst(`SELECT 1 FROM shifts WHERE user_id = ? AND status = 'open'`, [userId])) !== null;
}

async function readJsonSetting<T>(key: string): Promise<T | null> {
  try {
    return JSON.parse((await readSetting(key)) ?? '') as T;
  } catch {
    return null;
  }
}
