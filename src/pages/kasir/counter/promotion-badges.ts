import { isExample } from '@/services/customers/examples';
import type { Promotion } from '@/services/customers/promo-period';
import type { MenuItem } from '@/services/menu/sale-menu.queries';

export interface PromotionBadge {
  label: string;
  tone: 'utama' | 'awas' | 'baik';
  icon?: 'jam' | 'hadiah';
}

export type BadgingPromotion = Pick<
  Promotion,
  | 'type'
  | 'value_type'
  | 'value'
  | 'buy_qty'
  | 'get_qty'
  | 'item_id'
  | 'category_id'
  | 'get_item_id'
  | 'synced_at'
  | 'is_dirty'
>;

type BadgedItem = Pick<MenuItem, 'id' | 'category_id' | 'synced_at' | 'is_dirty'>;

/** At most one sign for each item: the first promotion that has one for it. */
export function promotionBadges(
  running: readonly BadgingPromotion[],
  items: readonly BadgedItem[],
): ReadonlyMap<string, PromotionBadge> {
  const badges = new Map<string, PromotionBadge>();
  const add = (itemId: string, badge: PromotionBadge) => {
    if (!badges.has(itemId)) badges.set(itemId, badge);
  };
  for (const promotion of running) {
    const badge = badgeOf(promotion);
    if (badge) {
      for (const item of items) if (isMeant(promotion, item)) add(item.id, badge);
    }
    if (promotion.type === 'buy_x_get_y' && promotion.get_item_id) {
      add(promotion.get_item_id, { label: 'Hadiah', tone: 'baik', icon: 'hadiah' });
    }
  }
  return badges;
}

export function badgeOf({
  type,
  value_type,
  value,
  buy_qty,
  get_qty,
}: BadgingPromotion): PromotionBadge | null {
  if (type === 'buy_x_get_y') return { label: `B${buy_qty}G${get_qty}`, tone: 'utama' };
  const label = value_type === 'percent' ? `-${value}%` : 'PROMO';
  if (type === 'time_promo') return { label, tone: 'awas', icon: 'jam' };
  return type === 'discount_item' ? { label, tone: 'baik' } : null;
}

function isMeant(promotion: BadgingPromotion, item: BadgedItem): boolean {
  const { item_id, category_id } = promotion;
  if (isExample(promotion) && !isExample(item)) return false;
  return item_id ? item.id === item_id : Boolean(category_id) && item.category_id === category_id;
}
