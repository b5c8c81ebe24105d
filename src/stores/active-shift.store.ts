import { create } from 'zustand';
import { onTablesWritten } from '@/db/written-tables';
import { getOpenShiftOfUser, type ShiftRow } from '@/services/cash/shift.service';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';

interface ActiveShiftState {
  /** The signed-in cashier's open shift at the current outlet. */
  activeShift: ShiftRow | null;
  /** The answer for whoever is signed in has not come yet. */
  isLoading: boolean;
  /** The last try to read it has failed. */
  isUnread: boolean;
  /** Whoever opens or closes a shift waits for this before moving on. */
  reload: () => Promise<void>;
}

export const useActiveShiftStore = create<ActiveShiftState>()((set) => ({
  activeShift: null,
  isLoading: true,
  isUnread: false,
  async reload() {
    const owner = ownerOf();
    if (!owner) return set({ activeShift: null, isLoading: false, isUnread: false });
    // Somebody else may have signed in meanwhile, whose own answer is on its way.
    const isCurrent = () => isSameOwner(owner, ownerOf());
    try {
      const activeShift = await getOpenShiftOfUser(owner.userId, owner.outletId);
      if (isCurrent()) set({ activeShift, isLoading: false, isUnread: false });
    } catch (error) {
      if (isCurrent()) set({ isUnread: true });
      throw error;
    }
  },
}));

/** Keeps the store true to the database, from the start of the app on. Returns the way to stop. */
export function keepActiveShift(): () => void {
  const { getState, setState } = useActiveShiftStore;
  let known = ownerOf();
  const reload = () =>
    getState()
      .reload()
      .catch((error: unknown) => console.warn('[shift] tidak terbaca', error));
  const follow = () => {
    const owner = ownerOf();
    if (isSameOwner(owner, known)) return;
    known = owner;
    // Another user's shift counts for nothing, not even until the answer comes.
    setState({ activeShift: null, isLoading: owner !== null });
    void reload();
  };
  void reload();
  const stops = [
    useAuthStore.subscribe(follow),
    useAppStore.subscribe(follow),
    onTablesWritten((tables) => tables.has('shifts') && void reload()),
  ];
  return () => stops.forEach((stop) => stop());
}

interface Owner {
  userId: string;
  outletId: string;
}

function ownerOf(): Owner | null {
  const userId = useAuthStore.getState().currentUser?.id;
  const outletId = useAppStore.getState().outlet?.id;
  return userId && outletId ? { userId, outletId } : null;
}

function isSameOwner(a: Owner | null, b: Owner | null): boolean {
  return a?.userId === b?.userId && a?.outletId === b?.outletId;
}
