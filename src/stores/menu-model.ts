import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { holdsPermission } from '@/lib/people/hak-akses';
import { buildMenuModel, type PermissionTest, type RoleMenu } from '@/lib/shell/menu-model';
import type { Offers } from '@/services/order/price/offers';
import { useAuthStore } from './auth.store';
import { useFeatureFlags } from './feature-flags';
import { useOffers } from './offers.store';
import { entryModeVersion, readEntryMode, subscribeEntryMode, type EntryMode } from './pintu-masuk';

/** The role menu of whoever is signed in. Not `siap` until the door they came through is known. */
export function useMenuModel(refreshKey?: unknown): { menu: RoleMenu | null; siap: boolean } {
  const user = useAuthStore((state) => state.currentUser);
  const holds = usePermissionTest();
  const flags = useFeatureFlags();
  const items = useOffers((offers) => offers.items);
  const countsGoods = useMemo(() => hasGoods(items), [items]);
  const features = useMemo(() => ({ ...flags, countsGoods }), [flags, countsGoods]);
  const version = useSyncExternalStore(subscribeEntryMode, entryModeVersion, entryModeVersion);
  const [entry, setEntry] = useState<{ userId: string; mode: EntryMode | null } | null>(null);
  const userId = user?.id;
  const role = user?.role;

  useEffect(() => {
    if (!userId || !role) return;
    let newest = true;
    void readEntryMode(userId, role).then((mode) => {
      if (newest) setEntry({ userId, mode });
    });
    return () => {
      newest = false;
    };
  }, [userId, role, version, refreshKey]);

  const known = entry !== null && entry.userId === userId;
  const mode = known ? entry.mode : null;
  const menu = useMemo(
    () => (role ? buildMenuModel(role, holds, mode, features) : null),
    [role, holds, mode, features],
  );
  return { menu, siap: known };
}

/** For lists that ask about many rights at once. */
export function usePermissionTest(): PermissionTest {
  const user = useAuthStore((state) => state.currentUser);
  const permissions = useAuthStore((state) => state.permissions);
  return useMemo(() => (flag) => holdsPermission(user, permissions, flag), [user, permissions]);
}

function hasGoods(items: Offers['items']): boolean {
  for (const { jenis_item, is_active } of items.values()) {
    if (jenis_item === 'barang' && is_active === 1) return true;
  }
  return false;
}
