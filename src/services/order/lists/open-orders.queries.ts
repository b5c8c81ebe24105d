import { queryOptions } from '@tanstack/react-query';

export const openOrdersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['pesanan-terbuka', outletId],
    queryFn: async () => {
      const { listOpenOrders } = await import('@/services/order/lists/open-orders');
      return listOpenOrders(outletId);
    },
  });

/** Those for which the shift answers when it closes. */
export const shiftOrdersQuery = (outletId: string, shiftId: string) =>
  queryOptions({
    queryKey: ['pesanan-tanggungan', outletId, shiftId],
    queryFn: async () => {
      const { openOrdersOfShift } = await import('@/services/order/lists/open-orders');
      return openOrdersOfShift(outletId, shiftId);
    },
  });
