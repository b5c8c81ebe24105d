import { CLOCK_LEAD_KEY } from '@/lib/server-clock';

const KEYS = new Set([
  'aturan_awal_terkirim',
  'usaha_perangkat',
  'sync_server_ready',
  'mode',
  'auth_token',
  'calon_pemilik_pusat',
  'cadangan_otomatis',
  'cadangan_otomatis_terputus',
  'pin_migration_v6',
  CLOCK_LEAD_KEY,
  // Coupons are in no backup: without the server's word, a restored tablet would give their numbers again.
  'arena_konfigurasi',
  'arena_bukti_tercetak',
]);
const PREFIXES = ['device_', 'rem_percobaan:', 'cadangan_lama_', 'kabar:', 'tersedia:'];

/** Belongs to this tablet and not to the business: no backup holds it, and no restore touches it. */
export function isDeviceLocalSetting(key: string): boolean {
  return KEYS.has(key) || PREFIXES.some((prefix) => key.startsWith(prefix));
}
