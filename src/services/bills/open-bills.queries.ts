import { queryOptions } from '@tanstack/react-query';
import { billItemRows } from '@/services/order/made-portions';
import { daftarOpenBill, hitungOpenBillKafe } from './open-bills';
import { billLainPembeli } from './other-bills';

const READS = [
  'orders',
  'order_items',
  'order_item_modifiers',
  'order_discounts',
  'refund_items',
  'menu_items',
  'dining_tables',
  'outlets',
] as const;

export const openBillsQuery = (outletId: string, options: { semuaNota?: boolean } = {}) =>
  queryOptions({
    queryKey: ['open-bill', outletId, options.semuaNota === true],
    queryFn: () => daftarOpenBill(outletId, options),
    enabled: outletId !== '',
    meta: { reads: READS },
  });

export const openBillCountQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['open-bill', 'lencana', outletId],
    queryFn: () => hitungOpenBillKafe(outletId),
    enabled: outletId !== '',
    meta: { reads: READS },
  });

/** What is on a bill. */
export const billContentsQuery = (orderIds: readonly string[], madeOnly: boolean) =>
  queryOptions({
    queryKey: ['open-bill', 'isi', madeOnly, ...orderIds],
    queryFn: () => billItemRows(orderIds, madeOnly),
    meta: { reads: READS },
  });

/** What the same buyer still has to pay elsewhere. */
export const otherBillsQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['bill-lain-pembeli', orderId],
    queryFn: () => billLainPembeli(orderId),
    meta: { reads: READS },
  });
