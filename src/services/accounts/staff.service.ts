import { buildSettings } from '@/config/build-settings';
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import { muatPelakuStaf } from './rights/person';
import type { Tables } from '@/db/rows';
import { readServerConnection } from '@/services/central/server-connection';
import { hasChanges, insertRow, updateQuietly, updateRow, upsertRow } from '@/db/statements';
import {
  grantedPermissionKeys,
  isOwnerOrManager,
  normalizePermissionRow,
  PERMISSION_FLAGS,
  permissionsForRole,
  ROLE_DEFAULTS,
  type FlagValues,
  type Role,
} from '@/lib/people/hak-akses';
import {
  checkStaffAction,
  type StaffAction,
  type StaffActionRequest,
  type StaffActor,
} from '@/lib/people/kebijakan-staf';
import { hashSecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { akunDikelolaPusat, assertPinFree, aturPinAkun, periksaBentukPin } from './akun-pin.service';

/** What the dashboard alone may change on an account that the server manages. */
export const AKSI_DIKELOLA_PUSAT: readonly StaffAction[] = [
  'ubah-info',
  'ubah-peran',
  'ubah-hak',
  'ubah-status',
];
export const PESAN_STAF_DARI_DASHBOARD = `Akun ini dikelola dari dashboard ${buildSettings.dashboardUrl} di menu Karyawan. Ubah di sana supaya berlaku di semua tablet.`;
export const PESAN_MANAJER_DARI_DASHBOARD = `Manajer dibuat dari dashboard ${buildSettings.dashboardUrl} di menu Karyawan karena wajib diberi PIN baru.`;

export const NEW_PASSWORD_MIN_LENGTH = 8;

const MEMBER_COLUMNS = `users.id, users.name, users.email, users.password_hash, users.pin_hash, users.role,
  users.is_active, users.created_at, users.updated_at, users.synced_at, users.is_dirty, users.dikenal_pusat`;
const FLAG_COLUMNS = PERMISSION_FLAGS.map((flag) => `p.${flag}`).join(', ');

export interface StaffMember extends Pick<
  Tables['users'],
  | 'id'
  | 'name'
  | 'email'
  | 'password_hash'
  | 'pin_hash'
  | 'role'
  | 'is_active'
  | 'created_at'
  | 'updated_at'
  | 'synced_at'
  | 'is_dirty'
  | 'dikenal_pusat'
> {
  permissions: FlagValues & { user_id: string };
}

export interface NewStaff {
  name: string;
  email: string;
  password: string;
  pin: string;
  role: Role;
  permissions?: Partial<FlagValues>;
}

export interface StaffChanges {
  name?: string;
  email?: string;
  role?: Role;
}

/** The acting user's own PIN, or dashboard password. */
export interface ActorProof {
  pin?: string;
  sandi?: string;
}

type Target = Pick<Tables['users'], 'id' | 'role' | 'is_active'>;

export async function listStaff(includeInactive = false): Promise<StaffMember[]> {
  const rows = await query(
    `SELECT ${MEMBER_COLUMNS}, ${FLAG_COLUMNS} FROM users LEFT JOIN user_permissions AS p ON p.user_id = users.id
     WHERE users.is_active = 1 OR ? ORDER BY users.role, users.name`,
    [includeInactive ? 1 : 0],
  );
  return rows.map(toMember);
}

export async function getStaff(id: string): Promise<(StaffMember & { last_login_at: string | null }) | null> {
  const row = await getFirst(
    `SELECT ${MEMBER_COLUMNS}, ${FLAG_COLUMNS},
       (SELECT MAX(created_at) FROM audit_log WHERE action IN ('login_email', 'login_pin')
         AND +category = 'auth' AND +user_id = users.id) AS last_login_at
     FROM users LEFT JOIN user_permissions AS p ON p.user_id = users.id WHERE users.id = ?`,
    [id],
  );
  return row && { ...toMember(row), last_login_at: row.last_login_at as string | null };
}

export async function createStaff(staff: NewStaff, actorId: string): Promise<string> {
  const actor = await authorizeStaffAction(actorId, 'buat', {
    peranBaru: staff.role,
    hakDiberi: grantedPermissionKeys(staff.permissions),
  });
  await assertEmailFree(staff.email, null);
  assertPassword(staff.password);
  periksaBentukPin(staff.pin);
  const id = newId();
  if (isOwnerOrManager(staff.role)) await assertPinFree(staff.pin, id, actorId);
  const [passwordHash, pinHash] = await Promise.all([hashSecret(staff.password), hashSecret(staff.pin)]);
  const now = nowIso();
  const flags = maskGrantsToActor(permissionsForRole(staff.role, staff.permissions), actor);
  await runBatch([
    insertRow('users', {
      id,
      name: staff.name,
      email: staff.email.trim() || null,
      password_hash: passwordHash,
      pin_hash: pinHash,
      role: staff.role,
      is_active: 1,
      created_at: now,
    }),
    flagsStatement(id, flags),
  ]);
  await logStaff('staff_create', actorId, id, { name: staff.name, role: staff.role });
  return id;
}

/** The form saves a new password or PIN along, with `editStaff`. */
export async function updateStaff(id: string, changes: StaffChanges, actorId: string): Promise<void> {
  await editStaff(id, changes, actorId);
}

/** Details and secrets of an account in one: what refuses one of them refuses them all. */
export async function editStaff(
  id: string,
  { password, pin, ...details }: StaffChanges & { password?: string; pin?: string },
  actorId: string,
  proof: ActorProof = {},
): Promise<void> {
  const target = await muatSasaranStaf(id);
  const changes = [await detailChange(target, details, actorId)];
  if (password) changes.push(await passwordChange(target, password, actorId));
  if (pin) {
    await assertMayResetPin(target, actorId, proof);
    // Whoever becomes a superior with this change needs a PIN of his own already.
    if (isOwnerOrManager(details.role)) await assertPinFree(pin, id, actorId);
  }
  const statements = changes.flatMap((change) => change.statements);
  if (pin) {
    const bukti = { pelakuId: actorId, ...proof };
    await aturPinAkun({ sasaranId: id, pinBaru: pin, bukti, alongside: statements });
  } else await runBatch(statements);
  for (const { log } of changes) await log();
  if (pin) await logStaff('reset_pin', actorId, id);
}

export async function updatePermissions(
  id: string,
  changes: Partial<FlagValues>,
  actorId: string,
): Promise<void> {
  const target = await muatSasaranStaf(id);
  const given = Object.fromEntries(
    PERMISSION_FLAGS.filter((flag) => changes[flag] !== undefined).map((flag) => [
      flag,
      changes[flag] ? 1 : 0,
    ]),
  ) as Partial<FlagValues>;
  await authorizeStaffAction(actorId, 'ubah-hak', {
    sasaran: target,
    hakDiberi: grantedPermissionKeys(given),
  });
  if (Object.keys(given).length === 0) return;
  const before = await getFirst('SELECT * FROM user_permissions WHERE user_id = ?', [id]);
  // A new row names every flag: nine of the column defaults would grant what nobody gave.
  await runBatch([flagsStatement(id, before ? given : normalizePermissionRow(given))]);
  await logStaff('permission_update', actorId, id, { before: before ?? {}, after: given });
}

export async function resetPin(
  id: string,
  pin: string,
  actorId: string,
  proof: ActorProof = {},
): Promise<void> {
  await assertMayResetPin(await muatSasaranStaf(id), actorId, proof);
  await aturPinAkun({ sasaranId: id, pinBaru: pin, bukti: { pelakuId: actorId, ...proof } });
  await logStaff('reset_pin', actorId, id);
}

export async function resetPassword(id: string, password: string, actorId: string): Promise<void> {
  const { statements, log } = await passwordChange(await muatSasaranStaf(id), password, actorId);
  await runBatch(statements);
  await log();
}

export async function toggleStaff(id: string, actorId: string): Promise<void> {
  const target = await muatSasaranStaf(id);
  await authorizeStaffAction(actorId, 'ubah-status', { sasaran: target });
  const active = target.is_active ? 0 : 1;
  await runBatch([updateRow('users', id, { is_active: active })]);
  await logStaff(active ? 'staff_activate' : 'staff_deactivate', actorId, id);
}

/** The rights of a cashier beyond those that cashiers start with. */
export function hakKasirDiLuarStandar(flags: Partial<FlagValues> | null | undefined): (keyof FlagValues)[] {
  return PERMISSION_FLAGS.filter((flag) => flags?.[flag] === 1 && ROLE_DEFAULTS.cashier[flag] !== 1);
}

export async function rapikanHakKasir(id: string, actorId: string): Promise<(keyof FlagValues)[]> {
  const staff = await getStaff(id);
  if (staff?.role !== 'cashier') throw new Error('Hanya hak kasir yang bisa dirapikan di sini.');
  const extra = hakKasirDiLuarStandar(staff.permissions);
  if (extra.length === 0) return [];
  await updatePermissions(id, Object.fromEntries(extra.map((flag) => [flag, 0])), actorId);
  return extra;
}

/** Nobody but an owner can hand on more than he holds himself. */
export function maskGrantsToActor(flags: FlagValues, actor: StaffActor): FlagValues {
  if (actor.role === 'owner' && actor.is_active === 1) return flags;
  const own = grantedPermissionKeys(actor.permissions);
  return Object.fromEntries(
    PERMISSION_FLAGS.map((flag) => [
      flag,
      flags[flag] === 1 && flag !== 'can_manage_staff' && own.includes(flag) ? 1 : 0,
    ]),
  ) as FlagValues;
}

export async function authorizeStaffAction(
  actorId: string,
  aksi: StaffAction,
  request: Omit<StaffActionRequest, 'pelaku' | 'aksi'> = {},
): Promise<StaffActor> {
  const actor = await muatPelakuStaf(actorId);
  const refusal = checkStaffAction({ ...request, pelaku: actor, aksi });
  if (refusal) {
    void logStaff('staff_denied', actorId, request.sasaran?.id, { aksi, alasan: refusal });
    throw new Error(refusal);
  }
  if (
    request.sasaran &&
    AKSI_DIKELOLA_PUSAT.includes(aksi) &&
    (await akunDikelolaPusat(request.sasaran.id))
  ) {
    throw new Error(PESAN_STAF_DARI_DASHBOARD);
  }
  const newManager = (aksi === 'buat' || aksi === 'ubah-peran') && request.peranBaru === 'manager';
  if (newManager && (await readServerConnection()).tersambung) throw new Error(PESAN_MANAJER_DARI_DASHBOARD);
  return actor!;
}

/** A change that nothing refuses any more, and what the audit log then tells of it. */
interface CheckedStaffChange {
  statements: BatchStatement[];
  log: () => Promise<void>;
}

async function detailChange(
  target: Target,
  { name, email: typedEmail, role }: StaffChanges,
  actorId: string,
): Promise<CheckedStaffChange> {
  const { id } = target;
  const actor = await authorizeStaffAction(actorId, 'ubah-info', { sasaran: target });
  const newRole = role !== undefined && role !== target.role ? role : undefined;
  if (newRole) {
    const held = grantedPermissionKeys((await muatPelakuStaf(id))?.permissions);
    await authorizeStaffAction(actorId, 'ubah-peran', {
      sasaran: target,
      peranBaru: newRole,
      hakSasaran: held,
    });
  }
  if (typedEmail) await assertEmailFree(typedEmail, id);
  const email = typedEmail === undefined ? undefined : typedEmail.trim() || null;
  const changes = { name, email, role };
  if (!hasChanges(changes)) return { statements: [], log: async () => undefined };
  return {
    statements: [
      updateRow('users', id, changes),
      ...(newRole ? [flagsStatement(id, maskGrantsToActor(permissionsForRole(newRole), actor))] : []),
    ],
    log: () => logStaff('staff_update', actorId, id, changes),
  };
}

async function passwordChange(
  target: Target,
  password: string,
  actorId: string,
): Promise<CheckedStaffChange> {
  const { id } = target;
  await authorizeStaffAction(actorId, 'reset-sandi', { sasaran: target });
  assertPassword(password);
  // What the server keeps for its accounts is changed there, not sent from here.
  const update = (await akunDikelolaPusat(id)) ? updateQuietly : updateRow;
  const changes = { password_hash: await hashSecret(password), updated_at: nowIso() };
  return {
    statements: [update('users', id, changes)],
    log: () => logStaff('reset_password', actorId, id),
  };
}

async function assertMayResetPin(target: Target, actorId: string, proof: ActorProof): Promise<void> {
  await authorizeStaffAction(actorId, 'reset-pin', { sasaran: target });
  if ((await akunDikelolaPusat(target.id)) && !proof.pin && !proof.sandi) {
    throw new Error('Ketik PIN atau sandi dashboard Anda untuk mengatur PIN staf ini.');
  }
}

async function muatSasaranStaf(id: string): Promise<Target> {
  const target = await getFirst<Target>('SELECT id, role, is_active FROM users WHERE id = ?', [id]);
  if (!target) throw new Error('Staf tidak ditemukan.');
  return target;
}

/** Compared as sign-in does: of two spellings of one address only one could ever sign in. */
async function assertEmailFree(email: string, ownId: string | null): Promise<void> {
  const key = email.trim().toLowerCase();
  if (!key) return;
  const other = await getFirst('SELECT 1 FROM users WHERE LOWER(TRIM(email)) = ? AND id IS NOT ?', [
    key,
    ownId,
  ]);
  if (other) throw new Error('Email sudah digunakan oleh akun lain.');
}

/** Blanks alone would be stored as an empty password. The form asks for the full length. */
function assertPassword(password: string): void {
  if (!password.trim()) throw new Error(`Password minimal ${NEW_PASSWORD_MIN_LENGTH} karakter.`);
}

function toMember(row: Record<string, unknown>): StaffMember {
  const { permissions: _, ...member } = Object.fromEntries(
    Object.entries(row).filter(([key]) => !key.startsWith('can_') && key !== 'last_login_at'),
  ) as unknown as StaffMember;
  return { ...member, dikenal_pusat: row.dikenal_pusat ? 1 : 0, permissions: normalizePermissionRow(row) };
}

/** Flags that aren't given stay as they are stored. */
function flagsStatement(userId: string, flags: Partial<FlagValues>): BatchStatement {
  const given = PERMISSION_FLAGS.filter((flag) => flags[flag] !== undefined);
  const row = Object.fromEntries(given.map((flag) => [flag, flags[flag] ? 1 : 0]));
  return upsertRow('user_permissions', { user_id: userId, ...row }, 'user_id');
}

function logStaff(
  action: string,
  actorId: string,
  targetId: string | undefined,
  detail?: Record<string, unknown>,
): Promise<void> {
  return logAction({ category: 'setting', action, userId: actorId, targetId, targetType: 'user', detail });
}
