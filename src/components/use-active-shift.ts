import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { activeShiftQuery } from '@/services/cash/shift.queries';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Keeps the store of the open shift true to the database. */
export function useActiveShift() {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const outletId = useAppStore((state) => state.outlet?.id);
  const isShiftRequired = useAppStore((state) => (state.settings.shift_required ?? '1') === '1');
  const stored = useActiveShiftStore((state) => state.activeShift);
  const setActiveShift = useActiveShiftStore((state) => state.setActiveShift);
  const isReady = Boolean(userId && outletId);
  const { data, isPending } = useQuery({
    ...activeShiftQuery(userId ?? '', outletId ?? ''),
    enabled: isReady,
  });
  // Another user's shift counts for nothing, also before the query has answered.
  const own = stored?.user_id === userId && stored?.outlet_id === outletId ? stored : null;
  const current = data === undefined ? own : data;
  useEffect(() => setActiveShift(isReady ? current : null), [isReady, current, setActiveShift]);
  return { activeShift: data ?? own, isLoading: isReady && isPending, isShiftRequired, isReady };
}
