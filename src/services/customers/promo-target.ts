import { isExample } from './examples';
import type { PromoLine } from './promo-lines';
import type { Promotion } from './promo-period';

/** A promotion that came as an example gives nothing for the dishes of the business itself. */
export function isTargetOf(
  promotion: Promotion,
  line: Pick<PromoLine, 'menu_item_id' | 'category_id' | 'isOwn'>,
): boolean {
  const { item_id, category_id } = promotion;
  if (line.isOwn && isExample(promotion)) return false;
  if (item_id) return line.menu_item_id === item_id;
  return !category_id || line.category_id === category_id;
}
