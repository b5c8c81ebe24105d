import { parseObject } from '@/lib/parse-object';
import { runBatch, type BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';

export interface DeviceBusiness {
  tenantId: string;
  nama: string;
  sumber: 'catatan' | 'token';
}

const RECORD_KEY = 'usaha_perangkat';

/** An account of another business wants to take over a tablet that still belongs to one. */
export class GalatPindahUsaha extends Error {
  override readonly name = 'GalatPindahUsaha';
  constructor(readonly lama: DeviceBusiness) {
    super(deviceBusinessMismatchMessage(lama));
  }
}

/** Which business this tablet belongs to, null when it was never connected to one. */
export async function readDeviceBusiness(): Promise<DeviceBusiness | null> {
  const record = parseRecord(await readSetting(RECORD_KEY));
  if (record) return { ...record, sumber: 'catatan' };
  const tenantId = tenantIdFromToken(await readSetting('device_token'));
  return tenantId ? { tenantId, nama: '', sumber: 'token' } : null;
}

/** The business that a device token or an access token belongs to. */
export function tenantIdFromToken(token: string | null | undefined): string | null {
  return normalizeUuid(claimsOf(token).tid);
}

/** The outlet for which the tablet was registered. */
export function outletOfDeviceToken(token: string | null | undefined): string | null {
  return normalizeUuid(claimsOf(token).oid);
}

export async function recordDeviceBusiness(businessId: string, name: string): Promise<void> {
  await runBatch(deviceBusinessStatements(businessId, name));
}

/** Binds the tablet within the caller's batch; nothing for what is no business's id. */
export function deviceBusinessStatements(businessId: string, name: string): BatchStatement[] {
  const id = normalizeUuid(businessId);
  return id ? [settingUpsertStatement(RECORD_KEY, JSON.stringify({ id, nama: name.trim() }))] : [];
}

/** Keeps the binding of a tablet that knows it only from its token, before that token may go. */
export async function rememberDeviceBusinessAtStart(): Promise<void> {
  const business = await readDeviceBusiness();
  if (business?.sumber === 'token') await recordDeviceBusiness(business.tenantId, business.nama);
}

/** The tablet's own business, when the given one is another. A missing id counts as another. */
export async function findOtherDeviceBusiness(
  businessId: string | null | undefined,
): Promise<DeviceBusiness | null> {
  const business = await readDeviceBusiness();
  return business && business.tenantId !== normalizeUuid(businessId) ? business : null;
}

export async function assertSameDeviceBusiness(businessId: string | null | undefined): Promise<void> {
  const other = await findOtherDeviceBusiness(businessId);
  if (other) throw new GalatPindahUsaha(other);
}

export function deviceBusinessMismatchMessage({ nama }: DeviceBusiness): string {
  const business = nama ? `usaha ${nama}` : 'usaha lain';
  return `Tablet ini masih terikat ke ${business}. Akun yang dipakai milik usaha yang berbeda. Untuk memakai tablet ini di usaha lain, lakukan Reset Penuh Tablet di bagian bawah menu Koneksi Sync. Data usaha lama yang belum terkirim wajib dikirim dulu atau ikut dicadangkan saat reset.`;
}

function parseRecord(text: string | null): Pick<DeviceBusiness, 'tenantId' | 'nama'> | null {
  const record = parseObject(text);
  const tenantId = normalizeUuid(record?.id);
  return tenantId ? { tenantId, nama: typeof record?.nama === 'string' ? record.nama : '' } : null;
}

function claimsOf(token: string | null | undefined): { tid?: unknown; oid?: unknown } {
  const parts = (token ?? '').split('.');
  if (parts.length !== 3) return {};
  try {
    const base64 = parts[1]!.replaceAll('-', '+').replaceAll('_', '/');
    return JSON.parse(atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))) ?? {};
  } catch {
    return {};
  }
}

function normalizeUuid(value: unknown): string | null {
  const isUuid = typeof value === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value);
  return isUuid ? value.toLowerCase() : null;
}
