import { useQuery } from '@tanstack/react-query';
import { openBillCountQuery } from '@/services/bills/open-bills.queries';
import { kitchenQueueCountQuery } from '@/services/kitchen/kitchen-queue';
import { useAppStore } from '@/stores/app.store';

export interface NavBadgeCounts {
  open_bill: number;
  antrean: number;
}

/** The open bills, and the dishes that still have to be made. What isn't shown isn't counted. */
export function useNavBadgeCounts(shown: Record<keyof NavBadgeCounts, boolean>): NavBadgeCounts {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const isKnown = outletId !== '';
  const bills = useQuery({ ...openBillCountQuery(outletId), enabled: isKnown && shown.open_bill });
  const queue = useQuery({ ...kitchenQueueCountQuery(outletId), enabled: isKnown && shown.antrean });
  return {
    open_bill: (shown.open_bill && bills.data) || 0,
    antrean: (shown.antrean && queue.data) || 0,
  };
}
