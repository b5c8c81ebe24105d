import { rapikanAlamatServerTersimpan } from '@/services/central/server-address';
import { initDatabase, runBatch } from '@/db/database';
import { rememberDeviceBusinessAtStart } from '@/services/central/device-business';
import { ensureSampleData, rehashSamplePins } from '@/db/sample-data';
import { deleteSettingStatement, readSettings, settingUpsertStatement } from '@/db/settings';
import { repairQuarantinedOrderTotals } from '@/services/order/bill/totals-repair';
import { quietMoment } from '@/lib/quiet-moment';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { loadOffers } from '@/stores/offers.store';

/** Says whether the switch to online mode of an older, already registered tablet is still to come. */
export const ONLINE_SWITCH_MARKER = 'migrasi_mode_terdaftar_1934';

/** Everything that must have happened before the first screen, in an order that each step relies on. */
export async function startApp(): Promise<void> {
  await initDatabase();
  await rememberDeviceBusinessAtStart().catch(() => undefined);
  await ensureSampleData();
  await rehashSamplePins();
  await rapikanAlamatServerTersimpan();
  await repairQuarantinedOrderTotals().catch(() => undefined);
  await noteDeferredOnlineSwitch();
  await deleteLegacyAuthToken();
  await useAppStore.getState().hydrateFromDb();
  await loadOffers();
  await useAuthStore.getState().restoreSession();
  void retryStockPostings();
  void tidyBackups().catch((error: unknown) => console.warn('[backup] amankan berkas lama:', error));
}

/** Reads the old token, so it runs before that is deleted. */
async function noteDeferredOnlineSwitch(): Promise<void> {
  const stored = await readSettings([ONLINE_SWITCH_MARKER, 'auth_token', 'sync_server_ready']);
  if (stored[ONLINE_SWITCH_MARKER] !== undefined) return;
  const pending = Boolean(stored.auth_token) && stored.sync_server_ready === '1';
  await runBatch([settingUpsertStatement(ONLINE_SWITCH_MARKER, pending ? 'tunda' : '1')]);
}

/** Older versions kept a login of the central server; now none is ever stored. */
function deleteLegacyAuthToken(): Promise<void> {
  return runBatch([deleteSettingStatement('auth_token')]);
}

/** Also while nobody is signed in: until then, some backups may open with an earlier password only. */
async function tidyBackups(): Promise<void> {
  // Its files would hold up those of the first screen.
  await quietMoment();
  const { removeDocumentCopies } = await import('@/services/device/backup-folder');
  await removeDocumentCopies().catch(() => undefined);
  const { finishRewrites } = await import('@/services/device/backup-keys');
  await finishRewrites(useAppStore.getState().outlet?.id ?? '');
}

async function retryStockPostings(): Promise<void> {
  const user = useAuthStore.getState().currentUser;
  if (!user) return;
  try {
    const { retryPendingPostings } = await import('@/services/stock/postings');
    await retryPendingPostings(user.id);
  } catch (error) {
    console.warn('[stok] posting tertunda belum selesai', error);
  }
}
