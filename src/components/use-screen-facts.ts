import { useQuery } from '@tanstack/react-query';
import type { ScreenFacts } from '@/lib/shell/screens';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { useArenaEnabled, useArenaScreenTitle, useArenaScreenVisible } from '@/stores/arena-settings';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { useMenuModel, usePermissionTest } from '@/stores/menu-model';

/** What decides which screens are offered here and how they are called; null while nobody is signed in. */
export function useScreenFacts(): ScreenFacts | null {
  const { menu } = useMenuModel();
  const role = useAuthStore((state) => state.currentUser?.role ?? null);
  const holds = usePermissionTest();
  const { data: connected = false } = useQuery(serverConnectedQuery);
  const { labels, table } = useFeatureFlags();
  const arenaTitle = useArenaScreenTitle();
  const arena = useArenaEnabled();
  const layarMeja = useArenaScreenVisible();
  if (!menu) return null;
  return {
    menu,
    role,
    holds,
    tersambung: connected,
    arena,
    layarMeja,
    fiturMeja: table,
    labels: { ...labels, arena: arenaTitle },
  };
}
