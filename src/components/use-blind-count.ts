import { useQuery } from '@tanstack/react-query';
import { cutRangeAtOpenDrawer, maySeeDrawerAmounts } from '@/lib/cash/blind-count';
import { earliestOpenDrawerTime, isBlindCountOn } from '@/services/cash/open-drawers.service';
import { useAuthStore } from '@/stores/auth.store';

/** Whether cashiers count the drawer without seeing what should be in it. On until the answer is no. */
export function useBlindCount(outletId: string | null | undefined): boolean {
  const { data } = useQuery({
    queryKey: ['hitung-buta', outletId],
    queryFn: () => isBlindCountOn(outletId!),
    enabled: Boolean(outletId),
  });
  return data !== false;
}

/** The range of a report or log that ends before the sales of any drawer still to be counted. */
export function useDrawerOpenSince(outletId: string | null | undefined, rangeEnd: string) {
  const role = useAuthStore((state) => state.currentUser?.role ?? null);
  const showAll = maySeeDrawerAmounts('open', role, useBlindCount(outletId));
  const earliest = useQuery({
    queryKey: ['laci-terbuka-sejak', outletId],
    queryFn: () => earliestOpenDrawerTime(outletId!),
    enabled: Boolean(outletId) && !showAll,
  });
  const since = showAll ? null : (earliest.data ?? null);
  return {
    ...cutRangeAtOpenDrawer(rangeEnd, since, showAll),
    since,
    /** Until then nothing may be shown: it might have to be hidden. */
    isReady: showAll || !outletId || earliest.isSuccess,
  };
}
