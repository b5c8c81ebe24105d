import { useEffect } from 'react';
import { autoLockDecision, holdAutoLock, isAutoLockHeld } from '@/lib/people/kunci-otomatis';
import { onDashboardActivity } from '@/services/device/dashboard-browser';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { BLIND_MS } from './use-steady-order';

const ACTIVITY_EVENTS = ['mousemove', 'mousedown', 'touchstart', 'scroll', 'wheel'];
/** The first sign of a touch, and of a key: where it locks the tablet, nothing else hears of it. */
const FIRST_SIGNS = ['pointerdown', 'keydown'];
const CHECK_MS = 5000;

/** Locks a tablet that nobody has touched for as long as its setting says. */
export function useAutoLock(): void {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const isLocked = useAuthStore((state) => state.isLocked);
  useEffect(() => {
    if (!userId || isLocked) return;
    const listening = new AbortController();
    const { signal } = listening;
    const timer = setInterval(lockWhenIdle, CHECK_MS);
    // Nobody checks while a tablet sleeps: what wakes it must not make up for the hours before.
    const onActivity = () => {
      const isLate = lockWhenIdle();
      if (!isLate) useAuthStore.getState().touchActivity();
      return isLate;
    };
    const onFirstSign = (event: Event) => onActivity() && swallow(event);
    const stopListening = onDashboardActivity(onActivity);
    for (const type of ACTIVITY_EVENTS) window.addEventListener(type, onActivity, { passive: true, signal });
    for (const type of FIRST_SIGNS) window.addEventListener(type, onFirstSign, { capture: true, signal });
    return () => {
      clearInterval(timer);
      stopListening();
      listening.abort();
    };
  }, [userId, isLocked]);
}

/** Whether it is locked now. */
function lockWhenIdle(): boolean {
  const { isLocked, lastActivity, touchActivity, lock } = useAuthStore.getState();
  if (isLocked) return true;
  const minutes = useAppStore.getState().getSetting('auto_lock_minutes', '10');
  const decision = autoLockDecision(minutes, lastActivity, Date.now(), isAutoLockHeld());
  if (decision === 'segarkan') touchActivity();
  if (decision !== 'kunci') return false;
  lock();
  ignoreBlindPress();
  return true;
}

/** A finger that was on its way, or is down already, meant no key of the lock screen that comes up under it. */
function ignoreBlindPress(): void {
  const listening = new AbortController();
  let isBlind = true;
  setTimeout(() => (isBlind = false), BLIND_MS);
  const ignore = (event: UIEvent) => {
    if (event.type === 'pointerdown' && !isBlind) return listening.abort();
    // Keyboards and screen readers press without a pointer.
    if (event.type !== 'click' || event.detail > 0) swallow(event);
  };
  for (const type of ['pointerdown', 'touchend', 'mousedown', 'mouseup', 'click'] as const) {
    window.addEventListener(type, ignore, { capture: true, signal: listening.signal });
  }
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** For screens that people watch without touching them. */
export function useHoldAutoLock(): void {
  useEffect(() => holdAutoLock(), []);
}
