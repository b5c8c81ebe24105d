import { queryOptions } from '@tanstack/react-query';

/** The bar of the shell counts them, and the sign-in screen needn't wait for that. */
const openBills = () => import('./open-bills');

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
    queryFn: async () => (await openBills()).daftarOpenBill(outletId, options),
    enabled: outletId !== '',
    meta: { reads: READS },
  });

export const openBillCountQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['open-bill', 'lencana', outletId],
    queryFn: async () => (await openBills()).hitungOpenBillKafe(outletId),
    enabled: outletId !== '',
    meta: { reads: READS },
  });

/** What is on a bill. */
export const billContentsQuery = (orderIds: readonly string[], madeOnly: boolean) =>
  queryOptions({
    queryKey: ['open-bill', 'isi', madeOnly, ...orderIds],
    queryFn: async () => {
      const { billItemRows } = await import('@/services/order/made-portions');
      return billItemRows(orderIds, madeOnly);
    },
    meta: { reads: READS },
  });

/** What the same buyer still has to pay elsewhere. */
export const otherBillsQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['bill-lain-pembeli', orderId],
    queryFn: async () => {
      const { billLainPembeli } = await import('./other-bills');
      return billLainPembeli(orderId);
    },
    meta: { reads: READS },
  });
