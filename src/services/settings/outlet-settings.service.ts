import { logAction } from '@/db/audit';
import { getFirst, runBatch, type BatchStatement, type SqlValue } from '@/db/database';
import { muatPelakuStaf } from '@/db/pelaku-staf';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { isActiveOwner } from '@/lib/hak-akses';
import { nowIso } from '@/lib/time';
import { readServerConnection } from '@/db/server-connection';
import type { Actor } from './app-settings.service';

/** Outlet columns that the dashboard owns while the tablet is linked; a local change waits to be sent. */
export const MANAGED_OUTLET_COLUMNS = [
  'name',
  'address',
  'phone',
  'tax_type',
  'tax_rate',
  'service_charge_rate',
  'price_mode',
  'rounding_mode',
  'rounding_to',
  'payment_cash',
  'payment_qris',
  'payment_edc',
  'payment_transfer',
  'payment_credit',
  'fitur_barcode',
  'cetak_label',
  'qris_merchant_name',
  'qris_mode',
  'qris_nmid',
  'qris_merchant_city',
  'transfer_bank_name',
  'transfer_account_number',
  'transfer_account_name',
  'receipt_template',
  'receipt_business_name',
  'receipt_tagline',
  'receipt_instagram',
  'receipt_website',
  'receipt_npwp',
  'receipt_title',
  'receipt_footer',
  'receipt_logo_enabled',
  'receipt_show_service',
  'receipt_show_tax',
  'receipt_show_rounding',
  'receipt_show_cashier',
  'receipt_show_table',
  'receipt_show_order_number',
] as const satisfies readonly (keyof Tables['outlets'])[];

/** Besides those, three files that exist on this device only. */
export const EDITABLE_OUTLET_COLUMNS = [
  ...MANAGED_OUTLET_COLUMNS,
  'qris_image_path',
  'receipt_logo_path',
  'receipt_logo_bitmap_path',
] as const satisfies readonly (keyof Tables['outlets'])[];

export type ManagedOutletColumn = (typeof MANAGED_OUTLET_COLUMNS)[number];
export type OutletChanges = Partial<Pick<Tables['outlets'], (typeof EDITABLE_OUTLET_COLUMNS)[number]>>;

export const PESAN_OUTLET_DARI_DASHBOARD =
  'Tablet ini tersambung ke pusat. Pengaturan outlet diubah dari dashboard di menu Pengaturan. Yang tampil di sini adalah nilai dari pusat.';
export const PESAN_SAKELAR_DARI_DASHBOARD =
  'Tablet ini tersambung ke pusat. Ubah pengaturan ini dari dashboard di menu Pengaturan.';

/**
 * The one writer of an outlet's rules. Values equal to the loaded row are left alone, so that what a
 * sync brought while the screen was open isn't written back. Returns the columns now waiting to be sent.
 */
export async function updateOutletSettings(
  outletId: string,
  changes: OutletChanges,
  loaded?: Tables['outlets'],
): Promise<ManagedOutletColumn[]> {
  const entries = (Object.entries(changes) as [keyof OutletChanges, SqlValue | undefined][])
    .filter(([column, value]) => !loaded || !settingValuesEqual(value, loaded[column]))
    .map(([column, value]) => [column, value ?? null] as const);
  const foreign = entries.find(([column]) => !EDITABLE_OUTLET_COLUMNS.includes(column));
  if (foreign) throw new Error(`Kolom ${foreign[0]} bukan pengaturan outlet.`);
  if (entries.length === 0) return [];

  const stored = await readOutletConfig(outletId);
  if (!stored) throw new Error('Outlet tidak ditemukan.');
  const managed = entries
    .filter(([column, value]) => isManaged(column) && !settingValuesEqual(value, stored[column]))
    .map(([column]) => column as ManagedOutletColumn)
    .sort();
  const ownedElsewhere = managed.length > 0 || entries.some(([column]) => column === 'qris_image_path');
  if (ownedElsewhere && (await readServerConnection()).tersambung)
    throw new Error(PESAN_OUTLET_DARI_DASHBOARD);

  await runBatch([
    updateRow('outlets', outletId, { ...Object.fromEntries(entries), updated_at: nowIso() }),
    ...pendingStatements(stored, managed),
  ]);
  return managed;
}

/** Saves the outlet's form; the audit log remembers who did. */
export async function saveOutletInfo(
  outletId: string,
  changes: OutletChanges,
  loaded: Tables['outlets'],
  user: Actor,
): Promise<void> {
  await updateOutletSettings(outletId, changes, loaded);
  // TODO(sync): ask for a run, so that the other tablets learn of it
  await logAction({
    category: 'setting',
    action: 'outlet_info_update',
    userId: user.id,
    userName: user.name,
    targetType: 'outlet',
    targetId: outletId,
  });
}

export function readOutletConfig(outletId: string): Promise<Tables['outlets'] | null> {
  return getFirst<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [outletId]);
}

export type DrawerSwitch = 'laci_buka_otomatis' | 'laci_manual_wajib_pin';

export const DRAWER_SWITCH_AUDIT_ACTIONS: Record<DrawerSwitch, string> = {
  laci_buka_otomatis: 'outlet_laci_buka_otomatis',
  laci_manual_wajib_pin: 'outlet_laci_manual_wajib_pin',
};

type SwitchColumn =
  | 'kasir_kelola_reservasi'
  | 'batal_wajib_atasan'
  | 'waris_wajib_atasan'
  | 'hitung_buta'
  | 'riwayat_per_shift'
  | DrawerSwitch;

type SwitchOperation = (outletId: string, on: boolean, userId: string) => Promise<void>;

export const setCashierReservationSwitch: SwitchOperation = (outletId, on, userId) =>
  setSwitch(outletId, 'kasir_kelola_reservasi', on, userId, {
    refusal: 'Hanya owner yang bisa mengubah izin reservasi kasir.',
    action: 'outlet_reservasi_kasir',
    detail: { nyala: on },
  });

export const setCancelApprovalSwitch: SwitchOperation = (outletId, on, userId) =>
  setSwitch(outletId, 'batal_wajib_atasan', on, userId, {
    refusal: 'Hanya owner yang bisa mengubah aturan pembatalan.',
    action: 'outlet_batal_wajib_atasan',
    detail: { nyala: on },
  });

export const setInheritApprovalSwitch: SwitchOperation = (outletId, on, userId) =>
  setSwitch(outletId, 'waris_wajib_atasan', on, userId, {
    refusal: 'Hanya owner yang bisa mengubah aturan mewariskan pesanan.',
    action: 'outlet_waris_wajib_atasan',
    detail: { nyala: on },
  });

export const setBlindCountSwitch: SwitchOperation = (outletId, on, userId) =>
  setSwitch(outletId, 'hitung_buta', on, userId, {
    refusal: 'Hanya owner yang bisa mengubah aturan angka kas kasir.',
    action: 'outlet_angka_kas_kasir',
    detail: { nyala: on },
  });

export const setHistoryPerShiftSwitch: SwitchOperation = (outletId, on, userId) =>
  setSwitch(outletId, 'riwayat_per_shift', on, userId, {
    refusal: 'Hanya owner yang bisa mengubah aturan riwayat kasir.',
    action: 'outlet_riwayat_per_shift',
    detail: { aktif: on },
  });

export async function setDrawerSwitch(
  outletId: string,
  column: DrawerSwitch,
  on: boolean,
  userId: string,
): Promise<void> {
  if (!Object.hasOwn(DRAWER_SWITCH_AUDIT_ACTIONS, column)) throw new Error('Sakelar laci tidak dikenal.');
  await setSwitch(outletId, column, on, userId, {
    refusal: 'Hanya owner yang bisa mengubah aturan laci uang.',
    action: DRAWER_SWITCH_AUDIT_ACTIONS[column],
    detail: { sesudah: on ? 'aktif' : 'tidak aktif' },
  });
}

/** Missing, null and empty text are the same; a number equals its text. */
export function settingValuesEqual(a: unknown, b: unknown): boolean {
  const [left, right] = [a, b].map((value) => (typeof value === 'boolean' ? Number(value) : (value ?? '')));
  if (left === '' || right === '') return left === right;
  if (typeof left === 'number' || typeof right === 'number') return Number(left) === Number(right);
  return left === right;
}

export function splitCommaList(text: unknown): string[] {
  if (typeof text !== 'string') return [];
  return text
    .split(',')
    .map((item) => item.trim())
    .filter((item) => item !== '');
}

/** Evaluated when the batch runs: a sync may have cleared some names since the row was read. */
export function appendPendingColumnSql(column: ManagedOutletColumn): string {
  return `CASE
    WHEN COALESCE(kolom_tertunda, '') = '' THEN '${column}'
    WHEN ',' || REPLACE(kolom_tertunda, ' ', '') || ',' LIKE '%,${column.replaceAll('_', '\\_')},%' ESCAPE '\\' THEN kolom_tertunda
    ELSE kolom_tertunda || ',${column}' END`;
}

export function parseJsonObject(text: string | null | undefined): Record<string, unknown> {
  try {
    const parsed: unknown = JSON.parse(text ?? '');
    return parsed && typeof parsed === 'object' && !Array.isArray(parsed) ? { ...parsed } : {};
  } catch {
    return {};
  }
}

/** Remembers each column as waiting, with the value it had before its first unsent change. */
function pendingStatements(stored: Tables['outlets'], managed: ManagedOutletColumn[]): BatchStatement[] {
  const alreadyPending = splitCommaList(stored.kolom_tertunda);
  const newlyPending = managed.filter((column) => !alreadyPending.includes(column));
  const statements: BatchStatement[] = managed.map((column) => ({
    statement: `UPDATE outlets SET kolom_tertunda = ${appendPendingColumnSql(column)} WHERE id = ?`,
    values: [stored.id],
  }));
  if (newlyPending.length > 0) {
    const base = parseJsonObject(stored.kolom_dasar);
    for (const column of newlyPending) base[column] = stored[column] ?? null;
    statements.push(updateRow('outlets', stored.id, { kolom_dasar: JSON.stringify(base) }));
  }
  return statements;
}

async function setSwitch(
  outletId: string,
  column: SwitchColumn,
  on: boolean,
  userId: string,
  { refusal, action, detail }: { refusal: string; action: string; detail: Record<string, unknown> },
): Promise<void> {
  if (!isActiveOwner(await muatPelakuStaf(userId))) throw new Error(refusal);
  if ((await readServerConnection()).tersambung) throw new Error(PESAN_SAKELAR_DARI_DASHBOARD);
  await runBatch([updateRow('outlets', outletId, { [column]: on ? 1 : 0, updated_at: nowIso() })]);
  await logAction({ category: 'setting', action, userId, targetType: 'outlet', targetId: outletId, detail });
}

function isManaged(column: string): column is ManagedOutletColumn {
  return (MANAGED_OUTLET_COLUMNS as readonly string[]).includes(column);
}
