import type { NavigateFunction } from 'react-router';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { nonaktifkanAkunBawaanLewatKode } from '@/services/accounts/akun-bawaan.service';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { useAppStore } from '@/stores/app.store';
import { sesiKini, useAuthStore } from '@/stores/auth.store';
import { routeAfterSignIn } from '@/stores/pintu-masuk';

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
  if (!(await sinkronSegeraDanTunggu(PULL_MS))) onProgress(UNFINISHED);
  await rapikanAkunBawaan(sesiKini).catch(() => undefined);
  await nonaktifkanAkunBawaanLewatKode().catch(() => undefined);
  await useAppStore.getState().hydrateFromDb();
  const isSignedIn = pin !== undefined && (await useAuthStore.getState().loginPin(ownerId, pin)).ok;
  void navigate(isSignedIn ? routeAfterSignIn('pin') : '/login', { replace: true });
}
