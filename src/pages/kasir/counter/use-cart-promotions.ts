import { useQuery } from '@tanstack/react-query';
import { useLayoutEffect, useMemo, useState } from 'react';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { keptPromotion } from '@/lib/order/discount';
import type { PromoResult } from '@/services/customers/buy-x-get-y';
import { applyPromotions, computeOrderPromotion } from '@/services/customers/promo-engine';
import type { LineDiscounts, PromoLine } from '@/services/customers/promo-lines';
import {
  activePromotionsQuery,
  activeVouchersQuery,
  promoItemsQuery,
} from '@/services/customers/promo.queries';
import type { PromoItem } from '@/services/customers/promo.service';
import {
  automaticPromotions,
  isPromotionActiveAt,
  type Promotion,
  type Voucher,
} from '@/services/customers/promo-period';
import { levelPricesQuery } from '@/services/menu/sale-menu.queries';
import type { GiftGrant, GiftItems } from '@/stores/cart-gifts';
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
      gifts.map((item) => [item.id, { name: item.name, unit_price: unitPriceOf(item, levelPrices) }]),
    ),
  };
}

/** Gives the cart what the promotions grant for its lines. What a bill was saved with stays. */
export function promoteCart(sources: PromotionSources, at: Date): void {
  const cart = useCartStore.getState();
  const running = new Set(automaticPromotions(sources.promotions, sources.vouchers, at).map(({ id }) => id));
  let granted = grantsFor(cart.items, sources, at);
  cart.syncPromoFreeItems([...granted.triggeredBxgy, ...keptGifts(cart.items, running)], sources.giftItems);
  const { items } = useCartStore.getState();
  if (items !== cart.items) granted = grantsFor(items, sources, at);
  cart.applyAutoLineDiscounts(withKeptDiscounts(granted.lineDiscounts, items, running));
  const now = useCartStore.getState();
  const wanted = promotedOrderDiscount(now, sources, at);
  const known = now.orderDiscount;
  if (wanted?.promotion_id !== known?.promotion_id || wanted?.amount !== known?.amount) {
    cart.setOrderDiscount(wanted);
  }
}

function grantsFor(items: readonly CartLine[], sources: PromotionSources, at: Date): PromoResult {
  return applyPromotions(promoLines(items, sources), sources.promotions, sources.vouchers, at);
}

function promoLines(items: readonly CartLine[], sources: PromotionSources): PromoLine[] {
  return items.map((line) => {
    const item = sources.items.get(line.menu_item_id);
    return { ...line, category_id: item?.category_id ?? null, jual_pecahan: item?.jual_pecahan === 1 };
  });
}

/** The gifts of a saved bill whose promotion has ended since. */
function keptGifts(items: readonly CartLine[], running: ReadonlySet<string>): GiftGrant[] {
  return items.flatMap(({ added_by_promo: promotion_id, menu_item_id, jumlah_tersimpan = 0 }) =>
    promotion_id && jumlah_tersimpan > 0 && !running.has(promotion_id)
      ? [{ promotion_id, menu_item_id, total_free_units: jumlah_tersimpan, dari_beli: 0 }]
      : [],
  );
}

/** Portions that were ordered while a promotion ran keep it, unless today's is worth more. */
function withKeptDiscounts(
  granted: LineDiscounts,
  items: readonly CartLine[],
  running: ReadonlySet<string>,
): LineDiscounts {
  const discounts = new Map(granted);
  for (const line of items) {
    const kept = keptPromotion(line);
    if (!kept || running.has(kept.promotion_id ?? '')) continue;
    if (kept.amount > (granted.get(line.line_id)?.amount ?? 0)) discounts.set(line.line_id, kept);
  }
  return discounts;
}

/** What staff gave by hand or by voucher stays. A saved bill keeps a promotion that has ended meanwhile. */
function promotedOrderDiscount(
  { items, orderDiscount, isResumed }: Cart,
  sources: PromotionSources,
  at: Date,
): AppliedDiscount | null {
  if (orderDiscount && orderDiscount.source !== 'promo') return orderDiscount;
  const onLines = new Map(items.flatMap(({ line_id, discount }) => (discount ? [[line_id, discount]] : [])));
  const { promotions, vouchers } = sources;
  const promotion = computeOrderPromotion(promoLines(items, sources), onLines, promotions, vouchers, at);
  if (promotion) return { ...promotion, source: 'promo', voucher_id: null, approved_by: null };
  return isResumed && orderDiscount && orderDiscount.amount > 0 ? orderDiscount : null;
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
