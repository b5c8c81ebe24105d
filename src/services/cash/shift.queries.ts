import { queryOptions } from '@tanstack/react-query';
import { listOpenDrawers } from './open-drawers.service';
import { readLeftoverCash } from './leftover-cash';

export const leftoverCashQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['sisa-laci-terakhir', outletId],
    queryFn: () => readLeftoverCash(outletId),
    meta: { reads: ['app_settings'] },
  });

export const openDrawersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['laci-terbuka', outletId],
    queryFn: () => listOpenDrawers(outletId),
    meta: { reads: ['shifts', 'laci_terbuka_pusat'] },
  });
