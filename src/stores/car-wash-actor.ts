import { useMemo } from 'react';
import type { CarWashActor } from '@/arena/car-wash';
import { useAuthStore } from './auth.store';
import { usePermissionTest } from './menu-model';

/** Whoever is signed in, for the calls of the car wash. */
export function useCarWashActor(): CarWashActor | null {
  const user = useAuthStore((state) => state.currentUser);
  const hak = usePermissionTest();
  return useMemo(() => user && { id: user.id, role: user.role, hak }, [user, hak]);
}
