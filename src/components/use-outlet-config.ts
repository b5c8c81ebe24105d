import { useQuery } from '@tanstack/react-query';
import { outletConfigQuery } from '@/services/settings/outlet-settings.queries';
import { useAppStore } from '@/stores/app.store';

/** The current outlet's row with all its rules, as the database has it now. */
export function useOutletConfig() {
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? '');
  const { data, isLoading, refetch } = useQuery({ ...outletConfigQuery(outletId), enabled: outletId !== '' });
  return { outlet: data ?? null, isLoading, refetch };
}
