import { queryOptions } from '@tanstack/react-query';
import { readOutletConfig } from './outlet-settings.service';

export const OUTLET_CONFIG_KEY = ['outlet-config'] as const;

export const outletConfigQuery = (outletId: string) =>
  queryOptions({ queryKey: [...OUTLET_CONFIG_KEY, outletId], queryFn: () => readOutletConfig(outletId) });
