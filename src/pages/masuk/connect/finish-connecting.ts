import type { NavigateFunction } from 'react-router';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { nonaktifkanAkunBawaanLewatKode } from '@/services/accounts/akun-bawaan.service';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { sesiKini, useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { routeAfterSignIn } from '@/stores/pintu-masuk';
import { syncNow } from '@/sync/sync.service';

const PULLING = 'Menarik menu dan data usaha';
const UNFINISHED = 'Sebagian data belum tertarik. Tablet melanjutkannya sendiri di latar.';
const PULL_MS = 300_000;

/** The first pull, and in with the owner's new PIN. Whatever fails here is made up for by itself later. */
export async function finishConnecting(
  ownerId: string,
  pin: string | undefined,
  { onProgress, navigate }: { onProgress: (text: string) => void; navigate: NavigateFunction },
): Promise<void> {
  onProgress(PULLING);
  if (!(await pullAll(onProgress))) onProgress(UNFINISHED);
  await rapikanAkunBawaan(sesiKini).catch(() => undefined);
  await nonaktifkanAkunBawaanLewatKode().catch(() => undefined);
  await useAppStore.getState().hydrateFromDb();
  await leaveSamplePrices().catch(() => undefined);
  const isSignedIn = pin !== undefined && (await useAuthStore.getState().loginPin(ownerId, pin)).ok;
  void navigate(isSignedIn ? routeAfterSignIn('pin') : '/login', { replace: true });
}

async function pullAll(onProgress: (text: string) => void): Promise<boolean> {
  const { success, dilewati } = await syncNow(true, (_step, label) => onProgress(label));
  // That run began before the tablet was linked, so the owner's account may not come with it.
  if (dilewati === 'sedang-berjalan') return sinkronSegeraDanTunggu(PULL_MS);
  return success && !dilewati;
}

/** The level that a begun sale is priced by may have been one of the samples. */
async function leaveSamplePrices(): Promise<void> {
  const outletId = useAppStore.getState().outlet?.id ?? '';
  const levels = await listPriceLevels(outletId);
  const { priceLevelId, setPriceLevel } = useCartStore.getState();
  if (!levels.some(({ id }) => id === priceLevelId)) {
    setPriceLevel(defaultPriceLevel(levels, outletId)?.id ?? null);
  }
}
