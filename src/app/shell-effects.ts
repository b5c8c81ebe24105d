import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { afterNextFrame } from '@/components/ui/next-frame';
import { showToast } from '@/components/ui/Toast';
import { quietMoment } from '@/lib/quiet-moment';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useDrawerNoticeStore } from '@/stores/drawer-notice.store';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { followKitchenNews } from './kitchen-news';
import { fetchScreens, PAGES } from './pages';
import { ONLINE_SWITCH_MARKER } from './startup';

const DRAWER_NOTICE_MS = 8000;
const GUEST_PAYMENT_NEWS_MS = 6000;

/** The tablet may have stood locked for hours: settings and lists are read anew. */
export function useReloadOnUnlock(): void {
  const isLocked = useAuthStore((state) => state.isLocked);
  const wasLocked = useRef(isLocked);
  const cache = useQueryClient();
  useEffect(() => {
    const unlocked = wasLocked.current && !isLocked;
    wasLocked.current = isLocked;
    if (!unlocked) return;
    return afterNextFrame(() => {
      void useAppStore
        .getState()
        .hydrateFromDb()
        .catch((error: unknown) => console.warn('[setelan] gagal dimuat ulang', error))
        .then(() => cache.invalidateQueries());
    });
  }, [isLocked, cache]);
}

/**
 * From the first sign-in on, also while somebody still types the PIN. Before that only the screen to which it leads,
 * which would stand behind all that a sign-in fetches.
 */
export function useScreensAhead(): void {
  const hasUser = useAuthStore((state) => state.currentUser !== null);
  useEffect(() => {
    if (hasUser) void fetchScreens();
    else void quietMoment().then(() => PAGES.home.fetch().catch(() => undefined));
  }, [hasUser]);
}

/** Whoever signs in or unlocks first after the hour of the backup brings it about: some never sign out. */
export function useDailyBackup(userId: string | undefined, outletId: string | undefined): void {
  const isLocked = useAuthStore((state) => state.isLocked);
  useEffect(() => {
    if (!userId || !outletId || isLocked) return;
    return afterNextFrame(() => {
      void import('@/services/device/backup-files').then(
        ({ runAutoBackupIfDue }) => runAutoBackupIfDue(outletId, userId),
        () => undefined,
      );
    });
  }, [userId, outletId, isLocked]);
}

/** A drawer that should have opened by itself and didn't, said to whoever stands there. */
export function useDrawerNotice(): void {
  const { kabar, tutup } = useDrawerNoticeStore();
  useEffect(() => {
    if (!kabar) return;
    showToast(kabar.pesan, { failed: true, ms: DRAWER_NOTICE_MS });
    tutup();
  }, [kabar, tutup]);
}

/** What has come of a guest's payment: it comes by itself, so no touch elsewhere takes it away. */
export function useGuestPaymentNews(): void {
  const isSignedIn = useAuthStore((state) => state.currentUser !== null);
  const { kabar, setKabar } = useBayarTamuStore();
  useEffect(() => {
    if (!kabar) return;
    if (isSignedIn) showToast(kabar, { ms: GUEST_PAYMENT_NEWS_MS, stays: true });
    setKabar(null);
  }, [kabar, setKabar, isSignedIn]);
}

/** Whoever has signed in sees their screen first. */
export function useKitchenNews(isSignedIn: boolean, outletId: string | undefined): void {
  useEffect(() => {
    if (!isSignedIn || !outletId) return;
    let stop = () => {};
    const cancel = afterNextFrame(() => {
      stop = followKitchenNews(outletId);
    });
    return () => {
      cancel();
      stop();
    };
  }, [isSignedIn, outletId]);
}

export function useDeferredOnlineSwitch(): void {
  useEffect(() => {
    applyDeferredOnlineSwitch().catch(() => undefined);
  }, []);
}

/** The marker is cleared first: a switch that fails must not come again at every start. */
async function applyDeferredOnlineSwitch(): Promise<void> {
  const { mode, settings, setMode, setSetting } = useAppStore.getState();
  if (settings[ONLINE_SWITCH_MARKER] !== 'tunda') return;
  await setSetting(ONLINE_SWITCH_MARKER, '1');
  if (settings.sync_server_ready === '1' && mode !== 'online') await setMode('online');
}
