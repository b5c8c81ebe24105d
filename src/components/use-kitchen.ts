import { useQuery } from '@tanstack/react-query';
import type { ScreenId } from '@/lib/shell/screens';
import { mayOpen } from '@/lib/shell/way-on';
import { useAppStore } from '@/stores/app.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { useScreenFacts } from './use-screen-facts';

/** Where new items go to be made. */
export function useKitchenName(): string {
  const { kitchen, labels } = useFeatureFlags();
  return kitchen ? labels.kitchen : 'Antrean';
}

/** Where they are marked as made, if this person may do that. */
export function useKitchenScreen(): ScreenId | null {
  const facts = useScreenFacts();
  const screens = ['kitchen', 'kitchenQueue'] as const;
  return (facts && screens.find((screen) => mayOpen(screen, facts))) ?? null;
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
