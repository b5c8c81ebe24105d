export interface PromotionBadge {
  label: string;
  tone: 'utama' | 'awas' | 'baik';
  icon?: 'jam' | 'hadiah';
}

export interface BadgingPromotion {
  type: string;
  value_type: string;
  value: number;
  buy_qty: number | null;
  get_qty: number | null;
  item_id: string | null;
  category_id: string | null;
  get_item_id: string | null;
}

interface BadgedItem {
  id: string;
  category_id: string | null;
}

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

function badgeOf({ type, value_type, value, buy_qty, get_qty }: BadgingPromotion): PromotionBadge | null {
  if (type === 'buy_x_get_y') return { label: `B${buy_qty}G${get_qty}`, tone: 'utama' };
  const label = value_type === 'percent' ? `-${value}%` : 'PROMO';
  if (type === 'time_promo') return { label, tone: 'awas', icon: 'jam' };
  return type === 'discount_item' ? { label, tone: 'baik' } : null;
}

function isMeant({ item_id, category_id }: BadgingPromotion, item: BadgedItem): boolean {
  return item_id ? item.id === item_id : Boolean(category_id) && item.category_id === category_id;
}
