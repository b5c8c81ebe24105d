import type { NavigateFunction } from 'react-router';
import { pathOf } from '@/lib/shell/screens';
import { nonaktifkanAkunBawaanLewatKode } from '@/services/accounts/akun-bawaan.service';
import { isPinUsual } from '@/services/accounts/login-help.service';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { sesiKini, useAuthStore } from '@/stores/auth.store';
import { leaveSamplePrices } from '@/stores/new-data';
import { routeAfterSignIn } from '@/stores/pintu-masuk';
import { fetchNow } from '@/sync/sync.service';

const PULLING = 'Menarik menu dan data usaha';
const UNFINISHED = 'Sebagian data belum tertarik. Tablet melanjutkannya sendiri di latar.';
/** Between two tries, each time twice as long. */
const PAUSE_MS = { first: 3000, longest: 60_000 };

interface ConnectScreen {
  onProgress: (text: string) => void;
  navigate: NavigateFunction;
  /** The first pull takes minutes, and by then the tablet may be in other hands. */
  isLeft: () => boolean;
}

/** The first pull, and in with the owner's new PIN. Whatever fails here is made up for by itself later. */
export async function finishConnecting(
  ownerId: string,
  pin: string | undefined,
  { onProgress, navigate, isLeft }: ConnectScreen,
): Promise<void> {
  onProgress(PULLING);
  for (let ms = PAUSE_MS.first; !(await pullAll(onProgress)); ms = Math.min(2 * ms, PAUSE_MS.longest)) {
    onProgress(UNFINISHED);
    // The rest follows by itself where somebody works or waits at the entrance, or can come in with an own PIN.
    if (isLeft() || useAuthStore.getState().currentUser || (await isPinUsual())) break;
    await new Promise((resolve) => setTimeout(resolve, ms));
  }
  await rapikanAkunBawaan(sesiKini).catch(() => undefined);
  await nonaktifkanAkunBawaanLewatKode().catch(() => undefined);
  await useAppStore.getState().hydrateFromDb();
  await leaveSamplePrices().catch(() => undefined);
  if (isLeft()) return;
  // Whoever connects amid their own shift goes on with their sale and their drawer.
  const isSelling = useActiveShiftStore.getState().activeShift !== null;
  const isSignedIn =
    isSelling || (pin !== undefined && (await useAuthStore.getState().loginPin(ownerId, pin)).ok);
  void navigate(isSignedIn ? routeAfterSignIn('pin') : pathOf('login'), { replace: true });
}

/** What the tablet has sold by itself may take much longer to be sent than all that it needs takes to come. */
function pullAll(onProgress: (text: string) => void): Promise<boolean> {
  // The last of them stays to be read for as long as everything is stored.
  return fetchNow((_step, label, count) => {
    if (count > 0) onProgress(label);
  });
}
