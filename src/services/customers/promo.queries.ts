import { queryOptions } from '@tanstack/react-query';
import { listActivePromotions, listActiveVouchers, listPromoItems } from './promo.service';

export const activePromotionsQuery = queryOptions({
  queryKey: ['active-promotions'],
  queryFn: listActivePromotions,
  meta: { reads: ['promotions'] },
});

export const activeVouchersQuery = queryOptions({
  queryKey: ['active-vouchers'],
  queryFn: listActiveVouchers,
  meta: { reads: ['vouchers'] },
});

export const promoItemsQuery = queryOptions({
  queryKey: ['menu-items', 'promo'],
  queryFn: listPromoItems,
  meta: { reads: ['menu_items'] },
});
