import { queryOptions } from '@tanstack/react-query';
import { tampilDiOpenBill } from '@/lib/order/open-bill';

/** What a bill's total hangs on. */
export const BILL_READS = [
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
    queryFn: async () => {
      // The bar of the shell counts them, and the sign-in screen needn't wait for that.
      const { daftarOpenBill } = await import('./open-bills');
      return daftarOpenBill(outletId, options);
    },
    enabled: outletId !== '',
    meta: { reads: BILL_READS },
  });

/** What is on a bill. */
export const billContentsQuery = (orderIds: readonly string[], madeOnly: boolean) =>
  queryOptions({
    queryKey: ['open-bill', 'isi', madeOnly, ...orderIds],
    queryFn: async () => {
      const { billItemRows } = await import('@/services/order/made-portions');
      return billItemRows(orderIds, madeOnly);
    },
    meta: { reads: BILL_READS },
  });

/** What the buyer of an order, paid or not, still owes besides it. */
export const otherBillsQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['bill-lain-pembeli', orderId],
    queryFn: async () => {
      const { billLainPembeli } = await import('./other-bills');
      return (await billLainPembeli(orderId)).filter(tampilDiOpenBill);
    },
    meta: { reads: BILL_READS },
  });
