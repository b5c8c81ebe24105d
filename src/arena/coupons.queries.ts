import { queryOptions } from '@tanstack/react-query';

/** The numbers that a sale has earned, which are given out just after it. */
export const orderCouponsQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['kupon-arena', orderId],
    queryFn: async () => {
      const { listOrderCoupons } = await import('./coupons');
      return listOrderCoupons(orderId);
    },
  });
