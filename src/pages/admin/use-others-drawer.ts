import { useQuery } from '@tanstack/react-query';
import { drawerHoldersQuery, whoseCashEntry, type CashEntry } from '@/services/cash/cash-shift';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';

/** Why whoever is signed in can't enter cash, and who can; null with a drawer of their own, or while none is open. */
export function useOthersDrawer(entry: CashEntry): string | null {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const hasShift = useActiveShiftStore((state) => state.activeShift !== null);
  const { data: holders = [] } = useQuery(drawerHoldersQuery(outletId));
  return hasShift ? null : whoseCashEntry(holders, entry);
}
