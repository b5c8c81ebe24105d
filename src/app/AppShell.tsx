import { lazy, Suspense } from 'react';
import { Route, Routes, useLocation } from 'react-router';
import { BottomBar } from '@/components/BottomBar';
import { LockScreen } from '@/components/LockScreen';
import { ToastHost, ToastPlace } from '@/components/ui/Toast';
import { useAutoLock } from '@/components/use-auto-lock';
import { fetchLater } from '@/lib/fetch-later';
import { pathOf } from '@/lib/shell/screens';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { screenRoutes } from './routes';
import { ScreenAnnouncement } from './ScreenAnnouncement';
import { ScreenBoundary } from './ScreenBoundary';
import {
  useDailyBackup,
  useDeferredOnlineSwitch,
  useDrawerNotice,
  useGuestPaymentNews,
  useKitchenNews,
  useReloadOnUnlock,
  useScreensAhead,
} from './shell-effects';
import { useSyncLoop } from './sync-loop';

const CartCompanions = lazy(() => fetchLater(() => import('./CartCompanions')));
const PushNotificationBridge = lazy(() => fetchLater(() => import('./PushNotificationBridge')));
const GuestPaymentPanel = lazy(() =>
  fetchLater(() => import('@/pages/kasir/guest-payments/GuestPaymentPanel')),
);

/** Everything the signed-in tablet shows: the screen, the bar below it and what stands above both. */
export function AppShell() {
  const user = useAuthStore((state) => state.currentUser);
  const isLocked = useAuthStore((state) => state.isLocked);
  const mode = useAppStore((state) => state.mode);
  const outletId = useAppStore((state) => state.outlet?.id);
  const { pathname } = useLocation();

  useAutoLock();
  useReloadOnUnlock();
  useDeferredOnlineSwitch();
  useScreensAhead();
  useDailyBackup(user?.id, outletId);
  useDrawerNotice();
  useSyncLoop(pathname === pathOf('login'));
  useGuestPaymentNews();
  useKitchenNews(user !== null, outletId);

  return (
    <>
      {mode === 'online' && user && outletId && (
        <Suspense fallback={null}>
          <PushNotificationBridge userId={user.id} outletId={outletId} />
        </Suspense>
      )}
      <div className="flex h-dvh flex-col" inert={isLocked}>
        {user && (
          <Suspense fallback={null}>
            <GuestPaymentPanel />
          </Suspense>
        )}
        <main className="min-h-0 flex-1">
          <ScreenBoundary path={pathname}>
            <Suspense fallback={null}>
              <Routes>
                {screenRoutes.map((route) => (
                  <Route key={route.path} {...route} />
                ))}
              </Routes>
            </Suspense>
          </ScreenBoundary>
        </main>
        <ToastPlace />
        {user && <BottomBar />}
      </div>
      <ScreenAnnouncement />
      <ToastHost />
      {user && (
        <Suspense fallback={null}>
          <CartCompanions />
        </Suspense>
      )}
      {user && isLocked && <LockScreen />}
    </>
  );
}
