import { queryOptions } from '@tanstack/react-query';
import { listActivePromotions, listActiveVouchers, listPromoItems } from './promo.service';

export const activePromotionsQuery = queryOptions({
  queryKey: ['active-promotions'],
  queryFn: listActivePromotions,
});

export const activeVouchersQuery = queryOptions({
  queryKey: ['active-vouchers'],
  queryFn: listActiveVouchers,
});

/** Under the key of the menu's items, so that whoever changes those refreshes this too. */
export const promoItemsQuery = queryOptions({
  queryKey: ['menu-items', 'promo'],
  queryFn: listPromoItems,
});
