import { runBatch } from '@/db/database';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { recordOf } from '@/lib/parse-object';
import { wajibAlamatServerDiizinkan } from '@/lib/web/alamat-server';
import { APP_VERSION } from '@/lib/web/app-version';
import { newId } from '@/lib/uuid';
import { preferences } from '@/platform/preferences';
import { askServer } from '@/services/central/ask-server';
import { PESAN_TABLET_TERIKAT_OUTLET, readOutletOfData } from '@/services/central/bound-outlet';
import {
  assertSameDeviceBusiness,
  deviceBusinessStatements,
  tenantIdFromToken,
} from '@/services/central/device-business';
import { KODE_PERANGKAT_TUNGGAL } from '@/lib/order/order-number';
import { seedCounterStatement } from '@/services/central/reset-counter';

export type DeviceKind = 'kasir' | 'dapur' | 'bar';

export interface DeviceStatus {
  deviceCode: string;
  deviceId: string | null;
  terdaftar: boolean;
  syncAktif: boolean;
}

export interface DeviceRegistrationRequest {
  serverUrl: string;
  /** Of an owner or manager who has signed in at the server. */
  authToken: string;
  outletId: string;
  namaPerangkat: string;
  jenis?: DeviceKind;
  namaUsaha?: string;
}

export interface DeviceRegistrationResult {
  deviceCode: string;
  /** The server knew this installation already. */
  sudahAda: boolean;
  /** The outlet that the server has given the tablet to: link to this one, not to the one asked for. */
  outletId: string;
}

const REGISTRATION_MS = 20_000;
const FINGERPRINT_KEY = 'sidik_pemasangan';

export async function getStatusPerangkat(): Promise<DeviceStatus> {
  const stored = await readSettings(['device_code', 'device_id', 'sync_server_ready']);
  return {
    deviceCode: stored.device_code || KODE_PERANGKAT_TUNGGAL,
    deviceId: stored.device_id || null,
    terdaftar: Boolean(stored.device_id),
    syncAktif: stored.sync_server_ready === '1',
  };
}

/** Whether people still have to register this tablet. */
export function keteranganPendaftaran(
  mode: string,
  isRegistered: boolean,
): 'terdaftar' | 'wajib' | 'tidak-perlu' {
  if (isRegistered) return 'terdaftar';
  return mode === 'online' ? 'wajib' : 'tidak-perlu';
}

/** Screens find it among the settings in the app's store. */
export async function jenisPerangkat(): Promise<DeviceKind | ''> {
  return ((await readSetting('device_kind')) ?? '') as DeviceKind | '';
}

/** Enrols this installation for one outlet of the business. The tablet still has to be linked to it. */
export async function daftarkanPerangkat({
  serverUrl,
  authToken,
  outletId,
  namaPerangkat,
  jenis = 'kasir',
  namaUsaha = '',
}: DeviceRegistrationRequest): Promise<DeviceRegistrationResult> {
  const base = wajibAlamatServerDiizinkan(serverUrl);
  const businessId = tenantIdFromToken(authToken);
  await assertSameDeviceBusiness(businessId);
  const bound = await readOutletOfData();
  if (bound && bound !== outletId) throw new Error(PESAN_TABLET_TERIKAT_OUTLET);

  const answer = await askServer({
    path: '/api/v1/mobile/devices/register',
    method: 'POST',
    body: {
      install_fingerprint: await installFingerprint(),
      device_name: namaPerangkat.trim(),
      outlet_id: outletId,
      kind: jenis,
      app_version: APP_VERSION.nama,
      app_version_code: APP_VERSION.kode,
    },
    as: { base, token: authToken },
    limitMs: REGISTRATION_MS,
  });
  if (answer.kind === 'unreachable') throw answer.error;
  const device = answer.kind === 'done' ? readIdentity(answer.data) : null;
  if (!device) {
    const reason = answer.kind === 'refused' ? answer.message : recordOf(answer.reply).error;
    throw new Error(
      typeof reason === 'string' && reason ? reason : `Pendaftaran gagal (HTTP ${answer.status}).`,
    );
  }
  if (bound && bound !== device.outletId) throw new Error(PESAN_TABLET_TERIKAT_OUTLET);
  const givenBy = tenantIdFromToken(device.token);
  if (givenBy) await assertSameDeviceBusiness(givenBy);

  await runBatch([
    settingUpsertStatement('device_id', device.id),
    settingUpsertStatement('device_kind', jenis),
    // The settings of a new tablet never go to the server: the server's own win.
    settingUpsertStatement('aturan_awal_terkirim', device.id),
    settingUpsertStatement('device_code', device.code),
    settingUpsertStatement('device_token', device.token),
    ...deviceBusinessStatements(givenBy ?? businessId ?? '', namaUsaha),
    ...seedCounterStatement(device.outletId, device.resetCounter),
  ]);
  return { deviceCode: device.code, sudahAda: device.isKnown, outletId: device.outletId };
}

interface DeviceIdentity {
  id: string;
  code: string;
  token: string;
  outletId: string;
  resetCounter: number;
  isKnown: boolean;
}

/** null when the server has sent no identity that the tablet could work with. */
function readIdentity(data: unknown): DeviceIdentity | null {
  const { device_id, device_code, device_token, outlet_id, kosong_ke, existing } = recordOf(data);
  const texts = [device_id, device_code, device_token, outlet_id];
  if (!texts.every((text): text is string => typeof text === 'string' && text !== '')) return null;
  const [id, code, token, outletId] = texts as [string, string, string, string];
  return {
    id,
    code,
    token,
    outletId,
    resetCounter: typeof kosong_ke === 'number' ? kosong_ke : 0,
    isKnown: existing === true,
  };
}

/** Names this installation of the app for as long as it is there, so that the server knows it again. */
async function installFingerprint(): Promise<string> {
  const known = await preferences.get(FINGERPRINT_KEY).catch(() => null);
  if (known) return known;
  const fingerprint = newId();
  await preferences.set(FINGERPRINT_KEY, fingerprint).catch(() => undefined);
  return fingerprint;
}
