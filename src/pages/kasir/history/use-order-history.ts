import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { lastDays } from '@/components/ui/DayRangeFields';
import { useBlindCount } from '@/components/use-blind-count';
import { useHistoryPerShiftLock } from '@/components/use-history-per-shift-lock';
import { isOrderInOpenDrawer, maySeeDrawerAmounts } from '@/lib/cash/blind-count';
import type { ListedOrder, HistoryStatus } from '@/services/order/lists/order-history';
import { orderHistoryQuery } from '@/services/order/lists/order-history.queries';
import { openDrawersQuery } from '@/services/cash/shift.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

export interface HistoryChoices {
  from: string;
  to: string;
  status: HistoryStatus | '';
  search: string;
}

/** The orders that match the filters, as far as this user may see them and their money. */
export function useOrderHistory() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [choices, setChoices] = useState<HistoryChoices>(() => ({ ...lastDays(0), status: '', search: '' }));
  const lock = useHistoryPerShiftLock(outletId);
  const list = useQuery({
    ...orderHistoryQuery({ ...choices, search: choices.search.trim(), outletId, ownerId: lock.lockedTo }),
    enabled: outletId !== '' && lock.isReady,
  });
  const isHidden = useHiddenMoney(outletId, list.data?.readAt ?? 0);
  return {
    choices,
    change: (changes: Partial<HistoryChoices>) => setChoices({ ...choices, ...changes }),
    /** Only the user's own shifts are shown. */
    isConfined: lock.lockedTo !== null,
    read: {
      data: lock.isReady ? list.data?.orders : undefined,
      isError: list.isError,
      refetch: list.refetch,
    },
    /** Of the orders that are shown: those of the next one may still be looked up. */
    filter: list.data?.filter ?? choices,
    isHidden,
  };
}

/** Tells whose money lies in a drawer that this user is still to count. */
function useHiddenMoney(outletId: string, listReadAt: number): (order: ListedOrder) => boolean {
  const role = useAuthStore((state) => state.currentUser?.role ?? null);
  const applies = !maySeeDrawerAmounts('open', role, useBlindCount(outletId));
  const { data, dataUpdatedAt, refetch } = useQuery({
    ...openDrawersQuery(outletId),
    enabled: applies && outletId !== '',
  });
  // A shift opened since the drawers were read may have sold what the list shows.
  const isOutdated = dataUpdatedAt < listReadAt;
  useEffect(() => {
    if (applies && isOutdated) void refetch();
  }, [applies, isOutdated, refetch]);
  const drawers = isOutdated ? null : (data ?? null);
  return (order) => applies && isOrderInOpenDrawer(order, drawers);
}
