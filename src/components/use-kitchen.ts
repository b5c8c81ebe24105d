import { useQuery } from '@tanstack/react-query';
import { useAppStore } from '@/stores/app.store';
import { useFeatureFlags } from '@/stores/feature-flags';

/** Where new items go to be made. */
export function useKitchenName(): string {
  const { kitchen, labels } = useFeatureFlags();
  return kitchen ? labels.kitchen : 'Antrean';
}

/** Whether bills hold only what the kitchen has made; yes until the outlet says otherwise. */
export function useBillsMadeItemsOnly(): boolean {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data = true } = useQuery({
    queryKey: ['tagih-hanya-dibuat', outletId],
    queryFn: async () => {
      const { billsMadeItemsOnly } = await import('@/services/order/bill/amounts-due');
      return billsMadeItemsOnly(outletId);
    },
    enabled: outletId !== '',
  });
  return data;
}
