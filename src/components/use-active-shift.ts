import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** The signed-in cashier's open shift, and whether one is needed to sell. */
export function useActiveShift() {
  const isShiftRequired = useAppStore((state) => (state.settings.shift_required ?? '1') === '1');
  const hasOutlet = useAppStore((state) => state.outlet !== null);
  const hasUser = useAuthStore((state) => state.currentUser !== null);
  const activeShift = useActiveShiftStore((state) => state.activeShift);
  const isLoading = useActiveShiftStore((state) => state.isLoading);
  const isError = useActiveShiftStore((state) => state.isUnread);
  const reload = useActiveShiftStore((state) => state.reload);
  return {
    activeShift,
    isLoading,
    isShiftRequired,
    isReady: hasUser && hasOutlet,
    /** For a `QueryView`. */
    read: {
      data: isLoading ? undefined : activeShift,
      isError,
      refetch: () => void reload().catch(() => undefined),
    },
  };
}
