import { queryOptions } from '@tanstack/react-query';
import { readLeftoverCash } from './leftover-cash';

export const leftoverCashQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['sisa-laci-terakhir', outletId],
    queryFn: () => readLeftoverCash(outletId),
    meta: { reads: ['app_settings'] },
  });

export const openOrdersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['pesanan-terbuka', outletId],
    meta: {
      reads: ['orders', 'order_items', 'refund_items', 'menu_items', 'shifts', 'dining_tables', 'outlets'],
    },
    queryFn: async () => {
      const { listOpenOrders } = await import('@/services/order/made-portions');
      return listOpenOrders(outletId);
    },
  });
