import { useQuery } from '@tanstack/react-query';
import { useLayoutEffect, useMemo, useState } from 'react';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { sumLineNet } from '@/lib/money/order-totals';
import {
  applyPromotions,
  type AppliedPromotions,
  type OrderPromotion,
} from '@/services/customers/promo-engine';
import {
  activePromotionsQuery,
  activeVouchersQuery,
  promoItemsQuery,
} from '@/services/customers/promo.queries';
import type { PromoItem } from '@/services/customers/promo.service';
import { isPromotionActiveAt, type Promotion, type Voucher } from '@/services/customers/promo-period';
import { levelPricesQuery } from '@/services/menu/sale-menu.queries';
import type { GiftItems } from '@/stores/cart-gifts';
import { useCartStore, type Cart } from '@/stores/cart.store';

/** Keeps the cart's discounts and gifts in step with its lines, and gives the promotions that run now. */
export function useCartPromotions(): readonly Promotion[] {
  const levelId = useCartStore((cart) => cart.priceLevelId);
  const sources = usePromotionSources(levelId);
  const [running, setRunning] = useState<readonly Promotion[]>([]);
  useLayoutEffect(() => {
    if (!sources) return;
    let isPromoting = false;
    const promote = () => {
      // A bill that has just been opened may have other prices, which its gifts must wait for.
      if (isPromoting || useCartStore.getState().priceLevelId !== levelId) return;
      isPromoting = true;
      const now = new Date();
      promoteCart(sources, now);
      isPromoting = false;
      const next = sources.promotions.filter((promotion) => isPromotionActiveAt(promotion, now));
      // The same list until one starts or ends, so that the menu isn't drawn again at every tap.
      setRunning((known) => (isSameList(known, next) ? known : next));
    };
    promote();
    // At the cart itself: the screen then draws a new line once, with its discount and its gift.
    return useCartStore.subscribe((cart, before) => {
      if (cart.items !== before.items || cart.orderDiscount !== before.orderDiscount) promote();
    });
  }, [sources, levelId]);
  return running;
}

export interface PromotionSources {
  promotions: readonly Promotion[];
  vouchers: readonly Voucher[];
  items: ReadonlyMap<string, PromoItem>;
  giftItems: GiftItems;
}

export function promotionSources(
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  items: readonly PromoItem[],
  levelPrices?: ReadonlyMap<string, number>,
): PromotionSources {
  const gifts = items.filter(({ is_active, jual_pecahan }) => is_active !== 0 && jual_pecahan !== 1);
  return {
    promotions,
    vouchers,
    items: new Map(items.map((item) => [item.id, item])),
    // At the price of the cart's level, which payment asks of every line.
    giftItems: new Map(
      gifts.map(({ id, name, base_price }) => [id, { name, unit_price: levelPrices?.get(id) ?? base_price }]),
    ),
  };
}

/** Gives the cart what the promotions grant for its lines. */
export function promoteCart(sources: PromotionSources, at: Date): void {
  const cart = useCartStore.getState();
  let granted = grantsFor(cart.items, sources, at);
  cart.syncPromoFreeItems(granted.gifts, sources.giftItems);
  const { items } = useCartStore.getState();
  if (items !== cart.items) granted = grantsFor(items, sources, at);
  cart.applyAutoLineDiscounts(granted.lineDiscounts);
  const now = useCartStore.getState();
  const wanted = promotedOrderDiscount(now, granted.orderPromotion);
  const known = now.orderDiscount;
  if (wanted?.promotion_id !== known?.promotion_id || wanted?.amount !== known?.amount) {
    cart.setOrderDiscount(wanted);
  }
}

function grantsFor(items: readonly CartLine[], sources: PromotionSources, at: Date): AppliedPromotions {
  const lines = items.map((line) => {
    const item = sources.items.get(line.menu_item_id);
    return { ...line, category_id: item?.category_id ?? null, jual_pecahan: item?.jual_pecahan === 1 };
  });
  return applyPromotions(lines, sources.promotions, sources.vouchers, at);
}

/** What staff gave by hand or by voucher stays. A saved bill keeps a promotion that has ended meanwhile. */
function promotedOrderDiscount(
  { items, orderDiscount, isResumed }: Cart,
  promotion: OrderPromotion | null,
): AppliedDiscount | null {
  if (orderDiscount && orderDiscount.source !== 'promo') return orderDiscount;
  const wanted: AppliedDiscount | null = promotion
    ? { ...promotion, source: 'promo', voucher_id: null, approved_by: null }
    : isResumed
      ? orderDiscount
      : null;
  if (!wanted) return null;
  // Discounts given by hand on lines may leave less than the promotion reckoned with.
  const left = Math.floor(sumLineNet(items));
  const amount = Math.min(wanted.amount, left);
  return amount > 0 ? { ...wanted, amount } : null;
}

/** Nothing until all is loaded: a promotion that needs a code would come without one. */
function usePromotionSources(levelId: string | null): PromotionSources | null {
  const { data: promotions } = useQuery(activePromotionsQuery);
  const { data: vouchers } = useQuery(activeVouchersQuery);
  const { data: items } = useQuery(promoItemsQuery);
  const { data: levelPrices } = useQuery(levelPricesQuery(levelId));
  return useMemo(() => {
    if (!promotions || !vouchers || !items || (levelId !== null && !levelPrices)) return null;
    return promotionSources(promotions, vouchers, items, levelPrices);
  }, [promotions, vouchers, items, levelId, levelPrices]);
}

function isSameList(a: readonly Promotion[], b: readonly Promotion[]): boolean {
  return a.length === b.length && a.every((promotion, index) => promotion === b[index]);
}
