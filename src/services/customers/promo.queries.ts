/*
 * Pairs the promotion reads of the service with the cache keys under which React Query keeps their
 * results.
 */
import { queryOptions } from '@tanstack/react-query';
import { listPromoItems, listPromotions, listVouchers, promoUsageReport } from './promo.service';

export const promoItemsQuery = queryOptions({
  queryKey: ['menu-items', 'promo'],
  queryFn: listPromoItems,
});

export const allPromotionsQuery = queryOptions({
  queryKey: ['promotions-all'],
  queryFn: listPromotions,
});

export const allVouchersQuery = queryOptions({
  queryKey: ['vouchers-all'],
  queryFn: listVouchers,
});

/**
 * Both bounds are part of the key, so each period is cached separately.
 */
export const promoUsageQuery = (from: string, to: string) =>
  queryOptions({
    queryKey: ['promo-usage-report', from, to],
    queryFn: () => promoUsageReport(from, to),
  });
