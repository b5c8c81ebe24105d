import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { fetchLater } from '@/lib/fetch-later';
import { picuSinkronSegera, segarkanDariPusat } from '@/lib/sync-request';
import { onOnline, onResume } from '@/platform/lifecycle';
import { awaitedPeopleQuery } from '@/services/accounts/login-help.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/**
 * Keeps the tablet in touch with the central server while somebody works on it in online mode, or waits at the
 * entrance for the first download.
 */
export function useSyncLoop(isAtEntrance: boolean): void {
  const isSignedIn = useAuthStore((state) => state.currentUser !== null);
  const mode = useAppStore((state) => state.mode);
  const outletId = useAppStore((state) => state.outlet?.id);
  const { data: isAwaited = false } = useQuery({ ...awaitedPeopleQuery, enabled: isAtEntrance });
  const isOn = isSignedIn || (isAtEntrance && isAwaited);
  const isWanted = isOn && mode === 'online' && outletId !== undefined;
  useEffect(() => {
    if (!isWanted) return undefined;
    let stop = () => {};
    let isOver = false;
    // A tablet that works by itself never needs the engine.
    const engine = fetchLater(() => import('@/sync/sync.service'));
    void engine.then(({ startAutoSync, startSyncEngine, stopAutoSync }) => {
      if (isOver) return;
      startSyncEngine();
      startAutoSync();
      stop = stopAutoSync;
      segarkanDariPusat();
    });
    const stopListening = [onOnline(picuSinkronSegera), onResume(picuSinkronSegera)];
    return () => {
      isOver = true;
      stop();
      for (const end of stopListening) end();
    };
  }, [isWanted]);
}
