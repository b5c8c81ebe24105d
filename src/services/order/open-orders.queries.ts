import { queryOptions } from '@tanstack/react-query';

export const openOrdersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['pesanan-terbuka', outletId],
    meta: {
      reads: ['orders', 'order_items', 'refund_items', 'menu_items', 'shifts', 'dining_tables', 'outlets'],
    },
    queryFn: async () => {
      const { listOpenOrders } = await import('./made-portions');
      return listOpenOrders(outletId);
    },
  });
