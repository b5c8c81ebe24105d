import { useQuery } from '@tanstack/react-query';
import { lowStockQuery } from '@/services/stock/low-stock';
import { useAppStore } from '@/stores/app.store';

export function useLowStockCount(): { total: number; hasEmpty: boolean; label: string } {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data } = useQuery(lowStockQuery(outletId));
  const total = data?.low ?? 0;
  return {
    total,
    hasEmpty: (data?.empty ?? 0) > 0,
    label: total > 9 ? '9+' : total > 0 ? String(total) : '',
  };
}
