import { useEffect } from 'react';
import { autoLockDecision, holdAutoLock, isAutoLockHeld } from '@/lib/people/kunci-otomatis';
import { onDashboardActivity } from '@/services/device/dashboard-browser';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

const ACTIVITY_EVENTS = ['mousemove', 'mousedown', 'keydown', 'touchstart', 'scroll', 'wheel'];
const CHECK_MS = 5000;

/** Locks a tablet that nobody has touched for as long as its setting says. */
export function useAutoLock(): void {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const isLocked = useAuthStore((state) => state.isLocked);
  useEffect(() => {
    if (!userId || isLocked) return;
    const { touchActivity, lock } = useAuthStore.getState();
    const stopListening = onDashboardActivity(touchActivity);
    for (const event of ACTIVITY_EVENTS) window.addEventListener(event, touchActivity, { passive: true });
    const timer = setInterval(() => {
      const minutes = useAppStore.getState().getSetting('auto_lock_minutes', '10');
      const { lastActivity } = useAuthStore.getState();
      const decision = autoLockDecision(minutes, lastActivity, Date.now(), isAutoLockHeld());
      if (decision === 'segarkan') touchActivity();
      if (decision === 'kunci') lock();
    }, CHECK_MS);
    return () => {
      clearInterval(timer);
      stopListening();
      for (const event of ACTIVITY_EVENTS) window.removeEventListener(event, touchActivity);
    };
  }, [userId, isLocked]);
}

/** For screens that people watch without touching them. */
export function useHoldAutoLock(): void {
  useEffect(() => holdAutoLock(), []);
}
