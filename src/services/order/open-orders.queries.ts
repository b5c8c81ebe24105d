/*
 * Defines the queries for the open orders of an outlet and for those of one shift. Each loads
 * made-portions by dynamic import when it runs, so importing the definitions doesn't load that
 * module, and both name the same tables in their meta.
 */
import { queryOptions } from '@tanstack/react-query';

const READS = [
  'orders',
  'order_items',
  'refund_items',
  'menu_items',
  'shifts',
  'dining_tables',
  'outlets',
] as const;

export const openOrdersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['pesanan-terbuka', outletId],
    meta: { reads: READS },
    queryFn: async () => {
      const { listOpenOrders } = await import('./made-portions');
      return listOpenOrders(outletId);
    },
  });

/** Those for which the shift answers when it closes. */
export const shiftOrdersQuery = (outletId: string, shiftId: string) =>
  queryOptions({
    queryKey: ['pesanan-tanggungan', outletId, shiftId],
    meta: { reads: READS },
    queryFn: async () => {
      const { openOrdersOfShift } = await import('./made-portions');
      return openOrdersOfShift(outletId, shiftId);
    },
  });
