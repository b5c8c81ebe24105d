import { picuSinkronSegera } from '@/lib/sync-request';
import { logAction } from '@/db/audit';
import { readOutlet } from '@/db/current-outlet';
import { runBatch, type BatchStatement, type SqlValue } from '@/db/database';
import { requireRight } from '@/services/accounts/rights/person';
import type { Tables } from '@/db/rows';
import { SAMPLE_RECEIPT_NAME } from '@/db/sample-data';
import { updateQuietly } from '@/db/statements';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { parseObject } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { readServerConnection } from '@/services/central/server-connection';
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

  const stored = await readOutlet(outletId);
  if (!stored) throw new Error('Outlet tidak ditemukan.');
  const managed = entries
    .filter(([column, value]) => isManaged(column) && !settingValuesEqual(value, stored[column]))
    .map(([column]) => column as ManagedOutletColumn)
    .sort();
  const ownedElsewhere = managed.length > 0 || entries.some(([column]) => column === 'qris_image_path');
  if (ownedElsewhere && (await readServerConnection()).tersambung)
    throw new Error(PESAN_OUTLET_DARI_DASHBOARD);

  // The example heads no receipts of an outlet with a name of its own. The server never had it.
  const isNamed = managed.includes('name') && stored.receipt_business_name === SAMPLE_RECEIPT_NAME;
  await runBatch([
    // Sent column by column, as noted in `kolom_tertunda`.
    updateQuietly('outlets', outletId, {
      ...(isNamed && { receipt_business_name: null }),
      ...Object.fromEntries(entries),
      updated_at: nowIso(),
    }),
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
  picuSinkronSegera();
  await logAction({
    category: 'setting',
    action: 'outlet_info_update',
    userId: user.id,
    userName: user.name,
    targetType: 'outlet',
    targetId: outletId,
  });
}

/** What only the owner decides about the staff, each with its words in the refusal and in the audit log. */
const SWITCHES = {
  kasir_kelola_reservasi: { rule: 'izin reservasi kasir', action: 'outlet_reservasi_kasir', detail: lit },
  batal_wajib_atasan: { rule: 'aturan pembatalan', action: 'outlet_batal_wajib_atasan', detail: lit },
  waris_wajib_atasan: {
    rule: 'aturan mewariskan pesanan',
    action: 'outlet_waris_wajib_atasan',
    detail: lit,
  },
  hitung_buta: { rule: 'aturan angka kas kasir', action: 'outlet_angka_kas_kasir', detail: lit },
  riwayat_per_shift: {
    rule: 'aturan riwayat kasir',
    action: 'outlet_riwayat_per_shift',
    detail: (on: boolean) => ({ aktif: on }),
  },
  laci_buka_otomatis: { rule: 'aturan laci uang', action: 'outlet_laci_buka_otomatis', detail: inWords },
  laci_manual_wajib_pin: {
    rule: 'aturan laci uang',
    action: 'outlet_laci_manual_wajib_pin',
    detail: inWords,
  },
} as const;

export type OutletSwitch = keyof typeof SWITCHES;

export async function setOutletSwitch(
  outletId: string,
  column: OutletSwitch,
  on: boolean,
  userId: string,
): Promise<void> {
  const { rule, action, detail } = SWITCHES[column];
  await requireRight(userId, isActiveOwner, `Hanya owner yang bisa mengubah ${rule}.`);
  if ((await readServerConnection()).tersambung) throw new Error(PESAN_SAKELAR_DARI_DASHBOARD);
  // Nobody waits for it: a connected tablet was refused above.
  await runBatch([updateQuietly('outlets', outletId, { [column]: on ? 1 : 0, updated_at: nowIso() })]);
  await logAction({
    category: 'setting',
    action,
    userId,
    targetType: 'outlet',
    targetId: outletId,
    detail: detail(on),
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

/** Remembers each column as waiting, with the value it had before its first unsent change. */
function pendingStatements(stored: Tables['outlets'], managed: ManagedOutletColumn[]): BatchStatement[] {
  const alreadyPending = splitCommaList(stored.kolom_tertunda);
  const newlyPending = managed.filter((column) => !alreadyPending.includes(column));
  const statements: BatchStatement[] = managed.map((column) => ({
    statement: `UPDATE outlets SET kolom_tertunda = ${appendPendingColumnSql(column)} WHERE id = ?`,
    values: [stored.id],
  }));
  if (newlyPending.length > 0) {
    const base = parseObject(stored.kolom_dasar) ?? {};
    for (const column of newlyPending) base[column] = stored[column] ?? null;
    // The note itself is the tablet's own.
    statements.push(updateQuietly('outlets', stored.id, { kolom_dasar: JSON.stringify(base) }));
  }
  return statements;
}

function lit(on: boolean) {
  return { nyala: on };
}

function inWords(on: boolean) {
  return { sesudah: on ? 'aktif' : 'tidak aktif' };
}

function isManaged(column: string): column is ManagedOutletColumn {
  return (MANAGED_OUTLET_COLUMNS as readonly string[]).includes(column);
}
