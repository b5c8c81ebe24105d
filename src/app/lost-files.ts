import { isLeavingAsked } from '@/components/leave-screen';
import { enqueuePrint } from '@/printing/print-queue';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStoring } from '@/stores/cart-storing';

/**
 * Before version 156, Chromium never asks again for a file that it once couldn't fetch: where the line broke off in a
 * tablet's first minutes, orders from guests' phones wouldn't reach the kitchen all evening. Once the browser keeps the
 * whole app, the page starts anew behind the lock, where nobody works and the PIN has to be typed anyway. Paper that is
 * being printed comes out before, and what somebody has begun there waits for them: then a later lock will do. Returns the
 * way to stop.
 */
export function recoverLostFiles(): () => void {
  let isIncomplete = false;
  addEventListener('vite:preloadError', () => (isIncomplete = true));
  return useAuthStore.subscribe(({ isLocked }, { isLocked: wasLocked, currentUser }) => {
    // At a start, which is locked too, a file that is lost each time would begin it anew for ever.
    const isLeft = isLocked && !wasLocked && currentUser !== null;
    if (!isIncomplete || !isLeft || isWorkOpen()) return;
    void enqueuePrint(async () => {
      if (useAuthStore.getState().isLocked && navigator.serviceWorker?.controller) location.reload();
    });
  });
}

/** The lock itself isn't there yet. */
function isWorkOpen(): boolean {
  // A sale may wait for the server while its cashier has gone on.
  const { isStoring } = useCartStoring.getState();
  return (
    isStoring || isLeavingAsked() || document.querySelector('[role=dialog], [role=alertdialog]') !== null
  );
}
