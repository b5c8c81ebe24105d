import { queryOptions } from '@tanstack/react-query';
import { readLeftoverCash } from './leftover-cash';
import { getOpenShiftOfUser } from './shift.service';

/** Begins the key of every user's open shift: invalidate it after opening or closing one. */
export const ACTIVE_SHIFT_KEY = ['active-shift'] as const;

/** Begins the key of every outlet's unpaid bills: invalidate it after changing one. */
export const OPEN_ORDERS_KEY = ['pesanan-terbuka'] as const;

export const activeShiftQuery = (userId: string, outletId: string) =>
  queryOptions({
    queryKey: [...ACTIVE_SHIFT_KEY, userId, outletId],
    queryFn: () => getOpenShiftOfUser(userId, outletId),
    staleTime: 30_000,
  });

export const leftoverCashQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['sisa-laci-terakhir', outletId],
    queryFn: () => readLeftoverCash(outletId),
  });

export const openOrdersQuery = (outletId: string) =>
  queryOptions({
    queryKey: [...OPEN_ORDERS_KEY, outletId],
    queryFn: async () => {
      const { listOpenOrders } = await import('@/services/order/made-portions');
      return listOpenOrders(outletId);
    },
  });
