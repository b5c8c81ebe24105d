import { findOtherDeviceBusiness } from '@/services/central/device-business';
import { runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readServerConnection } from '@/services/central/server-connection';
import { updateQuietly } from '@/db/statements';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { hashSecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { checkServerCredentials } from './masuk-server.service';

export type DashboardPasswordResult = 'bukan-akun-pusat' | 'tak-terjangkau' | 'salah' | 'ditolak' | 'cocok';

/** Lets a superior in with the current password of the dashboard, which then works offline too. */
export async function verifyDashboardPassword(
  user: Tables['users'],
  email: string,
  password: string,
): Promise<DashboardPasswordResult> {
  if (!isOwnerOrManager(user.role) || user.dikenal_pusat !== 1) return 'bukan-akun-pusat';
  const { tersambung, serverUrl } = await readServerConnection();
  if (!tersambung) return 'bukan-akun-pusat';
  const check = await checkServerCredentials(serverUrl, email, password);
  if (check.hasil !== 'cocok') return check.hasil;
  if (check.penggunaId !== user.id || (await findOtherDeviceBusiness(check.tenantId))) return 'salah';
  const changes = { password_hash: await hashSecret(password), credentials_updated_at: nowIso() };
  // The server's own password, kept for the days without a network.
  await runBatch([updateQuietly('users', user.id, changes)]);
  return 'cocok';
}
