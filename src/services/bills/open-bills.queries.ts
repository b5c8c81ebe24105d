import { queryOptions } from '@tanstack/react-query';
import { tampilDiOpenBill } from '@/lib/order/open-bill';

export const openBillsQuery = (outletId: string, options: { semuaNota?: boolean } = {}) =>
  queryOptions({
    queryKey: ['open-bill', outletId, options.semuaNota === true],
    queryFn: async () => {
      const { daftarOpenBill } = await import('./open-bills');
      return daftarOpenBill(outletId, options);
    },
    enabled: outletId !== '',
  });

export const openBillCountQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['open-bill', 'jumlah', outletId],
    queryFn: async () => {
      // For the bar of the shell, and the sign-in screen needn't wait for that.
      const { hitungOpenBillKafe } = await import('./open-bills');
      return hitungOpenBillKafe(outletId);
    },
  });

/** What is on a bill. */
export const billContentsQuery = (orderIds: readonly string[], madeOnly: boolean) =>
  queryOptions({
    queryKey: ['open-bill', 'isi', madeOnly, ...orderIds],
    queryFn: async () => {
      const { billItemRows } = await import('@/services/order/bill/amounts-due');
      return billItemRows(orderIds, madeOnly);
    },
  });

/** What the buyer of an order, paid or not, still owes besides it. */
export const otherBillsQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['bill-lain-pembeli', orderId],
    queryFn: async () => {
      const { billLainPembeli } = await import('./other-bills');
      return (await billLainPembeli(orderId)).filter(tampilDiOpenBill);
    },
  });
