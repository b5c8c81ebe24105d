/*
 * Caches each outlet's row under its own id; the bare key matches them all as a prefix.
 */
import { queryOptions } from '@tanstack/react-query';
import { readOutlet } from '@/db/current-outlet';

export const OUTLET_CONFIG_KEY = ['outlet-config'] as const;

export const outletConfigQuery = (outletId: string) =>
  queryOptions({ queryKey: [...OUTLET_CONFIG_KEY, outletId], queryFn: () => readOutlet(outletId) });
