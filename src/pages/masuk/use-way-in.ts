import type { Role } from '@/lib/people/hak-akses';
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { isKitchenStationEntry } from '@/lib/shell/business-types';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { readEntryMode, routeAfterSignIn, saveEntryMode } from '@/stores/pintu-masuk';

export type SignInMode = 'email' | 'pin' | 'dapur';

/** Leads on whoever is signed in and unlocked, and remembers the door of those who signed in just now. */
export function useWayIn(mode: SignInMode): void {
  const navigate = useNavigate();
  const user = useAuthStore((state) => state.currentUser);
  const isLocked = useAuthStore((state) => state.isLocked);
  const { kitchen } = useFeatureFlags();
  // Who was already here comes back through the door of last time, which must not be forgotten.
  const signsInHere = useRef(!user);

  useEffect(() => {
    if (!user) signsInHere.current = true;
    if (!user || isLocked) return;
    let shown = true;
    const findDoor = async (): Promise<SignInMode> => {
      if (!signsInHere.current) return readLastDoor(user, kitchen);
      if (mode !== 'email') await saveEntryMode(mode === 'dapur' ? 'dapur' : 'kasir', user.id);
      return mode;
    };
    void findDoor().then((door) => shown && navigate(routeAfterSignIn(door), { replace: true }));
    return () => {
      shown = false;
    };
  }, [user, isLocked, mode, kitchen, navigate]);
}

/** The way back for somebody who did not choose a door just now. */
export async function readLastDoor(
  user: { id: string; role: Role },
  kitchen: boolean,
): Promise<'dapur' | 'pin'> {
  return isKitchenStationEntry(await readEntryMode(user.id, user.role), kitchen) ? 'dapur' : 'pin';
}
