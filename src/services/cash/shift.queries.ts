import { queryOptions } from '@tanstack/react-query';
import { readDrawerCount } from './drawer-count';
import { hideDrawerAmounts } from './hidden-amounts';
import { listDrawersHere, listOpenDrawers } from './open-drawers.service';
import { findOtherDeviceOf } from './other-device-drawer';
import { getShiftSummary } from './shift-summary.service';
import { listActiveUsers, listCashMutations } from './cash-movement.service';
import { readLastClose } from './leftover-cash';
import { findWrongDate } from './wrong-date';

export const lastCloseQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['sisa-laci-terakhir', outletId],
    queryFn: () => readLastClose(outletId),
  });

export const wrongDateQuery = queryOptions({
  queryKey: ['tanggal-tablet'],
  queryFn: findWrongDate,
  // The server may answer, or somebody set the date right.
  refetchInterval: 5000,
});

export const openDrawersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['laci-terbuka', outletId],
    queryFn: () => listOpenDrawers(outletId),
  });

export const drawersHereQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['laci-di-sini', outletId],
    queryFn: () => listDrawersHere(outletId),
  });

/** A shift's figures; hidden from whoever still has to count its drawer. */
export const shiftSummaryQuery = (shiftId: string, isHidden: boolean) =>
  queryOptions({
    queryKey: ['shift-summary', shiftId, isHidden],
    queryFn: async () => {
      const summary = await getShiftSummary(shiftId);
      return isHidden ? hideDrawerAmounts(summary) : summary;
    },
    // The one with the figures mustn't stay where the other is shown.
    gcTime: 0,
  });

export const drawerCountQuery = (shiftId: string) =>
  queryOptions({
    queryKey: ['hitung-laci', shiftId],
    queryFn: () => readDrawerCount(shiftId),
  });

export const otherDeviceOfQuery = (shiftId: string) =>
  queryOptions({
    queryKey: ['laci-di-perangkat-lain', shiftId],
    queryFn: () => findOtherDeviceOf(shiftId),
  });

export const cashMutationsQuery = (shiftId: string) =>
  queryOptions({
    queryKey: ['cash-mutations', shiftId],
    queryFn: () => listCashMutations(shiftId),
  });

export const activeUsersQuery = queryOptions({
  queryKey: ['karyawan-aktif'],
  queryFn: listActiveUsers,
});
