import { queryOptions } from '@tanstack/react-query';
import { drawQr } from '@/lib/money/gambar-qris';

/** What is said of a paid order when its receipt is handed over. */
export const receiptShareInfoQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['info-struk', orderId],
    queryFn: async () => (await import('./receipt-share')).loadReceiptShareInfo(orderId),
  });

export const receiptSettingsQuery = queryOptions({
  queryKey: ['pengaturan-struk'],
  queryFn: async () => (await import('./receipt-data')).loadReceiptSettings(),
});

export const receiptQrQuery = (url: string) =>
  queryOptions({
    queryKey: ['qr-struk', url],
    staleTime: Number.POSITIVE_INFINITY,
    queryFn: () => drawQr(url),
  });

/** Whether the outlet prints stickers here. */
export const labelPrinterQuery = (outletId: string | null) =>
  queryOptions({
    queryKey: ['printer-label', outletId],
    queryFn: async () => {
      const { getLabelPrinterConfig } = await import('@/printing/printer-configs');
      return (await getLabelPrinterConfig(outletId)) !== null;
    },
  });
