import { useAuthStore } from '@/stores/auth.store';

/**
 * Before version 156, Chromium never asks again for a file that it once couldn't fetch: where the line broke off in a
 * tablet's first minutes, orders from guests' phones wouldn't reach the kitchen all evening. Once the browser keeps the
 * whole app, the page starts anew behind the lock, where nobody works and the PIN has to be typed anyway.
 */
export function recoverLostFiles(): void {
  let isIncomplete = false;
  addEventListener('vite:preloadError', () => (isIncomplete = true));
  useAuthStore.subscribe(({ isLocked }) => {
    if (isIncomplete && isLocked && navigator.serviceWorker?.controller) location.reload();
  });
}
